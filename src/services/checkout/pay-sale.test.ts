/*
 * Runs a whole till against the simulated server of a demo shop and checks where the money ends
 * up. A test opens its own till, fills the cart, pays by code, cash or card, and compares the
 * till's state, the local database and the server's trades as its case needs. Trouble is staged on
 * the server by failures, delays and hesitating customers, or in the database by triggers. What
 * the till does in the background is awaited by polling, not by fixed sleeps.
 */
import { when } from 'mobx';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Control } from '../../../demo/control';
import { demoMerchant } from '../../../demo/logins';
import { download, openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { addPiece } from '../cart/cart-lines';
import { chooseMember } from '../cart/choose-member';
import { SaleService } from '../cart/sale-service';
import { SaleStore } from '../cart/sale-store';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { getMemberByCardNo } from '../members/member-lookups';
import { letPass } from '../members/terms/group-price-login';
import { OpenPayments } from '../payments/open-payments';
import { PaymentConfigService } from '../payments/payment-config-service';
import { PendingPaymentService } from '../payments/pending-payment-service';
import { AuthService } from '../session/auth-service';
import { NetworkManager } from '../sync/network-manager';
import { refreshBalance } from './card-figures';
import { payByCode, payFor, payInCash } from './pay-sale';
import { balanceBehindCode } from './quick-pay';
import { releasePayments, returnPayments } from './release-payments';

// The rest of the module stays real; only the waits shrink. With four short ones a hesitating
// customer soon ends as open instead of holding up the test.
vi.mock('../payments/channel-times', async (load) => ({
  ...(await load<object>()),
  paymentWaits: () => [0.05, 0.05, 0.05, 0.05],
  laterWaits: Array.from({ length: 100 }, () => 0.05),
}));

/** The last digit says how the customer is. */
const code = { pays: '134567890123456781', hesitates: '134567890123456788', declines: '134567890123456789' };

/**
 * The channels have to be enabled before the configuration is fetched, and the goods downloaded
 * before the catalogue loads them. Each call of sell adds one more piece of the same product, and
 * throws while a payment holds the cart.
 */
async function openTill(): Promise<{ control: Control; till: SaleService; sell: () => void }> {
  const control = await openShop();
  control.enablePaymentChannels(['leshua']);
  await shared(PaymentConfigService).refreshConfig();
  await download();
  await shared(ProductCatalogue).load();
  // Price is in yuan, totals are in cents: above 1 yuan, a part payment of 100 cents still leaves
  // something due.
  const product = shared(ProductCatalogue).products.find(({ isWeighed, stock, price }) => isWeighed !== 1 && stock > 50 && price > 1)!;
  const till = shared(SaleService);
  return { control, till, sell: () => till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product) })) };
}

const orders = () => database().query('SELECT order_no, final_amount, wechat_amount, cash_amount FROM orders ORDER BY id');
/**
 * Cents that each trade left with the shop. A refunded trade stays in the list as 0, so [0] means
 * a charge of which nothing was kept, and [] means no charge at all.
 */
const wallets = (control: Control) => control.trades().map(({ state, amount, refunded }) => (state === 'paid' ? Number(amount) - Number(refunded) : 0));

// payFor charges the smaller of what is asked and what is left: with 350 due and 450 asked, 350.
// It marks the till as preparing before its first await, so a second call right behind the first
// already gets busy.
test('a code pays once, for what the cart held, under the number of the order', async () => {
  const { control, till, sell } = await openTill();
  sell();
  const due = till.totals.due;
  // The goods were dearer when the customer was asked.
  const paying = payByCode(till, code.pays, 'till', due + 100);
  // A second tap, and goods that come meanwhile.
  expect(await payByCode(till, code.pays, 'till')).toEqual({ state: 'busy' });
  expect(sell).toThrow('paying');
  expect(await paying).toEqual({ state: 'settled' });
  expect(wallets(control)).toEqual([due]);
  expect(await orders()).toEqual([{ order_no: control.trades()[0]!.order_no, final_amount: due / 100, wechat_amount: due / 100, cash_amount: 0 }]);
  expect(await database().query('SELECT payment_channel, pay_order_no, transaction_id FROM payment_records')).toMatchObject([{ payment_channel: 'leshua', pay_order_no: control.trades()[0]!.order_no, transaction_id: expect.any(String) }]);
  expect([till.isEmpty, shared(OpenPayments).payments, await database().query('SELECT id FROM pending_payments')]).toEqual([true, [], []]);
});

