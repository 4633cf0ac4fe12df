/*
 * Enters a carried-out refund in the books and builds the record that is queued for the server.
 * `bookRefund` first reads and checks the refund, its order and the merchant, and throws before it
 * writes anything if one of them does not fit. Stock is returned next, because the uploaded record
 * quotes each product's stock as it stands afterwards. The helpers below mostly build SQL
 * statements, which go out in one batch on the caller's executor.
 */
import { database } from '../../../database/database-helper';
import type { Executor, Row, Statement } from '../../../database/executor';
import type { Order } from '../../../models/order';
import type { OrderRefundStep, Refund, RefundItem } from '../../../models/refund';
import { localTimeText } from '../../../utils/local-time';
import { Money } from '../../../utils/money';
import { endReturnedCard } from '../../members/times-cards/end-returned-card';
import { loadPayments } from '../order-payments';
import { getOrderById } from '../order-queries';
import { methodOf, toBalance } from './refund-plan';
import { findRefund, itemJson } from './refund-store';
import { queueMovements, returnStock } from '../sell-stock';

/** Enters a refund whose money has gone back: stock, lines, the order's figures and the upload, together with its end. */
export async function bookRefund(txn: Executor, id: number): Promise<Refund> {
  const refund = await findRefund(txn, id);
  // A channel may have taken back what it had accepted, while the other steps were done.
  if (refund?.status !== 'pending' || refund.steps?.some(({ answer }) => answer?.state === 'refused')) throw new Error('退款记录已变更');
  const order = await getOrderById(refund.orderId, txn);
  if (!order) throw new Error(`订单不存在: ${refund.orderNo}`);
  // `||` lets an order whose merchant number is 0 fall back to the current merchant too, not just
  // one without any.
  const merchantId = order.merchantId || database().currentMerchantIdInt;
  if (!merchantId) throw new Error('商户ID为空');
  const items = refund.items.map((item) => withProduct(order, item));
  // Goods that stay out of stock are left out here only; their lines still count as refunded in
  // the batch below.
  const movements = await returnStock(txn, merchantId, items.filter(({ toStock }) => toStock));
  // A step without an answer is written down as done, so whoever calls this must have carried out
  // every step before.
  const steps = (refund.steps ?? []).map((step): OrderRefundStep => ({ ...step, answer: step.answer ?? { state: 'done' } }));
  // Method and balance share are worked out again from the final steps, since one may have been
  // switched to cash after planning: 30 yuan planned for the balance but handed out count as 0 in
  // `toBalance`.
  const completed: Refund = { ...refund, items, steps, method: methodOf(steps, await loadPayments(txn, order)), memberCardRefund: toBalance(steps), status: 'completed' };
  await txn.batch([...items.map(refundedLine), refundedOrder(order, refund), completion(completed, steps)]);
  await database().addToSyncQueue('refunds', refund.id, 'INSERT', await uploadOf(txn, completed), { executor: txn, priority: 1 });
  await queueMovements(txn, merchantId, refund.refundNo, movements);
  await endReturnedCard(txn, completed);
  return completed;
}

/** A product that the server has numbered since goes by its new number. */
const withProduct = ({ items }: Order, item: RefundItem): RefundItem => ({ ...item, productId: items.find(({ id }) => id === item.orderItemId)?.productId ?? item.productId });

/**
 * Adds to what earlier refunds left there. Without COALESCE an empty column would stay NULL, as
 * NULL + 2 is NULL.
 */
const refundedLine = ({ orderItemId, quantity }: RefundItem): Statement => ({
  sql: 'UPDATE order_items SET refunded_quantity = COALESCE(refunded_quantity, 0) + ? WHERE id = ?',
  args: [quantity, orderItemId],
});

function refundedOrder({ id, refundAmount, finalAmount, status }: Order, { amount, type }: Refund): Statement {
  // Added in cents, so that fractions of a yuan cannot make a full refund miss the total: 30
  // refunded before and 50 now are 8000 cents, which is the whole of an order of 80.
  const cents = Money.yuanToCents(refundAmount ?? 0) + Money.yuanToCents(amount);
  const isWhole = cents >= Money.yuanToCents(finalAmount);
  // Nothing is owed any longer for an order on credit that came back piece by piece.
  const isSettled = type === 'full' || (isWhole && status === 'pending');
  // A paid order that came back in several parts gets the refund status "completed" but keeps its
  // payment status; that changes only when `isSettled` holds.
  return {
    sql: "UPDATE orders SET refund_amount = ?, refund_status = ?, refund_reason = '', updated_at = ?, payment_status = CASE WHEN ? THEN 'refunded' ELSE payment_status END WHERE id = ?",
    args: [Money.centsToYuan(cents), isWhole ? 'completed' : 'partial', localTimeText(), isSettled, id],
  };
}

function completion({ id, method, items, memberCardRefund }: Refund, steps: readonly OrderRefundStep[]): Statement {
  // Steps that are not done or have no transaction number yield an empty list, which flatMap
  // drops. If no number remains, the joined text is empty and NULL is stored.
  const numbers = steps.flatMap(({ answer }) => (answer?.state === 'done' && answer.transactionId) || []);
  const now = localTimeText();
  return {
    sql: `UPDATE refunds SET refund_status = 'completed', refund_method = ?, refund_items = ?, refund_steps = ?, member_card_refund = ?, refund_to_balance = ?,
            third_party_refund_no = ?, completed_at = ?, updated_at = ? WHERE id = ?`,
    args: [method, JSON.stringify(items.map(itemJson)), JSON.stringify(steps), memberCardRefund, memberCardRefund, numbers.join(',') || null, now, now, id],
  };
}

/** The refund as the server takes it. What the till has done already, the server must not do again. */
async function uploadOf(txn: Executor, refund: Refund): Promise<Record<string, unknown>> {
  // One flag for both fields below: a refund with any part on the balance is reported as already
  // credited there.
  const isToBalance = refund.memberCardRefund > 0;
  return {
    refund_no: refund.refundNo,
    order_id: refund.orderId,
    order_no: refund.orderNo,
    refund_amount: refund.amount,
    refund_method: refund.method,
    refund_type: refund.type,
    refund_reason: '',
    operator_id: refund.operatorId,
    operator_name: refund.operatorName,
    member_card_refund: refund.memberCardRefund,
    skip_balance_refund: isToBalance,
    balance_refunded: isToBalance,
    stock_restored: true,
    items: await Promise.all(refund.items.map(async (item) => ({ ...itemJson(item), current_stock: await stockOf(txn, item.productId) }))),
    created_at: localTimeText(),
  };
}

/**
 * Reads through the same executor, so it sees what this transaction has changed. A product that is
 * not found gives null, not 0.
 */
async function stockOf(txn: Executor, productId: number): Promise<Row[string]> {
  const [product] = await txn.query('SELECT current_stock FROM products WHERE id = ?', [productId]);
  return product?.current_stock ?? null;
}
