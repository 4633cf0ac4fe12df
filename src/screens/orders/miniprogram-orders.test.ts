/*
 * Loads the orders of the mini-program from a test shop, first with an answer and then with a
 * failure, and compares a list that already has rows with one that has none.
 */
import { expect, test } from 'vitest';
import { openShop } from '../../../test/shop';
import { Notices } from '../../services/shell/notices';
import { shared } from '../../utils/registry';
import { MiniprogramOrders } from './miniprogram-orders';

test('the newest orders take one request, and stay where the next one fails', async () => {
  const control = await openShop();
  for (let number = 0; number < 120; number++) control.shop().records('miniprogram_orders').add({ order_no: `M${number}`, pay_amount: 5, status: 1, items: [] });
  const list = new MiniprogramOrders();
  await list.load();
  const asked = () => control.requests.filter(({ action }) => action === 'pos_list').length;
  // Of the 120 orders M0 to M119, a single request brings 100; the one added last, M119, comes
  // first and is therefore selected.
  expect([list.orders.length, list.selected?.orderNo, asked()]).toEqual([100, 'M119', 1]);
  control.fail({ status: 500, body: {} }, { action: 'pos_list' });
  await list.load();
  expect([list.orders.length, list.latest.isLoading]).toEqual([100, false]);
  expect(shared(Notices).current).toMatchObject([{ kind: 'warning' }]);
  // A new list has no earlier rows to keep, so the same failure leaves it empty, with the error
  // held for the view to show.
  const other = new MiniprogramOrders();
  await other.load();
  expect([other.orders, other.latest.error]).toEqual([[], expect.any(Error)]);
});