// Four rounds: code and cash, each for the whole sum and after 100 cents in cash. A charge takes
// the number promised to the sale, while the cash part draws a fresh one from the generator and
// leaves the promised one for the order.
test('a sale for which the cashier has vouched goes out under the number that the server was told', async () => {
  const { control, till, sell } = await openTill();
  const member = (await getMemberByCardNo(String(control.shop().records('members').all()[0]!.member_no)))!;
  const pays = [() => payByCode(till, code.pays, 'till'), () => payInCash(till, till.totals.left)];
  for (const [pay, inParts] of pays.flatMap((pay) => [[pay, false], [pay, true]] as const)) {
    sell();
    await letPass(member, till.sale.id);
    if (inParts) await payInCash(till, 100);
    expect(await pay()).toEqual({ state: 'settled' });
    expect(control.requests.findLast(({ action }) => action === 'cashierPass')!.body.order_no).toBe(till.lastOrder!.orderNo);
  }
  expect(control.trades()).toHaveLength(2);
});

test('no answer is not a no: the till asks on, and charges nothing twice', async () => {
  const { control, till, sell } = await openTill();
  sell();
  // With the answer lost, the till can't know whether the customer was charged. It may repeat the
  // question but not the charge, hence the single trade below.
  control.fail('lose-answer', { when: ({ path }) => path.startsWith('/payment-channels'), times: 2 });
  expect(await payByCode(till, code.pays, 'till')).toEqual({ state: 'settled' });
  expect(wallets(control)).toHaveLength(1);
  sell();
  expect(await payByCode(till, code.declines, 'till')).toMatchObject({ state: 'refused' });
  // A refusal stands once the channel has answered the question after it.
  let asked = 0;
  // The path is tested first, so the counter rises only for requests to the channels: the first is
  // the charge, and the second, the question after it, is dropped. One unanswered question must
  // not decide the outcome.
  control.fail('drop', { when: ({ path }) => path.startsWith('/payment-channels') && ++asked === 2, times: 1 });
  expect(await payByCode(till, '1345', 'till')).toEqual({ state: 'refused', message: '参数错误' });
  expect(await payInCash(till, till.totals.left)).toEqual({ state: 'settled' });
  expect(await orders()).toHaveLength(2);
});

test('a payment that is given up frees the cart at once, and what it still brings goes back', async () => {
  const { control, till, sell } = await openTill();
  control.hesitation = 400;
  sell();
  const paying = payByCode(till, code.hesitates, 'till');
  await expect.poll(() => till.payments[0]?.status).toBe('querying');
  // Giving up has to come after the trade exists, or there would be nothing to bring back.
  await expect.poll(() => control.trades().length).toBe(1);
  // All zero although a payment was given up: cash and toCard count only money from the drawer and
  // sums on a member's card, not what goes back through the channel.
  expect(await releasePayments(till)).toEqual({ cash: 0, toCard: 0, kept: [] });
  sell();
  const due = till.totals.due;
  expect(await payInCash(till, due)).toEqual({ state: 'settled' });
  // The cancelled payment is neither confirmed, failed, open nor paid, which outcomeOf answers
  // with undone. The abandoned call must not touch the sale that followed.
  expect((await paying).state).toBe('undone');
  await expect.poll(() => shared(OpenPayments).payments.map(({ status }) => status)).toEqual(['cancelled']);
  expect(wallets(control)).toEqual([0]);
  expect(await orders()).toMatchObject([{ final_amount: due / 100, cash_amount: due / 100 }]);
});

