/*
 * Checks that money lands in exactly one handover, by trading through the services and comparing
 * the closed shift records with sums kept beside them. The first test plays a random day against a
 * demo server, with two handovers by hand, a silent one and a restart. The others take single
 * cases: refused refunds, a forgotten cashier, wrong clocks and a database without shift marks.
 * Channels are replaced by objects with fixed answers, while orders, refunds and shifts go through
 * the database of the till. Takings are compared in cents and the columns of a record in yuan, so
 * the two differ by a factor of 100.
 */
import dayjs from 'dayjs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { demoMerchant, startDemoServer } from '../../../demo/server';
import { between, pick, seeded } from '../../../demo/shop/random';
import { download, openShop } from '../../../test/shop';
import { startTill, temporaryFolder } from '../../../test/till';
import { database } from '../../database/database-helper';
import type { ChannelAnswer } from '../../models/channel-answer';
import type { MemberMove } from '../../models/member-move';
import { Order, OrderItem } from '../../models/order';
import { type Tender, tenders } from '../../models/payment-methods';
import type { PaymentMethod, PaymentRecord } from '../../models/payment-record';
import { PermissionModel } from '../../models/user-model';
import { Money } from '../../utils/money';
import { clearShared, registerShared, shared } from '../../utils/registry';
import { getMemberByCardNo } from '../members/member-lookups';
import { moveMemberMoney } from '../members/money/member-money';
import { recharge } from '../members/money/recharge';
import { recordRepaymentByNo } from '../members/money/repayment';
import { OrderService } from '../orders/order-service';
import { RefundService } from '../orders/refunds/refunds';
import { OpenPayments } from '../payments/open-payments';
import { actionsFor, paymentsToSee } from '../payments/payment-list';
import { PendingPaymentService } from '../payments/pending-payment-service';
import { UnifiedPaymentService } from '../payments/unified-payment-service';
import { AuthService } from '../session/auth-service';
import { StorageService } from '../session/storage-service';
import { Notices } from '../shell/notices';
import { NetworkManager } from '../sync/network-manager';
import { closeShift, continueShift, openShift } from './shift';
import { readShiftRecords, sheetOfRecord } from './shift-records';
import { shiftSheet } from './shift-sheet';
import { silentHandover } from './silent-handover';
import { incomeOf, readTakings } from './takings';

/** `SEED=… npx vitest run handover` runs a failure again. */
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);

/** Without any code of their own they may do everything. */
const cashier = (number: string) => ({ merchantId: '100001', userName: `收银${number}`, password: 'secret', keepShift: true, token: '', userType: 'employee', loginAccount: `100001-${number}`, permissions: new PermissionModel([], []) }) as const;

/**
 * How the tests sort a payment into the four sums of a handover. Three methods share 'scan'; a
 * method that is absent here, such as 'bank', counts in none of them.
 */
const tenderOf: Partial<Record<PaymentMethod, Tender>> = { cash: 'cash', wechat: 'wechat', alipay: 'alipay', unionpay: 'scan', dcep: 'scan', scan: 'scan' };

/** A till at the demo shop, whose channels do whatever they are asked. */
async function openTill(server: string, data: string) {
  const till = await startTill({ server, data });
  const done = async () => ({ state: 'done' });
  const channel = { charge: done, query: done, refund: done };
  // Replaces the shared payment service, so this has to be done again whenever the registry has
  // been cleared.
  registerShared(UnifiedPaymentService, { channelOf: () => channel, followRefund: async () => null } as unknown as UnifiedPaymentService);
  return till;
}

