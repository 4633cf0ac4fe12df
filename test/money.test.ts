/*
 * Plays random days at a till against a demo server, stops the program in the middle of its work,
 * and then compares the till's own tables with what the server holds. A till keeps one data folder
 * through all its restarts, and loads the cashier's module anew for each. In the first test
 * failing requests and a second till disturb the work, until the faults are healed, the day is
 * closed and the books are compared. The second stops cash sales only, and checks orders, stock
 * and payment records. Each test draws all its chances from one seeded source, so an additional
 * draw shifts everything after it.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Control, Fault, SeenRequest } from '../demo/control';
import type { DemoChannel } from '../demo/payment-channels/accounts';
import { credit } from '../demo/routes/member-money';
import { type DemoServer, startDemoServer } from '../demo/server';
import { between, pick, type Random, seeded } from '../demo/shop/random';
import { Machine } from '../host/machine';
import { Account, cents, readBooks } from './money/books';
import type * as Cashier from './money/cashier';
import { type End, endAfter, endMachine, mortal } from './money/mortal-machine';
import { programFolder } from './program-folder';
import { temporaryFolder } from './till';

/** `SEED=… npx vitest run test/money.test.ts` plays a day again, as far as chance allows; `MONEY_ROUNDS=2000` makes it long. */
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);
/**
 * The first test plays this many rounds, the second a quarter: with 50 its loop runs while round <
 * 12.5, which makes 13. Both time limits grow by 500 ms a round.
 */
const rounds = Number(process.env.MONEY_ROUNDS ?? 50);

// Whoever waits asks quickly; after that the till asks a few times more, and then not before the test has ended.
vi.mock('../src/services/payments/channel-times', async (load) => ({
  ...(await load<object>()),
  paymentWaits: () => [0.005, 0.01, 0.02, 0.02],
  laterWaits: [0.02, 0.05, 3600],
  unwantedEvery: 0.1,
  refundWaits: { zhangyin: [0.01, 0.02, 0.05] },
}));

// Every payment is old enough for the list.
vi.mock('../src/utils/clock', () => ({ currentTime: () => Date.now() + 3_600_000 }));

/**
 * Serves twice: its shop is opened with cards of the same numbers, and the cashier logs in to it
 * during a visit.
 */
const neighbour = { merchantId: '100002', phone: '13900139000', password: '654321', name: '二店' };

/**
 * Picks the requests that may be struck. A plain GET of members.php without a search is left out,
 * while a search or any other method on it counts.
 */
const movesMoney = ({ method, path, query }: SeenRequest): boolean => path.startsWith('/payment-channels') || path.endsWith('member_join.php') || (path.endsWith('members.php') && (method !== 'GET' || 'search' in query));

const busy = '系统繁忙，请稍后再试';

/** How each channel says that it has not seen to a request. */
const busyAnswers: Partial<Record<DemoChannel, unknown>> = {
  leshua: `<?xml version="1.0"?><leshua><resp_code>0</resp_code><result_code>1</result_code><error_msg>${busy}</error_msg></leshua>`,
  suixingfu: { code: '9999', msg: busy },
  shouqianba: { result_code: '500', error_message: busy },
  zhangyin: { resultCode: '0', errorDesc: busy },
  haoda: { resultCode: '0', errorDesc: busy },
  aifu: { code: 500, msg: busy },
};

const faults: readonly Fault[] = ['drop', 'lose-answer', 'break-off', 'cut-json', 'html', { status: 502, body: '<html>' }, { delay: 30 }, { late: 150 }, { status: 429 }, { status: 401, body: { success: false, message: '登录已过期' } }];

/**
 * Every rule draws its own chance for each request it is asked about, and only after the request
 * has passed the path test. How often chance is drawn therefore depends on the requests sent,
 * which is why a seed does not repeat a day exactly.
 */
function strike(control: Control, channel: DemoChannel, random: Random): void {
  const seldom = (request: SeenRequest): boolean => movesMoney(request) && random() < 0.01;
  for (const fault of faults) control.fail(fault, { when: seldom });
  // The status is 200 here, so only the body tells the till that the channel has refused.
  control.fail({ status: 200, body: busyAnswers[channel] }, { when: (request) => request.path.startsWith('/payment-channels') && random() < 0.02 });
  control.fail({ status: 200, body: { success: false, message: busy } }, { when: (request) => !request.path.startsWith('/payment-channels') && seldom(request) });
}

