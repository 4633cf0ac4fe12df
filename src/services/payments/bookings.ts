import { database } from '../../database/database-helper';
import { CartItem } from '../../models/cart-item';
import type { PaymentStatus, PendingPayment, Purpose, Waiting } from '../../models/payment-record';
import { readList } from '../../models/read-json';
import { Sale } from '../../models/sale';
import { debugLog } from '../../utils/debug-logger';
import { parseJson } from '../../utils/json';
import { Money } from '../../utils/money';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { shared } from '../../utils/registry';
import { tell } from '../shell/notices';
import { saleInHand } from '../cart/sale-service';
import { SaleStore } from '../cart/sale-store';
import { totalsOf } from '../cart/totals';
import { settleSale } from '../checkout/settle-sale';
import { decideMove, moveMemberMoney, withdrawMove } from '../members/money/member-money';
import { bookTimesCard, withdrawTimesCard } from '../members/times-cards/book-times-card';
import { refundNoOf } from './given-back';
import { isByHand, isOpen, OpenPayments } from './open-payments';

/** What each purpose becomes once it is paid. What cannot be booked now stays "paid", and is tried again. */
const bookings: { readonly [Kind in Purpose['kind']]: (payment: PendingPayment, purpose: Extract<Purpose, { kind: Kind }>, isAwaited: boolean) => Promise<unknown> } = {
  sale: (payment, { saleId }) => bookSale(payment, saleId),
  goods: bookGoods,
  member: bookMove,
  timesCard: bookTimesCard,
  // It is only ever handed out.
  refund: async () => undefined,
};

/**
 * What becomes of a move that the server does not make, by who waits for it: `here` while they stand at the till, also where
 * the server could not be asked; `gone` where it refuses later. Null: it is tried until it is done.
 */
const endings: Readonly<Record<Waiting, Readonly<Record<'here' | 'gone', PaymentStatus | null>>>> = {
  // Handed out from the list: whoever left small change may have gone already.
  customer: { here: 'returning', gone: 'returning' },
  // Cash goes back from hand to hand, and a correction can be made again.
  staff: { here: 'cancelled', gone: 'returning' },
  nobody: { here: null, gone: null },
};

/** `isAwaited`: its customer still stands at the till. */
export async function book(payment: PendingPayment, isAwaited: boolean): Promise<void> {
  const { purpose } = payment;
  await (bookings[purpose.kind] as (payment: PendingPayment, purpose: Purpose, isAwaited: boolean) => Promise<unknown>)(payment, purpose, isAwaited);
}

/** A sale becomes an order when its payments cover it and none of them is undecided. */
async function bookSale(payment: PendingPayment, saleId: string): Promise<void> {
  const sale = saleInHand(saleId) ?? (await shared(SaleStore).find(saleId));
  if (!sale) return bookOrphan(payment);
  const payments = shared(OpenPayments).ofSale(saleId);
  if (payments.some(isOpen)) return;
  const isCovered = totalsOf(sale, payments).left <= 0;
  if ((isCovered && (await settleSale(sale, payments))) || saleInHand(saleId)) return;
  if (isCovered) await shared(OpenPayments).change(payment.payOrderNo, ({ reason }) => (reason ? null : { reason: '订单保存失败' }));
  else await holdAgain(saleId, 'payments.held_short');
}

/** What was paid for a member's account is credited there. What the server refuses goes back. */
async function bookMove(payment: PendingPayment, { move, waits = 'staff' }: Extract<Purpose, { kind: 'member' }>, isAwaited: boolean): Promise<void> {
  const { payOrderNo, amount, method, transactionId, reason } = payment;
  const open = shared(OpenPayments);
  const remark = [move.remark, transactionId && `交易号: ${transactionId}`, payment.remark].filter(Boolean).join(' | ') || null;
  const paid = amount > 0 && { paidBy: move.paidBy ?? method, remark };
  const answer = await moveMemberMoney({ ...move, ...paid }, payOrderNo);
  if (answer.state === 'done') {
    await database().transaction('book member money', (txn) => open.confirm(txn, [payOrderNo]));
    // Whoever had to leave it undecided hears how it ended.
    if (amount > 0 && reason) tell(S('members.booked_later', { amount: Money.format(amount), card: move.cardNo }), { kind: 'success', topic: 'payment' });
    return open.forgetBooked([payOrderNo]);
  }
  // What a channel has taken waits for the server.
  const isHere = isAwaited && isByHand(payment) && waits !== 'nobody';
  const isRefused = answer.state === 'refused' && (!answer.notAsked || isHere);
  // Points that a sale would have earned are nobody's yet.
  const ending = move.kind === 'earned' ? 'failed' : endings[waits][isHere ? 'here' : 'gone'];
  await open.change(payOrderNo, () => (isRefused ? { message: answer.message, ...(ending && { status: ending }) } : { message: S('members.move_unconfirmed') }));
  if (isRefused && move.kind === 'change') tell(S('members.change_refused', { amount: Money.format(move.amount) }), { kind: 'warning', seconds: 15, topic: 'change' });
}

