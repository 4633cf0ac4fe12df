/*
 * Pins down how refunds are planned: what each line is worth, how an amount is divided among the
 * payments, when a wish is refused, and how the result is named. The helpers build small orders,
 * payments and wishes, and `done` turns a plan into an earlier refund, so that a test can feed one
 * plan into the next. Everything runs on plain objects, without a database. The last test covers
 * `paymentsOf`, which supplies the payments that planning starts from.
 */
import { expect, test } from 'vitest';
import { Order, OrderItem } from '../../../models/order';
import type { PaymentMethod, PaymentRecord } from '../../../models/payment-record';
import type { Refund } from '../../../models/refund';
import { paymentsOf } from '../order-payments';
import { lineWorths, methodOf, planRefund, refundedQuantities, type RefundPlan, type RefundWish, waysOf } from './refund-plan';

type Line = Partial<OrderItem> & { subtotal: number };

/**
 * Lines get the ids 1, 2, 3 and the products 11, 12, 13 unless they name their own. Gifts are left
 * out of the total, and `changes` comes last, so a test can set a final amount below the sum of
 * the lines.
 */
function orderOf(lines: readonly Line[], changes: Partial<Order> = {}): Order {
  const items = lines.map((line, index) => OrderItem.create({ id: index + 1, productId: 11 + index, productName: '', price: line.subtotal, quantity: 1, ...line }));
  const total = lines.reduce((sum, { subtotal, isGift }) => sum + (isGift ? 0 : subtotal), 0);
  return Order.create({ orderNo: 'A1', totalAmount: total, finalAmount: total, paidAmount: total, paymentMethod: 'cash', status: 'paid', items, ...changes });
}

/**
 * The method doubles as the payment's number, which is how a refund step finds its payment again.
 * A test can therefore use each method only once per order.
 */
const paid = (method: PaymentMethod, amount: number, pointsUsed: number | null = null): PaymentRecord => ({
  payOrderNo: method, method, amount, channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed,
});

const all: RefundWish = { type: 'full', lines: [], inCash: false };
const some = (...lines: [id: number, quantity: number, amount?: number][]): RefundWish => ({
  type: 'partial', lines: lines.map(([orderItemId, quantity, amount]) => ({ orderItemId, quantity, amount, toStock: true })), inCash: false,
});

/**
 * The plan is spread over the defaults, so a whole plan brings its own `steps` along although the
 * type doesn't name them; `steps: null` holds only for a plan without any.
 */
const done = (plan: Pick<RefundPlan, 'amount' | 'items' | 'method' | 'type'>, changes: Partial<Refund> = {}): Refund =>
  ({ status: 'completed', steps: null, memberCardRefund: 0, pointsRefund: 0, ...plan, ...changes }) as Refund;

/**
 * Keyed by payment number; a part with points shows as a pair of yuan and points.
 */
const parts = ({ steps }: RefundPlan): Record<string, number | [number, number]> =>
  Object.fromEntries(steps.map(({ payOrderNo, amount, points }) => [payOrderNo, points ? [amount, points] : amount]));

