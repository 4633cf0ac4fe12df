/*
 * Pays at a till run against a simulated shop server and a local database, each time interfering
 * at an awkward moment: a database write that fails, an answer that is late or lost, a sale that
 * changes while money moves. openTill sets the scene, the payment functions act on its
 * SaleService, and the helpers read the outcome from three sides: stored orders, rows in
 * pending_payments and the server's trades. Outcomes are printed to be compared by eye; only T7
 * asserts anything, through its polls.
 */
import { expect, test, vi } from 'vitest';
import type { Control } from '../../../demo/control';
import { download, openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { shared } from '../../utils/registry';
import { addPiece } from '../cart/cart-lines';
import { SaleService } from '../cart/sale-service';
import { SaleStore } from '../cart/sale-store';
import { ProductCatalogue } from '../catalogue/search/product-catalogue';
import { recharge } from '../members/recharge';
import { getMemberByCardNo } from '../members/member-lookups';
import { OpenPayments } from '../payments/open-payments';
import { PaymentConfigService } from '../payments/payment-config-service';
import { PendingPaymentService } from '../payments/pending-payment-service';
import { NetworkManager } from '../sync/network-manager';
import { payByCode, payFor, payInCash } from './pay-sale';
import { releasePayments } from './release-payments';

// Vitest hoists this above the imports, so the payment code already loads with the short waits.
// The other exports of the module stay real through the spread.
vi.mock('../payments/channel-times', async (load) => ({
  ...(await load<object>()),
  paymentWaits: () => [0.05, 0.05, 0.05, 0.05],
  laterWaits: Array.from({ length: 100 }, () => 0.05),
}));

const code = { pays: '134567890123456781', hesitates: '134567890123456788', declines: '134567890123456789' };

/**
 * The order matters: the channels are enabled at the server before the configuration is fetched,
 * and the goods are downloaded before the catalogue loads them.
 */
async function openTill() {
  const control = await openShop();
  control.enablePaymentChannels(['leshua']);
  await shared(PaymentConfigService).refreshConfig();
  await download();
  await shared(NetworkManager).checkConnection();
  await shared(ProductCatalogue).load();
  // Amounts paid are in cents while prices are in yuan, so a price above 3 still leaves something
  // due after two part payments of 100, as T5 makes.
  const product = shared(ProductCatalogue).products.find(({ isWeighed, stock, price }) => isWeighed !== 1 && stock > 50 && price > 3)!;
  const till = shared(SaleService);
  return { control, till, product, sell: () => till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product) })) };
}
const orders = () => database().query('SELECT order_no, final_amount, wechat_amount, cash_amount FROM orders ORDER BY id');
/**
 * What each trade still holds of the customer's money: 100 paid and 100 refunded gives 0, and so
 * does a trade that was never paid.
 */
const wallets = (control: Control) => control.trades().map(({ state, amount, refunded }) => (state === 'paid' ? Number(amount) - Number(refunded) : 0));
const rows = () => database().query('SELECT order_no, status, reason, taken, remark FROM pending_payments');

test('T1 disk full after the charge', async () => {
  const { control, till, sell } = await openTill();
  sell();
  await till.save();
  // Only updates fail, so the payment's row can be inserted, but no later change of its status can
  // be written while the trigger stands.
  await database().execute("CREATE TRIGGER full BEFORE UPDATE ON pending_payments BEGIN SELECT RAISE(ABORT, 'disk full'); END");
  const outcome = await payByCode(till, code.pays, 'till').catch((e) => `threw ${e}`);
  console.log('T1', JSON.stringify(outcome), await rows(), till.isPaying);
  await database().execute('DROP TRIGGER full');
  // With the trigger gone, this second leaves room for many of the shortened waits, so the second
  // print shows what has been settled since without the cashier.
  await new Promise((r) => setTimeout(r, 1000));
  console.log('T1 later', await rows(), await orders(), wallets(control), till.isPaying);
});

