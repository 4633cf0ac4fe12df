/*
 * Sells, uses and refunds times cards through the real services while a demo server answers, fails
 * or loses requests as told. The tests then compare the local database, the server's records and
 * the list of open payments. One number made in the test serves as payment, order and card number,
 * so look-ups on both sides go by it. Faults are tied to a single server action, which lets the
 * payment itself go through while the making or using of the card fails.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Control, Fault } from '../../../../demo/control';
import { speakChinese } from '../../../../test/chinese';
import { download, openShop, upload } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import type { Member } from '../../../models/member';
import { shared } from '../../../utils/registry';
import { getOrderByNo } from '../../orders/order-queries';
import { RefundService } from '../../orders/refunds/refunds';
import { OpenPayments } from '../../payments/open-payments';
import { PendingPaymentService } from '../../payments/pending-payment-service';
import { NetworkManager } from '../../sync/network-manager';
import { getMembers } from '../member-lookups';
import { timesCardsOf } from '../member-records';
import { newMoveNo } from '../money/member-figures';
import { TimesCardConfigService } from './times-card-config-service';
import { TimesCardConsumptionService } from './times-card-consumption-service';

// Only the later waits are replaced; the rest of the module stays real. Short waits let an open
// payment be tried again while a poll is still running.
vi.mock('../../payments/channel-times', async (load) => ({ ...(await load<object>()), laterWaits: Array.from({ length: 100 }, () => 0.05) }));

let control: Control;
let member: Member;

// The download has to come before a member is picked, since getMembers supplies the member from
// it. The connection is checked because a sale is refused while the till counts as offline.
beforeEach(async () => {
  control = await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  // Enough balance for the tests that pay from it.
  member = (await getMembers(1, 50)).members.find(({ balance }) => balance > 100)!;
});

/**
 * Sells the first active template and hands back the number, by which the card and its order are
 * found later.
 */
async function sell(method: 'balance' | 'cash') {
  const [template] = await shared(TimesCardConfigService).getActiveTimesCardTemplates();
  const no = newMoveNo('TC');
  const outcome = await shared(TimesCardConsumptionService).purchaseTimesCard({ member, template: template!, method }, no);
  return { no, outcome, price: template!.salePrice };
}

/**
 * Read from the server's own record, so it shows what was really taken and not what the till
 * believes.
 */
const balanceAtServer = (): number => Number(control.shop().records('members').find({ member_no: member.memberNo })!.total_balance);
const cardAtServer = (card_no: string) => control.shop().records('member_times_cards').find({ card_no });
const cardHere = async (no: string) => (await timesCardsOf(member)).find(({ cardCode }) => cardCode === no);

// Each row names the trouble, the fault, how many requests it hits and the way of paying. After
// that many failures the next attempt gets through.
test.each<[string, Fault | null, number, 'balance' | 'cash']>([
  ['no trouble', null, 0, 'cash'],
  ['a lost answer', 'lose-answer', 1, 'balance'],
  ['lost requests', 'drop', 2, 'balance'],
  ['a busy server', { status: 429 }, 2, 'balance'],
])('with %s a card is paid, made and booked once', async (_name, fault, times, method) => {
  if (fault) control.fail(fault, { action: 'add_member_times_card', times });
  const before = balanceAtServer();
  const { no, price } = await sell(method);
  // The sale may still be open when sell returns. The list is empty only once the card and order
  // are stored and the payment is forgotten.
  await expect.poll(() => shared(OpenPayments).payments).toEqual([]);
  // The local row bears the server's id, even where the first answer was lost.
  expect(await cardHere(no)).toMatchObject({ id: cardAtServer(no)!.id, remainingTimes: 30, totalTimes: 30, expiryDate: cardAtServer(no)!.expire_date });
  expect(await getOrderByNo(no)).toMatchObject({ finalAmount: price, paymentMethod: method, items: [{ productId: 0, quantity: 1 }] });
  // However often the request was sent, it took effect once, and the price left the balance once;
  // cash leaves the balance alone.
  expect([control.timesApplied('add_member_times_card'), before - balanceAtServer()]).toEqual([1, method === 'balance' ? price : 0]);
});

test.each(['balance', 'cash'] as const)('a card that the server refuses costs nothing: %s goes back', async (method) => {
  const before = balanceAtServer();
  // An answer with success false is a real refusal, unlike a lost or busy one, so the sale ends
  // instead of being tried again.
  control.fail({ status: 200, body: { success: false, message: '次卡已停售' } }, { action: 'add_member_times_card' });
  const { no, outcome } = await sell(method);
  expect(outcome).toEqual({ state: 'refused', message: '次卡已停售' });
  // Money in hand is cancelled at once while the customer waits; other payments pass through
  // "returning" first, hence the poll.
  await expect.poll(() => shared(OpenPayments).payments.map(({ status }) => status)).toEqual(['cancelled']);
  expect([await cardHere(no), await getOrderByNo(no), balanceAtServer()]).toEqual([undefined, null, before]);
});

