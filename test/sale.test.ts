import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { payInCash } from './keyboard-cashier';

browserTest('a sale in cash, from the scan to the order on the server', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  const grid = page.locator('[data-product]');
  await grid.first().waitFor();
  const product = demo.control.shop().records('products').find({ product_name: '砧板' })!;

  await scanCode(page, product.barcode);
  await page.locator('ol li', { hasText: '砧板' }).waitFor();
  await payInCash(page);
  await page.getByText('上一单').waitFor();

  await expect.poll(() => demo.control.shop().records('orders').all()).toMatchObject([{ payment_method: 'cash', final_amount: product.retail_price }]);
});