test('points go back by their share, then the balance, the rest as it was paid', () => {
  const order = orderOf([{ subtotal: 1, quantity: 100 }], { finalAmount: 100 });
  const mixed = [paid('balance', 30), paid('cash', 50), paid('wechat', 20)];
  const worth = { ...order, items: order.items.map((item) => ({ ...item, subtotal: 100 })) };
  const first = planRefund(worth, mixed, [], some([1, 40]));
  // The balance gives its 30 first. The other 10 are split 50 to 20 between cash and wechat: 7.14
  // and 2.86.
  expect(parts(first)).toEqual({ balance: 30, cash: 7.14, wechat: 2.86 });
  // The steps of the first refund still add up to 40, and they decide what is left of each
  // payment: 42.86 in cash and 17.14 by wechat. The 45 only lowers what is left of the order, to
  // 55.
  const earlier = done({ ...first, amount: 45 }, { items: [] });
  expect(parts(planRefund(worth, mixed, [earlier], some([1, 20])))).toEqual({ cash: 14.29, wechat: 5.71 });

  const withPoints = [paid('points', 10, 55), paid('alipay', 90)];
  const third = planRefund(worth, withPoints, [], some([1, 30]));
  // 30 of 100 is a progress of 0.3: 3 of the 10 yuan paid with points, and 55 × 0.3 = 16.5,
  // rounded to 17 points.
  expect(parts(third)).toEqual({ points: [3, 17], alipay: 27 });
  const rest = planRefund(worth, withPoints, [done(third, { steps: third.steps as Refund['steps'] })], all);
  // Progress is now 1, so the points are 55 less the 17 already returned. Rounding each refund by
  // itself could leave a point over or give one too many.
  expect(parts(rest)).toEqual({ points: [7, 38], alipay: 63 });
  // It takes all that is left, yet it is "partial", because another refund came before it.
  expect(rest).toMatchObject({ type: 'partial', amount: 70 });
});

// Worths are in cents, while the lines are in yuan. In "both", the activity's 10 come off the
// first line alone, leaving 1000 and 2000; the coupon's 3 are then spread over these as 100 and
// 200.
test.each<[what: string, lines: Line[], changes: Partial<Order>, worths: number[]]>([
  ['sold at half price by hand', [{ subtotal: 5, price: 10 }, { subtotal: 5 }], {}, [500, 500]],
  ['a coupon counts for all', [{ subtotal: 30 }, { subtotal: 10 }], { finalAmount: 36, couponDiscount: 4 }, [2700, 900]],
  ['an activity for its own lines, whatever they cost', [{ subtotal: 10, promotionName: '满减' }, { subtotal: 30, promotionName: '满减' }, { subtotal: 7 }], { finalAmount: 39, activityDiscount: 8 }, [800, 2400, 700]],
  ['both', [{ subtotal: 20, promotionName: '满减' }, { subtotal: 20 }], { finalAmount: 27, activityDiscount: 10, couponDiscount: 3 }, [900, 1800]],
  ['what a gift would cost was not paid', [{ subtotal: 10 }, { subtotal: 3, isGift: true }], {}, [1000, 0]],
  ['an odd cent is on one of them', [{ subtotal: 1 }, { subtotal: 1 }, { subtotal: 1 }], { finalAmount: 2 }, [67, 66, 67]],
])('what a line is worth: %s', (_what, lines, changes, worths) => {
  expect(lineWorths(orderOf(lines, changes))).toEqual(worths);
});

test('a line gives back no more than is left of it, and no more than it is worth', () => {
  const order = orderOf([{ subtotal: 10, quantity: 3 }, { subtotal: 4, productId: 11 }]);
  const payments = [paid('cash', 14)];
  // The cashier asks for 99 yuan, but one of three pieces is worth 333 of the line's 1000 cents,
  // and the amount is cut down to that.
  const first = planRefund(order, payments, [], some([1, 1, 99]));
  expect(first).toMatchObject({ amount: 3.33, refusal: null, items: [{ orderItemId: 1, quantity: 1 }] });
  expect(planRefund(order, payments, [done(first)], some([1, 3]))).toMatchObject({ refusal: 'too many' });
  // Counted from the start of the line: 1000 for all three pieces less 333 for the first gives
  // 667, so no cent is lost.
  expect(planRefund(order, payments, [done(first)], some([1, 2]))).toMatchObject({ amount: 6.67, refusal: null });
  expect(planRefund(order, payments, [done(first)], some())).toMatchObject({ amount: 0, refusal: 'nothing' });
  // Lines of one product share what older refunds name by the product alone.
  const older = { ...done(first), items: [{ ...first.items[0]!, orderItemId: null, quantity: 3.5 }] };
  // Without a row id, the 3.5 pieces fill the first line of product 11 up to its 3, and the
  // remaining 0.5 goes to the second.
  expect([...refundedQuantities(order.items, [older])]).toEqual([[1, 3], [2, 0.5]]);
});

