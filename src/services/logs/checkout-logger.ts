/*
 * Writes a running account of each settlement to a log file. The methods only format an entry and
 * hand it to one `LineWriter`, which keeps the order and does the slow work later, so callers
 * never wait for the disk. `startCheckout` sets the clock that `step` and `complete` read, and
 * `complete` clears it; there is one clock for the whole logger, so a new start begins the count
 * again.
 */
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { localDateText } from '../../utils/local-time';
import { realText } from '../../utils/real-text';
import { LineWriter } from './line-writer';
import { logFolder } from './log-service';
import { beginTrace, traceLine } from './trace-file';

const separator = '='.repeat(80);

/** The whole way of every settlement, step by step, so that a disputed one can be followed afterwards. */
export class CheckoutLogger {
  /** The day's file, begun when it is first written to: a sale has no time to look for it with each line. */
  private path: string | null = null;
  private startedAt: number | null = null;
  /**
   * The writer runs one append at a time, so `beginTrace` is not called twice at once while `path`
   * is still null.
   */
  private readonly lines = new LineWriter(async (text) => {
    try {
      this.path ??= await beginTrace(`${logFolder}/checkout_${localDateText()}.log`);
      await platform.files.appendText(this.path, text);
    } catch (error) {
      // The lines of this write are given up. Forgetting the path makes the next write begin the
      // file anew, in case the file itself was the trouble.
      this.path = null;
      debugLog(`⚠️ [结算日志] ${String(error)}`);
    }
  });

  startCheckout(orderNo: string): void {
    this.startedAt = performance.now();
    for (const line of ['', separator, `开始结算 - 订单号: ${orderNo}`, separator]) this.add(line);
  }

  /**
   * Left out, `detail` adds nothing; an empty string still gets its line.
   */
  step(message: string, detail?: string): void {
    this.add(`[步骤] ${message} (+${this.elapsed}ms)${detail === undefined ? '' : `\n        详情: ${detail}`}`);
  }

  data(label: string, value: string): void {
    this.add(`[数据] ${label}: ${value}`);
  }

  warning(message: string): void {
    this.add(`[警告] ${message}`);
  }

  payment(method: string, amount: number, detail: string): void {
    this.add(`[支付] 方式=${method}, 金额=${realText(amount)}\n        详情: ${detail}`);
  }

  database(message: string, { table, detail }: { table?: string; detail?: string } = {}): void {
    this.add(`[数据库] ${message}${table === undefined ? '' : ` - 表: ${table}`}${detail === undefined ? '' : `\n          详情: ${detail}`}`);
  }

  error(message: string, stack?: string): void {
    this.add(`[错误] ${message}`);
    if (stack) this.add(`        堆栈: ${stack}`);
  }

  /** Amounts are in yuan. */
  orderInfo(info: { total: number; receivable: number; paid: number; count: number; memberId?: number | null; memberName?: string | null }): void {
    const { total, receivable, paid, count, memberId, memberName } = info;
    this.add(`[订单] 商品总额=${realText(total)}, 应收=${realText(receivable)}, 已付=${realText(paid)}, 商品数=${count}`);
    // A sale without a member has null, undefined or 0 here and gets no member line.
    if (memberId) this.add(`        会员ID=${memberId}, 会员名=${memberName}`);
  }

  complete(message: string, success: boolean): void {
    this.add(`${success ? '[完成] 结算成功' : '[失败] 结算失败'} - 总耗时: ${this.elapsed}ms ${message}`);
    this.add(separator);
    this.add('');
    // Must come after the total time was read above. Entries that follow without a new start show
    // 0 ms.
    this.startedAt = null;
  }

  /**
   * Taken from `performance.now()`, which a change of the system clock does not disturb. Part
   * milliseconds are cut off: 12.9 becomes 12.
   */
  private get elapsed(): number {
    return this.startedAt === null ? 0 : Math.trunc(performance.now() - this.startedAt);
  }

  private add(entry: string): void {
    void this.lines.write(traceLine(entry));
  }
}