test('what was paid before the till stopped is booked after it starts, also for a sale that was set aside', async () => {
  const { control, till, sell } = await openTill();
  // The hesitation outlasts the four short waits, so the call returns open. Further down, pause
  // and resume play the stop and the start of the till.
  control.hesitation = 600;
  sell();
  const due = till.totals.due;
  expect(await payByCode(till, code.hesitates, 'till')).toMatchObject({ state: 'open' });
  const [open] = till.payments;
  await till.setAside();
  await shared(PendingPaymentService).setAside(open!.payOrderNo);
  expect(till).toMatchObject({ isEmpty: true, isPaying: false });
  await shared(PendingPaymentService).pause();
  expect(await orders()).toEqual([]);

  await shared(PendingPaymentService).resume();
  // No sale stands at the till by now; the order is built from what was set aside and bears the
  // number of its payment.
  await expect.poll(orders).toMatchObject([{ order_no: open!.payOrderNo, final_amount: Money.centsToYuan(due) }]);
  expect(await shared(SaleStore).find(open!.id.toString())).toBeNull();
  expect(await database().query('SELECT id FROM open_sales')).toEqual([]);
  expect(wallets(control)).toEqual([due]);
});

test('whoever waits for a payment waits on, though the till had begun to ask about it by itself', async () => {
  const { control, till, sell } = await openTill();
  control.hesitation = 5000;
  sell();
  await payByCode(till, code.hesitates, 'till');
  const [open] = till.payments;
  const asked = control.requests.length;
  // Holds the till's own next question for a while. The poll sees it leave, and only then does
  // waitOn join, so the two really overlap.
  control.fail({ delay: 300 }, { when: ({ path }) => path.startsWith('/payment-channels'), times: 1 });
  await expect.poll(() => control.requests.length).toBeGreaterThan(asked);
  const waiting = shared(PendingPaymentService).waitOn(open!.payOrderNo, 'till');
  await expect.poll(() => shared(PendingPaymentService).questions.get(open!.payOrderNo)).toBeGreaterThan(0);
  expect(till.payments).toMatchObject([{ status: 'querying' }]);
  // The customer hesitates far longer than the waits last, so the wait ends undecided, neither
  // paid nor refused.
  expect(await waiting).toMatchObject({ status: 'pending' });
});

test('cash in parts stands in the order, and goes back when the cart is cleared', async () => {
  const { till, sell } = await openTill();
  sell();
  expect(await payInCash(till, 50)).toMatchObject({ state: 'part' });
  expect(await releasePayments(till)).toEqual({ cash: 50, toCard: 0, kept: [] });
  expect(await payInCash(till, 100)).toMatchObject({ state: 'part' });
  const { due, left } = till.totals;
  expect(left).toBe(due - 100);
  expect(await payByCode(till, code.pays, 'checkout')).toEqual({ state: 'settled' });
  // With 350 due and 100 paid in cash, 250 is left for the code, and the order shows 1 and 2.5
  // yuan. The 50 handed back earlier must not appear in it.
  expect(await orders()).toMatchObject([{ cash_amount: 1, wechat_amount: left / 100 }]);
});

test('a sale that comes back after a start knows at once what was paid for it', async () => {
  const { till, sell } = await openTill();
  sell();
  await payInCash(till, 100);
  await till.save();
  await shared(PendingPaymentService).pause();
  const next = new SaleService();
  await next.restore();
  // Checked right after restore, without polling: while paid still read 0, the customer could be
  // charged the full sum again.
  expect(next.totals).toMatchObject({ due: till.totals.due, paid: 100 });
  next.dispose();
});

