/*
 * Runs the settling of a sale inside a log of its checkout and turns an error thrown by it into
 * null. The reason for that error is kept by sale id, where whyNotStored finds it for the cashier
 * until a later try ends without throwing.
 */
import { DatabaseError } from '../../database/database-error';
import { S } from '../../l10n/localization-service';
import type { Order } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import type { Sale } from '../../models/sale';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { totalsOf } from '../cart/totals';
import { CheckoutLogger } from '../logs/checkout-logger';

/** What kept each sale from being stored, in words for the cashier. */
const reasons = new Map<string, string>();

/**
 * The general text serves a sale that was refused without an error, such as one its payments do
 * not cover.
 */
export const whyNotStored = ({ id }: Sale): string => reasons.get(id) ?? S('checkout.order_not_stored');

function reasonOf(error: unknown): string {
  const text = errorText(error);
  // Comes first, so that words inside a database error cannot match the patterns below.
  if (error instanceof DatabaseError) return text;
  if (/merchantId|商户ID/.test(text)) return S('checkout.merchant_unknown');
  if (/employeeId|收银员/.test(text)) return S('checkout.cashier_unknown');
  return /database|数据库/.test(text) ? S('checkout.database_failed') : S('checkout.order_failed', { reason: text });
}

/** Writes down what is settled, with which payments, and how it ends. What breaks off has stored nothing, and can be tried again. */
export async function traced(sale: Sale, payments: readonly PaymentRecord[], settle: () => Promise<Order | null>): Promise<Order | null> {
  const log = shared(CheckoutLogger);
  const { goods, due, paid } = totalsOf(sale, payments);
  // The totals are in cents, so 1990 is logged as 19.9; payment amounts are in yuan already.
  const yuan = Money.centsToYuan;
  // The order number is chosen only within settle.
  log.startCheckout(`TEMP_${Date.now()}`);
  log.orderInfo({ total: yuan(goods), receivable: yuan(due), paid: yuan(paid), count: sale.lines.length, memberId: sale.member?.id, memberName: sale.member?.name });
  for (const { method, amount, transactionId, payOrderNo } of payments) log.payment(method, amount, `transactionId=${transactionId}, payOrderNo=${payOrderNo || null}`);
  log.database('开始保存订单', { table: 'orders' });
  try {
    const order = await settle();
    if (order) log.step('订单保存成功，开始后续处理');
    log.complete(order ? `orderNo=${order.orderNo}` : '订单保存失败', order !== null);
    // Null clears it too: an earlier error does not explain this outcome.
    reasons.delete(sale.id);
    return order;
  } catch (error) {
    log.error(`提交订单异常: ${errorText(error)}`, (error as Error).stack);
    log.complete(errorText(error), false);
    reasons.set(sale.id, reasonOf(error));
    debugLog(`❌ [结算] ${errorText(error)}`);
    return null;
  }
}