/** Before money goes back: null when nothing was booked for it, nor will be; otherwise why it has to stay. */
export async function withdrawBooking({ purpose, payOrderNo }: PendingPayment): Promise<string | null> {
  if (purpose.kind === 'timesCard') return withdrawTimesCard(payOrderNo, purpose.sale);
  if (purpose.kind !== 'member') return null;
  const answer = await withdrawMove(purpose.move, payOrderNo);
  if (answer.state === 'done') return null;
  return answer.state === 'refused' ? S('members.move_booked') : answer.message;
}

/** A person has found out what became of a payment from a card: the card waits for it no longer. */
export async function decideBooking({ memberCardNo, payOrderNo }: PendingPayment, hasHappened: boolean): Promise<void> {
  if (memberCardNo) await decideMove(payOrderNo, hasHappened);
}

/** The same of giving it back. */
export const decideRefund = (payment: PendingPayment, hasHappened: boolean): Promise<void> => decideBooking({ ...payment, payOrderNo: refundNoOf(payment) }, hasHappened);

/** A sale that was set aside still waits for its money after a minute: its customer may be near. */
export function tellUndecided(payment: PendingPayment | undefined): void {
  if (payment?.status === 'pending' && payment.purpose.kind === 'sale' && !saleInHand(payment.purpose.saleId)) tell(S('cashier.payment_undecided'), { kind: 'warning', topic: 'payment' });
}

/** Money that was waited for does not come, or is not wanted any more: then it can still come, and goes back. */
export async function bookNothing({ purpose, status }: PendingPayment): Promise<void> {
  if (purpose.kind === 'sale') await holdAgain(purpose.saleId, status === 'returning' ? 'payments.held_undone' : 'cashier.pending_order_failed');
}

/** What was set aside and has no money to wait for is held again, to be paid otherwise. */
async function holdAgain(saleId: string, why: TextKey): Promise<void> {
  if (await shared(SaleStore).holdAgain(saleId)) tell(S(why), { kind: why === 'cashier.pending_order_failed' ? 'error' : 'warning', topic: 'payment' });
}

/** After a start: sales that were set aside in the very moment in which their money was refused. */
export async function holdForgotten(): Promise<void> {
  for (const id of await shared(SaleStore).aside()) if (!shared(OpenPayments).ofSale(id).length) await holdAgain(id, 'cashier.pending_order_failed');
}

/** Its sale has left the till: as an order that holds it, or else somebody has to give the money back. */
async function bookOrphan({ payOrderNo, amount }: PendingPayment): Promise<void> {
  const open = shared(OpenPayments);
  const [held] = await database().query('SELECT 1 FROM payment_records WHERE pay_order_no = ? LIMIT 1', [payOrderNo]);
  if (held) return void (await open.change(payOrderNo, () => ({ status: 'confirmed' })));
  const told = await open.change(payOrderNo, ({ reason, message }) => (message === withoutSale ? null : { reason: reason || '订单保存失败', message: withoutSale }));
  if (told) tell(S('cashier.payment_without_sale', { amount: Money.format(amount) }), { kind: 'warning', seconds: 20, topic: 'payment' });
}

const withoutSale = '没有对应的订单';

/** Kept like any other sale, so that it becomes an order once. */
async function bookGoods(payment: PendingPayment, { cartItems }: Extract<Purpose, { kind: 'goods' }>): Promise<void> {
  const sale = saleOfGoods(payment, cartItems);
  await shared(SaleStore).save(sale, 'aside');
  await settleSale(sale, [payment]);
}

function saleOfGoods(payment: PendingPayment, cartItems: string): Sale {
  let lines: CartItem[] = [];
  try {
    lines = readList(parseJson(cartItems), CartItem.fromJson, '购物车商品');
  } catch (error) {
    debugLog(`⚠️ 解析购物车数据失败: ${String(error)}`);
  }
  return { ...Sale.begin('touch'), id: payment.payOrderNo, lines, amount: payment.amount };
}
