/*
 * Checks the figures and facts of an order in one run. Each case fills only the fields it needs
 * over the defaults of `lineOf` or `orderOf`, and labels are compared by their text keys.
 */
import { expect, test } from 'vitest';
import { Order, OrderItem } from '../../models/order';
import { shortNumber } from '../../utils/real-text';
import { isOwed, paidOrOwed, savingOf, serviceFacts, shortTime } from './order-facts';

const lineOf = (values: Partial<OrderItem>): OrderItem => OrderItem.create({ productId: 1, productName: '', price: 1, quantity: 1, subtotal: 1, ...values });
const orderOf = (values: Partial<Order>): Order => Order.create({ orderNo: 'A1', totalAmount: 0, finalAmount: 0, paidAmount: 0, paymentMethod: 'cash', status: 'paid', items: [], ...values });

test('figures and facts as a cashier reads them', () => {
  // 1.5 units at 12.00 come to 1800 cents; less the 1500 that were paid, 300 are saved.
  expect(savingOf(lineOf({ quantity: 1.5, subtotal: 15 }), 12)).toEqual({ full: 1800, saved: 300 });
  // A gift counts as paid with 0, so its subtotal of 5 is ignored.
  expect(savingOf(lineOf({ isGift: true, subtotal: 5 }), 5)).toEqual({ full: 500, saved: 500 });
  expect([2, 1.5, 0.125, 2.3456, 1.0004].map(shortNumber)).toEqual(['2', '1.5', '0.125', '2.346', '1']);
  // Whose goods are picked first pays afterwards, or has paid on the internet.
  expect([0, 5].map((paidAmount) => isOwed(orderOf({ status: 'sorting_completed', finalAmount: 5, paidAmount })))).toEqual([true, false]);
  // While it is owed, the refund of 20.50 comes off the 80; once refunded, the whole final amount
  // is shown.
  const credit = { paymentMethod: 'credit', status: 'pending', finalAmount: 80, refundAmount: 20.5 };
  expect([credit, { ...credit, status: 'refunded' }].map((order) => paidOrOwed(orderOf(order), 'order_detail.paid_amount').amount)).toEqual(['¥59.50', '¥80.00']);
  // Month 11 is December, as JavaScript counts months from 0.
  expect(shortTime(new Date(2026, 11, 20, 8, 5, 9))).toBe('26/12/20 08:05:09');
  expect(serviceFacts(orderOf({ areaName: '大厅', tableNumber: '8', guestCount: 0, orderSource: 'phone' }))).toEqual([['order_facts.table', '大厅 · 8'], ['order_facts.source', 'order_facts.source_phone']]);
});
