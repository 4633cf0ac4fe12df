/*
 * Plays a shop with random sales and refunds for 150 rounds, while the payment side refuses, loses
 * messages or breaks off, the till restarts and the books sometimes cannot be written. `World`
 * keeps what customers really got back and outlives the restarts; `Shop` starts the till again on
 * the same data. After the rounds the faults stop, what is still pending is brought to its end,
 * and the books are compared with `World`, the payments, the stock and the sync queue. One random
 * source drives it all, so an added or moved draw changes whatever follows it under the same seed.
 */
import { expect, test } from 'vitest';
import { between, pick, type Random, seeded } from '../../../../demo/shop/random';
import { startTill, type StartedTill, temporaryFolder } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import type { ChannelAnswer } from '../../../models/channel-answer';
import { Order, OrderItem } from '../../../models/order';
import type { PaymentMethod, PaymentRecord } from '../../../models/payment-record';
import type { Refund, RefundStep } from '../../../models/refund';
import { Money } from '../../../utils/money';
import { clearShared, registerShared, shared } from '../../../utils/registry';
import { UnifiedPaymentService } from '../../payments/unified-payment-service';
import { OrderNumberGenerator } from '../order-number-generator';
import { OrderService } from '../order-service';
import { getOrderByNo } from '../order-queries';
import type { RefundWish } from './refund-plan';
import { refundsOf } from './refund-store';
import { type RefundOutcome, RefundService } from './refunds';

/** `SEED=… npx vitest run refunds` runs a failure again. */
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);

/** Where the money of all customers lies. It gives back once for each number, and its answers get lost. */
class World {
  /**
   * By step number, which is how a second request for the same money is recognised.
   */
  readonly given = new Map<string, { payOrderNo: string; cents: number; points: number }>();
  isCalm = false;

  constructor(private readonly random: Random) {}

  refund = async ({ payOrderNo }: PaymentRecord, step: RefundStep): Promise<ChannelAnswer> => {
    // An empty entry is no fault: three draws in eight, against one in eight for each of the five
    // kinds.
    const fault = this.isCalm ? '' : pick(this.random, ['', '', '', 'refused', 'lost request', 'lost answer', 'power cut before', 'power cut after']);
    // The service hands over the step as it was before this try: null at first, `unknown` after a
    // try without a clear answer. In the latter case `refused` would let cash be handed out on top
    // of money that may have gone back, so the answer stays `unknown`.
    const mayHaveWorked = step.answer !== null && step.answer.state !== 'refused';
    // Some channels refuse a number that they know, and have given the money back long ago.
    if (fault === 'refused' || (!this.isCalm && this.given.has(step.no) && this.random() < 0.6)) return { state: mayHaveWorked ? 'unknown' : 'refused', message: '余额不足' };
    if (fault === 'power cut before') throw new PowerCut();
    // A known number gives nothing more, so asking again cannot pay twice.
    if (fault !== 'lost request' && !this.given.has(step.no)) this.given.set(step.no, { payOrderNo, cents: Money.yuanToCents(step.amount), points: step.points });
    if (fault === 'power cut after') throw new PowerCut();
    // Both losses look the same from the till; only `given` tells whether the money moved.
    return fault.startsWith('lost') ? { state: 'unknown', message: '' } : { state: 'done' };
  };
}

/**
 * Thrown out of the channel, it leaves the step stored as `unknown` and ends the try as `not
 * stored`.
 */
class PowerCut extends Error {}

let lastNumber = 0;
/**
 * One counter for orders, payments and what the service numbers, so that none of them share a
 * number.
 */
const nextNumber = (): string => String(++lastNumber).padStart(18, '0');

class Shop {
  private till!: StartedTill;
  private readonly data = temporaryFolder();

  constructor(private readonly world: World) {}

  async open(): Promise<void> {
    // From the second call on this is a restart: the shared services go, and with them what they
    // knew beyond the stored data.
    if (this.till) {
      clearShared();
      await this.till.machine.release();
    }
    this.till = await startTill({ data: this.data });
    const channel = { refund: this.world.refund };
    // A year's refunds in a second: no clock could number them.
    registerShared(OrderNumberGenerator, { generate: nextNumber } as OrderNumberGenerator);
    // Has to be registered again after each start. No answer of `World` is `underWay`, so there is
    // nothing to follow.
    registerShared(UnifiedPaymentService, { channelOf: () => channel, followRefund: async () => null } as unknown as UnifiedPaymentService);
    await database().switchToMerchant(100001);
  }
}

const methods: readonly PaymentMethod[] = ['cash', 'wechat', 'alipay', 'balance', 'points', 'dcep', 'credit'];

