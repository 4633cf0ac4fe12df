/*
 * Runs refunds from the sale to their booked end against a demo server and demo payment channels,
 * to see where the money ends up when members change, answers get lost or a session ends.
 * `openTill` brings up a shop and hands out `sell`, which sells one piece; a test then disturbs
 * the server side, refunds the order and, where the refund stops, often decides about the step it
 * stopped at. Results are read on both sides, in the till's own tables and in the server's members
 * and trades. Where members change hands, an upload goes before the change and a download after
 * it, so that both sides know of it.
 */
import { expect, test, vi } from 'vitest';
import type { Control } from '../../../../demo/control';
import { demoCashier } from '../../../../demo/logins';
import type { DemoChannel } from '../../../../demo/payment-channels/accounts';
import type { Fields } from '../../../../demo/records';
import { download, openShop, upload } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import type { Order } from '../../../models/order';
import { shared } from '../../../utils/registry';
import { addPiece } from '../../cart/cart-lines';
import { chooseMember } from '../../cart/choose-member';
import { SaleService } from '../../cart/sale-service';
import { ProductCatalogue } from '../../products/search/product-catalogue';
import { payByCode, payFor } from '../../checkout/pay-sale';
import { getMemberByCardNo } from '../../members/member-lookups';
import { recordRepaymentByNo } from '../../members/money/repayment';
import { PaymentConfigService } from '../../payments/payment-config-service';
import { AuthService } from '../../session/auth-service';
import { Notices } from '../../shell/notices';
import { NetworkManager } from '../../sync/network-manager';
import { getOrderByNo } from '../order-queries';
import { type RefundOutcome, RefundService } from './refunds';

// Waits are in seconds: a refund that goes on with nobody waiting is tried again after 50 ms, up
// to 100 times, which makes about five seconds before it gives in. The rest of the module stays as
// it is.
vi.mock('../../payments/channel-times', async (load) => ({ ...(await load<object>()), laterWaits: Array.from({ length: 100 }, () => 0.05), refundWaits: { zhangyin: [0.05] } }));

const payingCode = '134567890123456781';
const all = { type: 'full', lines: [], inCash: false } as const;
const refund = (order: Order): Promise<RefundOutcome> => shared(RefundService).refund(order, all);
/**
 * Reads the whole table, so a test with one refund expects a list of one.
 */
const statuses = async () => (await database().query('SELECT refund_status FROM refunds')).map(({ refund_status }) => refund_status);
const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/**
 * The two outcomes that name the step a person has to decide about. A cast to it proves nothing at
 * run time, so the tests check `state` as well.
 */
type Stopped = Extract<RefundOutcome, { state: 'refused' | 'open' }>;

/**
 * The order matters: the channel is switched on at the server before the till fetches its
 * settings, and the goods are downloaded before the catalogue loads them.
 */
async function openTill(channel: DemoChannel = 'leshua') {
  const control = await openShop();
  control.enablePaymentChannels([channel]);
  await shared(PaymentConfigService).refreshConfig();
  await download();
  await shared(NetworkManager).checkConnection();
  await shared(ProductCatalogue).load();
  const till = shared(SaleService);
  // Dearer than 3 yuan, so that something is left to pay after one yuan by code, and to repay when
  // one yuan stays owed.
  const product = shared(ProductCatalogue).products.find(({ isWeighed, stock, price }) => isWeighed !== 1 && stock > 50 && price > 3)!;
  // Looks the member up anew at each call, so a test sees balance and debt as the server has them
  // by then. It takes the first with more than 100 on the account: a test that brings them below
  // that, or removes them, would no longer get the same person.
  const member = () => control.shop().records('members').all().find(({ total_balance }) => Number(total_balance) > 100)!;
  const cardNo = String(member().member_no);
  /** One piece, paid by code or from the member's account. `before`: who has paid one yuan of it by then. */
  const sell = async (method: 'code' | 'balance' | 'credit', before?: string): Promise<Order> => {
    till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product) }));
    if (method !== 'code') await chooseMember(till, (await getMemberByCardNo(cardNo))!);
    if (before) await payByCode(till, before, 'till', 100);
    expect(await (method === 'code' ? payByCode(till, payingCode, 'till') : payFor(till, { method, memberCardNo: cardNo }))).toEqual({ state: 'settled' });
    // Read back from the database, because a refund goes by the order's id.
    return (await getOrderByNo(till.lastOrder!.orderNo))!;
  };
  return { control, member, cardNo, sell };
}

/**
 * In cents, one entry for each trade of the channel, 0 where nothing went back.
 */