test('T2 cannot be stored before', async () => {
  const { control, till, sell } = await openTill();
  sell();
  await till.save();
  // Here the row itself can't be inserted. The wallets printed below tell whether money was taken
  // without a record of it.
  await database().execute("CREATE TRIGGER full BEFORE INSERT ON pending_payments BEGIN SELECT RAISE(ABORT, 'disk full'); END");
  const outcome = await payByCode(till, code.pays, 'till').catch((e) => `threw ${e}`);
  console.log('T2', outcome, await rows(), till.isPaying, wallets(control));
});

test('T3 nothing due, by code', async () => {
  const { control, till, sell } = await openTill();
  sell();
  // Zero is an amount set by hand, unlike null, so the sale has a line but nothing due.
  till.change('orderPrice', (sale) => ({ ...sale, amount: 0 }));
  console.log('T3', till.totals, await payByCode(till, code.pays, 'till'), await orders(), wallets(control), control.trades());
});

test('T4 undo of what was booked', async () => {
  const { till, sell } = await openTill();
  sell();
  await payInCash(till, 100);
  // Kept before the last payment completes the sale, so that the release below is asked for
  // payments that already belong to an order.
  const payments = till.payments;
  // The awaits in the argument list run from left to right: the rest is paid, then the release is
  // tried, and only then are the orders read.
  console.log('T4', await payInCash(till, till.totals.left), await releasePayments(till, payments), await orders());
});

test('T5 clearing while the refund runs', async () => {
  const { control, till, sell } = await openTill();
  sell();
  await payInCash(till, 100);
  await payByCode(till, code.pays, 'checkout', 100);
  // Set after both payments, so it slows only the requests that follow, which are those of the
  // release.
  control.fail({ delay: 500 }, { when: ({ path }) => path.startsWith('/payment-channels') });
  // Neither is awaited yet. The second release starts 100 ms after the first, well within the 500
  // ms by which the channel is slowed.
  const [first, second] = [releasePayments(till), new Promise((r) => setTimeout(r, 100)).then(() => releasePayments(till))];
  await new Promise((r) => setTimeout(r, 150));
  try { sell(); console.log('T5 sold meanwhile', till.sale.lines[0]!.quantity); } catch (e) { console.log('T5 refused', String(e)); }
  console.log('T5', await first, await second, wallets(control));
});

test('T6 a recharge whose crediting was not answered is undone', async () => {
  const { control } = await openTill();
  const members = control.shop().records('members');
  const row = members.all()[0]!;
  const member = (await getMemberByCardNo(String(row.member_no)))!;
  const before = Number(row.total_balance);
  // The answer is lost, and the member can't be read afterwards.
  let blind = false;
  // The assignment doubles as the condition: it matches the recharge and in the same moment
  // switches on the rule below, so member lists can still be read until then.
  control.fail('lose-answer', { action: 'recharge', times: 1, when: () => (blind = true) });
  control.fail('drop', { action: 'list', path: 'members.php', when: () => blind });
  const outcome = await recharge({ member, amount: 100, bonus: 0, packageId: null }, 'RC77', code.pays);
  console.log('T6', outcome.state, await rows(), members.get(member.id)!.total_balance, before, wallets(control));
  // The undo knows the recharge only by the order number given to it above.
  const free = await shared(PendingPaymentService).undo('RC77');
  console.log('T6 undone', free, await rows(), members.get(member.id)!.total_balance, wallets(control));
});

test('T7 the network fails as an undone payment is given back', async () => {
  const { control, till, sell } = await openTill();
  control.hesitation = 300;
  sell();
  const paying = payByCode(till, code.hesitates, 'till');
  // Releasing any earlier could come before the server knows of a trade, and there would be
  // nothing to give back.
  await expect.poll(() => control.trades().length).toBe(1);
  let offline = true;
  await releasePayments(till);
  await paying;
  // refunds are never sent
  const config = shared(PaymentConfigService);
  const original = config.getChannelConfig.bind(config);
  void original; void offline;
  // The trade is paid although the till has let go of it. The network is cut only now, so that
  // giving the money back falls into the outage.
  await expect.poll(() => control.trades()[0]!.state).toBe('paid');
  await control.goOffline();
  await new Promise((r) => setTimeout(r, 500));
  console.log('T7 offline', await rows());
  await control.comeBack();
  await new Promise((r) => setTimeout(r, 1500));
  console.log('T7 online', await rows(), wallets(control));
});