test('what cannot be written down is not charged, and what was charged is found out', async () => {
  const { control, till, sell } = await openTill();
  sell();
  await till.save();
  const { due } = till.totals;
  // The trigger makes SQLite abort the chosen kind of write with an error. Both uses share one
  // trigger name, so the first must be dropped before the second is created.
  const fill = (change: string) => database().execute(`CREATE TRIGGER disk_full BEFORE ${change} ON pending_payments BEGIN SELECT RAISE(ABORT, 'disk full'); END`);
  await fill('INSERT');
  // The failed insert reaches payFor as a rejection and becomes a refusal; the empty list of
  // trades shows that the row comes before the charge.
  expect(await payByCode(till, code.pays, 'till')).toMatchObject({ state: 'refused' });
  expect(control.trades()).toEqual([]);
  await database().execute('DROP TRIGGER disk_full');

  await fill('UPDATE');
  // Here the row exists but its progress can't be written, so the result stays open until the
  // trigger is gone and the till has asked again.
  expect(await payByCode(till, code.pays, 'till')).toMatchObject({ state: 'open' });
  await database().execute('DROP TRIGGER disk_full');
  await expect.poll(orders).toMatchObject([{ wechat_amount: due / 100 }]);
  expect([till.isEmpty, wallets(control)]).toEqual([true, [due]]);
});

test('money goes back once and from the sale alone: nothing joins the cart meanwhile, and what is sold stays sold', async () => {
  const { control, till, sell } = await openTill();
  sell();
  await payByCode(till, code.pays, 'checkout', 100);
  await payInCash(till, 100);
  // Keeps the refund under way long enough to try a sale and a second release in the middle of it.
  control.fail({ delay: 200 }, { when: ({ path }) => path.startsWith('/payment-channels') });
  const clearing = releasePayments(till);
  expect(sell).toThrow('paying');
  // The flag set by the first release makes this one return at once, with the payments as kept and
  // no money moved.
  expect(await releasePayments(till)).toMatchObject({ cash: 0 });
  expect(await clearing).toEqual({ cash: 100, toCard: 0, kept: [] });
  expect(wallets(control)).toEqual([0]);

  await payInCash(till, 100);
  const [paid] = till.payments;
  await payInCash(till, till.totals.left);
  // The cash part belongs to a stored order by now, so undo declines and there is nothing to hand
  // out.
  expect(await returnPayments([paid!])).toEqual({ cash: 0, toCard: 0, kept: [paid] });
});

test('without the server a cart that a card has paid in part is free all the same, and the card gets its money later', async () => {
  const { control, till, sell } = await openTill();
  const members = control.shop().records('members');
  const { id, member_no } = members.change(members.all()[0]!, { principal_balance: 500, gift_balance: 0, total_balance: 500 });
  await download();
  await shared(NetworkManager).checkConnection();
  sell();
  const payment = { method: 'balance', cents: 100, memberCardNo: String(member_no) } as const;
  await payFor(till, payment);
  expect(await releasePayments(till)).toEqual({ cash: 0, toCard: 100, kept: [] });
  await payFor(till, payment);
  await control.goOffline();
  // Offline the refund stays in the state returning. undoAll leaves that out of toCard, as the
  // card has nothing yet, but does not keep the payment with the sale either, so the cart is free.
  expect(await releasePayments(till)).toEqual({ cash: 0, toCard: 0, kept: [] });
  expect([till.payments, shared(OpenPayments).payments]).toMatchObject([[], [{ status: 'cancelled' }, { status: 'returning' }]]);
  await control.comeBack();
  await expect.poll(() => members.get(id)).toMatchObject({ total_balance: 500 });
});

test('a sale that is booked at a start does not come back to the till, nor does one reach another merchant', async () => {
  const { control, till, sell } = await openTill();
  control.openShop({ merchantId: '100002', phone: '13900139000', password: '654321', name: '二店' });
  sell();
  const { due } = till.totals;
  // Holds the answer back so that the login changes while the charge is still on its way.
  control.fail({ delay: 3000 }, { when: ({ path }) => path.startsWith('/payment-channels'), times: 1 });
  void payByCode(till, code.pays, 'till');
  await expect.poll(() => control.requests.some(({ path }) => path.startsWith('/payment-channels'))).toBe(true);

  await shared(AuthService).loginWithPhone('13900139000', '654321');
  expect([till.isEmpty, till.isPaying]).toEqual([true, false]);
  await expect.poll(() => wallets(control)).toEqual([due]);
  // Read under the second merchant's login, where no trace of the first one's sale may show. The
  // second argument of expect names the table if the check fails.
  for (const table of ['orders', 'open_sales', 'pending_payments']) expect(await database().query(`SELECT * FROM ${table}`), table).toEqual([]);

  await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password);
  await till.restore();
  await expect.poll(orders).toMatchObject([{ wechat_amount: due / 100 }]);
  expect([till.isEmpty, await database().query('SELECT id FROM open_sales')]).toEqual([true, []]);
});

