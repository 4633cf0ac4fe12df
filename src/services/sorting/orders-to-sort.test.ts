/*
 * Checks which orders the waiting and the picked list hold, with rows written into the shop's
 * database and mini-program orders passed in beside them. Where both sources know a number, the
 * order must come out once, and either side can say that it is over. Listed orders then go through
 * completeOrder, and the lists are read again to see them change sides. The shop has to be open
 * before a row is added, since the row carries the current merchant's id.
 */
import { expect, test } from 'vitest';
import { download, openShop, upload } from '../../../test/shop';
import { database } from '../../database/database-helper';
import type { Values } from '../../database/executor';
import { MiniprogramOrder } from '../../models/miniprogram-order';
import { epochSeconds } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { Notices } from '../shell/notices';
import { completeOrder } from './complete-order';
import { forgetCollected, pickedMallOrders } from './mall-orders';
import { type OrderToSort, ordersToSort } from './orders-to-sort';

const noon = new Date(2026, 4, 12, 12);
const waiting = { isPicked: false, day: null };

/**
 * Without further values the row has no sorting_status, which ordersToSort reads as pending.
 * `values` and each item are spread last and so win over the defaults; an empty `items` leaves a
 * row without goods.
 */
async function addOrder(order_no: string, values: Values = {}, items: Values[] = [{}]): Promise<void> {
  const order_id = await database().insert('orders', { merchant_id: database().currentMerchantIdInt, order_no, original_amount: 20, final_amount: 20, payment_status: 'sorting_pending', created_at: epochSeconds(noon), ...values });
  for (const item of items) await database().insert('order_items', { order_id, product_name: '苹果', unit: '斤', unit_price: 5, quantity: 4, subtotal: 20, ...item });
}

const numbers = (orders: readonly OrderToSort[]): string[] => orders.map(({ order }) => order.orderNo);

test('whatever is to be picked is listed, however many sales came since, and nothing else', async () => {
  await openShop();
  await addOrder('sort-1', { sorting_status: 'pending' });
  await addOrder('77', { order_type: 'Online', payment_status: 'paid', created_at: epochSeconds(noon) + 60 });
  await addOrder('SORT-2', { sorting_status: 'completed' });
  await addOrder('SORT-3', { payment_status: 'cancelled' });
  await addOrder('MP4', { payment_status: 'refunded' });
  await addOrder('SORT-5', {}, []);
  await addOrder('78', { order_type: 'pos', payment_status: 'paid' });
  // No known prefix and no online type: the pending sorting_status alone brings 79 in, and 80,
  // which lacks it, stays out.
  await addOrder('79', { order_type: 'wholesale', sorting_status: 'pending', created_at: epochSeconds(noon) + 30 });
  await addOrder('80', { order_type: 'wholesale' });
  await addOrder('WX6', { payment_status: 'paid', refund_status: 'partial', created_at: epochSeconds(noon) - 86_400 }, [{ refunded_quantity: 1 }, { refunded_quantity: 4 }]);
  // Newest first: 60 and 30 seconds after noon, noon itself, then the day before.
  expect(numbers(await ordersToSort(waiting, []))).toEqual(['77', '79', 'sort-1', 'WX6']);
  const [returned] = await ordersToSort({ ...waiting, day: new Date(2026, 4, 11) }, []);
  expect(returned!.order.items).toMatchObject([{ quantity: 3, subtotal: 15 }]);
  // The day is left aside for picked orders, so SORT-2 shows though it was ordered at the fixed
  // noon.
  expect(numbers(await ordersToSort({ isPicked: true, day: new Date() }, []))).toEqual(['SORT-2']);
  await database().delete('orders', "order_no = 'WX6'");
  // The order was read before its row was deleted, and completing it must then answer false.
  expect(await completeOrder(returned!, new Map([[0, 3]]))).toBe(false);
});