const returned = (control: Control): unknown[] => control.trades().map(({ refunded }) => refunded);

// With a price of 5 yuan and a debt of 1, 4 are repaid. The refund is refused at first and leaves
// the debt at 1; the decision for cash reads that debt from the server, 4 are handed out and the
// last yuan is struck off. With a debt of 0 the whole price is handed out.
test.each([0, 1])('goods bought on credit are refunded in cash as far as they were paid for since: all but %d yuan', async (debt) => {
  const { member, cardNo, sell } = await openTill();
  const order = await sell('credit');
  const repaid = order.finalAmount - debt;
  await recordRepaymentByNo(repaid, cardNo, 'cash', '');
  const outcome = (await refund(order)) as Stopped;
  expect([outcome.state, member().debt]).toEqual(['refused', debt]);
  expect(await shared(RefundService).decide(outcome.refund, outcome.step, 'cash')).toMatchObject({ state: 'completed', cash: repaid, refund: { method: 'cash' } });
  expect(member().debt).toBe(0);
});

test.each(['balance', 'credit'] as const)('what was paid by %s goes back to whoever bought, though somebody else has their old card number by now', async (method) => {
  const { control, member, cardNo, sell } = await openTill();
  const before = member();
  // A missing debt counts as 0, or a member who never owed would differ from one who owes nothing
  // any more.
  const figures = ({ total_balance, debt }: Fields) => ({ total_balance, debt: Number(debt ?? 0) });
  const order = await sell(method);
  await upload();
  const members = control.shop().records('members');
  members.change(member(), { member_no: 'NEW1', phone: '13700002222' });
  // With a balance of 0 and a debt of 50, a refund to the wrong person would show either way: the
  // one would rise or the other fall.
  const newcomer = members.add({ member_no: cardNo, phone: '13700001111', member_name: '新会员', total_balance: 0, debt: 50, status: 1 });
  await download();
  expect(await refund(order)).toMatchObject({ state: 'completed', cash: 0 });
  // Looked up by id, as the old card number now leads to the newcomer.
  expect([before, newcomer].map(({ id }) => figures(members.get(id)!))).toEqual([figures(before), { total_balance: 0, debt: 50 }]);
});

test('an order from the internet, which numbers members otherwise, gives back to the member with its phone', async () => {
  const { control, member } = await openTill();
  const members = control.shop().records('members');
  // The order carries the id of one member and the phone of another. Were the id followed, the 7
  // yuan would land with `numbered`, which is why both balances are watched.
  const [buyer, numbered] = [member(), members.all().at(-1)!];
  const balances = () => [buyer, numbered].map(({ id }) => Number(members.get(id)!.total_balance));
  const [paid, other] = balances();
  const bought = { merchant_id: 100001, order_no: 'M1', order_type: 'miniprogram', member_id: numbered.id, member_phone: String(buyer.phone), payment_status: 'paid', payment_method: 'balance' };
  await database().insert('orders', { ...bought, original_amount: 7, final_amount: 7, paid_amount: 7, member_card_amount: 7 });
  expect(await refund((await getOrderByNo('M1'))!)).toMatchObject({ state: 'completed', cash: 0 });
  expect(balances()).toEqual([paid! + 7, other]);
});

// What came from the balance was real money and is handed out in full. Goods on credit were not
// paid for, so that part is marked as returned and the cash stays 0.
test.each([['balance', 'cash'], ['credit', 'returned']] as const)('the goods of a member who is gone come back: what they paid by %s goes to nobody who has their card by now', async (method, how) => {
  const { control, member, cardNo, sell } = await openTill();
  const order = await sell(method);
  await upload();
  const members = control.shop().records('members');
  members.remove(member());
  const newcomer = members.add({ member_no: cardNo, phone: '13700001111', member_name: '新会员', total_balance: 0, debt: 50, status: 1 });
  await download();
  const outcome = (await refund(order)) as Stopped;
  expect(outcome).toMatchObject({ state: 'refused', message: expect.stringContaining('no_card') });
  expect(await shared(RefundService).decide(outcome.refund, outcome.step, how)).toMatchObject({ state: 'completed', cash: how === 'cash' ? order.finalAmount : 0 });
  expect(members.get(newcomer.id)).toMatchObject({ total_balance: 0, debt: 50 });
});

