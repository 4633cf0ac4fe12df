/*
 * Builds carts, prices them with activities stored in a test database, and checks the order that
 * orderOfSale makes of them: each line's share, discounts, coupon, change, and what refunds give
 * back. Activities must be stored by run before sell is called, since sell prices with the shared
 * calculator as last loaded; each test starts with a new one. The last test sends random carts
 * through the same path and returns them piece by piece.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import type { CartItem } from '../../models/cart-item';
import { Member } from '../../models/member';
import { MemberCoupon } from '../../models/member-coupon';
import type { Order } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import { Product } from '../../models/product';
import type { Refund } from '../../models/refund';
import { Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { addPiece, addWeighed, changeQuantity, replaceLine } from '../cart/cart-lines';
import { changeLine, type LineChange } from '../cart/change-line';
import { priceLines } from '../cart/price-lines';
import { SaleStore } from '../cart/sale-store';
import { totalsOf } from '../cart/totals';
import { usableCoupons } from '../members/member-lookups';
import { paymentsOf } from '../orders/order-payments';
import { planRefund, type RefundWish } from '../orders/refunds/refund-plan';
import { PromotionCalculatorService } from '../promotions/promotion-calculator-service';
import { orderOfSale } from './order-of-sale';

/**
 * Tea and soap make 100 together, which keeps the expected shares easy to check by hand.
 */
const tea = Product.create({ id: 1, name: '茶', price: 60 });
const soap = Product.create({ id: 2, name: '皂', price: 40 });
const ham = Product.create({ id: 3, name: '火腿', price: 16.99, allowDiscount: 0 });
const apples = Product.create({ id: 4, name: '苹果', price: 9.98, isWeighed: 1, unit: 'kg' });
const member = Member.create({ id: 7, name: '王', memberNo: '66', levelId: 2, phone: null, discountRate: 0.9 });
const facts = { orderNo: 'A1', merchantId: 100001, cashierId: 1, cashierName: '李', storeName: '店', dailySerial: null, pointsEarned: 0 };

let calculator: PromotionCalculatorService;

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(100001);
  calculator = new PromotionCalculatorService();
});

/**
 * Stores each activity with a period wide enough to be running now. A rule may name its own
 * memberScope, as it is spread over the default one.
 */
async function run(...activities: [type: string, rule: object][]): Promise<void> {
  for (const [promotion_type, rule] of activities) {
    const times = { start_time: '2020-01-01 00:00:00', end_time: '2099-12-31 23:59:59' };
    await database().insert('promotions', { merchant_id: 100001, promotion_name: promotion_type, promotion_type, promotion_rule: JSON.stringify({ memberScope: ['all', 'non_member'], ...rule }), ...times });
  }
  // Loaded once, after all rows are in, so that the activities are weighed against each other.
  await calculator.load();
}

const sell = (lines: readonly CartItem[], more: Partial<Sale> = {}): Sale => priceLines({ ...Sale.begin('touch'), ...more, lines }, calculator);
/**
 * The innermost call runs first, so several(soap, 1, several(tea, 1)) puts tea before soap. The
 * quantity goes to the last line, which is taken to be the one just added.
 */
function several(product: Product, quantity: number, lines: readonly CartItem[] = []): readonly CartItem[] {
  const more = addPiece(lines, product);
  return changeQuantity(more, more.at(-1)!.id, quantity);
}
const change = (lines: readonly CartItem[], place: number, how: LineChange): readonly CartItem[] => replaceLine(lines, lines[place]!.id, (line) => changeLine(line, how));

const paid = (method: PaymentRecord['method'], cents: number): PaymentRecord => ({
  payOrderNo: method, method, amount: Money.centsToYuan(cents), channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null,
});

function order(sale: Sale): { order: Order; payments: PaymentRecord[] } {
  const { due } = totalsOf(sale, []);
  // A third by code, rounded down, and the rest in cash, so that the two always add up to what is
  // due: 100 cents become 33 and 67.
  const payments = [paid('wechat', Math.floor(due / 3)), paid('cash', due - Math.floor(due / 3))];
  const made = orderOfSale(sale, payments, facts);
  // Items get their ids here as if they had been stored, counted from 1; the refunds below find a
  // line by its place plus one.
  return { order: { ...made, items: made.items.map((item, index) => ({ ...item, id: index + 1 })) }, payments };
}

