import { currentId, database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import type { Order } from '../../models/order';
import type { PaymentMethod } from '../../models/payment-record';
import { debugLog } from '../../utils/debug-logger';
import { epochSeconds, localTimeText } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { OperationGuard } from '../../utils/operation-guard';
import { shared } from '../../utils/registry';
import { moveMemberMoney } from '../members/money/member-money';
import { ordersOf } from './order-queries';
import { leftOfOrder } from './refunds/refund-plan';
import { refundBasis } from './refunds/refund-store';

const isOpen = "payment_method = 'credit' AND (payment_status = 'pending' OR order_status = 'pending')";

/** The sales that a customer has still to pay for, the newest first. */
export async function getMemberCreditOrders(memberId: number): Promise<Order[]> {
  try {
    const helper = database();
    const rows = await helper.query(`SELECT * FROM orders WHERE member_id = ? AND ${helper.getMerchantIdWhereClause()} AND ${isOpen} ORDER BY created_at DESC, id DESC`, [
      currentId('members', memberId),
      ...helper.getMerchantIdWhereArgs(),
    ]);
    return await ordersOf(helper, rows);
  } catch (error) {
    debugLog(`❌ 获取挂账订单失败: ${String(error)}`);
    return [];
  }
}

/** The customer pays for goods bought on credit: the debt falls first, and only then is the order paid. */
export async function settleCreditOrder(orderId: number, amount: number, method: PaymentMethod): Promise<boolean> {
  return (await settle(orderId, method, amount)) === 'settled';
}

/** Passes over orders that are no longer open. False when one of the others could not be settled. */
export async function settleCreditOrdersBatch(orderIds: readonly number[], method: PaymentMethod): Promise<boolean> {
  let isComplete = true;
  for (const id of orderIds) if ((await settle(id, method)) === 'failed') isComplete = false;
  return isComplete;
}

/** The number under which the debt of an order falls, however often it is tried. */
export const settlementNo = (orderNo: string): string => `${orderNo}_settle`;

/** Whether a debt may have fallen already, for an order that is not paid yet: a refund would lower it once more. */
export async function isBeingSettled(executor: Executor, orderNo: string): Promise<boolean> {
  return (await executor.query("SELECT 1 FROM member_moves WHERE move_no = ? AND kind = 'repayment' AND state <> 'undone'", [settlementNo(orderNo)])).length > 0;
}

async function settle(orderId: number, method: PaymentMethod, amount?: number): Promise<'settled' | 'not open' | 'failed'> {
  const guard = shared(OperationGuard);
  const key = OperationGuard.refundKey(orderId);
  if (!guard.tryAcquire(key)) return 'failed';
  try {
    const connection = await database().database();
    if (!(await connection.query(`SELECT id FROM orders WHERE id = ? AND ${isOpen}`, [orderId])).length) return 'not open';
    const { order, payments, refunds } = await refundBasis(connection, orderId);
    if (refunds.some(({ status, steps }) => status === 'pending' && steps)) throw new Error('订单正在退款');
    const owed = leftOfOrder(order, payments, refunds);
    if (order.memberId && owed > 0) {
      const [cardNo, remark] = [payments.find(({ method }) => method === 'credit')?.memberCardNo ?? '', `结清挂账 订单号:${order.orderNo}`];
      const move = { kind: 'repayment', cardNo, amount: Money.centsToYuan(owed), bonus: 0, packageId: null, orderNo: order.orderNo, paidBy: method, remark } as const;
      const answer = await moveMemberMoney(move, settlementNo(order.orderNo));
      if (answer.state !== 'done') throw new Error(answer.message);
    }
    const received = Money.centsToYuan(amount === undefined ? owed : Math.min(owed, Money.yuanToCents(amount)));
    await connection.transaction('settle credit order', (txn) => writeSettlement(txn, order, method, { owed: Money.centsToYuan(owed), received }));
    return 'settled';
  } catch (error) {
    debugLog(`❌ 结清挂账订单失败: ${orderId} ${String(error)}`);
    return 'failed';
  } finally {
    guard.release(key);
  }
}

async function writeSettlement(txn: Executor, { id, orderNo }: Order, method: PaymentMethod, { owed, received }: { owed: number; received: number }): Promise<void> {
  const paid = { payment_status: 'paid', order_status: 'paid', payment_method: method, paid_amount: received };
  await txn.update('orders', { ...paid, paid_at: epochSeconds(), updated_at: localTimeText() }, 'id = ?', [id]);
  // From here on a refund gives back what was received.
  await txn.execute("UPDATE payment_records SET payment_method = ?, amount = ROUND(amount - ?, 2), updated_at = ? WHERE order_id = ? AND payment_method = 'credit'", [method, owed - received, localTimeText(), id]);
  await database().addToSyncQueue('orders', id!, 'UPDATE', { id, order_no: orderNo, ...paid }, { executor: txn });
}
