/*
 * Follows two credit orders from sale to settlement against the test shop: part of one is
 * returned, then the settlement of the other fails once and is repeated. It checks the sum in
 * cents, the ticks that remain and the member's debt in yuan.
 */
import { expect, test } from 'vitest';
import { download, openShop } from '../../../../test/shop';
import { Order, OrderItem } from '../../../models/order';
import type { PaymentRecord } from '../../../models/payment-record';
import { OrderService } from '../../../services/orders/order-service';
import { RefundService } from '../../../services/orders/refunds/refunds';
import { UnifiedPaymentService } from '../../../services/payments/unified-payment-service';
import { NetworkManager } from '../../../services/sync/network-manager';
import { shared } from '../../../utils/registry';
import { CreditOrders } from './credit-orders';

test('goods that came back are not collected, and what could not be settled alone stays ticked', async () => {
  const control = await openShop();
  const members = control.shop().records('members');
  // Starts from no debt, so the debts checked at the end come from these two orders alone.
  const { id, member_no } = members.change(members.all()[0]!, { debt: 0 });
  await download();
  await shared(NetworkManager).checkConnection();
  const product = control.shop().records('products').all().find(({ master_product_barcode, barcode }) => !master_product_barcode && barcode)!;
  const service = new OrderService();
  // Four pieces each, so a piece costs 20 in D1 and 5 in D2.
  for (const [orderNo, amount] of [['D1', 80], ['D2', 20]] as const) {
    const owed: PaymentRecord = { payOrderNo: orderNo, method: 'credit', amount, channel: null, transactionId: null, sxfUuid: null, memberCardNo: String(member_no), pointsUsed: null };
    expect(await shared(UnifiedPaymentService).channelOf(owed).charge(owed)).toEqual({ state: 'done' });
    const items = [OrderItem.create({ productId: product.id, productName: '苹果', price: amount / 4, quantity: 4, subtotal: amount, barcode: String(product.barcode) })];
    await service.createOrder(Order.create({ orderNo, totalAmount: amount, finalAmount: amount, paidAmount: 0, paymentMethod: 'credit', status: 'pending', items, employeeId: 1, memberId: id }), [owed]);
  }
  const sold = (await service.getOrderByNo('D1'))!;
  // One of the four pieces of D1 comes back, which lowers what is owed on it from 80 to 60.
  await shared(RefundService).refund(sold, { type: 'partial', lines: [{ orderItemId: sold.items[0]!.id!, quantity: 1, toStock: true }], inCash: true });

  const orders = new CreditOrders({ id });
  await orders.load();
  orders.tick(orders.open.answer!, true);
  // 60 for D1 and 20 for D2 make 80 yuan, or 8000 cents.
  expect(orders.sum).toBe(8000);
  // Refuses only requests that carry the number D2, so D1 goes through in the same run.
  control.fail({ status: 200, body: { success: false, message: '暂不可用' } }, { when: ({ body }) => body.order_no === 'D2' });
  // Rejects when called: a return must not be taken for an earlier repayment that the cashier is
  // asked about.
  const neverAsked = (): Promise<boolean> => Promise.reject(new Error('asked'));
  expect(await orders.settle(neverAsked)).toBe(false);
  // D1 is paid and gone from the ticks; D2 remains with 2000 cents, and the debt is down to 20
  // yuan.
  expect([orders.ticked.map(({ order }) => order.orderNo), orders.sum, members.get(id)!.debt]).toEqual([['D2'], 2000, 20]);
  control.heal();
  // Nothing is ticked anew: the tick left on D2 is enough for the second attempt to finish it.
  expect(await orders.settle(neverAsked)).toBe(true);
  expect([orders.open.answer, members.get(id)!.debt]).toEqual([[], 0]);
});
