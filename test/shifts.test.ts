/*
 * Follows a day's takings from a sale to the handover, and lets midnight pass under an open page.
 * The first test sells one article for cash, finds its price in the statistics, hands the shift
 * over and compares the record at the demo back-end. It then opens a second till on the same data
 * and server to see that it is locked. The second test moves the page's clock instead of waiting.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode, writeToFile } from './browser';
import { cashierAt, payInCash } from './keyboard-cashier';

browserTest('what was sold stands in the figures of the day, and is handed over once, by whoever then has to log in again', async () => {
  const { page, demo, data } = await openTill();
  await logIn(page);
  await page.locator('[data-product]').first().waitFor();
  const product = demo.control.shop().records('products').find({ product_name: '砧板' })!;
  await scanCode(page, product.barcode);
  await page.getByText(`1. ${product.product_name}`).waitFor();
  await payInCash(page);
  await page.getByText('上一单').waitFor();
  const price = Number(product.retail_price).toFixed(2);

  await page.getByRole('button', { name: '统计', exact: true }).click();
  await expect.poll(() => page.locator('[data-page="统计"]').textContent()).toContain(`¥${price}实收 = `);
  await page.getByRole('tab', { name: '利润报表' }).click();
  await page.locator('[data-page="统计"] [role=cell]').getByText(`¥${price}`, { exact: true }).first().waitFor();

  await page.getByRole('button', { name: '关闭' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByText('应交现金').waitFor();
  // A scanned code must not end the day.
  await scanCode(page, '6901234567892');
  await page.getByText('扫码未录入').waitFor();
  await cashierAt(page).press('Enter');
  // That nothing happens cannot be waited for, so the till gets half a second in which a wrong
  // handover would show. The dialog must still be open and no shift recorded.
  await page.waitForTimeout(500);
  expect([await dialog.count(), demo.control.shop().records('shift_records').size]).toEqual([1, 0]);
  // After the scan, Enter no longer confirmed this dialog. Closed and opened again, it takes Enter
  // at once.
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: '关闭' }).click();
  await dialog.getByText('应交现金').waitFor();
  await cashierAt(page).press('Enter');
  await page.getByText('可以关闭此窗口').waitFor();
  // Nobody typed a counted sum, so the cash handed over equals the cash expected, here the price
  // of the one article.
  expect(demo.control.shop().records('shift_records').all()).toMatchObject([{ order_count: 1, cash_amount: Number(price), actual_cash: Number(price), status: 'normal' }]);
  await page.context().close();

  const { page: next } = await openTill({ data, server: demo.url });
  await next.getByText('收银台已锁定').waitFor();
});

browserTest('a page that is in sight at midnight goes on with the new day', async () => {
  // The page's clock must be replaced before its scripts set their timers. It starts at the
  // present time.
  const till = await openTill({ prepare: (page) => page.clock.install() });
  const { page } = till;
  await logIn(page);
  // SQLite's unixepoch() gives the real time in seconds, which is still today for the page's
  // clock, so the 5 yuan belong to the day shown first.
  await writeToFile(till, (file) => file.exec("INSERT INTO orders (merchant_id, order_no, payment_status, payment_method, final_amount, created_at) VALUES (100001, 'A1', 'paid', 'cash', 5, unixepoch())"));
  const received = (yuan: string) => expect.poll(() => page.locator('[data-page="统计"]').textContent()).toContain(`¥${yuan}实收 = `);
  await page.getByRole('button', { name: '统计', exact: true }).click();
  await received('5.00');
  // A jump of 24 hours passes midnight whatever the time of the test run, and timers that fall due
  // in between fire. The 5.00 then belongs to yesterday, and today shows 0.00.
  await page.clock.fastForward('24:00:00');
  await received('0.00');

  await page.getByRole('button', { name: '订单', exact: true }).click();
  const days = page.getByRole('button', { name: /^\d\d\/\d\d-/ });
  const before = await days.textContent();
  await page.clock.fastForward('24:00:00');
  await expect.poll(() => days.textContent()).not.toBe(before);
});
