/*
 * Checks how `priceOf` splits the gap between the shelf price and what was due into named
 * discounts. `orderOf` builds an order from the items that `line` makes and derives its totals
 * from them, so a row of the table states just what sets it apart. The full price, the kinds in
 * reading order with their notes, and the amount left after the savings are then compared.
 */
import { expect, test } from 'vitest';
import { Order, OrderItem } from '../../models/order';
import { priceOf } from './order-price';

const line = (originalPrice: number | null, price: number, quantity: number, more: Partial<OrderItem> = {}): OrderItem =>
  OrderItem.create({ productId: 1, productName: '', originalPrice, price, quantity, subtotal: price * quantity, ...more });

const orderOf = (items: readonly OrderItem[], finalAmount: number, more: Partial<Order> = {}): Order => {
  // Gifts add nothing to the total, so what they would have cost shows through their
  // `originalPrice`.
  const totalAmount = items.reduce((sum, { isGift, subtotal }) => sum + (isGift ? 0 : subtotal), 0);
  return Order.create({ orderNo: 'A1', totalAmount, finalAmount, paidAmount: finalAmount, discountAmount: Math.max(0, totalAmount - finalAmount), paymentMethod: 'cash', status: 'paid', items: [...items], ...more });
};

// Take the row with options: its lines cost max(10, 12) + max(10, 8) = 22 on the shelf and 20 was
// due. No kind tells of the 2 between them, and `discountAmount` is 0, so it counts as manual and
// not as total.
test.each<[what: string, order: Order, full: number, discounts: unknown[]]>([
  ['prices of members', orderOf([line(10, 9, 2), line(33.5, 33.5, 1)], 51.5, { memberDiscount: 2 }), 53.5, [['member', 2, '']]],
  ['each kind, with its name', orderOf([line(10, 9, 1), line(20, 20, 1)], 21.9, { memberDiscount: 1, activityDiscount: 2, activityName: '满减', couponDiscount: 5, couponCode: 'C1', roundingAmount: 0.1 }), 30, [['member', 1, ''], ['activity', 2, '--满减'], ['coupon', 5, '(C1)'], ['rounding', 0.1, '']]],
  ['a price set by hand, and a gift', orderOf([line(10, 8, 1), line(3.5, 0, 2, { isGift: true })], 8), 17, [['gift', 7, ''], ['manual', 2, '']]],
  ['a gift that its activity tells of', orderOf([line(10, 10, 1), line(3, 0, 1, { isGift: true })], 10, { activityDiscount: 3 }), 13, [['activity', 3, '']]],
  ['options and raised prices', orderOf([line(10, 12, 1), line(10, 8, 1)], 20), 22, [['manual', 2, '']]],
  ['an option at a member’s price', orderOf([line(10, 11, 1)], 11, { memberDiscount: 1 }), 12, [['member', 1, '']]],
  ['a trader’s price, and less than that', orderOf([line(10, 8, 2, { listPrice: 8 }), line(10, 7, 1, { listPrice: 8 })], 23), 24, [['manual', 1, '']]],
  ['the order made dearer', orderOf([line(10, 10, 1)], 12, { priceAdjustment: 2 }), 10, [['price', 2, '']]],
  ['no kinds, but a discount', orderOf([line(null, 10, 1)], 7), 10, [['total', 3, '']]],
  ['points are a payment', orderOf([line(10, 10, 1)], 10, { paymentMethod: 'mixed', pointsDiscount: 4 }), 10, []],
  ['elsewhere they are a discount', orderOf([line(10, 10, 1)], 6, { paymentMethod: 'wechat', pointsDiscount: 4 }), 10, [['points', 4, '']]],
])('%s', (_what, order, full, discounts) => {
  const price = priceOf(order);
  expect([price.full, price.discounts.map(({ kind, amount, note }) => [kind, amount, note])]).toEqual([full, discounts]);
  // Yuan are floating-point numbers here, so the difference can miss the amount due by a tiny
  // fraction.
  expect(price.full - price.saved).toBeCloseTo(order.finalAmount, 9);
});