/** A second till of the shop, which moves money on the same cards in between. */
class OtherTill {
  readonly balance = new Account();
  readonly points = new Account();
  private count = 0;

  constructor(private readonly control: Control) {}

  /**
   * Works in cents and writes yuan. With 3.00 on the card and a change of -500, the balance would
   * fall to -200, so the points are tried instead; if they do not suffice either, nothing happens.
   * The server's record and the sum kept here must change together, since the final comparison
   * adds these sums to the till's own.
   */
  work(random: Random): void {
    const shop = this.control.shop();
    const member = pick(random, shop.records('members').all().slice(-12));
    const { id, member_no } = member;
    const change = between(random, -500, 1500);
    // A number of its own for each move, so that the office never finds it when asked for one of
    // this till's payments.
    const source_no = `OTHER${++this.count}`;
    if (random() < 0.6 && cents(member.principal_balance) + change >= 0) {
      credit(shop, member, { principal: change / 100, gift: 0 });
      shop.records('balance_details').add({ member_id: id, member_no, source_no, amount_change: change / 100 });
      this.balance.add(member_no, change);
    } else if (cents(member.available_points) + change >= 0) {
      shop.records('members').change(member, { available_points: (cents(member.available_points) + change) / 100 });
      shop.records('member_points_records').add({ member_id: id, member_no, source_no, points_change: change / 100 });
      this.points.add(member_no, change);
    }
  }
}

/** One folder of data, on which a program is started anew after each stop, and the shop around it. */
class Till {
  cashier!: typeof Cashier;
  shop: Cashier.Shop;
  private machine!: Machine;
  private readonly data = temporaryFolder();

  constructor(private readonly demo: DemoServer) {
    this.shop = { drawer: 0, control: demo.control };
  }

  async start(options?: { isNew: boolean }): Promise<void> {
    // Without this the import below would hand back the module already loaded, with the shop and
    // the shared services of the stopped program.
    vi.resetModules();
    this.cashier = await import('./money/cashier');
    // What is left of the former program counts no cash any more.
    this.shop = { ...this.shop };
    this.machine = new Machine({ data: this.data, program: programFolder, server: this.demo.url }, () => undefined);
    await this.cashier.start(mortal(this.machine), this.shop, options);
  }

  endAfter(calls: number, how: End): void {
    endAfter(this.machine, calls, how);
  }

  /** A page whose line is lost lives on for a moment. */
  async end(how: End): Promise<void> {
    // The end is begun but not yet awaited, so that with a lost line the old page still runs for
    // 20 ms before its shared services are cleared.
    const ended = endMachine(this.machine, how);
    if (how === 'line') await wait(20);
    this.cashier.clearShared();
    await ended;
    // Imports that the old program had begun must finish first, or they would run into the module
    // reset of the next start.
    await vi.dynamicImportSettled();
  }
}