test('T8 the cart comes back while its payment is booked', async () => {
  const { till, sell } = await openTill();
  sell();
  await payInCash(till, 100);
  await till.save();
  // Kept before begin() replaces the till's sale; it is stored again below as the current one, for
  // restore() to find.
  const { sale } = till;
  const [payment] = till.payments;
  // Paused, the service leaves the row below alone until resume(), so the moment of booking is the
  // test's to choose.
  await shared(PendingPaymentService).pause();
  await database().execute("UPDATE pending_payments SET status = 'paid', amount = 1000 WHERE order_no = ?", [payment!.payOrderNo]);
  // as after a start
  await database().execute('SELECT 1');
  (till as unknown as { stored: boolean }).stored = false;
  till.begin();
  await new Promise((r) => setTimeout(r, 50));
  await shared(SaleStore).save(sale, 'current');
  for (const delay of [0, 1, 2, 3, 5, 8]) {
    void delay;
  }
  const resumed = shared(PendingPaymentService).resume();
  // resume() isn't awaited: 4 ms into its work the cart is restored, so that both handle the same
  // sale at once.
  await new Promise((r) => setTimeout(r, 4));
  await till.restore();
  await resumed;
  await new Promise((r) => setTimeout(r, 500));
  console.log('T8', await orders(), till.isEmpty, await database().query('SELECT id, state FROM open_sales'));
});
void payFor; void shared(OpenPayments);

// The fixed waits alone add up to 5.8 seconds, more than the 5 that Vitest allows by default,
// hence the longer limit at the end.
test('T9 another merchant logs in while money moves', async () => {
  const { control, till, sell } = await openTill();
  control.openShop({ merchantId: '100002', phone: '13900139000', password: '654321', name: 'B' });
  sell();
  await payInCash(till, 100);
  // Only one request is held up, for 5 seconds, and the payment isn't awaited, so the login below
  // happens while its answer is outstanding.
  control.fail({ delay: 5000 }, { when: ({ path }) => path.startsWith('/payment-channels'), times: 1 });
  void payByCode(till, code.pays, 'till');
  await new Promise((r) => setTimeout(r, 300));
  const { AuthService } = await import('../session/auth-service');
  const t = Date.now();
  console.log('T9', await shared(AuthService).loginWithPhone('13900139000', '654321'), Date.now() - t, till.isEmpty, till.isPaying, till.payments.length);
  await new Promise((r) => setTimeout(r, 4000));
  // rows() and orders() read whichever merchant's database is open, so the same queries show the
  // second shop here and the first one after the next login.
  console.log('T9 B', database().currentMerchantIdStr, await rows(), await orders(), await database().query('SELECT id, state FROM open_sales'), till.isEmpty);
  console.log(await shared(AuthService).loginWithPhone('13800138000', '123456'));
  await new Promise((r) => setTimeout(r, 1500));
  console.log('T9 A', await rows(), await orders(), wallets(control), await database().query('SELECT id, state FROM open_sales'));
  await till.restore();
  console.log(till.isEmpty);
}, 30000);

test('T10 held with money, forgotten', async () => {
  const { control, till, sell } = await openTill();
  // Long enough that the payment by code is still undecided when the sale is set aside.
  control.hesitation = 100000;
  sell();
  await payInCash(till, 100);
  const out = await payByCode(till, code.hesitates, 'till');
  console.log('T10', out.state);
  await till.setAside();
  await shared(PendingPaymentService).setAside(out.state === 'open' ? out.payment.payOrderNo : '');
  sell();
  // A new sale has begun by now: its paid total shows whether money of the one set aside has stuck
  // to the till.
  console.log(till.totals.paid, await database().query('SELECT id, state FROM open_sales'));
  await shared(PendingPaymentService).undo(out.state === 'open' ? out.payment.payOrderNo : '');
  await new Promise((r) => setTimeout(r, 300));
  console.log('T10', await rows(), await database().query('SELECT id, state FROM open_sales'), await shared(SaleStore).held('touch').then((h) => h.length));
});
