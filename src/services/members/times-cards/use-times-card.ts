/*
 * Takes one use off a times card, at the server and in the local database, together with the goods
 * it covers. spendTimesCard refuses an unusable card or an offline till, then packs the use into a
 * numbered change for sendChange. The rules registered under changeRules.useTimesCard serve that
 * kind of change: they look at the card on the server, send the request, tell from two looks
 * whether it took effect, and book the result. They read the use back from the data of the change,
 * so that data must identify the card, the member and the product by itself.
 */
import { currentId, database } from '../../../database/database-helper';
import type { Executor } from '../../../database/executor';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { MemberTimesCard } from '../../../models/member-times-card';
import { integer, text } from '../../../models/read-json';
import { type CoveredProduct, coveredProducts } from '../../../models/times-card-template';
import { debugLog } from '../../../utils/debug-logger';
import type { JsonObject } from '../../../utils/json';
import { localTimeText } from '../../../utils/local-time';
import { shared } from '../../../utils/registry';
import { Shelves } from '../../orders/sell-stock';
import { changeRules, type ServerChange } from '../../sync/change-rules';
import { NetworkManager } from '../../sync/network-manager';
import { sendChange } from '../../sync/send-change';
import { roundStock } from '../../sync/unsent-stock';
import { getMemberById } from '../member-lookups';
import { timesCardsOf } from '../member-records';
import { newMoveNo } from '../money/member-figures';
import { askMembers } from '../server-member';
import { type CardOwner, cardOnServer } from './card-on-server';

interface Use extends CardOwner {
  cardId: number;
  cardNo: string | null;
  cardName: string;
  /** The first that the card covers, by which the server knows the use; each use takes all of them from the shelves. */
  productId: number;
  productName: string;
}

export type UseOutcome =
  /** `isEarlier`: it was the last attempt that has succeeded; this one took nothing. */
  | { state: 'done'; no: string; remaining: number; isEarlier: boolean }
  | { state: 'refused' | 'unknown'; message: string };

/** Takes one use off a member's card, here and at the server, with the goods that it covers. */
export async function spendTimesCard({ id, memberNo }: Pick<Member, 'id' | 'memberNo'>, card: MemberTimesCard): Promise<UseOutcome> {
  // This check and the next come before a number is drawn, so a refusal here sends and writes
  // nothing.
  if (!MemberTimesCard.isUsable(card)) return { state: 'refused', message: S('times_cards.not_usable', { status: MemberTimesCard.statusText(card) }) };
  if (!shared(NetworkManager).isOnline) return { state: 'refused', message: S('times_cards.use_offline') };
  const { cardName, cardCode: cardNo } = card;
  const [first] = coveredProducts(card.applicableProducts);
  // A card that covers no product goes out with product id 0 and its own name; an empty product
  // name falls back to the card's name too.
  const use: Use = { memberId: id!, memberNo, cardId: card.id!, cardNo, cardName, productId: first?.id ?? 0, productName: first?.name || cardName };
  const no = newMoveNo('TC');
  const outcome = await sendChange({ no, kind: 'useTimesCard', data: { ...use } });
  if (outcome.state !== 'done') return outcome;
  // The server's count wins. Without one, the count of the card passed in is lowered by one, so 5
  // becomes 4.
  return { state: 'done', no, remaining: integer(outcome.data.remaining_times) ?? card.remainingTimes - 1, isEarlier: outcome.isEarlier ?? false };
}

/** Whose card an earlier attempt was for, to try it anew; null where one of them is gone. */
export async function triedCard(change: ServerChange): Promise<{ member: Member; card: MemberTimesCard } | null> {
  const member = await getMemberById(currentId('members', detailsOf(change).memberId));
  const card = member && (await timesCardsOf(member)).find(({ id }) => id === cardIdOf(change));
  return member && card ? { member, card } : null;
}

const detailsOf = ({ data }: ServerChange): Use => data as unknown as Use;
const cardIdOf = (change: ServerChange): number => currentId('member_times_cards', detailsOf(change).cardId);
/**
 * A missing count reads as 0, so obstacle refuses a card whose uses the server does not tell.
 */
const usesLeft = ({ remaining_times }: JsonObject): number => integer(remaining_times) ?? 0;

