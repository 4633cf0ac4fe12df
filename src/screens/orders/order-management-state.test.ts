/*
 * Runs the orders state without a screen, on orders written straight into the till's database. The
 * tests follow which order is in sight after reloads, choices, searches, scans and the change of
 * the day.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { epochSeconds, localDateText } from '../../utils/local-time';
import { OrderManagementState } from './order-management-state';

afterEach(() => void vi.useRealTimers());

/**
 * Answers the id of the new row, which `select` takes. The times carry no zone and are therefore
 * read as local time, like the days that the state filters by.
 */
const sell = (order_no: string, at: string): Promise<number> =>
  database().insert('orders', { merchant_id: 7, order_no, payment_status: 'paid', payment_method: 'cash', final_amount: 5, created_at: epochSeconds(new Date(at)) });

test('the newest order is shown until another is chosen; that one stays, and "today" moves on at midnight', async () => {
  await startTill();
  await database().switchToMerchant(7);
  // Only `Date` is faked. `performance.now`, by which the state judges whether its last load is
  // still fresh, runs on.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 20, 23, 50) });
  const [first] = [await sell('A1', '2026-12-20T09:00'), await sell('A2', '2026-12-20T10:00')];
  const page = new OrderManagementState();
  await page.loadOrders();
  expect([page.orders.length, page.inSight?.order.orderNo]).toEqual([2, 'A2']);
  await sell('A3', '2026-12-20T23:49');
  await page.loadOrders();
  expect(page.inSight?.order.orderNo).toBe('A3');
  await page.select(first);
  await page.loadOrders();
  expect([page.orders.at(0)?.orderNo, page.inSight?.order.orderNo]).toEqual(['A3', 'A1']);
  // Whoever comes back to the page takes back the last sale, however soon they tap.
  await vi.waitFor(() => {
    // Within 500 ms of the last load `show` leaves everything as it is, so it is called again
    // until it clears the order in sight.
    page.show();
    expect(page.inSight).toBeNull();
  });
  await vi.waitFor(() => expect(page.inSight?.order.orderNo).toBe('A3'));

  vi.setSystemTime(new Date(2026, 11, 21, 0, 10));
  await sell('B1', '2026-12-21T00:05');
  await page.loadOrders();
  expect([page.orders.length, page.inSight?.order.orderNo]).toEqual([1, 'B1']);
  // What was bought before midnight comes back after it; the code is gone when somebody returns.
  await page.scan('A');
  // At 00:10 a search under 'today' reaches back six hours, to 18:10. That lets in A3 from 23:49,
  // but not A1 and A2 from the morning.
  expect([page.orders.length, page.inSight?.order.orderNo]).toEqual([1, 'A3']);
  page.show();
  await vi.waitFor(() => expect([page.searchText, page.orders.length, page.inSight?.order.orderNo]).toEqual(['', 1, 'B1']));
  // Three loads overlap here, and only the last may decide what is in sight; the earlier ones find
  // their number outdated.
  page.chooseDays('yesterday');
  page.chooseDays('today');
  page.chooseDays('yesterday');
  await vi.waitFor(() => expect([page.orders.length, page.inSight?.order.orderNo]).toEqual([3, 'A3']));
});

test('an order that a search does not list is not the one that a refund would open for', async () => {
  await startTill();
  await database().switchToMerchant(7);
  for (const [number, at] of [['A1', '09:00'], ['A2', '10:00'], ['B1', '11:00']]) await sell(number!, `${localDateText()}T${at}`);
  const page = new OrderManagementState();
  const found = async (text: string) => {
    page.searchText = text;
    await page.loadOrders({ anew: true });
    return page.inSight?.order.orderNo;
  };
  // B1 is merely the newest. The search for A shows A2, A1 then replaces it, and the second A
  // keeps A1 because it is chosen and still listed. X finds nothing and clears the sight, so the
  // empty search starts from the newest again.
  expect([await found(''), await found('A'), await found('A1'), await found('A'), await found('X'), await found('')]).toEqual(['B1', 'A2', 'A1', 'A1', undefined, 'B1']);
  await found('A1');
  await page.scan('A');
  expect(page.inSight?.order.orderNo).toBe('A2');
});