test('money does not go back for a card that the server has made, though it never said so', async () => {
  control.fail('lose-answer', { action: 'add_member_times_card' });
  const { no, outcome } = await sell('balance');
  expect(outcome.state).toBe('open');
  // The time of asking was noted before the request left, and the server has a card under this
  // number. That gives withdrawTimesCard its reason to keep the money.
  expect(await shared(PendingPaymentService).undo(no)).toBe(false);
  // With the fault gone, the next attempt finds the card already there and books it.
  control.heal();
  await expect.poll(() => cardHere(no)).toMatchObject({ remainingTimes: 30 });
  expect(control.requests.filter(({ action }) => action === 'adjust_principal_balance')).toEqual([]);
});

test('a template that was made a moment ago is uploaded before its card is sold', async () => {
  const templates = shared(TimesCardConfigService);
  const id = await templates.addTimesCardTemplate({ cardName: '洗车卡', totalTimes: 5, salePrice: 19.9 });
  const template = (await templates.getActiveTimesCardTemplates()).find((other) => other.id === id)!;
  const no = newMoveNo('TC');
  expect(await shared(TimesCardConsumptionService).purchaseTimesCard({ member, template, method: 'cash' }, no)).toEqual({ state: 'done' });
  // The template is looked up by name, as its number at the server need not be the one given here.
  // Five times and no bonus make 5.
  expect(cardAtServer(no)).toMatchObject({ times_card_id: control.shop().records('member_times_card_config').find({ card_name: '洗车卡' })!.id, remaining_times: 5 });
});

test('a use whose answer is lost is taken once, with the goods that it covers, here and at the server', async () => {
  const { no } = await sell('cash');
  const product = control.shop().records('products').find({ product_name: '原味馕' })!;
  // Sets the stock here apart from the server's, so that the two can be told apart after the
  // upload.
  await database().update('products', { current_stock: 2.5 }, 'id = ?', [product.id]);
  const stockThere = Number(product.current_stock);
  control.fail('lose-answer', { action: 'useTimesCard', times: 1 });
  // Out of 30 uses, 29 must remain; a repeat that counted twice would leave 28.
  expect(await shared(TimesCardConsumptionService).useTimesCard(member, (await cardHere(no))!)).toMatchObject({ state: 'done', remaining: 29 });
  expect([(await cardHere(no))!.remainingTimes, cardAtServer(no)!.remaining_times]).toEqual([29, 29]);
  expect(await database().query('SELECT current_stock FROM products WHERE id = ?', [product.id])).toEqual([{ current_stock: 1.5 }]);
  await upload();
  // The server's own stock falls by one, which shows that the difference is uploaded and not the
  // 1.5 that remains here.
  expect(control.shop().records('products').get(product.id)!.current_stock).toBe(stockThere - 1);
});

test('a card whose number the server tells in figures can be used', async () => {
  const cards = control.shop().records('member_times_cards');
  // The card number is a number here, not text, while cardHere compares strictly with a string.
  // The test passes only if it is turned into text on the way in.
  cards.add({ member_id: member.id, times_card_id: control.shop().records('member_times_card_config').all()[0]!.id, card_no: 88001234, remaining_times: 5, status: 'active' });
  await download();
  expect(await shared(TimesCardConsumptionService).useTimesCard(member, (await cardHere('88001234'))!)).toMatchObject({ state: 'done', remaining: 4 });
});

test('a card whose price was refunded can no longer be used, on any till', async () => {
  const { no } = await sell('balance');
  const before = balanceAtServer();
  // The order's line has product number 0, by which endReturnedCard knows a times card; it then
  // finds the card by the order's number.
  expect(await shared(RefundService).refund((await getOrderByNo(no))!, { type: 'full', lines: [], inCash: false })).toMatchObject({ state: 'completed' });
  expect(balanceAtServer()).toBeGreaterThan(before);
  speakChinese();
  // Refused here before the upload below; the upload then carries the inactive status to the
  // server for other tills.
  expect(await shared(TimesCardConsumptionService).useTimesCard(member, (await cardHere(no))!)).toEqual({ state: 'refused', message: expect.stringContaining('已退款') });
  await upload();
  expect(cardAtServer(no)).toMatchObject({ status: 'inactive' });
});
