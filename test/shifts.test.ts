import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { payInCash } from './keyboard-cashier';

browserTest('what was sold stands in the figures of the day, and is handed over once', async () => {
  const { page, demo } = await openTill();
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
  expect(await dialog.count()).toBe(1);
  // What has just come to the front takes no second Enter, and no tap either.
  await dialog.getByRole('button', { name: '交班并退出' }).click({ trial: true });
  await page.keyboard.press('Enter');
  await page.getByText('可以关闭此窗口').waitFor();
  expect(demo.control.shop().records('shift_records').all()).toMatchObject([{ order_count: 1, cash_amount: Number(price), actual_cash: Number(price), status: 'normal' }]);
});
