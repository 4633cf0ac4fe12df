import { currentId, database } from '../../../database/database-helper';
import type { Values } from '../../../database/executor';
import { S } from '../../../l10n/localization-service';
import { Order, OrderItem } from '../../../models/order';
import { countedAs, orderColumns } from '../../../models/payment-methods';
import type { PendingPayment, TimesCardSale } from '../../../models/payment-record';
import { integer, text } from '../../../models/read-json';
import { objectOf } from '../../../utils/json';
import { shared } from '../../../utils/registry';
import { OrderService } from '../../orders/order-service';
import { isByHand, OpenPayments } from '../../payments/open-payments';
import { AuthService } from '../../session/auth-service';
import { tell } from '../../shell/notices';
import { isLost } from '../../sync/send-change';
import { getMemberById } from '../member-lookups';
import { askMembers, memberScript } from '../server-member';
import { cardOnServer } from './card-on-server';

type Answer =
  /** With the server's number of the card, where it tells it. */
  | { state: 'sold'; id: number | null }
  | { state: 'refused'; message: string; /** Nobody has looked at it: it may be taken another time. */ notAsked: boolean }
  | { state: 'unknown' };

/** What was paid for a times card: first the server's card, then the order. What the server refuses goes back. */
export async function bookTimesCard(payment: PendingPayment, { sale }: { sale: TimesCardSale }, isAwaited: boolean): Promise<void> {
  const { payOrderNo } = payment;
  const answer = await addCard(payOrderNo, sale);
  if (answer.state === 'sold') return store(payment, sale, answer.id);
  // While its customer waits, cash goes back from hand to hand.
  const isInHand = isAwaited && isByHand(payment);
  const isOver = answer.state === 'refused' && (!answer.notAsked || isInHand);
  await shared(OpenPayments).change(payOrderNo, () => (isOver ? { message: answer.message, status: isInHand ? 'cancelled' : 'returning' } : { message: S('times_cards.unconfirmed') }));
}

/** Before money goes back: null where there is no card for it, nor will be; otherwise why it has to stay. */
export async function withdrawTimesCard(payOrderNo: string, sale: TimesCardSale): Promise<string | null> {
  if (sale.askedAt === null) return null;
  const card = await findCard(payOrderNo, sale);
  if (card) return S('times_cards.already_sold');
  return card === null && isLost(sale.askedAt) ? null : S('times_cards.unconfirmed');
}

/** Undefined where nobody can say. */
const findCard = (cardNo: string, sale: TimesCardSale) => cardOnServer(sale, ({ card_no, card_code }) => text(card_no ?? card_code) === cardNo).catch(() => undefined);

/** The same request under the same number, however often it is sent: a card that is there already has been sold. */
async function addCard(cardNo: string, sale: TimesCardSale): Promise<Answer> {
  const note = (askedAt: number | null) => shared(OpenPayments).change(cardNo, () => ({ purpose: { kind: 'timesCard', sale: { ...sale, askedAt } } }));
  // On disk before the request leaves. Another merchant may have come.
  if (!(await note(Date.now()))) return { state: 'unknown' };
  const { verdict, body, message } = await askMembers({
    method: 'POST',
    path: memberScript,
    query: { merchant_id: database().currentMerchantIdStr ?? '', action: 'add_member_times_card' },
    body: cardRow(cardNo, sale),
    idempotencyKey: cardNo,
    timeouts: { send: 10_000, receive: 10_000 },
  });
  if (verdict === 'accepted' || (verdict === 'refused' && message.includes('已存在'))) {
    return { state: 'sold', id: integer(objectOf(body.data)?.id) ?? integer((await findCard(cardNo, sale))?.id) };
  }
  if (verdict === 'unclear') return { state: 'unknown' };
  await note(sale.askedAt);
  const refused = { state: 'refused', message: message || S('times_cards.sale_refused'), notAsked: verdict !== 'refused' } as const;
  if (sale.askedAt === null) return refused;
  // This refusal says nothing of an earlier request.
  const card = await findCard(cardNo, sale);
  if (card) return { state: 'sold', id: integer(card.id) };
  return card === null && isLost(sale.askedAt) ? refused : { state: 'unknown' };
}

const cardRow = (cardNo: string, { memberId, templateId, times, soldAt, expiresAt }: TimesCardSale): Values => ({
  merchant_id: database().currentMerchantIdInt,
  member_id: currentId('members', memberId),
  times_card_id: currentId('member_times_card_config', templateId),
  card_no: cardNo,
  remaining_times: times,
  purchase_date: soldAt,
  ...(expiresAt !== null && { expire_date: expiresAt }),
  daily_used_count: 0,
  status: 'active',
  created_at: soldAt,
  updated_at: soldAt,
});

/** Card, order and the end of the payment: all of them, or it is tried again. */
async function store(payment: PendingPayment, sale: TimesCardSale, id: number | null): Promise<void> {
  const { payOrderNo, amount, reason } = payment;
  const open = shared(OpenPayments);
  await shared(OrderService).addOrder(await orderOf(payment, sale), amount > 0 ? [payment] : [], async (txn) => {
    await open.confirm(txn, [payOrderNo]);
    // A download can have brought it already.
    const [known] = await txn.query('SELECT id FROM member_times_cards WHERE card_no = ? LIMIT 1', [payOrderNo]);
    if (!known) await txn.insert('member_times_cards', { ...(id !== null && { id }), ...cardRow(payOrderNo, sale), total_times: sale.times }, 'ignore');
  });
  open.forgetBooked([payOrderNo]);
  // Whoever had to leave it undecided hears how it ended.
  if (reason) tell(S('times_cards.sold_later', { name: sale.cardName }), { kind: 'success', topic: 'payment' });
}

/** Its line names no product: the template's number would be that of some goods. */
async function orderOf({ payOrderNo, amount, method, channel, transactionId, sxfUuid, remark }: PendingPayment, { memberId, memberNo, templateId, cardName }: TimesCardSale): Promise<Order> {
  const member = await getMemberById(currentId('members', memberId));
  const { operatorNumber, currentEmployeeName } = shared(AuthService);
  const counted = countedAs(method);
  return Order.create({
    orderNo: payOrderNo,
    merchantId: database().currentMerchantIdInt,
    memberId,
    memberNo,
    memberName: member?.name ?? null,
    memberPhone: member?.phone ?? null,
    totalAmount: amount,
    finalAmount: amount,
    paidAmount: amount,
    paymentMethod: method,
    status: 'paid',
    items: [OrderItem.create({ productId: 0, productName: cardName, price: amount, quantity: 1, subtotal: amount, barcode: `TC${currentId('member_times_card_config', templateId)}`, unit: '张', paidAmount: amount })],
    remarks: [`购买次卡: ${cardName}`, remark].filter(Boolean).join('，'),
    employeeId: operatorNumber,
    employeeName: currentEmployeeName ?? '系统',
    ...(counted && { [orderColumns[counted].field]: amount }),
    paymentChannel: channel,
    transactionId,
    sxfUuid,
  });
}