test(`a day of two cashiers and a restart: the handovers together hold every cent once (SEED=${seed})`, async () => {
  // Sales, methods and refunds are all drawn from this one sequence. Adding, removing or
  // reordering a draw gives the same seed another day.
  const random = seeded(seed);
  const data = temporaryFolder();
  const server = await startDemoServer();
  onTestFinished(() => server.close());
  const till = await openTill(server.url, data);
  const members = server.control.shop().records('members');
  // The member starts without any balance but with a debt, so that the repayments in each round of
  // trade have something to go against.
  const card = String(members.change(members.all()[0]!, { total_balance: 0, principal_balance: 0, gift_balance: 0, debt: 900 }).member_no);
  expect(await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password)).toMatchObject({ success: true });
  await download();
  await shared(NetworkManager).checkConnection();

  // The expected sums, in whole cents so that adding them stays exact. These run through the whole
  // day, whereas drawer begins again at each handover.
  const all: Record<Tender, number> = { wechat: 0, alipay: 0, scan: 0, cash: 0 };
  let drawer = 0;
  const move = (method: PaymentMethod, cents: number): void => {
    const tender = tenderOf[method];
    // Money without a tender is left out here, and must therefore be missing from total_amount at
    // the end as well.
    if (!tender) return;
    all[tender] += cents;
    if (tender === 'cash') drawer += cents;
  };

  let number = 0;
  const sell = async (): Promise<Order> => {
    const orderNo = `D${++number}`;
    const items = [1, 2].map(() => OrderItem.create({ productId: 0, productName: '商品', price: 1, quantity: 1, subtotal: between(random, 100, 9000) / 100 }));
    // Rounded line by line, because yuan times 100 is not always whole: 0.29 * 100 gives
    // 28.999999999999996.
    const due = items.reduce((sum, { subtotal }) => sum + Math.round(subtotal * 100), 0);
    const methods = Array.from({ length: between(random, 1, 2) }, () => pick(random, ['cash', 'wechat', 'alipay', 'unionpay', 'dcep', 'bank'] as const));
    // With two payments the first leaves at least one cent for the second. Of 5000 cents, a first
    // part of 1200 makes payments of 12 and 38 yuan.
    const first = methods.length > 1 ? between(random, 1, due - 1) : due;
    const payments = methods.map((method, index): PaymentRecord => {
      const amount = (index ? due - first : first) / 100;
      return { payOrderNo: `${orderNo}-${index}`, method, amount, channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null };
    });
    // Adds up what the payments bring to one tender. The same method may be drawn twice: cash of
    // 12 and cash of 38 give a cash part of 50, although the order is called 'mixed'.
    const sum = (tender: Tender): number => payments.reduce((yuan, { method, amount }) => yuan + (tenderOf[method] === tender ? amount : 0), 0);
    const bank = payments.reduce((yuan, { method, amount }) => yuan + (method === 'bank' ? amount : 0), 0);
    // Some tills don't tell the parts of what was paid in one way.
    const parts = methods.length > 1 || random() < 0.7 ? { cashAmount: sum('cash'), wechatAmount: sum('wechat'), alipayAmount: sum('alipay'), scanAmount: sum('scan'), bankCodeAmount: bank } : {};
    const order = Order.create({ orderNo, items, totalAmount: due / 100, finalAmount: due / 100, paidAmount: due / 100, paymentMethod: methods.length > 1 ? 'mixed' : methods[0]!, status: 'paid', employeeId: 1, ...parts });
    expect(await new OrderService().createOrder(order, payments)).toBe(true);
    // Booked from the payments and not from the order, so the expectation also holds for orders
    // that are stored without their parts.
    for (const { method, amount } of payments) move(method, Math.round(amount * 100));
    // Read back from the database, since giveBack needs the ids that the stored lines have.
    return (await new OrderService().getOrderByNo(orderNo))!;
  };

  const giveBack = async (order: Order): Promise<void> => {
    const wish = { type: pick(random, ['full', 'partial'] as const), lines: [{ orderItemId: order.items[0]!.id!, quantity: 1, toStock: true }], inCash: random() < 0.3 };
    const outcome = await shared(RefundService).refund(order, wish);
    if (outcome.state !== 'completed') throw new Error(JSON.stringify(outcome));
    // The steps of the refund tell which way the money really went. A wechat step of 20 yuan paid
    // in cash takes 2000 cents from cash and leaves wechat as it was.
    for (const { method, inCash, amount } of outcome.refund.steps!) move(inCash ? 'cash' : method, -Math.round(amount * 100));
  };

  const trade = async (): Promise<void> => {
    const sold = [await sell(), await sell(), await sell()];
    await giveBack(pick(random, sold));
    const member = (await getMemberByCardNo(card))!;
    const cents = between(random, 100, 20_000);
    // What was paid counts, not the bonus of 5. The recharge names no payment method and is
    // expected as cash.
    expect(await recharge({ member, amount: cents / 100, bonus: 5, packageId: null }, `RC${number}`)).toMatchObject({ state: 'done' });
    move('cash', cents);
    const method = pick(random, ['cash', 'wechat'] as const);
    expect(await recordRepaymentByNo(12.3, card, method, '')).toMatchObject({ success: true });
    move(method, 1230);
    // What belongs to an order is with the order.
    expect(await moveMemberMoney({ kind: 'repayment', cardNo: card, amount: 7, bonus: 0, packageId: null, orderNo: 'D1', paidBy: 'cash', remark: null }, `settle${number}`)).toEqual({ state: 'done' });
    // Change of 0.40 that is credited to the member stays in the drawer. It adds 40 cents of cash
    // although the move names an order and no payment method; the repayment of 7 above adds
    // nothing.
    expect(await moveMemberMoney({ kind: 'change', cardNo: card, amount: 0.4, bonus: 0, packageId: null, orderNo: `D${number}`, paidBy: null, remark: null }, `CD${number}`)).toEqual({ state: 'done' });
    move('cash', 40);
  };

  // Closes the shift under the number that was shown, and expects the same cash three times: in
  // the figures shown before, in the stored record and in the drawer kept here. The drawer then
  // starts from zero, as the next shift must not count any of it again.
  const handOver = async (): Promise<void> => {
    const shown = await openShift();
    const closed = (await closeShift('normal', shown.shiftNo))!;
    expect([incomeOf(shown.takings, 'cash'), closed.record.actual_cash]).toEqual([drawer, drawer / 100]);
    drawer = 0;
  };

  await trade();
  // The second cashier comes while the first one's shift is open.
  await shared(StorageService).saveUserCredentials(cashier('102'));
  await trade();
  await handOver();
  await trade();
  // The restart: the services are dropped and the machine released before a second till opens on
  // the same data folder. The drawer is not reset, because the shift goes on; the round before the
  // restart and the two after it belong to one handover.
  clearShared();
  await till.machine.release();
  await openTill(server.url, data);
  await database().openLastMerchant();
  await shared(AuthService).checkLoginStatus();
  await continueShift();
  await shared(NetworkManager).checkConnection();
  await trade();
  // Nobody had logged in since the last handover.
  await shared(StorageService).saveUserCredentials(cashier('103'));
  await trade();
  await handOver();
  await trade();
  // Has no figures shown beforehand to compare with. What it counted is checked through the sums
  // over all records below.
  await silentHandover();

  const records = await database().query('SELECT * FROM shift_records ORDER BY id');
  expect(records.map(({ status }) => status)).toEqual(['normal', 'normal', 'auto_upgrade']);
  // Rounds once, after adding: sums of yuan can be off by a tiny fraction, which would fail a
  // comparison with whole cents.
  const total = (column: string): number => Math.round(records.reduce((sum, record) => sum + Number(record[column]), 0) * 100);
  for (const tender of tenders) expect([tender, total(`${tender}_amount`)]).toEqual([tender, all[tender]]);
  // Bank payments were part of some orders, yet the total has to equal the four tenders alone.
  expect(total('total_amount')).toBe(tenders.reduce((sum, tender) => sum + all[tender], 0));
});

