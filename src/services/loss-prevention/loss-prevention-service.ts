import type { DatabaseConnection, Transaction } from '../../database/connection';
import { database } from '../../database/database-helper';
import type { Product } from '../../models/product';
import type { Sale } from '../../models/sale';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { Listeners } from '../../utils/listeners';
import { localDateText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { hasRightCheckDigit } from '../cart/scanned-code';
import { DeviceService } from '../device/device-service';
import { AuthService } from '../session/auth-service';
import { saveSettings, setting } from '../shell/stored-settings';
import { type Decision, decide, deleteOld, type LabelRow, labelsOfLines, markOvertime, type OvertimeScope, readOvertime, type SettleResult, settle, storePrinted, tellings } from './label-log';
import { nextCounter, traceNumber } from './trace-number';

const stationKey = 'loss_prevention_device_seq';
const dateKey = 'loss_prevention_seq_date';
const counterKey = 'loss_prevention_seq_counter';

/** Milliseconds. */
const scanEvery = 60_000;
const reportEvery = 10 * 60_000;

/** What a label was printed for. */
export interface LabelledGoods {
  product: Product;
  /** Pieces, or the weight in the product's own unit. */
  quantity: number;
  /** Yuan. */
  amount: number;
  /** The line of the sale at this till that they are in. */
  lineId: string | null;
}

/** Tells how many alarms came up at once. */
export class LossAlarms extends Listeners<number> {}

/** The station at which traced labels are printed, and what becomes of them: each is paid for, or raises an alarm. */
export class LossPreventionService {
  /** Whoever reports alarms to the server. */
  onAnomaly: (() => void) | null = null;
  /** Whoever tells the other tills what has changed here. */
  onChanged: (() => void) | null = null;
  /** Whether this till judges its own labels, all of the shop's, or none. */
  overtimeScope: (() => OvertimeScope) | null = null;
  /** Until when another till has judged them, if any. */
  judgedUntil: (() => number) | null = null;
  private timer: ReturnType<typeof setInterval> | undefined;
  private lastCleanupDate = '';
  private reportAt = 0;
  private readonly printing = new Set<Promise<unknown>>();

  get deviceSeq(): number | null {
    return platform.preferences.getInt(stationKey) ?? null;
  }

  /** Without a number no label could be told from another station's. */
  get enabled(): boolean {
    return this.deviceSeq !== null && setting('loss_prevention_enabled');
  }

  get deviceAlias(): string {
    return setting('loss_prevention_device_alias') || (this.deviceSeq === null ? '未分配' : `${this.deviceSeq}号台`);
  }

  get timeoutMin(): number {
    return setting('loss_prevention_timeout_min');
  }

  /** The number's own name is not stored: it would outlast the number. */
  async saveDeviceSeq(station: number, name?: string): Promise<void> {
    // With three digits no till could read the labels.
    if (!Number.isInteger(station) || station < 1 || station > 99) throw new RangeError(`称台号无效: ${station}`);
    const isDerived = name !== undefined && /^\d+号台$/.test(name);
    await platform.preferences.set({
      [stationKey]: { type: 'int', value: station },
      ...(name !== undefined && { loss_prevention_device_alias: { type: 'string', value: isDerived ? '' : name } }),
    });
    debugLog(`[防损] 称台号已分配: ${station} (${name || '无别名'})`);
  }

  async setEnabled(isOn: boolean): Promise<boolean> {
    if (isOn && this.deviceSeq === null) return false;
    await saveSettings({ loss_prevention_enabled: isOn });
    debugLog(`[防损] 模式已${isOn ? '开启' : '关闭'}`);
    if (isOn) {
      await this.scanOvertime();
      this.onAnomaly?.();
    }
    return true;
  }

  setTimeoutMin(minutes: number): Promise<void> {
    return saveSettings({ loss_prevention_timeout_min: minutes });
  }

  /** With a login. */
  start(): void {
    this.end();
    const watch = (): void => void this.watch();
    this.timer = setInterval(watch, scanEvery);
    watch();
  }

  end(): void {
    clearInterval(this.timer);
    this.lastCleanupDate = '';
    this.reportAt = 0;
  }

  dispose(): void {
    this.end();
  }

  /** The number of the next label with this barcode; null where labels bear none. */
  async generateTraceNo(barcode: string): Promise<string | null> {
    const { deviceSeq, enabled } = this;
    if (!enabled || deviceSeq === null) return null;
    if (!hasRightCheckDigit(barcode)) {
      debugLog(`⚠️ [防损] 条码非 13 位(${barcode})，跳过防损码生成`);
      return null;
    }
    const { preferences } = platform;
    const today = new Date();
    const date = localDateText(today);
    const counter = nextCounter(preferences.getString(dateKey) === date ? (preferences.getInt(counterKey) ?? 0) : 0);
    // Nothing waits between reading and writing it: no two labels get the same.
    await preferences.set({ [dateKey]: { type: 'string', value: date }, [counterKey]: { type: 'int', value: counter } });
    return traceNumber(barcode, deviceSeq, today.getDate(), counter);
  }

  /** A label with this number has left the printer. */
  async recordPrint(traceNo: string, { product, quantity, amount, lineId }: LabelledGoods): Promise<void> {
    const { deviceSeq, deviceAlias, timeoutMin } = this;
    const { currentUser } = shared(AuthService);
    const now = Date.now();
    const label = {
      trace_no: traceNo,
      barcode13: traceNo.slice(0, 13),
      plu: product.pluCode,
      product_id: product.id,
      product_name: product.name,
      weight: quantity,
      amount,
      device_seq: deviceSeq ?? 0,
      print_date: localDateText(new Date(now)),
      print_time: now,
      operator_id: currentUser?.employeeId || currentUser?.merchantId || '0',
      operator_name: currentUser?.userName || 'Unknown',
      overtime_deadline: now + timeoutMin * 60_000,
      src_alias: deviceAlias,
    };
    const isStored = await this.write('记录打印', async (txn) => {
      await storePrinted(txn, { ...label, src_device_code: await shared(DeviceService).getDeviceCodeOrNull() }, { sale_line: lineId, to_tell: tellings });
      return true;
    });
    if (isStored) this.onChanged?.();
  }

  /** A sale that is stored meanwhile waits for its labels. */
  async whilePrinting<T>(printing: Promise<T>): Promise<T> {
    this.printing.add(printing);
    try {
      return await printing;
    } finally {
      this.printing.delete(printing);
    }
  }

  /** The goods of a sale are paid for: their labels too, whether they were scanned here or printed here for its lines. */
  async settleSale({ lines }: Sale, books: DatabaseConnection): Promise<void> {
    for (const { traceNo } of lines) if (traceNo) await this.settleLabel(traceNo, this.deviceSeq, books);
    await Promise.allSettled(this.printing);
    if (!books.isOpen) return;
    for (const label of await this.printedFor(lines, books)) if (books.isOpen) await this.settleLabel(label, this.deviceSeq, books);
  }

  /** The numbers of the labels that were printed here for these lines, but for those whose own was scanned. */
  async printedFor(lines: Sale['lines'], books?: DatabaseConnection): Promise<string[]> {
    const unscanned = lines.filter(({ traceNo }) => !traceNo).map(({ id, isWeighed, quantity }) => ({ id, pieces: isWeighed ? 1 : Math.ceil(quantity) }));
    try {
      return await labelsOfLines(books ?? (await database().database()), unscanned);
    } catch (error) {
      debugLog(`❌ [防损] 读取标签失败: ${errorText(error)}`);
      return [];
    }
  }

  async settleLabel(code: string, station: number | null, books?: DatabaseConnection): Promise<SettleResult> {
    const result = await this.write('核销', (txn) => settle(txn, code, station), books);
    if (!result) return { type: 'error', message: '' };
    if (result.message) debugLog(`⚠️ [防损] ${result.message}: ${code}`);
    if (result.type !== 'notLossCode') this.onChanged?.();
    return result;
  }

  /** Answers how many labels have newly run out of time. */
  async scanOvertime(): Promise<number> {
    const scope = this.overtimeScope?.() ?? 'all';
    const count = (await this.write('超时扫描', (txn) => markOvertime(txn, scope, this.judgedUntil?.()))) ?? 0;
    if (!count) return 0;
    debugLog(`⚠️ [防损] 本次新增超时标签 ${count} 条（判定范围 ${scope}）`);
    this.onAnomaly?.();
    shared(LossAlarms).tell(count);
    return count;
  }

  async cleanupExpired(): Promise<number> {
    return (await this.write('清理', deleteOld)) ?? 0;
  }

  /** Fails where they can't be read: that is not the same as none. */
  async getOvertimeLabels(onlyUnhandled: boolean): Promise<LabelRow[]> {
    return readOvertime(await database().database(), onlyUnhandled);
  }

  /** What staff found out. Fails where it is not stored. */
  async handleOvertime(traceNo: string, decision: Decision): Promise<void> {
    const by = shared(AuthService).currentUser?.userName ?? 'Unknown';
    await (await database().database()).transaction('防损处置', (txn) => decide(txn, traceNo, decision, by));
    debugLog(`[防损] 已处置 ${traceNo} → ${decision}`);
  }

  /** The main till judges the labels of all others, whether it prints any or not. Every till hears of them, and clears old ones away. */
  private async watch(): Promise<void> {
    if (this.enabled || this.overtimeScope?.() === 'all') await this.scanOvertime();
    // What was odd at a checkout raises no alarm, and some of what did was not sent.
    if (Date.now() >= this.reportAt) {
      this.reportAt = Date.now() + reportEvery;
      this.onAnomaly?.();
    }
    const today = localDateText();
    if (today === this.lastCleanupDate) return;
    this.lastCleanupDate = today;
    await this.cleanupExpired();
  }

  /** No sale and no label waits for this log or fails with it. */
  private async write<T>(what: string, work: (txn: Transaction) => Promise<T>, books?: DatabaseConnection): Promise<T | null> {
    try {
      return await (books ?? (await database().database())).transaction(`防损${what}`, work);
    } catch (error) {
      debugLog(`❌ [防损] ${what}失败: ${errorText(error)}`);
      return null;
    }
  }
}
