import { expect } from 'vitest';
import { browserTest, logIn, openContext, openTill, scanCode, serveTill } from './browser';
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

browserTest('weighed goods are told apart where their pictures can’t be fetched', async () => {
  const till = await serveTill();
  const { url, control } = till.demo;
  const products = control.shop().records('products');
  products.change(products.find({ product_name: '杏子' })!, { product_image: `${url}/gone.png` });
  const page = await (await openContext()).newPage();
  await page.goto(till.address);
  await logIn(page);
  await page.getByRole('button', { name: '新鲜水果' }).click();
  const card = page.locator('[data-product]', { hasText: '杏子' });
  await card.waitFor();
  // A wheel turns until the server has refused it.
  await card.locator('[aria-hidden]').waitFor({ state: 'detached' });
  expect(await card.getByText('杏子').evaluate(isInSight)).toBe(true);
});

/** Whether nothing lies on it. */
function isInSight(element: Element): boolean {
  const { x, y, width, height } = element.getBoundingClientRect();
  return document.elementFromPoint(x + width / 2, y + height / 2) === element;
}