test('what a channel would not give back comes out of the drawer, and is missing from neither', async () => {
  const control = await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  const channel = { charge: async () => ({ state: 'done' }), refund: async () => ({ state: 'refused', message: '商户余额不足' }) };
  registerShared(UnifiedPaymentService, { channelOf: () => channel } as unknown as UnifiedPaymentService);
  // The server refuses the recharge after the money was taken, so the payment has to go back; the
  // channel above then refuses that too, and the case is left to the staff.
  control.fail({ status: 200, body: { success: false, message: '会员已禁用' } }, { action: 'recharge' });
  const move: MemberMove = { kind: 'recharge', cardNo: String(control.shop().records('members').all()[0]!.member_no), amount: 30, bonus: 0, packageId: null, orderNo: null, paidBy: null, remark: null };
  const payment = { payOrderNo: 'RC1', method: 'wechat', amount: 30, channel: 'suixingfu', transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null } as const;
  await shared(PendingPaymentService).take({ ...payment, purpose: { kind: 'member', move, waits: 'staff' } }, 'panel');
  // The failed refund is recorded some time after take has returned. Handing the money out may
  // only be tried once this reason is there.
  await expect.poll(() => shared(OpenPayments).find('RC1')?.reason).toBe('退款失败: 商户余额不足');
  // Two taps on the same button.
  await Promise.all([1, 2].map(() => shared(PendingPaymentService).returnedByHand('RC1')));
  const { record } = (await closeShift('normal'))!;
  // The 30 yuan stayed with the channel and 30 left the drawer, so the total is 0. Counting both
  // taps would give -60 in cash.
  expect(record).toMatchObject({ wechat_amount: 30, cash_amount: -30, total_amount: 0 });
});

