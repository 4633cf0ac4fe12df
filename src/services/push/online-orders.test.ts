/*
 * Checks which rows an order leaves behind when the server pushes it, when the list of orders to
 * pick names it, and when both do. Each case opens its own shop and then reads the local tables,
 * or asks ordersToSort what is left to pack.
 */
import { expect, test } from 'vitest';
import { openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { ordersToSort } from '../sorting/orders-to-sort';
import { SyncRun } from '../sync/sync-run';
import { onlineOrderReceived } from './online-orders';
import { SortingOrderSyncService } from './sorting-order-sync-service';

/**
 * Six pieces at 5 make the 30 that the cases below use as the total.
 */
const items = [{ product_id: 3, product_name: '梨', price: 5, quantity: 6 }];

async function begin(): Promise<SyncRun> {
  const run = SyncRun.forCurrentMerchant()!;
  await run.begin();
  return run;
}

// In the first case 30 is the total and 25 was paid, and 'wxpay' is stored as 'wechat'. In the
// second, 25 serves as both and 'member' becomes 'balance'. The third names no method and is
// stored as paid by 'wechat', with the whole 30.
test.each([
  [{ amount: 30, pay_amount: '', final_amount: '25.00', pay_method: 'wxpay' }, { original_amount: 30, paid_amount: 25, payment_method: 'wechat', wechat_amount: 25, member_card_amount: 0 }],
  [{ final_amount: 25, pay_method: 'member' }, { original_amount: 25, paid_amount: 25, payment_method: 'balance', wechat_amount: 0, member_card_amount: 25 }],
  [{ total_amount: '30.00', pay_amount: '' }, { original_amount: 30, paid_amount: 30, payment_method: 'wechat', wechat_amount: 30, member_card_amount: 0 }],
])('an order with %o is stored as it was paid', async (told, stored) => {
  await openShop();
  await onlineOrderReceived({ event: 'online_order:new', data: { order_no: 'A1', items, ...told }, run: await begin() });
  expect(await database().query('SELECT original_amount, paid_amount, payment_method, wechat_amount, member_card_amount FROM orders')).toEqual([stored]);
});

test.each(['push', 'list'])('an order that is pushed and on the list of those to pick is known as both tell it, the %s first', async (first) => {
  const control = await openShop();
  // The list says 7 pieces and the push says 6, so the expected 7 shows that the goods follow the
  // list in either order, while the payment of 25 by balance comes from the push.
  const listed = control.shop().records('orders').add({ order_no: 'A1', order_type: 'wholesale', payment_status: 'sorting_pending', original_amount: 30, final_amount: 25, items: [{ ...items[0], quantity: 7 }] });
  const run = await begin();
  const push = () => onlineOrderReceived({ event: 'online_order:new', data: { order_no: 'A1', order_id: listed.id, pay_amount: 25, pay_method: 'member', order_type: 'wholesale', items }, run });
  const list = () => new SortingOrderSyncService().downloadSortingPendingOrders(run);
  for (const arrive of first === 'push' ? [push, list] : [list, push]) await arrive();
  const known = () => database().query('SELECT payment_status, payment_method, orders.paid_amount, member_card_amount, sorting_status, quantity FROM orders JOIN order_items ON order_id = orders.id');
  const order = { payment_status: 'paid', payment_method: 'balance', paid_amount: 25, member_card_amount: 25, sorting_status: 'pending', quantity: 7 };
  expect(await known()).toEqual([order]);
  // Another till has picked it.
  control.shop().records('orders').change(listed, { payment_status: 'sorting_completed' });
  // The order is now missing from the list, which changes its sorting_status and nothing about its
  // payment.
  await list();
  expect(await known()).toEqual([{ ...order, sorting_status: 'unlisted' }]);
});

test.each(['push', 'list'])('what was picked before tills noted that by itself is not packed again when the %s names it once more', async (which) => {
  const control = await openShop();
  control.shop().records('orders').add({ order_no: 'A1', payment_status: 'sorting_pending', original_amount: 30, final_amount: 30, items });
  const run = await begin();
  const data = { order_no: 'A1', pay_amount: 30, order_type: 'group_buy', items };
  await onlineOrderReceived({ event: 'online_order:new', data, run });
  // The condition '1' holds for every row. Only payment_status tells that the order is picked, as
  // the push had no enter_sorting and left sorting_status null.
  await database().update('orders', { payment_status: 'sorting_completed' }, '1', []);
  await (which === 'push' ? onlineOrderReceived({ event: 'online_order:new', data, run }) : new SortingOrderSyncService().downloadSortingPendingOrders(run));
  expect(await ordersToSort({ isPicked: false, day: null }, [])).toEqual([]);
});
