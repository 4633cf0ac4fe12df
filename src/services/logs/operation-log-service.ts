/*
 * Turns what happens at the till into readable sentences and stores each as a row of
 * operation_logs. The event methods format their arguments, work out the amount and the values
 * before and after, and hand these to log, which adds operator and time and inserts the row. Two
 * queries fetch rows back through read, newest first. Nothing is kept between calls: database and
 * user are looked up each time, so a change of merchant takes effect with the next call.
 */
import dayjs from 'dayjs';
import { database } from '../../database/database-helper';
import { type Bindable, places } from '../../database/executor';
import { type OperationCode, operationLogFromRow, type OperationLog, operationLogToRow, type OperationLogRow, OperationType } from '../../models/operation-log';
import type { Order } from '../../models/order';
import { debugLog } from '../../utils/debug-logger';
import { epochSeconds } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { realText } from '../../utils/real-text';
import { shared } from '../../utils/registry';
import { AuthService } from '../session/auth-service';

type Details = Partial<Pick<OperationLog, 'orderNo' | 'amount' | 'beforeValue' | 'afterValue' | 'extra'>>;

/**
 * Serves points and balances alike. The values before and after and the change are written as
 * given; nothing here checks that they add up.
 */
interface MemberAdjustment {
  memberName: string;
  phone: string;
  before: number;
  after: number;
  /** Below zero where something was taken away. */
  change: number;
  remark: string;
}

const listedAtMost = 500;

/**
 * The audit trail of the till, kept in the merchant's own database. Writing never fails towards the caller, and
 * nobody needs to wait for it.
 */
export class OperationLogService {
  async log(description: string, type: OperationCode, details: Details = {}): Promise<void> {
    try {
      // The details come last so that their fields replace the nulls. The operator is looked up
      // inside the try, so a failure there is caught as well.
      const log: OperationLog = {
        id: null,
        operationType: type,
        ...currentOperator(),
        description,
        orderNo: null,
        amount: null,
        beforeValue: null,
        afterValue: null,
        extra: null,
        createdAt: new Date(),
        ...details,
      };
      // Must be awaited here: the rejection of a promise that is merely returned would bypass the
      // catch.
      await database().insert('operation_logs', operationLogToRow(log));
      if (OperationType.isSensitive(type)) debugLog(`⚠️ [操作日志] ${OperationType.getName(type)}: ${description}`);
    } catch (error) {
      // The operation is then missing from the table while the promise still resolves; this line
      // is the only trace of it.
      debugLog(`❌ [操作日志] 记录失败: ${String(error)}`);
    }
  }

  logPriceChange({ productName, oldPrice, newPrice }: { productName: string; oldPrice: number; newPrice: number }): Promise<void> {
    const [before, after] = [Money.format(oldPrice), Money.format(newPrice)];
    // New less old, so a lower price gives a negative amount: 3.20 → 3.50 stores 0.3, the way back
    // -0.3.
    return this.log(`${productName} 改价 ¥${before} → ¥${after}`, 'price_change', { amount: difference(newPrice, oldPrice), beforeValue: before, afterValue: after });
  }

  /** The rate is a fraction: 0.85 for "8.5折". */
  logOrderDiscount({ discount, rate, total }: { discount: number; rate: number; total: number }): Promise<void> {
    // The rate goes into the text only, 0.85 * 10 reading 8.5; the value after is total less
    // discount, 80 - 12 = 68.00.
    return this.log(`整单${(rate * 10).toFixed(1)}折，优惠¥${Money.format(discount)}`, 'order_discount', {
      amount: discount,
      beforeValue: Money.format(total),
      afterValue: Money.format(difference(total, discount)),
    });
  }

  logRoundOff({ before, after }: { before: number; after: number }): Promise<void> {
    // Before less after, the other way round than for a price change: 12.34 - 12.30 gives 0.04,
    // positive where the customer pays less.
    const removed = difference(before, after);
    const [beforeValue, afterValue] = [Money.format(before), Money.format(after)];
    return this.log(`抹零 ¥${beforeValue} → ¥${afterValue}，抹掉¥${Money.format(removed)}`, 'round_off', { amount: removed, beforeValue, afterValue });
  }