test('a refund that its channel refuses after the handover is in the shift of then, and the closed one stays as it was', async () => {
  await startTill();
  await database().switchToMerchant('100001');
  await shared(StorageService).saveUserCredentials(cashier('101'));
  // The promise below puts its own resolver in here as soon as it is created, so the test can
  // decide when the channel answers.
  let hear: (answer: ChannelAnswer) => void = () => undefined;
  const heard = new Promise<ChannelAnswer>((resolve) => (hear = resolve));
  // The refund counts as completed while the channel is still working on it; its real answer comes
  // later through followRefund.
  const channel = { refund: async () => ({ state: 'done', underWay: true }) };
  registerShared(UnifiedPaymentService, { channelOf: () => channel, followRefund: () => heard } as unknown as UnifiedPaymentService);
  const items = [OrderItem.create({ productId: 0, productName: '商品', price: 30, quantity: 1, subtotal: 30 })];
  const payment: PaymentRecord = { payOrderNo: 'A1', method: 'wechat', amount: 30, channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null };
  const order = Order.create({ orderNo: 'A1', items, totalAmount: 30, finalAmount: 30, paidAmount: 30, wechatAmount: 30, paymentMethod: 'wechat', status: 'paid', employeeId: 1 });
  await new OrderService().createOrder(order, [payment]);
  expect(await shared(RefundService).refund((await new OrderService().getOrderByNo('A1'))!, { type: 'full', lines: [], inCash: false })).toMatchObject({ state: 'completed' });
  const first = (await closeShift('normal'))!;
  // The sale of 30 and its refund of 30 cancel out within this shift.
  expect(first.record).toMatchObject({ wechat_amount: 0, cash_amount: 0 });

  // As after a restart, two listen for the same answer.
  await shared(RefundService).resumeAll();
  hear({ state: 'refused', message: '商户余额不足' });
  // Both listeners hear the refusal, but the staff may be told just once.
  await expect.poll(() => shared(Notices).current).toHaveLength(1);
  // The refusal alone moves no money between the sums. That waits until somebody has handed out
  // the cash.
  expect((await closeShift('normal'))!.record).toMatchObject({ wechat_amount: 0, cash_amount: 0 });
  // It is on the list, under a number that no channel is asked about, until somebody has handed it out.
  const [owed, ...others] = paymentsToSee();
  expect([actionsFor(owed!), others]).toEqual([['settle'], []]);
  await shared(PendingPaymentService).returnedByHand(owed!.payOrderNo);
  // Now the wechat refund no longer counts and the cash does: +30 and -30, in the shift in which
  // it was handed out.
  expect((await closeShift('normal'))!.record).toMatchObject({ wechat_amount: 30, cash_amount: -30 });
  // Counting the first shift anew must still give what it was closed with, though its refund has
  // failed since.
  expect(await readTakings(database(), { shiftId: first.id })).toEqual(first.takings);
  const { records } = await readShiftRecords({ from: new Date(0), until: dayjs().add(1, 'day').toDate() });
  // The cash that lay in the drawer beside the takings is not in the record, so it is taken out
  // before the two sheets are compared.
  const { openCash: _openCash, ...sheet } = shiftSheet(first);
  expect(await sheetOfRecord(records.find(({ id }) => id === first.id)!)).toEqual(sheet);
});