/** Several lines of few products, whatever was taken off them, paid in one to three ways. */
async function sell(random: Random): Promise<Order> {
  const items = Array.from({ length: between(random, 1, 5) }, () => {
    // About three in ten quantities are in thousandths, such as 1.234, which brings rounding into
    // the subtotals.
    const quantity = random() < 0.3 ? between(random, 1, 3000) / 1000 : between(random, 1, 4);
    const price = between(random, 1, 3000) / 100;
    const isGift = random() < 0.1;
    const subtotal = isGift ? 0 : Money.centsToYuan(Money.subtotalCents(Money.yuanToCents(price), quantity));
    return OrderItem.create({ productId: between(random, 1, 4), productName: '商品', price, quantity, subtotal, isGift, promotionName: random() < 0.3 ? '满减' : null });
  });
  const goods = items.reduce((sum, { subtotal }) => sum + Money.yuanToCents(subtotal), 0);
  // At most half of the goods: of 1001 cents no more than 500.
  const off = random() < 0.5 ? between(random, 0, goods >> 1) : 0;
  const due = goods - off;
  const [orderNo, ...numbers] = Array.from({ length: 4 }, nextNumber);
  let left = due;
  const payments = numbers.slice(0, between(random, 1, 3)).map((payOrderNo, index, { length }): PaymentRecord => {
    // The last payment takes what is left, so the parts add up to what is due: of 1000 cents
    // perhaps 300, 200 and then 500. An earlier one can take it all and leave 0.
    const cents = index === length - 1 ? left : between(random, 0, left);
    left -= cents;
    const method = pick(random, methods);
    // For 10 yuan due, 12 may be handed over with 2 in change; only 10 of them can be refunded.
    const change = method === 'cash' && index === length - 1 ? between(random, 0, 500) : 0;
    return { payOrderNo, method, amount: (cents + change) / 100, channel: null, transactionId: null, sxfUuid: null, memberCardNo: 'VIP1', pointsUsed: method === 'points' ? between(random, 1, 500) : null };
  });
  // The recorded discounts need not match what was taken off: with 300 cents off, the order may
  // name 3 yuan, 1.5, both or neither.
  const order = Order.create({
    orderNo: orderNo!, totalAmount: goods / 100, finalAmount: due / 100, paidAmount: payments.reduce((sum, { amount }) => sum + amount, 0), paymentMethod: 'mixed', status: 'paid',
    employeeId: 1, items, activityDiscount: random() < 0.5 ? off / 100 : 0, couponDiscount: random() < 0.3 ? off / 200 : 0,
  });
  expect(await new OrderService().createOrder(order, payments)).toBe(true);
  return (await getOrderByNo(orderNo!))!;
}

function wishFor(random: Random, { items }: Order): RefundWish {
  // Wishes may be unreasonable: no line at all, an amount that has nothing to do with the price,
  // or more than was sold, as 0.4 rounds up to 1.
  const lines = items.filter(() => random() < 0.6).map(({ id, quantity }) => ({
    orderItemId: id!,
    quantity: random() < 0.5 ? quantity : between(random, 1, Math.ceil(quantity)),
    amount: random() < 0.2 ? between(random, 0, 1000) / 100 : null,
    toStock: random() < 0.8,
  }));
  return { type: random() < 0.3 ? 'full' : 'partial', lines, inCash: random() < 0.2 };
}

