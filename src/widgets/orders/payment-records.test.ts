/*
 * Checks how stored rows become payments and how the discounts of an order become reductions,
 * starting from an order of 80 paid by alipay.
 */
import { expect, test } from 'vitest';
import { Order } from '../../models/order';
import { priceOf } from '../../services/orders/order-price';
import { reductionsOf, takenPayments } from './payment-records';

const orderOf = (values: Partial<Order>): Order => Order.create({ orderNo: 'A1', totalAmount: 0, finalAmount: 0, paidAmount: 80, paymentMethod: 'alipay', status: 'paid', items: [], ...values });

test('payments as they were taken, or as the order tells them', () => {
  const at = new Date(2026, 2, 5, 9, 7, 11);
  // The rows cover the gaps: a missing method counts as cash, a missing amount as 0, and an
  // unreadable time becomes a dash. Times may be ISO text or epoch seconds.
  const records = [{ id: 1, payment_method: null, amount: 50, created_at: '2026-03-05T09:07:11' }, { id: 2, payment_method: 'wechat', amount: 30, created_at: at.getTime() / 1000 }, { id: 3, payment_method: 'credit', created_at: 'soon' }];
  expect(takenPayments(orderOf({}), records).map(({ method, amount, time }) => [method, amount, time])).toEqual([['cash', 50, '09:07:11'], ['wechat', 30, '09:07:11'], ['credit', 0, '-']]);
  expect(takenPayments(orderOf({ createdAt: at }), [])).toMatchObject([{ method: 'alipay', amount: 80, time: '09:07:11' }]);
});

// Results follow the fixed order of kinds, not that of the fields. 500 points make 500 / 100 = 5
// yuan unless `pointsDiscount` says otherwise, and without used points that discount yields no
// row.
test.each<[order: Partial<Order>, reductions: unknown[]]>([
  [{ couponDiscount: 4, roundingAmount: 0.5, manualDiscount: 1, priceAdjustment: -2 }, [['rounding', 0.5], ['manual', 1], ['coupon', 4], ['price', 2]]],
  [{ pointsUsed: 500 }, [['points', 5]]],
  [{ pointsUsed: 500, pointsDiscount: 4 }, [['points', 4]]],
  [{ pointsDiscount: 4 }, []],
  [{ totalAmount: 3, discountAmount: 3 }, [['total', 3]]],
])('reductions of %j', (order, expected) => {
  expect(reductionsOf(orderOf(order), priceOf(orderOf(order))).map(({ kind, amount }) => [kind, amount])).toEqual(expected);
});