test(`every cent stands on both sides, whatever fails meanwhile (SEED=${seed})`, async () => {
  const random = seeded(seed);
  const demo = await startDemoServer();
  onTestFinished(() => demo.close());
  const { control } = demo;
  control.hesitation = 60;
  const channel = pick(random, ['leshua', 'suixingfu', 'shouqianba', 'zhangyin', 'haoda', 'aifu'] as const);
  control.enablePaymentChannels([channel]);
  const members = control.shop().records('members');
  // Strangers have the same cards.
  const strangers = control.openShop(neighbour).records('members');
  for (const { member_no, phone, member_name } of members.all()) strangers.add({ member_no, phone, member_name, principal_balance: 1000, total_balance: 1000, available_points: 1000, status: 1 });
  // Copies, so that a record changed in place during the day cannot alter the opening figures.
  const before = new Map(members.all().map((member) => [member.id, { ...member }]));
  const till = new Till(demo);
  onTestFinished(() => till.end('power'));
  await till.start({ isNew: true });
  const other = new OtherTill(control);

  strike(control, channel, random);
  // Strikes nothing: the other till comes in between two requests of this one.
  control.fail('drop', { when: (request) => movesMoney(request) && random() < 0.05 && (other.work(random), false) });
  for (let round = 0; round < rounds; round++) {
    // One draw decides the round: below 0.85 the work runs to its end, from there to 0.93 the till
    // is stopped during it, and above that somebody logs in to the neighbour's shop meanwhile. A
    // disk filled below 0.05 thus falls in the first kind, which frees it again.
    const chance = random();
    const { cashier, shop } = till;
    if (random() < 0.1) await cashier.passTime();
    if (chance < 0.05) await cashier.fillDisk(random);
    if (chance < 0.85) {
      // What a screen would tell the cashier.
      await cashier.work(random).catch(() => undefined);
      await cashier.freeDisk();
      continue;
    }
    // Both must be read before the work begins, as the cash of an interrupted round is reckoned
    // from them.
    const [known, counted] = [await cashier.knownCash(), shop.drawer];
    const how = random() < 0.6 ? 'power' : 'line';
    if (chance < 0.93 && random() < 0.5) till.endAfter(between(random, 0, 60), how);
    // The catch is attached at once, because after a stop nobody awaits this promise any more, and
    // a late rejection would count as unhandled.
    const working = cashier.work(random).catch(() => undefined);
    await Promise.race([working, wait(random() * 80)]);
    if (chance < 0.93) {
      await till.end(how);
      await till.start();
    } else {
      // No row of the work begun here may have reached the neighbour's tables.
      expect(await cashier.visit(neighbour)).toEqual([]);
      await working;
    }
    // Nobody can count by hand what an interrupted round took, so the till's own knowledge gives
    // the difference: 5000 counted and 4800 known before, 6300 known after, makes 6500. The
    // earlier gap of 200 stays and still shows in the last check. The shop is read from the till
    // again, since a restart replaces the object.
    till.shop.drawer = counted + (await till.cashier.knownCash()) - known;
  }

  control.heal();
  await wait(300);
  await till.end('power');
  await till.start();
  // Each poll does work too: it asks again, undoes and settles, until no payment, sale, refund or
  // move is left open.
  await expect.poll(() => till.cashier.closeDay(), { interval: 100 }).toEqual([]);

  const { taken, balance, points, debt, payments, refunds, orders } = await readBooks((sql) => till.cashier.database().query(sql));
  const trades = new Map(control.trades().map((trade) => [trade.order_no, trade]));
  // Without orders or trades the loops below would compare nothing and pass.
  expect([orders.length, trades.size]).not.toContain(0);
  // A paid trade of 1250 with 300 refunded must stand in the books as 950, and one that was not
  // paid as 0. The number stands on both sides so that a failure names its trade.
  for (const { order_no, state, amount, refunded } of trades.values()) expect([order_no, state === 'paid' ? amount - refunded : 0]).toEqual([order_no, taken.of(order_no)]);
  // The other direction: a payment booked through a channel must have a trade there.
  expect(payments.filter(({ payment_channel, pay_order_no }) => payment_channel && !trades.has(String(pay_order_no)))).toEqual([]);
  for (const { id, member_no, total_balance, available_points, debt: owed } of members.all()) {
    const was = before.get(id)!;
    // Opening figure, this till's moves and the other till's moves. Debt has no third part,
    // because the other till never touches it.
    const booked = [cents(was.total_balance) + balance.of(member_no) + other.balance.of(member_no), cents(was.available_points) + points.of(member_no) + other.points.of(member_no), cents(was.debt) + debt.of(member_no)];
    expect([member_no, cents(total_balance), cents(available_points), cents(owed)]).toEqual([member_no, ...booked]);
  }
  // A move sent to the wrong merchant would find the same card number there, and change one of
  // these round figures.
  expect(strangers.all().filter(({ total_balance, available_points }) => total_balance !== 1000 || available_points !== 1000)).toEqual([]);
  // Nobody here comes back to pay for a single order on credit.
  for (const { order_no, payment_method, final_amount, paid_amount, change_amount } of orders) expect([order_no, cents(paid_amount) - cents(change_amount)]).toEqual([order_no, payment_method === 'credit' ? 0 : cents(final_amount)]);
  // Who has brought back every line, one by one or at once, has got back all that was paid.
  const returned = "SELECT SUM(item.value ->> 'quantity') FROM refunds, json_each(refund_items) item WHERE refund_status = 'completed' AND item.value ->> 'order_item_id' = line.id";
  // TOTAL gives 0 where there is no refund; SUM would give NULL, and the comparison would then
  // pass over the order.
  const refunded = "SELECT TOTAL(refund_amount) FROM refunds WHERE order_id = orders.id AND refund_status = 'completed'";
  // Finds orders of which no line is still partly with the customer, yet whose refunds differ from
  // the amount paid. COALESCE matters: a line never returned sums to NULL, and would otherwise
  // count as fully returned.
  const owed = `SELECT order_no FROM orders WHERE ABS(final_amount - (${refunded})) > 0.001 AND NOT EXISTS (SELECT 1 FROM order_items line WHERE order_id = orders.id AND quantity > COALESCE((${returned}), 0))`;
  expect(await till.cashier.database().query(owed)).toEqual([]);
  // And the shifts together hold it once: what lies in the drawer, and with the channels.
  const channels = [...trades.values()].reduce((sum, { state, amount, refunded }) => sum + (state === 'paid' ? amount - refunded : 0), 0);
  expect(await till.cashier.readShifts()).toEqual({ channels, drawer: till.shop.drawer });
  console.log(`${orders.length} orders, ${trades.size} charged codes, ${refunds.length} refunds`);
}, 240_000 + rounds * 500);

