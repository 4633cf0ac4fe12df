import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Fault, SeenRequest } from '../demo/control';
import type { Row } from '../demo/records';
import { demoMerchant, type DemoServer, startDemoServer } from '../demo/server';
import { pick, seeded } from '../demo/shop/random';
import { Machine } from '../host/machine';
import type { PendingPayment } from '../src/models/payment-record';
import type * as Cashier from './money/cashier';
import { programFolder } from './program-folder';
import { temporaryFolder } from './till';

/** `SEED=… npx vitest run test/money.test.ts` plays a failure again; `MONEY_ROUNDS=2000` makes the day long. */
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);
const rounds = Number(process.env.MONEY_ROUNDS ?? 80);

vi.mock('../src/services/payments/channel-times', async (load) => ({
  ...(await load<object>()),
  paymentWaits: () => [0.005, 0.01, 0.02, 0.02],
  laterWaits: Array.from({ length: 200 }, () => 0.02),
  refundWaits: { zhangyin: [0.01, 0.02, 0.05] },
}));

/** A till that can lose its power at any moment: whatever it had begun then never goes on. */
class Till {
  cashier!: typeof Cashier;
  private machine: Machine | undefined;
  private readonly data = temporaryFolder();

  constructor(private readonly demo: DemoServer) {}

  async start(login?: typeof demoMerchant): Promise<void> {
    vi.resetModules();
    this.cashier = await import('./money/cashier');
    this.machine = new Machine({ data: this.data, program: programFolder, server: this.demo.url }, () => undefined);
    await this.cashier.start(mortal(this.machine), login);
  }

  async cutPower(): Promise<void> {
    const { machine } = this;
    this.machine = undefined;
    dead.add(machine!);
    this.cashier.clearShared();
    await machine!.release();
    await vi.dynamicImportSettled();
  }
}

const dead = new WeakSet<Machine>();

/** The machine as a program sees it that ends with it. */
function mortal(machine: Machine): Machine {
  const whileAlive = (answer: unknown): unknown => {
    if (!(answer instanceof Promise)) return answer;
    return new Promise((resolve, reject) => void answer.then((value) => dead.has(machine) || resolve(value), (error) => dead.has(machine) || reject(error)));
  };
  const capability = (part: object): object =>
    new Proxy(part, {
      get: (target, name) => {
        const member: unknown = Reflect.get(target, name);
        return typeof member === 'function' ? (...args: unknown[]) => (dead.has(machine) ? new Promise(() => undefined) : whileAlive(member.apply(target, args))) : member;
      },
    });
  return new Proxy(machine, {
    get(target, name) {
      const member: unknown = Reflect.get(target, name);
      if (typeof member === 'function') return member.bind(target);
      return typeof member === 'object' && member !== null ? capability(member) : member;
    },
  });
}

const faults: readonly Fault[] = ['drop', 'lose-answer', 'break-off', 'cut-json', 'html', { status: 502, body: '<html>' }, { delay: 30 }];

const movesMoney = ({ method, path, query }: SeenRequest): boolean => path.startsWith('/payment-channels') || path.endsWith('member_join.php') || (path.endsWith('members.php') && (method !== 'GET' || 'search' in query));

const cents = (yuan: unknown): number => Math.round(Number(yuan ?? 0) * 100);