  logOrderPriceChange({ newAmount, oldAmount }: { newAmount: number; oldAmount: number }): Promise<void> {
    const [before, after] = [Money.format(oldAmount), Money.format(newAmount)];
    return this.log(`整单改价 ¥${before} → ¥${after}`, 'order_price_change', { amount: difference(newAmount, oldAmount), beforeValue: before, afterValue: after });
  }

  logRefund({ orderNo, reason, amount }: { orderNo: string; reason: string; amount: number }): Promise<void> {
    return this.log(`退款 ¥${Money.format(amount)}，原因: ${reason}`, 'refund', { orderNo, amount, extra: reason });
  }

  logItemDelete({ productName, quantity, amount }: { productName: string; quantity: number; amount: number }): Promise<void> {
    return this.log(`删除商品 ${productName} x${realText(quantity)}，金额¥${Money.format(amount)}`, 'item_delete', { amount });
  }

  logCartClear(lines: number, amount: number): Promise<void> {
    return this.log(`清空购物车，${contents(lines, amount)}`, 'cart_clear', { amount });
  }

  logSuspend(lines: number, amount: number): Promise<void> {
    return this.log(`挂单，${contents(lines, amount)}`, 'suspend', { amount });
  }

  logResume(lines: number, amount: number): Promise<void> {
    return this.log(`取单，${contents(lines, amount)}`, 'resume', { amount });
  }

  logCheckout({ orderNo, finalAmount, discountAmount, paymentMethod, paidAmount, changeAmount, items, memberName }: Order): Promise<void> {
    // Parts that do not apply are false and get filtered out before the joining, so a plain sale
    // reads 结算 ¥30.00，cash.
    const description = [
      `结算 ¥${Money.format(finalAmount)}`,
      discountAmount > 0 && `优惠¥${Money.format(discountAmount)}`,
      paymentMethod,
      paidAmount > 0 && `收款¥${Money.format(paidAmount)}`,
      changeAmount > 0 && `找零¥${Money.format(changeAmount)}`,
    ];
    // Unlike in the text, the first five entries stay even at zero, as in change:0.0; only the
    // member may be absent. The item count is the number of entries in the order, not the sum of
    // their quantities.
    const extra = [
      `payment_method:${paymentMethod}`,
      `received:${realText(paidAmount)}`,
      `change:${realText(changeAmount)}`,
      `discount:${realText(discountAmount)}`,
      `item_count:${items.length}`,
      memberName && `member:${memberName}`,
    ];
    return this.log(description.filter(Boolean).join('，'), 'checkout', { orderNo, amount: finalAmount, extra: extra.filter(Boolean).join('|') });
  }

  logOpenDrawer(): Promise<void> {
    return this.log('手动开钱箱', 'open_drawer');
  }

  logMemberRecharge({ memberName, amount, gift }: { memberName: string; amount: number; gift: number }): Promise<void> {
    // A gift is told in the text only; the stored amount leaves it out.
    const given = gift > 0 ? `，赠送¥${Money.format(gift)}` : '';
    return this.log(`会员 ${memberName} 充值 ¥${Money.format(amount)}${given}`, 'member_recharge', { amount });
  }

  logProductAdd({ name, barcode, price }: { name: string; barcode?: string | null; price: number }): Promise<void> {
    return this.log(`新增商品 ${name}${bracketed(barcode)}，售价¥${Money.format(price)}`, 'product_add', { amount: price });
  }

  logProductEdit(name: string): Promise<void> {
    return this.log(`编辑商品 ${name}`, 'product_edit');
  }

  logProductDelete(name: string, barcode?: string | null): Promise<void> {
    return this.log(`删除商品 ${name}${bracketed(barcode)}`, 'product_delete');
  }

  logMemberAdd({ name, phone, levelName }: { name: string; phone?: string | null; levelName?: string | null }): Promise<void> {
    return this.log(`新增会员 ${name}${bracketed(phone)}${levelName ? `，等级: ${levelName}` : ''}`, 'member_add');
  }

  logMemberEdit(name: string): Promise<void> {
    return this.log(`编辑会员 ${name}`, 'member_edit');
  }