test('a card can pay again once a person has found out what became of a refund to it', async () => {
  const { control, member, sell } = await openTill();
  const order = await sell('balance');
  // The server has no history, and another till changes the balance in the same moment: nothing tells any more whether the refund arrived.
  control.fail({ status: 200, body: { success: false, message: '未知操作' } }, { action: 'get_balance_details' });
  // The condition does the damage itself: it sets the balance to 500 and answers yes, so the new
  // balance says nothing about the refund.
  const interfere = () => !!control.shop().records('members').change(member(), { principal_balance: 500, total_balance: 500 });
  control.fail('lose-answer', { action: 'adjust_principal_balance', times: 1, when: interfere });
  const outcome = (await refund(order)) as Stopped;
  expect(outcome.state).toBe('open');
  expect(await shared(RefundService).decide(outcome.refund, outcome.step, 'returned')).toMatchObject({ state: 'completed', cash: 0 });
  // `sell` expects the payment to settle, so this line is the proof: the decision was also passed
  // on to `decideMove`, and the card is free again.
  await sell('balance');
});

test('no cash is handed out for a part that has gone back meanwhile, where the channel can tell', async () => {
  const { control, sell } = await openTill('zhangyin');
  const order = await sell('code');
  control.fail('lose-answer', { when: ({ path }) => path.endsWith('openRefund.json'), times: 1 });
  const outcome = (await refund(order)) as Stopped;
  expect([outcome.state, returned(control)]).toEqual(['open', [order.finalAmount * 100]]);
  // Before cash is noted, `decide` asks the channel through `queryRefund`. The money has gone
  // back, so the refund just goes on under the same number, with nothing to hand out.
  expect(await shared(RefundService).decide(outcome.refund, outcome.step, 'cash')).toMatchObject({ state: 'completed', cash: 0 });
  expect(returned(control)).toEqual([order.finalAmount * 100]);
});

test('a part that its channel is still carrying out is asked about after a restart, while the rest waits for a cashier', async () => {
  const { control, sell } = await openTill('zhangyin');
  // Two payments: one yuan by code, the rest from the account. The channel accepts its part and is
  // still busy with it, while the account refuses, so the refund stays pending.
  const order = await sell('balance', '134567890123456786');
  control.hesitation = 500;
  control.fail({ status: 200, body: { success: false, message: '会员已冻结' } }, { action: 'adjust_principal_balance' });
  expect((await refund(order)).state).toBe('refused');
  // Ends the listening that began with the refund, so the final answer can only be heard through
  // `resumeAll`.
  await shared(RefundService).pause();
  await shared(RefundService).resumeAll();
  const steps = async () => (await database().query('SELECT refund_steps FROM refunds')).map(({ refund_steps }) => String(refund_steps));
  await expect.poll(steps).toEqual([expect.stringContaining('顾客账户无法收款')]);
});

test('nothing more is done, or told, about a refund that was given up', async () => {
  const { control, sell } = await openTill();
  const order = await sell('code');
  await control.goOffline();
  // The first request finds the line dead that the last one has left open.
  await shared(PaymentConfigService).refreshConfig();
  const outcome = (await refund(order)) as Stopped;
  expect(outcome).toMatchObject({ state: 'refused', step: { answer: { notAsked: true } } });
  await shared(RefundService).resumeAll();
  // Polled, because each attempt in the background marks the step `unknown` before it asks, and
  // `giveUp` answers false as long as that stands.
  await expect.poll(() => shared(RefundService).giveUp(outcome.refund)).toBe(true);
  await control.comeBack();
  // Time for several more attempts, had giving up not stopped them.
  await pause(300);
  expect([await statuses(), returned(control), shared(Notices).current]).toEqual([['failed'], [0], []]);
});

test('a refund rests between two sessions, and needs the right to refund', async () => {
  const { control, sell } = await openTill();
  const order = await sell('code');
  control.fail('lose-answer', { path: 'lepos_pay_gateway.cgi', times: 1 });
  // Not awaited, so that the session ends in the middle of it. The refund is already among the
  // running ones when `pause` is called, and `pause` waits for it.
  const running = refund(order);
  const paused = shared(RefundService).pause();
  expect((await running).state).toBe('open');
  await paused;
  // Several waits long: as the session had ended before the outcome came, nothing was begun that
  // could finish the refund.
  await pause(200);
  expect(await statuses()).toEqual(['pending']);
  await shared(RefundService).resumeAll();
  await expect.poll(statuses).toEqual(['completed']);
  expect(returned(control)).toEqual([order.finalAmount * 100]);

  const next = await sell('code');
  // Another employee, without the right to refund: the answer comes before the order is touched.
  await shared(AuthService).loginWithEmployee(demoCashier.merchantId, demoCashier.employeeNo, demoCashier.password);
  expect(await refund(next)).toMatchObject({ state: 'impossible', reason: 'no right' });
});