test('an order of the mini-program is listed once and picked once, while it waits there to be collected', async () => {
  const control = await openShop();
  await download();
  const [first, second] = control.shop().records('miniprogram_orders').all().filter(({ status }) => status === 1).map((order) => MiniprogramOrder.fromJson(order));
  const mall = [first!, second!];
  // The second order now stands in both sources under one number; its row is whole, so the
  // mini-program's copy has to give way.
  await addOrder(second!.orderNo, { payment_status: 'paid', paid_amount: 20, order_type: 'miniprogram', sorting_status: 'pending', created_at: epochSeconds(second!.createdAt) });
  const orders = await ordersToSort(waiting, mall);
  expect(numbers(orders).toSorted()).toEqual(mall.map(({ orderNo }) => orderNo).toSorted());
  expect(orders.map((order) => order.mall?.pickupCode)).not.toContain(undefined);
  // A recorded 0 means that the line was skipped, and the order is completed all the same.
  for (const order of orders) expect(await completeOrder(order, new Map([[0, 0]]))).toBe(true);
  // The other tills hear of both.
  await upload();
  expect(await database().query('SELECT error_message FROM sync_queue')).toEqual([]);
  expect(mall.map(({ id }) => control.shop().records('miniprogram_orders').get(id)!.sorting_status)).toEqual(['completed', 'completed']);
  // `mall` was read before the picking and is passed unchanged, so what this till noted has to
  // move both to the other list.
  expect([await ordersToSort(waiting, mall), numbers(await ordersToSort({ isPicked: true, day: null }, mall)).length]).toEqual([[], 2]);
  // Both are paid for.
  expect(shared(Notices).current.filter(({ topic }) => topic.startsWith('missing')).map(({ topic }) => topic.slice(8)).toSorted()).toEqual(mall.map(({ orderNo }) => orderNo).toSorted());
  // The first number must be kept while its order still waits; the empty list further down lets it
  // go.
  await forgetCollected(mall);
  expect(await pickedMallOrders()).toEqual([first!.orderNo]);
  await forgetCollected([]);
  expect(await pickedMallOrders()).toEqual([]);
});

const ordered = MiniprogramOrder.fromJson({ id: 1, order_no: 'A1', status: 1, pay_amount: 20, items: [{ id: 1, product_name: '苹果', price: 5, quantity: 4 }] });

// Values and items shape the row, and the flag says whether the order is still listed. A row that
// is not whole leaves the goods to the mini-program, but if it says picked, ended or cancelled,
// that takes the order off the list even then.
test.each<[string, Values, Values[], boolean]>([
  ['lacks the goods', {}, [], true],
  ['lacks the amount', { original_amount: 0 }, [{}], true],
  ['gives it a type of its own', { order_type: 'retail' }, [{}], true],
  ['passes for a sale', { order_type: 'pos' }, [{}], true],
  ['lacks the goods, and was picked', { sorting_status: 'completed' }, [], false],
  ['was collected', { sorting_status: 'ended' }, [{}], false],
  ['is no longer on the list', { sorting_status: 'unlisted' }, [{}], false],
  ['was cancelled', { payment_status: 'cancelled' }, [], false],
  ['was refunded', { payment_status: 'refunded', order_type: 'pos' }, [{}], false],
])('an order waits in the mini-program, and its row %s', async (_, values, items, isListed) => {
  await openShop();
  await addOrder('A1', { order_type: 'miniprogram', payment_status: 'paid', ...values }, items);
  const orders = await ordersToSort(waiting, [ordered]);
  expect(orders.map(({ order }) => order.items[0]!.productName)).toEqual(isListed ? ['苹果'] : []);
  // Whichever till has picked it.
  expect(await ordersToSort(waiting, [{ ...ordered, sortingStatus: 'completed' }])).toEqual([]);
  if (!isListed) return;
  expect(await completeOrder(orders[0]!, new Map([[0, 4]]))).toBe(true);
  expect([await ordersToSort(waiting, [ordered]), numbers(await ordersToSort({ isPicked: true, day: null }, [ordered]))]).toEqual([[], ['A1']]);
  // The server has no such order: nothing is left to tell.
  await upload();
  expect(await database().query('SELECT error_message FROM sync_queue')).toEqual([]);
});
