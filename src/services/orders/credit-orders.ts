import { currentId, database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import type { Order } from '../../models/order';
import { countedAs, orderColumns } from '../../models/payment-methods';
import type { PaymentMethod, PaymentRecord } from '../../models/payment-record';
import { debugLog } from '../../utils/debug-logger';
import { epochSeconds, localTimeText } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { OperationGuard } from '../../utils/operation-guard';
import { shared } from '../../utils/registry';
import { figuresOf, plus } from '../members/money/member-figures';
import { moveMemberMoney, withdrawMove } from '../members/money/member-money';
import { readMove, type SentMove } from '../members/money/sent-moves';
import { memberOnServer } from '../members/server-member';
import { loadPayments } from './order-payments';
import { ordersOf } from './order-queries';
import { leftOfOrder } from './refunds/refund-plan';
import { refundBasis, refundsOf } from './refunds/refund-store';

const isOpen = "payment_method = 'credit' AND (payment_status = 'pending' OR order_status = 'pending')";

/** The sales that a customer has still to pay for, the newest first. */
export async function getMemberCreditOrders(memberId: number): Promise<Order[]> {
  try {
    return await readCreditOrders(memberId);
  } catch (error) {
    debugLog(`❌ 获取挂账订单失败: ${String(error)}`);
    return [];
  }
}

async function readCreditOrders(memberId: number): Promise<Order[]> {
  const helper = database();
  const rows = await helper.query(`SELECT * FROM orders WHERE member_id = ? AND ${helper.getMerchantIdWhereClause()} AND ${isOpen} ORDER BY created_at DESC, id DESC`, [
    currentId('members', memberId),
    ...helper.getMerchantIdWhereArgs(),
  ]);
  return ordersOf(helper, rows);
}

export interface OpenCreditOrder {
  order: Order;
  /** In cents: what came back is owed no longer. */
  left: number;
}

/** The same with what is left to pay of each. Throws where that cannot be read. */
export async function openCreditOrders(memberId: number): Promise<OpenCreditOrder[]> {
  const open = async (order: Order): Promise<OpenCreditOrder> => {
    const [payments, refunds] = await Promise.all([loadPayments(database(), order), refundsOf(database(), order.id!)]);
    return { order, left: leftOfOrder(order, payments, refunds) };
  };
  return Promise.all((await readCreditOrders(memberId)).map(open));
}

/**
 * More is open of the order than the customer owes by now. Whether this rest, in yuan, came with a repayment of their own:
 * a debt can have been corrected too.
 */
export type AskRepaid = (order: Order, rest: number) => Promise<boolean>;

/** The customer pays for goods bought on credit: the debt falls first, and only then is the order paid. */
export async function settleCreditOrder(orderId: number, amount: number, method: PaymentMethod, wasRepaid: AskRepaid): Promise<boolean> {
  return (await settle(orderId, method, wasRepaid, amount)) === 'settled';
}

/** Passes over orders that are no longer open. False when one of the others could not be settled. */
export async function settleCreditOrdersBatch(orderIds: readonly number[], method: PaymentMethod, wasRepaid: AskRepaid): Promise<boolean> {
  let isComplete = true;
  for (const id of orderIds) if ((await settle(id, method, wasRepaid)) === 'failed') isComplete = false;
  return isComplete;
}

/** The number under which the debt of an order falls, however often it is tried. */
const settlementNo = (orderNo: string): string => `${orderNo}_settle`;

/** The last try that has lowered the debt of an order, or may have. */
async function findSettlement(executor: Executor, orderNo: string): Promise<SentMove | undefined> {
  const [tried] = await executor.query<SentMove>("SELECT * FROM member_moves WHERE move_no = ? AND kind = 'repayment' AND state IN ('sent', 'done')", [settlementNo(orderNo)]);
  return tried;
}

/** Whether a debt may have fallen already, for an order that is not paid yet: a refund would lower it once more. */
export const isBeingSettled = async (executor: Executor, orderNo: string): Promise<boolean> => (await findSettlement(executor, orderNo)) !== undefined;

/**
 * Finds out by how many yuan an earlier try has lowered the debt of an order. One that has not happened ends here: the next
 * can be for less, or the goods come back. Null while nobody can say.
 */
export async function endSettlement(executor: Executor, order: Order): Promise<number | null> {
  const tried = await findSettlement(executor, order.orderNo);
  if (!tried) return 0;
  const { move } = readMove(tried);
  const { state } = await withdrawMove({ ...move, cardNo: cardOf(await loadPayments(executor, order)) }, tried.move_no);
  return state === 'refused' ? move.amount : state === 'done' ? 0 : null;
}

const cardOf = (payments: readonly PaymentRecord[]): string => payments.find(({ method }) => method === 'credit')?.memberCardNo?.trim() ?? '';

async function settle(orderId: number, method: PaymentMethod, wasRepaid: AskRepaid, amount = Infinity): Promise<'settled' | 'not open' | 'failed'> {
  const guard = shared(OperationGuard);
  const key = OperationGuard.refundKey(orderId);
  if (!guard.tryAcquire(key)) return 'failed';
  try {
    const connection = await database().database();
    if (!(await connection.query(`SELECT id FROM orders WHERE id = ? AND ${isOpen}`, [orderId])).length) return 'not open';
    const { order, payments, refunds } = await refundBasis(connection, orderId);
    if (refunds.some(({ status, steps }) => status === 'pending' && steps)) throw new Error('订单正在退款');
    const open = Money.centsToYuan(leftOfOrder(order, payments, refunds));
    const cardNo = cardOf(payments);
    const { owed, debt } = order.memberId && open > 0 ? await stillOwed(connection, order, cardNo, open, wasRepaid) : { owed: open, debt: open };
    if (order.memberId && owed > 0) {
      const move = { kind: 'repayment', cardNo, amount: owed, owed: debt, bonus: 0, packageId: null, orderNo: order.orderNo, paidBy: method, remark: `结清挂账 订单号:${order.orderNo}` } as const;
      const answer = await moveMemberMoney(move, settlementNo(order.orderNo));
      if (answer.state !== 'done') throw new Error(answer.message);
    }
    await connection.transaction('settle credit order', (txn) => writeSettlement(txn, order, method, { owed, received: Math.min(owed, amount), repaid: plus(open, -owed) }));
    return 'settled';
  } catch (error) {
    debugLog(`❌ 结清挂账订单失败: ${orderId} ${String(error)}`);
    return 'failed';
  } finally {
    guard.release(key);
  }
}

/**
 * What the customer has yet to pay of an order, in yuan, by what an earlier try has taken off their debt, or else by the debt.
 * That must still be there when it falls: a repayment can come in between.
 */
async function stillOwed(executor: Executor, order: Order, cardNo: string, open: number, wasRepaid: AskRepaid): Promise<{ owed: number; debt: number }> {
  const lowered = await endSettlement(executor, order);
  if (lowered === null) throw new Error('上次结清尚未确认');
  const member = lowered ? null : await memberOnServer(cardNo);
  const debt = Math.min(open, lowered || (member ? figuresOf(member).debt : open));
  return { owed: debt < open && (await wasRepaid(order, plus(open, -debt))) ? debt : open, debt };
}

interface Settlement {
  owed: number;
  /** Now, for what was owed. */
  received: number;
  /** Before, by a repayment that stands in the books by itself. */
  repaid: number;
}

async function writeSettlement(txn: Executor, { id, orderNo, merchantId, employeeId }: Order, method: PaymentMethod, { owed, received, repaid }: Settlement): Promise<void> {
  const [now, counted] = [localTimeText(), countedAs(method)];
  const paid = { payment_status: 'paid', order_status: 'paid', payment_method: owed > 0 ? method : 'credit', paid_amount: plus(received, repaid) };
  await txn.update('orders', { ...paid, ...(counted && { [orderColumns[counted].column]: received }), paid_at: epochSeconds(), updated_at: now }, 'id = ?', [id]);
  // From here on a refund gives back what was received; what was repaid still lowers a debt first.
  if (repaid > 0) {
    await txn.execute("UPDATE payment_records SET amount = ROUND(amount - ?, 2), updated_at = ? WHERE order_id = ? AND payment_method = 'credit'", [owed, now, id]);
    const payment = { payment_no: settlementNo(orderNo), pay_order_no: settlementNo(orderNo), payment_type: 'partial', payment_method: method, amount: received, received_amount: received };
    if (received > 0) await txn.insert('payment_records', { ...payment, merchant_id: merchantId, order_id: id, cashier_id: employeeId, created_at: now, updated_at: now });
  } else {
    await txn.execute("UPDATE payment_records SET payment_method = ?, amount = ROUND(amount - ?, 2), updated_at = ? WHERE order_id = ? AND payment_method = 'credit'", [method, plus(owed, -received), now, id]);
  }
  await database().addToSyncQueue('orders', id!, 'UPDATE', { id, order_no: orderNo, ...paid }, { executor: txn });
}