test(`refunds through faults and power cuts: every step once, nobody gets more than was paid, stock and books agree (SEED=${seed})`, async () => {
  const random = seeded(seed);
  const world = new World(random);
  const shop = new Shop(world);
  await shop.open();
  for (const id of [1, 2, 3, 4]) await database().insert('products', { id, merchant_id: 100001, product_name: `商品${id}`, current_stock: 1000 });
  const orders: Order[] = [];
  // Lets the money go back but stops the booking, which gives `not stored`. The trigger belongs to
  // the database, so it outlasts a restart within the round.
  const diskFull = "CREATE TRIGGER disk_full BEFORE UPDATE OF refund_amount ON orders BEGIN SELECT RAISE(ABORT, 'disk full'); END";

  /** Goes on as a cashier would, until this refund has ended or is left to be taken up another day. */
  const end = async (order: Order, wish: RefundWish): Promise<void> => {
    let outcome: RefundOutcome = await shared(RefundService).refund(order, wish);
    for (let attempt = 0; attempt < 20; attempt++) {
      if (outcome.state === 'completed' || outcome.state === 'impossible') return;
      // The calls follow one another, so the order must have been released again, even after a
      // fault was thrown.
      expect(outcome.state).not.toBe('busy');
      // Left as it is: a later wish for the same order goes on with this refund, or the last pass
      // ends it.
      if (random() < 0.1) return;
      const { refund } = outcome as { refund: Refund };
      if (random() < 0.4) await shop.open();
      if (outcome.state === 'refused') {
        // Fails once a part has gone back or may have; the refund then goes on below.
        if (random() < 0.3 && (await shared(RefundService).giveUp(refund))) return;
        const canBeCash = outcome.step.method !== 'points' && outcome.step.method !== 'credit';
        outcome = random() < 0.5 && canBeCash ? await shared(RefundService).decide(refund, outcome.step, 'cash') : await shared(RefundService).resume(refund);
      } else outcome = await shared(RefundService).resume(refund);
    }
  };

  for (let round = 0; round < 150; round++) {
    // Orders are taken again as they were read after the sale, so the service has to find earlier
    // refunds by itself.
    const order = orders.length && random() < 0.6 ? pick(random, orders) : await sell(random);
    if (!orders.includes(order)) orders.push(order);
    const isFull = random() < 0.1;
    if (isFull) await database().execute(diskFull);
    await end(order, wishFor(random, order));
    if (isFull) await database().execute('DROP TRIGGER disk_full');
  }
  world.isCalm = true;
  await shop.open();
  // Refunds that were given up are `failed` and stay out of this.
  for (const { id } of orders) for (const refund of await refundsOf(database(), id!)) if (refund.status === 'pending') expect(await shared(RefundService).resume(refund)).toMatchObject({ state: 'completed' });

  const told = new Map<string, unknown>();
  const returned = new Map<number, number>();
  let completed = 0;
  for (const { id, orderNo } of orders) {
    const order = (await getOrderByNo(orderNo))!;
    const refunds = (await refundsOf(database(), id!)).filter(({ status }) => status === 'completed');
    completed += refunds.length;
    const amount = refunds.reduce((sum, refund) => sum + Money.yuanToCents(refund.amount), 0);
    expect(Money.yuanToCents(order.refundAmount ?? 0)).toBe(amount);
    expect(amount).toBeLessThanOrEqual(Money.yuanToCents(order.finalAmount));
    const steps = refunds.flatMap((refund) => refund.steps ?? []);
    expect(steps.reduce((sum, step) => sum + Money.yuanToCents(step.amount), 0)).toBe(amount);
    for (const record of await new OrderService().getPaymentRecords(id!)) {
      const own = steps.filter(({ payOrderNo }) => payOrderNo === record.pay_order_no);
      // The change never belonged to the shop, so it does not count as paid.
      const covered = Money.yuanToCents(Number(record.amount)) - Money.yuanToCents(Number(record.change_amount));
      expect(own.reduce((sum, step) => sum + Money.yuanToCents(step.amount), 0)).toBeLessThanOrEqual(covered);
      expect(own.reduce((sum, { points }) => sum + points, 0)).toBeLessThanOrEqual(Number(record.points_used ?? 0));
    }
    // Shaped like the entries of `World`. Cash is left out, as it goes from hand to hand and no
    // channel hears of it.
    for (const { no, payOrderNo, amount, points, inCash, method } of steps) if (!inCash && method !== 'cash') told.set(no, { payOrderNo, cents: Money.yuanToCents(amount), points });
    for (const { productId, quantity, toStock } of refunds.flatMap(({ items }) => items)) if (toStock) returned.set(productId, (returned.get(productId) ?? 0) + quantity);
    const rows = await database().query('SELECT id, quantity, refunded_quantity FROM order_items WHERE order_id = ?', [id]);
    // The tolerance is for sums of fractions such as 0.1 + 0.2.
    for (const { quantity, refunded_quantity: refunded } of rows) expect(refunded).toBeLessThanOrEqual(Number(quantity) + 1e-6);
  }
  // Keeps the checks above from passing merely because hardly a refund was completed.
  expect(completed).toBeGreaterThan(30);
  // Holds in both directions: no money went back that the books do not know, not even for a refund
  // given up, and none is booked that did not go back.
  expect(world.given).toEqual(told);
  // The left join keeps a product that was never sold, with 0 as its quantity.
  const sold = await database().query<{ id: number; quantity: number; stock: number }>('SELECT p.id, p.current_stock AS stock, COALESCE(SUM(i.quantity), 0) AS quantity FROM products p LEFT JOIN order_items i ON i.product_id = p.id GROUP BY p.id');
  for (const { id, quantity, stock } of sold) expect(stock).toBeCloseTo(1000 - quantity + (returned.get(id) ?? 0), 5);
  // One entry for each completed refund, even where booking took several tries.
  expect(await database().query("SELECT COUNT(*) AS count FROM sync_queue WHERE table_name = 'refunds'")).toEqual([{ count: completed }]);
});