test(`every cent stands on both sides, through lost requests, lost answers and power cuts (SEED=${seed})`, async () => {
  const random = seeded(seed);
  const demo = await startDemoServer();
  onTestFinished(() => demo.close());
  const { control } = demo;
  control.hesitation = 60;
  control.enablePaymentChannels([pick(random, ['leshua', 'suixingfu', 'shouqianba', 'zhangyin', 'haoda', 'aifu'])]);
  const members = control.shop().records('members');
  const before = new Map(members.all().map((member) => [String(member.member_no), { ...member }]));
  const till = new Till(demo);
  onTestFinished(() => till.cutPower());
  await till.start(demoMerchant);

  for (const fault of faults) control.fail(fault, { when: (request) => movesMoney(request) && random() < 0.012 });
  for (let round = 0; round < rounds; round++) {
    const work = till.cashier.work(random);
    if (random() > 0.1) {
      await work;
      continue;
    }
    await Promise.race([work, wait(random() * 80)]);
    await till.cutPower();
    await till.start();
  }

  control.heal();
  await wait(100);
  await till.cutPower();
  await till.start();
  // Of a charge that never reached its channel, nobody can say for a day whether it still will.
  const isLost = ({ payOrderNo, channel }: PendingPayment): boolean => channel !== null && !control.trades().some((trade) => trade.order_no === payOrderNo);
  const query = <R extends object = Row>(sql: string): Promise<R[]> => till.cashier.database().query<R>(sql);
  const endDay = async (): Promise<unknown[]> => {
    await till.cashier.closeDay();
    const open = till.cashier.openPayments().filter((payment) => !isLost(payment));
    return [...open.map(({ payOrderNo, status, message, purpose, method, amount, createdAt, reason }) => [payOrderNo, status, message, purpose, method, amount, createdAt, reason]), ...(await query('SELECT id, state FROM open_sales')), ...(await query("SELECT refund_steps FROM refunds WHERE refund_status = 'pending'"))];
  };
  await expect.poll(endDay, { timeout: 10_000, interval: 100 }).toEqual([]);

  const payments = await query('SELECT * FROM payment_records WHERE pay_order_no IS NOT NULL');
  const refunds = await query<{ refund_steps: string }>("SELECT refund_steps FROM refunds WHERE refund_status = 'completed'");
  const steps = refunds.flatMap(({ refund_steps }) => JSON.parse(refund_steps) as { payOrderNo: string; method: string; amount: number; points: number; inCash: boolean }[]).filter(({ inCash }) => !inCash);
  const recharges = await query("SELECT * FROM member_recharge_records WHERE recharge_no IN (SELECT move_no FROM member_moves)");

  // The customers' wallets.
  const booked = new Map<string, number>();
  const add = (book: Map<string, number>, key: unknown, amount: number): void => void book.set(String(key), (book.get(String(key)) ?? 0) + amount);
  for (const payment of payments) add(booked, payment.pay_order_no, cents(payment.amount));
  for (const { payOrderNo, amount } of steps) add(booked, payOrderNo, -cents(amount));
  for (const { recharge_no, recharge_amount } of recharges) add(booked, recharge_no, cents(recharge_amount));
  for (const trade of control.trades()) expect([trade.order_no, trade.state === 'paid' ? trade.amount - trade.refunded : 0]).toEqual([trade.order_no, booked.get(trade.order_no) ?? 0]);
  const trades = new Set(control.trades().map(({ order_no }) => order_no));
  expect(payments.filter(({ payment_channel, pay_order_no }) => payment_channel && !trades.has(String(pay_order_no)))).toEqual([]);

  // The members' accounts.
  const [balances, points, debts] = [new Map<string, number>(), new Map<string, number>(), new Map<string, number>()];
  const cardOf = new Map(payments.map(({ pay_order_no, member_card_no }) => [String(pay_order_no), member_card_no]));
  for (const { payment_method, member_card_no, amount, points_used } of payments) {
    if (payment_method === 'balance') add(balances, member_card_no, -cents(amount));
    if (payment_method === 'points') add(points, member_card_no, -cents(points_used));
    if (payment_method === 'credit') add(debts, member_card_no, cents(amount));
  }
  for (const { payOrderNo, method, amount, points: back } of steps) {
    if (method === 'balance') add(balances, cardOf.get(payOrderNo), cents(amount));
    if (method === 'points') add(points, cardOf.get(payOrderNo), cents(back));
    if (method === 'credit') add(debts, cardOf.get(payOrderNo), -cents(amount));
  }
  for (const { move } of await query<{ move: string }>("SELECT move FROM member_moves WHERE state = 'done'")) {
    const { kind, cardNo, amount, bonus } = JSON.parse(move) as { kind: string; cardNo: string; amount: number; bonus: number };
    if (kind === 'recharge') add(balances, cardNo, cents(amount) + cents(bonus));
  }
  for (const { member_no, points_earned } of await query('SELECT member_no, points_earned FROM orders WHERE member_no IS NOT NULL')) add(points, member_no, cents(points_earned));
  for (const { amount, member_no } of await query("SELECT amount, member_no FROM member_transactions JOIN members ON members.id = member_id WHERE type = 'repayment' AND order_no LIKE 'HK%'")) add(debts, member_no, -cents(amount));
  for (const { member_no, total_balance, available_points, debt } of members.all()) {
    const key = String(member_no);
    const was = before.get(key)!;
    const expected = { balance: cents(was.total_balance) + (balances.get(key) ?? 0), points: cents(was.available_points) + (points.get(key) ?? 0), debt: cents(was.debt) + (debts.get(key) ?? 0) };
    if ((debts.get(key) ?? 0) + cents(was.debt) !== cents(debt)) console.log('DEBT', key, await query(`SELECT move_no, state, move, figures_before FROM member_moves WHERE card_no = '${key}' AND figure = 'debt' ORDER BY id`), await query(`SELECT order_no, payment_method, final_amount, refund_amount FROM orders WHERE member_no = '${key}'`));
    expect([key, { balance: cents(total_balance), points: cents(available_points), debt: cents(debt) }]).toEqual([key, expected]);
  }

  // No number serves twice, and every order is paid.
  const orders = await query('SELECT order_no, final_amount, paid_amount, change_amount FROM orders');
  expect(new Set(orders.map(({ order_no }) => order_no)).size).toBe(orders.length);
  for (const { order_no, final_amount, paid_amount, change_amount } of orders) expect([order_no, cents(paid_amount) - cents(change_amount)]).toEqual([order_no, cents(final_amount)]);
  console.log(`${orders.length} orders, ${control.trades().length} trades, ${refunds.length} refunds, ${recharges.length} recharges`);
}, 60_000 + rounds * 500);
