/*
 * Times the storing of one order, and the reading of one day or ten days of orders, in a page
 * whose books were first filled with 200,000. Each measurement opens and fills a page of its own,
 * so the three share no state.
 */
import type { Page } from 'playwright-core';
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

async function openBooks(): Promise<Page> {
  const page = await openMachinePage();
  await page.evaluate(async () => (await (await window.machine).orders()).openBooks(200_000));
  return page;
}

measure('an order of 20 lines stored for good, among 200,000, in the median', '50 ms', async () => (await openBooks()).evaluate(async () => (await (await window.machine).orders()).storeOrders(20)));
measure('the orders of a day, among 200,000, with their lines', '300 ms', async () => (await openBooks()).evaluate(async () => (await (await window.machine).orders()).readOrders(1)));
measure('those of the last ten days', '300 ms', async () => (await openBooks()).evaluate(async () => (await (await window.machine).orders()).readOrders(10)));
