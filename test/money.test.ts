import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Fault, SeenRequest } from '../demo/control';
import { demoMerchant, type DemoServer, startDemoServer } from '../demo/server';
import { between, pick, seeded } from '../demo/shop/random';
import { Machine } from '../host/machine';
import { cents, readBooks } from './money/books';
import type * as Cashier from './money/cashier';
import { kill, killAfter, mortal } from './money/mortal-machine';
import { programFolder } from './program-folder';
import { temporaryFolder } from './till';

/** `SEED=… npx vitest run test/money.test.ts` plays a day again, as far as chance allows; `MONEY_ROUNDS=2000` makes it long. */
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);
const rounds = Number(process.env.MONEY_ROUNDS ?? 50);

vi.mock('../src/services/payments/channel-times', async (load) => ({
  ...(await load<object>()),
  paymentWaits: () => [0.005, 0.01, 0.02, 0.02],
  laterWaits: Array.from({ length: 200 }, () => 0.02),
  refundWaits: { zhangyin: [0.01, 0.02, 0.05] },
}));

const faults: readonly Fault[] = ['drop', 'lose-answer', 'break-off', 'cut-json', 'html', { status: 502, body: '<html>' }, { delay: 30 }];

const movesMoney = ({ method, path, query }: SeenRequest): boolean => path.startsWith('/payment-channels') || path.endsWith('member_join.php') || (path.endsWith('members.php') && (method !== 'GET' || 'search' in query));

/** One folder of data, on which a program is started anew after each power cut. */
class Till {
  cashier!: typeof Cashier;
  private machine!: Machine;
  private readonly data = temporaryFolder();

  constructor(private readonly demo: DemoServer) {}

  async start(login?: typeof demoMerchant): Promise<void> {
    vi.resetModules();
    this.cashier = await import('./money/cashier');
    this.machine = new Machine({ data: this.data, program: programFolder, server: this.demo.url }, () => undefined);
    await this.cashier.start(mortal(this.machine), login);
  }

  failAfter(calls: number): void {
    killAfter(this.machine, calls);
  }

  async cutPower(): Promise<void> {
    const killed = kill(this.machine);
    this.cashier.clearShared();
    await killed;
    await vi.dynamicImportSettled();
  }
}

test(`every cent stands on both sides, through lost requests, lost answers and power cuts (SEED=${seed})`, async () => {
  const random = seeded(seed);
  const demo = await startDemoServer();
  onTestFinished(() => demo.close());
  const { control } = demo;
  control.hesitation = 60;
  control.enablePaymentChannels([pick(random, ['leshua', 'suixingfu', 'shouqianba', 'zhangyin', 'haoda', 'aifu'])]);
  const members = control.shop().records('members');
  const before = new Map(members.all().map((member) => [member.id, { ...member }]));
  const till = new Till(demo);
  onTestFinished(() => till.cutPower());
  await till.start(demoMerchant);

  for (const fault of faults) control.fail(fault, { when: (request) => movesMoney(request) && random() < 0.012 });
  for (let round = 0; round < rounds; round++) {
    const isCut = random() < 0.1;
    if (isCut && random() < 0.5) till.failAfter(between(random, 0, 60));
    const work = till.cashier.work(random);
    await (isCut ? Promise.race([work, wait(random() * 80)]) : work);
    if (!isCut) continue;
    await till.cutPower();
    await till.start();
  }

  control.heal();
  await wait(100);
  await till.cutPower();
  await till.start();
  const trades = () => new Map(control.trades().map((trade) => [trade.order_no, trade]));
  // Of a charge that never reached its channel, nobody can say for a day whether it still will.
  const left = async (): Promise<unknown[]> => (await till.cashier.closeDay()).filter(({ number, channel }) => !channel || trades().has(String(number)));
  await expect.poll(left, { timeout: 10_000, interval: 100 }).toEqual([]);

  const { taken, balance, points, debt, drawer, payments, refunds, orders } = await readBooks((sql) => till.cashier.database().query(sql));
  for (const { order_no, state, amount, refunded } of trades().values()) expect([order_no, state === 'paid' ? amount - refunded : 0]).toEqual([order_no, taken.of(order_no)]);
  expect(payments.filter(({ payment_channel, pay_order_no }) => payment_channel && !trades().has(String(pay_order_no)))).toEqual([]);
  for (const { id, member_no, total_balance, available_points, debt: owed } of members.all()) {
    const was = before.get(id)!;
    const booked = [cents(was.total_balance) + balance.of(member_no), cents(was.available_points) + points.of(member_no), cents(was.debt) + debt.of(member_no)];
    expect([member_no, cents(total_balance), cents(available_points), cents(owed)]).toEqual([member_no, ...booked]);
  }
  for (const { order_no, final_amount, paid_amount, change_amount } of orders) expect([order_no, cents(paid_amount) - cents(change_amount)]).toEqual([order_no, cents(final_amount)]);
  // And the shifts together hold it once: what lies in the drawer, and with the channels.
  const channels = [...trades().values()].reduce((sum, { state, amount, refunded }) => sum + (state === 'paid' ? amount - refunded : 0), 0);
  expect(await till.cashier.readShifts()).toEqual({ channels, drawer });
  console.log(`${orders.length} orders, ${trades().size} charged codes, ${refunds.length} refunds`);
}, 60_000 + rounds * 500);

test(`a sale that the power fails in is once among the orders, or still at the till (SEED=${seed})`, async () => {
  const random = seeded(seed);
  const demo = await startDemoServer();
  onTestFinished(() => demo.close());
  const till = new Till(demo);
  onTestFinished(() => till.cutPower());
  await till.start(demoMerchant);
  const query = <R extends object>(sql: string): Promise<R[]> => till.cashier.database().query<R>(sql);
  const stocks = async () => new Map((await query<{ id: number; current_stock: number }>('SELECT id, current_stock FROM products')).map(({ id, current_stock }) => [id, current_stock]));
  const stockBefore = await stocks();

  let sales = 0;
  for (let round = 0; round < rounds / 4; round++) {
    if (await till.cashier.bringGoods(random)) sales++;
    till.failAfter(between(random, 0, 30));
    await Promise.race([till.cashier.takeCash(), wait(100)]);
    await till.cutPower();
    await till.start();
    const [{ orders }] = (await query<{ orders: number }>('SELECT COUNT(*) AS orders FROM orders')) as [{ orders: number }];
    expect(orders + (till.cashier.isSelling() ? 1 : 0)).toBe(sales);
  }

  for (const { product_id, sold } of await query<{ product_id: number; sold: number }>('SELECT product_id, SUM(quantity) AS sold FROM order_items GROUP BY product_id')) {
    stockBefore.set(product_id, stockBefore.get(product_id)! - sold);
  }
  expect(await stocks()).toEqual(stockBefore);
  const paid = 'SELECT order_id, SUM(amount) - SUM(change_amount) AS paid FROM payment_records GROUP BY order_id';
  expect(await query(`SELECT o.id FROM orders o LEFT JOIN (${paid}) ON order_id = o.id WHERE paid IS NULL OR ABS(paid - final_amount) > 0.001`)).toEqual([]);
}, 60_000 + rounds * 500);