test('the receipt tells what the card holds, though another till has used it', async () => {
  const { control, till, sell } = await openTill();
  const members = control.shop().records('members');
  const { member_no } = members.change(members.all()[0]!, { principal_balance: 500, gift_balance: 0, total_balance: 500 });
  await download();
  sell();
  await chooseMember(till, (await getMemberByCardNo(String(member_no)))!);
  // Changed on the server only, after the last download, so 20 can reach the order through
  // refreshBalance alone.
  members.change(members.all()[0]!, { principal_balance: 20, total_balance: 20 });
  await refreshBalance(till);
  await payInCash(till, till.totals.left);
  expect(till.lastOrder?.memberBalanceAfter).toBe(20);
});

test('members get a text message for what they pay by code, not for what they pay at once in cash', async () => {
  const { control, till, sell } = await openTill();
  const member = (await getMemberByCardNo(String(control.shop().records('members').all()[0]!.member_no)))!;
  // One piece in cash and two by code come to different sums, so the amount in the single message
  // tells which sale it was for.
  const buy = async (pieces: number, pay: (due: number) => Promise<unknown>): Promise<string> => {
    for (let piece = 0; piece < pieces; piece++) sell();
    await chooseMember(till, member);
    const { due } = till.totals;
    expect(await pay(due)).toEqual({ state: 'settled' });
    return Money.display(due);
  };
  await buy(1, (due) => payInCash(till, due));
  const told = await buy(2, () => payByCode(till, code.pays, 'checkout'));
  const messages = () => control.requests.filter(({ path }) => path.endsWith('/sms/send.php')).map(({ body }) => (body.params as { amount: string }).amount);
  await expect.poll(messages).toEqual([told]);
});

test('at the end of a login no sale stands at the till without what was paid for it', async () => {
  const { control, till, sell } = await openTill();
  control.openShop({ merchantId: '100002', phone: '13900139000', password: '654321', name: '二店' });
  sell();
  await payByCode(till, code.pays, 'checkout', 100);
  const seemsUnpaid = vi.fn<() => void>();
  // MobX tests the condition at once and again after each change, so the watcher has to start
  // after the part payment. It also catches a brief moment in which the payments are gone but the
  // cart is not.
  onTestFinished(when(() => !till.isEmpty && !till.payments.length, seemsUnpaid));
  await shared(AuthService).loginWithPhone('13900139000', '654321');
  expect([till.isEmpty, seemsUnpaid.mock.calls]).toEqual([true, []]);
});

test('a card with a password pays in passing only where its owner shows the code', async () => {
  const { control, till, sell } = await openTill();
  const members = control.shop().records('members');
  const { phone, member_no } = members.change(members.all()[0]!, { principal_balance: 500, total_balance: 500, pay_password: '123456', pay_password_enabled: 1 });
  await download();
  sell();
  await chooseMember(till, (await getMemberByCardNo(String(member_no)))!);
  // This code leads to no member, so the card on the sale is considered, but nothing takes the
  // place of its password.
  expect(await balanceBehindCode(till, code.pays)).toBe(0);
  // The demo's codes carry their owner's phone number, here between 13 and 00001. The member found
  // this way needs no password, and the 500 yuan on the card cover the whole sum.
  expect(await balanceBehindCode(till, `13${phone}00001`)).toBe(till.totals.due);
});