// Expected are the yuan paid for each line and the activity discount. In the first case 54 and 36
// make 90, the 50 off is spread as 30 and 20, and 24 and 16 remain. Ham takes no part in the
// activity and keeps its 16.99. By hand, 58.50 is spread over 40, 60 and 16.99 and gives 20, 30
// and 8.50. In the last case the only line is worth 0, so paidForLines falls back on retail values
// to place the 5.
test.each<[what: string, more: Partial<Sale>, lines: () => readonly CartItem[], paid: number[], activityDiscount: number]>([
  ['a line at the member’s price bears its share of what is taken off the order', { member }, () => change(several(soap, 1, several(tea, 1)), 1, { kind: 'price', value: 36 }), [24, 16], 50],
  ['only those that the activity is about do', {}, () => several(ham, 1, several(soap, 1, several(tea, 1))), [30, 20, 16.99], 50],
  ['an amount set by hand takes its place, for all lines', { amount: 58.5 }, () => several(ham, 1, several(tea, 1, several(soap, 1))), [20, 30, 8.5], 0],
  ['a price set by hand is no activity’s', {}, () => change(several(soap, 1, several(tea, 1)), 0, { kind: 'price', value: 40 }), [15, 15], 50],
  ['neither is what the cashier gives away', {}, () => change(several(soap, 2, several(tea, 1)), 0, { kind: 'gift', value: true }), [0, 30], 50],
  ['given goods can be sold for an amount after all', { amount: 5 }, () => change(several(tea, 1), 0, { kind: 'gift', value: true }), [5], 0],
])('%s', async (_what, more, lines, expected, activityDiscount) => {
  await run(['full_reduction', { threshold: 80, reduction: 50 }]);
  const made = order(sell(lines(), more)).order;
  expect([made.items.map(({ paidAmount }) => paidAmount), made.activityDiscount]).toEqual([expected, activityDiscount]);
});

test('a coupon that took nothing off stays its member’s, and is promised to one sale at a time', async () => {
  const couponOf = (type: string, min_amount: number) => MemberCoupon.fromJson({ id: 5, type, discount_value: 10, min_amount });
  const used = (coupon: MemberCoupon) => order(sell(several(soap, 1), { member, coupon })).order.couponId;
  // One soap costs 40 at most, so the minimum of 50 isn't met and the coupon stays unused. With a
  // minimum of 30 it takes money off and is recorded. A gift coupon takes nothing off either, but
  // counts as used because its type gives no money.
  expect([used(couponOf('cash', 50)), used(couponOf('cash', 30)), used(couponOf('gift', 0))]).toEqual([null, 5, 5]);

  // The stored row carries the same id as the coupon in the sale, which is how the two are
  // matched.
  await database().insert('coupons', { id: 5, merchant_id: 100001, member_id: 7, status: 'unused', coupon_type: 'cash', discount_value: 10 });
  const sale = sell(several(soap, 1), { member, coupon: couponOf('cash', 30) });
  await shared(SaleStore).save(sale, 'current');
  expect(await usableCoupons(7)).toHaveLength(1);
  // The same sale, now set aside: from here its coupon is no longer offered, whereas a sale that
  // is merely current leaves it usable.
  await shared(SaleStore).save(sale, 'aside');
  expect(await usableCoupons(7)).toEqual([]);
});

test('change comes from the cash, though the code was charged after it', () => {
  const payments = [paid('cash', 7000), paid('wechat', 5000)];
  const made = orderOfSale(sell(several(soap, 1, several(tea, 1))), payments, facts);
  // 70 in cash and 50 by code cover 100, which leaves 20 over. It is taken from the cash, so cash
  // counts as 50 and the code in full, even though the cash came first.
  expect(made).toMatchObject({ cashAmount: 50, wechatAmount: 50, changeAmount: 20 });
  // The records hold the amounts as handed over, 70 and 50; paymentsOf has to arrive at the same
  // split as the order.
  const records = payments.map(({ method, amount, payOrderNo }) => ({ payment_method: method, amount, pay_order_no: payOrderNo }));
  expect(paymentsOf(made, records).map(({ method, amount }) => [method, amount])).toEqual([['cash', 50], ['wechat', 50]]);
});