test(`a sale that its till stops in is once among the orders, or still at the till (SEED=${seed})`, async () => {
  const random = seeded(seed);
  const demo = await startDemoServer();
  onTestFinished(() => demo.close());
  const till = new Till(demo);
  onTestFinished(() => till.end('power'));
  await till.start({ isNew: true });
  const query = <R extends object>(sql: string): Promise<R[]> => till.cashier.database().query<R>(sql);
  const stocks = async () => new Map((await query<{ id: number; current_stock: number }>('SELECT id, current_stock FROM products')).map(({ id, current_stock }) => [id, current_stock]));
  const stockBefore = await stocks();

  let sales = 0;
  for (let round = 0; round < rounds / 4; round++) {
    // False when the sale from before the stop still stands at the till, so that it is not counted
    // twice.
    if (await till.cashier.bringGoods(random)) sales++;
    const how = pick(random, ['power', 'line'] as const);
    till.endAfter(between(random, 0, 30), how);
    await Promise.race([till.cashier.takeCash(), wait(100)]);
    await till.end(how);
    await till.start();
    const [{ orders }] = (await query<{ orders: number }>('SELECT COUNT(*) AS orders FROM orders')) as [{ orders: number }];
    // With three sales begun, a stop before the third is booked leaves 2 orders and 1 at the till,
    // and a stop after it 3 and 0. A sale lost gives 2, one kept in both places 4.
    expect(orders + (till.cashier.isSelling() ? 1 : 0)).toBe(sales);
  }
  // The last sale, left over or new, is paid without a stop, which also shows that the till still
  // works.
  await till.cashier.bringGoods(random);
  expect(await till.cashier.takeCash()).toMatchObject({ state: 'settled' });

  for (const { product_id, sold } of await query<{ product_id: number; sold: number }>('SELECT product_id, SUM(quantity) AS sold FROM order_items GROUP BY product_id')) {
    stockBefore.set(product_id, stockBefore.get(product_id)! - sold);
  }
  // Compares every product, so stock that moved without an order line is found as well.
  expect(await stocks()).toEqual(stockBefore);
  const paid = 'SELECT order_id, SUM(amount) - SUM(change_amount) AS paid FROM payment_records GROUP BY order_id';
  // The left join keeps orders without any payment record, which show up as NULL. The tolerance is
  // for sums of fractions of a yuan.
  expect(await query(`SELECT o.id FROM orders o LEFT JOIN (${paid}) ON order_id = o.id WHERE paid IS NULL OR ABS(paid - final_amount) > 0.001`)).toEqual([]);
}, 240_000 + rounds * 500);