test('a cashier who is locked out in the middle of a shift takes nothing of it along', async () => {
  await startTill();
  await database().switchToMerchant('100001');
  const storage = shared(StorageService);
  await storage.saveUserCredentials(cashier('101'));
  // The sale is an hour older than both logins and carries no shift. It still has to be in the
  // next handover, whoever makes it.
  await database().insert('orders', { merchant_id: 100001, order_no: 'A1', payment_status: 'paid', payment_method: 'cash', final_amount: 5, created_at: dayjs().subtract(1, 'hour').unix() });
  await storage.forgetCredentials('100001-101', 'secret');
  await storage.saveUserCredentials(cashier('102'));
  expect((await closeShift('normal'))!.record.cash_amount).toBe(5);
});

test('the till has one shift: whoever logs in is offered the earliest login, and a new shift ends all others', async () => {
  await startTill();
  await database().switchToMerchant('100001');
  const storage = shared(StorageService);
  await storage.saveUserCredentials(cashier('101'));
  // Runs before the second cashier is saved, so it sets back the first login alone.
  await database().execute('UPDATE local_employees SET last_login_time = ?', [dayjs().subtract(3, 'hour').format('YYYY-MM-DDTHH:mm:ss.SSS')]);
  await storage.saveUserCredentials(cashier('102'));
  expect(await storage.getLastShiftInfo()).toMatchObject({ cashierName: '收银101', hoursDiff: 3 });
  await storage.beginShift('100001-102');
  // The difference is cut to whole minutes, so a start less than a minute ago gives 0; the login
  // of three hours ago would give 180.
  expect(dayjs().diff((await openShift()).start, 'minute')).toBe(0);
});

const today = dayjs('2026-03-10T12:00:00');

/**
 * Replaces Date alone: real timers go on, so waiting code does not hang. It may be called
 * repeatedly within a test to move the clock.
 */