  logMemberDelete(name: string, phone?: string | null): Promise<void> {
    return this.log(`删除会员 ${name}${bracketed(phone)}`, 'member_delete');
  }

  logMemberPointsAdjust({ memberName, phone, before, after, change, remark }: MemberAdjustment): Promise<void> {
    const [beforeValue, afterValue] = [before.toFixed(1), after.toFixed(1)];
    // A negative number brings its own minus, so a sign is added only from zero up: 5 reads +5.0,
    // -5 reads -5.0.
    const description = `会员 ${memberName}${bracketed(phone)} ${direction(change)}积分 ${plus(change)}${change.toFixed(1)}（${beforeValue} → ${afterValue}）${remarked(remark)}`;
    return this.log(description, 'member_points_adjust', { amount: change, beforeValue, afterValue, extra: remark });
  }

  logMemberBalanceAdjust({ memberName, phone, kind, before, after, change, remark }: MemberAdjustment & { kind: 'gift' | 'principal' }): Promise<void> {
    const [beforeValue, afterValue] = [Money.format(before), Money.format(after)];
    const balance = kind === 'gift' ? '赠送' : '本金';
    // The plus stands before the ¥ but the minus behind it: +¥5.00, ¥-5.00. Only this text tells
    // whether gift or principal was changed; no other field stores it.
    const description = `会员 ${memberName}${bracketed(phone)} ${direction(change)}${balance} ${plus(change)}¥${Money.format(change)}（¥${beforeValue} → ¥${afterValue}）${remarked(remark)}`;
    return this.log(description, 'member_balance_adjust', { amount: change, beforeValue, afterValue, extra: remark });
  }

  /** The newest rows of a time range, both ends included. */
  queryLogs(start: Date, end: Date, type: OperationCode | null = null): Promise<OperationLog[]> {
    // Conditions and arguments must be built in the same order, since the placeholders are filled
    // by position.
    const conditions = [...(type ? ['operation_type = ?'] : []), 'created_at >= ?', 'created_at <= ?'];
    const args = [...(type ? [type] : []), epochSeconds(start), epochSeconds(end)];
    return read(conditions.join(' AND '), args, listedAtMost);
  }

  getTodaySensitiveLogs(): Promise<OperationLog[]> {
    const midnight = epochSeconds(dayjs().startOf('day').toDate());
    const codes = OperationType.sensitiveToday;
    return read(`created_at >= ? AND operation_type IN (${places(codes)})`, [midnight, ...codes]);
  }
}

async function read(where: string, args: readonly Bindable[], limit = -1): Promise<OperationLog[]> {
  // Within one second the higher id comes first. The condition enters the SQL as it stands, so
  // values belong in the arguments; the limit is the last of these, and -1 means none to SQLite.
  const rows = await database().query<OperationLogRow>(`SELECT * FROM operation_logs WHERE ${where} ORDER BY created_at DESC, id DESC LIMIT ?`, [...args, limit]);
  return rows.map(operationLogFromRow);
}

function currentOperator(): Pick<OperationLog, 'operatorId' | 'operatorName'> {
  const user = shared(AuthService).currentUser;
  // An empty id or name falls through like a missing one, which ?? would not do. With nobody
  // logged in, this gives 0 and Unknown.
  return { operatorId: user?.employeeId || user?.merchantId || '0', operatorName: user?.userName || 'Unknown' };
}

/**
 * Reckons in cents: 3.5 - 3.2 in floating point is 0.2999999999999998, while 350 - 320 cents come
 * back as 0.3.
 */
const difference = (yuan: number, less: number): number => Money.centsToYuan(Money.yuanToCents(yuan) - Money.yuanToCents(less));

const contents = (lines: number, amount: number): string => `共${lines}件商品，金额¥${Money.format(amount)}`;

const bracketed = (text: string | null | undefined): string => (text ? `(${text})` : '');

const direction = (change: number): string => (change >= 0 ? '增加' : '扣除');

const plus = (change: number): string => (change >= 0 ? '+' : '');

/**
 * A remark of nothing but blanks counts as none. It is trimmed for the text alone; extra keeps it
 * as given.
 */
const remarked = (remark: string): string => (remark.trim() ? `，备注: ${remark.trim()}` : '');
