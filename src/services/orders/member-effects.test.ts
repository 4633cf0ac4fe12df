/*
 * Plays a sale through from download to upload while the server holds a newer card number than the
 * till, and checks both ends: the member's record there and the till's own queue.
 */
import { expect, test } from 'vitest';
import { download, openShop, upload } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { Order, OrderItem } from '../../models/order';
import { OrderService } from './order-service';

test('a sale to a member whose card the office has replaced leaves the new one in force', async () => {
  const control = await openShop();
  await download();
  const members = control.shop().records('members');
  const { id, member_no } = members.all()[0]!;
  // Changed after the download, so the till still holds the old number and finds its member by it.
  members.change(members.get(id)!, { member_no: 'NEW' });
  const items = [OrderItem.create({ productId: 1, productName: '商品', price: 5, quantity: 1, subtotal: 5 })];
  await new OrderService().createOrder(Order.create({ orderNo: 'A1', totalAmount: 5, finalAmount: 5, paidAmount: 5, paymentMethod: 'cash', status: 'paid', items, employeeId: 1, memberId: id, memberNo: String(member_no) }), []);
  await upload();
  expect([members.get(id), await database().query('SELECT id FROM sync_queue')]).toMatchObject([{ member_no: 'NEW', last_consume_at: expect.any(String) }, []]);
});