function setClock(time: dayjs.Dayjs): void {
  vi.useFakeTimers({ now: time.toDate(), toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
}

// Each row gives the logins, the ends of earlier handovers and the start expected at noon. A login
// from 2000 is raised to the last handover at 22:00; a login and a handover from 2027 are both
// passed over. Times come with a space or a T between day and hour, and both forms must be
// understood.
test.each<[what: string, logins: string[], handovers: string[], shown: string]>([
  ['its earliest login', ['2026-03-10 09:00:00', '2026-03-10T08:00:00.000'], ['2026-03-09 22:00:00'], '2026-03-10 08:00:00'],
  ['the last handover after a restart, when nobody logs in', [], ['2026-03-09 22:00:00'], '2026-03-09 22:00:00'],
  ['no earlier, whatever a dead battery made of the clock', ['2000-01-01T00:00:09.000'], ['2026-03-09 22:00:00'], '2026-03-09 22:00:00'],
  ['nor later than now', ['2027-01-01T08:00:00.000'], ['2026-03-09 22:00:00', '2027-01-01 22:00:00'], '2026-03-09 22:00:00'],
  ['this morning, where nobody was there before', [], [], '2026-03-10 00:00:00'],
])('a shift is shown since %s', async (_, logins, handovers, shown) => {
  setClock(today);
  await startTill();
  await database().switchToMerchant('100001');
  for (const [index, time] of logins.entries()) await database().insert('local_employees', { merchant_id: 100001, login_account: `${index}`, employee_code: `${index}`, employee_name: '收银', password_hash: '', last_login_time: time });
  for (const end_time of handovers) await database().insert('shift_records', { merchant_id: 100001, shift_no: '1', shift_date: '', shift_time: '', cashier_id: 1, end_time });
  expect(dayjs((await openShift()).start).format('YYYY-MM-DD HH:mm:ss')).toBe(shown);
});

test('each sale is in the handover that follows it, whatever the clock says meanwhile', async () => {
  setClock(today);
  await startTill();
  await database().switchToMerchant('100001');
  const storage = shared(StorageService);
  // Makes the sales at the given clock times and hands over at the time of the last one. Returns
  // the cash in yuan as offered at login, as shown in the open shift and as recorded.
  const cashOf = async (...sales: [clock: string, amount: number][]): Promise<unknown> => {
    await storage.saveUserCredentials(cashier('101'));
    for (const [clock, amount] of sales) {
      setClock(dayjs(clock));
      const order = Order.create({ orderNo: clock, items: [], totalAmount: amount, finalAmount: amount, paidAmount: amount, paymentMethod: 'cash', status: 'paid', employeeId: 1 });
      expect(await new OrderService().createOrder(order, [])).toBe(true);
    }
    // Both are read before closing, which ends the shift they describe. If none is offered, the
    // recorded cash takes the place of the first figure.
    const [offered, shown] = [await storage.getLastShiftInfo(), await openShift()];
    const { record } = (await closeShift('normal'))!;
    return [offered?.totalSales ?? record.cash_amount, Money.centsToYuan(incomeOf(shown.takings, 'cash')), record.cash_amount];
  };
  // Set back by an hour; two hours ahead until it is handed over, and right again; after an empty battery.
  expect(await cashOf(['2026-03-10 13:30', 5], ['2026-03-10 12:35', 1])).toEqual([6, 6, 6]);
  expect(await cashOf(['2026-03-10 15:00', 7])).toEqual([7, 7, 7]);
  // 13:10 lies before the handover just made at 15:00. Going by time alone would lose these 2
  // yuan; they belong to the next handover, with the 3 from 18:00.
  expect(await cashOf(['2026-03-10 13:10', 2], ['2026-03-10 18:00', 3])).toEqual([5, 5, 5]);
  expect(await cashOf(['2000-01-01 00:05', 9], ['2026-03-10 19:00', 4])).toEqual([13, 13, 13]);
});

test('a file in which handovers have not marked what they counted has only the rest in its open shift', async () => {
  await startTill();
  await database().switchToMerchant('100001');
  const merchant_id = 100001;
  const tables = ['orders', 'refunds', 'member_recharge_records', 'member_moves', 'cash_returns'];
  // One set of entries lies an hour before the handover at 13:00 and one an hour after it. Without
  // marks, time is all that can tell them apart.
  for (const [index, time] of [today, today.add(2, 'hour')].entries()) {
    // The tables keep time differently: seconds in most, text for refunds, and milliseconds in
    // sent_at.
    const [created_at, text] = [time.unix(), time.format('YYYY-MM-DDTHH:mm:ss.SSS')];
    const order_id = await database().insert('orders', { merchant_id, order_no: `A${index}`, payment_status: 'paid', payment_method: 'cash', final_amount: 1000, created_at });
    await database().insert('refunds', { merchant_id, order_id, refund_no: `R${index}`, refund_amount: 200, refund_method: 'cash', refund_status: 'completed', operator_id: 1, created_at: text });
    await database().insert('member_recharge_records', { merchant_id, member_id: 1, recharge_no: `C${index}`, recharge_amount: 30, payment_status: 'paid', payment_method: 'cash', created_at });
    await database().insert('member_moves', { move_no: `M${index}`, kind: 'change', card_no: '1', figure: 'balance', figures_before: '{}', move: '{"amount":4}', state: 'done', sent_at: created_at * 1000 });
    await database().insert('cash_returns', { pay_order_no: `P${index}`, method: 'wechat', amount: 0.5, created_at });
  }
  await database().insert('shift_records', { merchant_id, shift_no: '1', shift_date: '', shift_time: '', cashier_id: 1, end_time: today.add(1, 'hour').format('YYYY-MM-DD HH:mm:ss') });
  // SQLite does not drop a column that an index still uses, so the index goes first.
  await database().execute('DROP INDEX idx_orders_shift');
  for (const table of tables) await database().execute(`ALTER TABLE ${table} DROP COLUMN shift_id`);
  // Closed so that the next access opens the altered file afresh.
  await database().close();
  // The later set alone, in cents: 1000 sold - 200 refunded + 30 recharged + 4 change kept - 0.5
  // returned in cash = 833.5 yuan.
  expect(incomeOf((await openShift()).takings, 'cash')).toBe(83_350);
});