test('only what was received goes back', () => {
  const order = orderOf([{ subtotal: 80 }]);
  // Nothing was received, so the available amount is 0 whatever the order's total says.
  expect(planRefund(order, [], [], all)).toMatchObject({ refusal: 'nothing' });
  const other = { ...order, refundAmount: 30 };
  // The order's own figure counts even when no refund is on record: 80 less 30 leaves 50.
  expect(planRefund(other, [paid('cash', 80)], [], all)).toMatchObject({ type: 'partial', amount: 50 });
  expect(planRefund(order, [paid('cash', 80)], [], all)).toMatchObject({ type: 'full', method: 'original', amount: 80 });
  // A discount on the whole order leaves its lines without a price of their own, so even a wish
  // that names its only line is refused.
  expect(planRefund({ ...order, manualDiscount: 5 }, [paid('cash', 80)], [], some([1, 1]))).toMatchObject({ refusal: 'only whole' });
  // A debt is lowered, never paid out; from the balance it can be cash.
  const inCash = planRefund(order, [paid('credit', 30), paid('balance', 50)], [], { ...all, inCash: true });
  // The balance comes first although the credit was listed first, and the debt stays out of cash
  // even when all is wished for in cash.
  expect(inCash.steps.map(({ method, inCash }) => [method, inCash])).toEqual([['balance', true], ['credit', false]]);
  expect(inCash.method).toBe('cash');
});

test('a refund tells each way with its amount, and is in cash or on the card only as a whole', () => {
  const order = orderOf([{ subtotal: 100 }]);
  const mixed = [paid('points', 30, 300), paid('cash', 20), paid('wechat', 50)];
  const { steps, method } = planRefund(order, mixed, [], all);
  // Wechat is switched to cash, as when a channel has refused and the money is handed out instead.
  const refused = steps.map((step) => ({ ...step, no: step.payOrderNo, answer: null, inCash: step.method === 'wechat' }));
  expect(waysOf(refused)).toEqual([{ method: 'points', amount: 30, points: 300 }, { method: 'cash', amount: 70, points: 0 }]);
  // Points are no money and don't count here: once wechat is in cash too, all the money is cash
  // and the method changes with it.
  expect([method, methodOf(refused, mixed)]).toEqual(['original', 'cash']);
  const card = [paid('balance', 60), paid('wechat', 40)];
  // All 50 yuan come from the balance, yet the method is "original": the balance must have paid
  // for the whole order, not just for this refund.
  expect(planRefund(order, card, [], some([1, 0.5])).method).toBe('original');
  expect(planRefund(order, [paid('balance', 100)], [], some([1, 0.5])).method).toBe('balance');
});

test('older orders tell their payments by their own figures, and change was paid by nobody', () => {
  const order = orderOf([{ subtotal: 60 }], { paymentMethod: 'mixed', wechatAmount: 20, cashAmount: 40, paymentChannel: 'leshua', transactionId: 'T1' });
  // With no payment records, the order's own amounts are used. Channel and transaction go to the
  // wechat part, which bears the order's number; the cash part has no channel.
  expect(paymentsOf(order, [])).toMatchObject([{ method: 'cash', amount: 40, channel: null }, { payOrderNo: 'A1', method: 'wechat', amount: 20, channel: 'leshua', transactionId: 'T1' }]);
  const records = [{ payment_no: 'A1_P01', payment_method: 'wechat', amount: 20 }, { payment_no: 'A1_P02', payment_method: 'cash', amount: 100 }];
  // The customer handed over 100 in cash for the 40 still open after wechat; the other 60 were
  // change and must not be refundable.
  expect(paymentsOf(order, records)).toMatchObject([{ payOrderNo: 'A1', channel: 'leshua' }, { payOrderNo: 'A1_P02', amount: 40 }]);
  expect(paymentsOf({ ...order, paymentMethod: '待结算', paidAmount: 0, wechatAmount: 0, cashAmount: 0 }, [])).toEqual([]);
});