test('random sales, returned piece by piece, give back exactly what was paid', async () => {
  await run(
    ['full_reduction', { threshold: 30, reduction: 7.77, productScope: 'specific', selectedProducts: [1, 2] }],
    ['full_reduction', { threshold: 50, reduction: 9 }],
    ['n_items_discount', { itemCount: 3, discountRate: 7.7 }],
    ['combo', { comboPrice: 80, comboProducts: [1, 2] }],
  );
  // A failure names its seed. Setting SEED to it repeats the run, which has to start from round 0,
  // because the state carries on from round to round.
  const seed = Number(process.env.SEED ?? Math.floor(Math.random() * 1e6));
  let state = seed;
  // The product stays below 2 to the power of 47, so it is exact as a number and a seed gives the
  // same sequence everywhere.
  const random = (below: number): number => (state = (state * 48_271 + 11) % 2_147_483_647) % below;
  for (let round = 0; round < 300; round++) {
    const note = `seed ${seed}, round ${round}`;
    let lines: readonly CartItem[] = several(tea, 1 + random(3));
    for (let count = random(6); count > 0; count--) {
      const place = random(lines.length);
      // Weights run from 0.001 to 3 kg, so subtotals often need rounding to whole cents.
      if (random(3)) lines = random(3) ? several([tea, soap, ham][random(3)]!, 1 + random(4), lines) : addWeighed(lines, apples, (1 + random(3000)) / 1000);
      else lines = change(lines, place, random(2) ? { kind: 'price', value: random(9000) / 100 } : { kind: 'gift', value: true });
    }
    const coupon = random(3) ? null : MemberCoupon.fromJson({ id: 1, type: 'cash', discount_value: 3.33 });
    // An amount set by hand can be anything from 0 to 199.99, so it may also lie above what the
    // goods cost.
    const sale = sell(lines, { member: random(2) ? member : null, amount: random(3) ? null : random(20_000) / 100, coupon });
    const { order: sold, payments } = order(sale);
    const cents = sold.items.map(({ paidAmount }) => Money.yuanToCents(paidAmount!));
    const back = cents.map(() => 0);
    const refunds: Refund[] = [];
    const open = sold.items.map(({ quantity }) => quantity);
    while (open.some((quantity) => quantity > 0)) {
      const place = random(open.length);
      if (!open[place]) continue;
      // One or two pieces at a time, or whatever is left: a weighed line of 0.35 kg comes back at
      // once.
      const quantity = Math.min(open[place], 1 + random(2));
      const wish: RefundWish = { type: 'partial', lines: [{ orderItemId: place + 1, quantity, toStock: true }], inCash: false };
      const plan = planRefund(sold, payments, refunds, wish);
      // Goods can have cost nothing, so a refusal for that reason is accepted too. The quantity
      // still counts as returned below, or the loop would not end.
      expect([null, 'nothing'], note).toContain(plan.refusal);
      // Clears what floating point leaves behind: 2.3 less 1 gives 1.2999999999999998, which
      // becomes 1.3 again.
      open[place] = Math.round((open[place] - quantity) * 1e6) / 1e6;
      back[place]! += Money.yuanToCents(plan.amount);
      // Each plan is kept as a completed refund, so the next one takes into account what has
      // already been given back.
      refunds.push({ ...plan, status: 'completed' } as unknown as Refund);
    }
    // Compared line by line first: a cent too much on one line and too little on another would
    // still pass the total below.
    expect(back, note).toEqual(cents);
    expect(back.reduce((sum, part) => sum + part, 0), note).toBe(Money.yuanToCents(sold.finalAmount));
  }
});
