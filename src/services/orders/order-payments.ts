import { currentId } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import type { Order } from '../../models/order';
import { movedBy, paidWith } from '../../models/payment-methods';
import type { PaymentMethod, PaymentRecord } from '../../models/payment-record';
import { type JsonRecord, real, text } from '../../models/read-json';
import { Money } from '../../utils/money';

/** What an order was paid with, as it is stored, with the card that its member has by now. */
export async function loadPayments(executor: Executor, order: Order): Promise<PaymentRecord[]> {
  const records = await executor.query('SELECT * FROM payment_records WHERE order_id = ? ORDER BY id', [order.id]);
  const memberNo = await currentCard(executor, order);
  // Somebody else's card can have paid as well.
  const isOwn = ({ memberCardNo }: PaymentRecord): boolean => !!memberCardNo && memberCardNo === order.memberNo;
  return paymentsOf({ ...order, memberNo }, records).map((payment) => (isOwn(payment) ? { ...payment, memberCardNo: memberNo } : payment));
}

/** Null for whoever is gone: somebody else can have their card by now. Orders from the internet number members otherwise: there the phone tells who it is. */
async function currentCard(executor: Executor, { orderType, memberId, memberNo, memberPhone }: Order): Promise<string | null> {
  if (!orderType || orderType === 'pos') return memberId ? cardNoOf(executor, currentId('members', memberId)) : memberNo;
  const [member] = memberPhone ? await executor.query('SELECT member_no FROM members WHERE phone = ? AND status = 1', [memberPhone]) : [];
  return text(member?.member_no) || null;
}

export async function cardNoOf(executor: Executor, memberId: number | null): Promise<string | null> {
  const [member] = memberId ? await executor.query('SELECT member_no FROM members WHERE id = ?', [memberId]) : [];
  return text(member?.member_no) || null;
}

/**
 * What an order was paid with, each payment with what it covers: change was paid by nobody. `records` are the order's
 * rows of `payment_records`; what older orders do not tell of each payment is taken from the order itself.
 */
export function paymentsOf(order: Order, records: readonly JsonRecord[]): PaymentRecord[] {
  const payments = records.length ? records.map((record) => readRecord(order, record)) : paymentsByMethod(order);
  const names = new Set<string>();
  const covered = coveredCents(payments, Money.yuanToCents(order.finalAmount));
  return payments.map((payment, index) => {
    // Each is known by its number.
    const payOrderNo = names.has(payment.payOrderNo) ? `${payment.payOrderNo}_${index + 1}` : payment.payOrderNo;
    names.add(payOrderNo);
    return { ...payment, payOrderNo, amount: Money.centsToYuan(covered[index]!) };
  });
}

/** What each payment covers of an amount, in cents. Change comes from the cash, whenever that was paid. */
export function coveredCents(payments: readonly Pick<PaymentRecord, 'method' | 'amount'>[], due: number): number[] {
  let left = due;
  const cover = ({ amount }: Pick<PaymentRecord, 'amount'>): number => {
    const cents = Math.max(0, Math.min(left, Money.yuanToCents(amount)));
    left -= cents;
    return cents;
  };
  const exact = payments.map((payment) => (payment.method === 'cash' ? null : cover(payment)));
  return payments.map((payment, index) => exact[index] ?? cover(payment));
}

function readRecord(order: Order, record: JsonRecord): PaymentRecord {
  const method = (text(record.payment_method) ?? 'cash') as PaymentMethod;
  const payOrderNo = text(record.pay_order_no);
  const amount = real(record.amount) ?? 0;
  if (!payOrderNo) return paymentOf(order, method, amount, text(record.payment_no) ?? undefined);
  return {
    payOrderNo,
    method,
    amount,
    channel: text(record.payment_channel),
    transactionId: text(record.transaction_id),
    sxfUuid: text(record.sxf_uuid),
    memberCardNo: text(record.member_card_no) ?? (movedBy(method) === 'account' ? order.memberNo : null),
    pointsUsed: real(record.points_used),
  };
}

/** An order has one number, and one transaction, for all that was charged by code. */
function paymentOf(order: Order, method: PaymentMethod, amount: number, number?: string): PaymentRecord {
  const isByCode = movedBy(method) === 'code';
  return {
    payOrderNo: isByCode ? order.orderNo : (number ?? `${order.orderNo}_${method}`),
    method,
    amount,
    channel: isByCode ? order.paymentChannel : null,
    transactionId: isByCode ? order.transactionId : null,
    sxfUuid: isByCode ? order.sxfUuid : null,
    memberCardNo: movedBy(method) === 'account' ? order.memberNo : null,
    pointsUsed: method === 'points' ? order.pointsUsed : null,
  };
}

function paymentsByMethod(order: Order): PaymentRecord[] {
  if (order.paymentMethod === 'credit') return [paymentOf(order, 'credit', order.finalAmount)];
  const amounts: [PaymentMethod, number][] = paidWith(order);
  // Points can have been worth nothing, and have to come back all the same.
  if ((order.pointsUsed ?? 0) > 0 && !order.pointsDiscount) amounts.push(['points', 0]);
  const paid = amounts.map(([method, amount]) => paymentOf(order, method, amount));
  if (paid.length || order.paidAmount <= 0) return paid;
  return [paymentOf(order, order.paymentMethod as PaymentMethod, order.paidAmount)];
}