changeRules.useTimesCard = {
  target: (change) => String(detailsOf(change).cardNo ?? cardIdOf(change)),
  name: (change) => S('sync.change_of_times_card', { name: detailsOf(change).cardName }),
  isAwaited: true,
  async look(change) {
    const { cardNo } = detailsOf(change);
    // With a card number the match goes by number alone, card_no before card_code; ids are
    // compared only for a card that has none.
    const card = await cardOnServer(detailsOf(change), ({ id, card_no, card_code }) => (cardNo ? text(card_no ?? card_code) === cardNo : integer(id) === cardIdOf(change)));
    if (!card) throw new Error(S('times_cards.card_unknown'));
    return { id: card.id, remaining_times: card.remaining_times, status: card.status };
  },
  obstacle: (before) => (usesLeft(before) > 0 ? null : { refusal: S('times_cards.not_usable', { status: S('times_cards.used_up') }) }),
  send(change) {
    const { memberId, productId, productName } = detailsOf(change);
    const fields = {
      member_times_card_id: cardIdOf(change),
      member_id: currentId('members', memberId),
      product_id: currentId('products', productId),
      product_name: productName,
      times_used: 1,
      order_no: change.no,
    };
    // The number of the change travels both as order_no and as idempotency key, so a repeated
    // request carries the same mark as the first.
    return askMembers({
      method: 'POST',
      path: '/backend/miniprogram/api/member_join.php',
      query: { merchant_id: database().currentMerchantIdStr ?? '', action: 'useTimesCard' },
      multipart: Object.entries(fields).map(([name, value]) => ({ name, text: String(value) })),
      idempotencyKey: change.no,
      timeouts: { send: 5000, receive: 5000 },
    });
  },
  // Five uses before and four now mean that it happened, five and five that it did not. A drop of
  // two, or a rise, proves neither and gives null.
  hasHappened(before, now) {
    const taken = usesLeft(before) - usesLeft(now);
    // Another till may have used the same card.
    return taken === 1 ? true : taken === 0 ? false : null;
  },
  async book(txn, change, now) {
    const { memberId, productId, productName } = detailsOf(change);
    const cardId = cardIdOf(change);
    // The products of the card's kind go before those stored on the card, which serve when the
    // kind is gone or lists none. A card_config_id of 0 counts as unset, and times_card_id then
    // names the kind.
    const [row] = await txn.query(
      `SELECT card.remaining_times, COALESCE(NULLIF(kind.applicable_products, ''), card.applicable_products) AS products
       FROM member_times_cards card LEFT JOIN member_times_card_config kind ON kind.id = COALESCE(NULLIF(card.card_config_id, 0), card.times_card_id) WHERE card.id = ?`,
      [cardId],
    );
    // Without a count from the server the stored one falls by one but stops at 0, so 3 becomes 2
    // and 0 stays 0.
    const remaining = integer(now.remaining_times) ?? Math.max(0, (integer(row?.remaining_times) ?? 0) - 1);
    const time = localTimeText();
    await txn.update('member_times_cards', { remaining_times: remaining, status: text(now.status) ?? (remaining > 0 ? 'active' : 'inactive'), last_used_date: time }, 'id = ?', [cardId]);
    const use = { merchant_id: database().currentMerchantIdInt, member_id: currentId('members', memberId), member_times_card_id: cardId, product_id: currentId('products', productId), product_name: productName };
    // The order_no here equals the one sent to the server and the reference_no of the stock
    // records, which ties the three together.
    await txn.insert('times_card_consumption', { ...use, order_no: change.no, consumption_date: time, times_used: 1, created_at: time });
    await takeFromShelves(txn, coveredProducts(row?.products), change.no);
  },
};

/** What the customer takes home. The server moves its stock by the records of it. */
async function takeFromShelves(txn: Executor, products: readonly CoveredProduct[], referenceNo: string): Promise<void> {
  const merchantId = database().currentMerchantIdInt ?? 0;
  // Products without an id cannot be found on the shelves and are left out. The ids are translated
  // before loading, so that the lookups in byId below use the same ones.
  const covered = products.flatMap(({ id, ...rest }) => (id === null ? [] : { ...rest, id: currentId('products', id) }));
  const shelves = await Shelves.load(txn, merchantId, covered.map(({ id }) => id));
  for (const { id, name, quantity } of covered) {
    const product = shelves.byId.get(id);
    // A missing product is logged and passed over: the use is already booked in this transaction,
    // and the other goods still have to leave the shelves.
    if (!product) debugLog(`⚠️ 商品不存在，跳过库存冲减: ${name} (ID: ${id})`);
    else shelves.moveAlone(product, -quantity, 'times_card');
  }
  await txn.batch(shelves.changes());
  for (const { productId, productName, barcode, change, stockAfter } of shelves.movements) {
    // The stock before is worked out backwards: 7 left after a change of -3 means 10 before.
    // Rounding removes the tail that subtracting fractional quantities can leave.
    const stock = { stock_before: roundStock(stockAfter - change), stock_after: stockAfter, quantity_change: change };
    const record = { merchant_id: merchantId, product_id: productId, product_name: productName || '未知商品', barcode, record_type: 'pos_sales', business_type: 'pos', ...stock, reference_no: referenceNo, remark: '次卡消费扣减', operator_id: 0, created_at: localTimeText() };
    const id = await txn.insert('stock_records', record);
    // The upload is queued through the same executor as the record, so both belong to one
    // transaction.
    await database().addToSyncQueue('stock_records', id, 'INSERT', { ...record, id, local_id: id }, { executor: txn, isNew: true });
  }
}
