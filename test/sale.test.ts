/*
 * Sells goods at the till as a cashier would, with scanner, keyboard and taps, and compares the
 * result with what the demo server holds. Two tests follow a sale up to the stored order; the
 * third looks at a product card whose picture cannot be loaded.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openContext, openTill, scanCode, serveTill } from './browser';
import { cashierAt, payInCash } from './keyboard-cashier';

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

  // The order may reach the server after the screen has moved on, so this polls. Matching against
  // a list of one also fails if the sale was stored twice.
  await expect.poll(() => demo.control.shop().records('orders').all()).toMatchObject([{ payment_method: 'cash', final_amount: product.retail_price }]);
});

browserTest('a price that was agreed for the order is what its customer pays, whatever the card would give', async () => {
  const { page, demo } = await openTill();
  const shop = demo.control.shop();
  const members = shop.records('members');
  // With no balance left on the card, the whole price has to come from the cash that is checked at
  // the end.
  const { member_no, phone } = members.change(members.all()[0]!, { principal_balance: 0, gift_balance: 0, total_balance: 0 });
  await logIn(page);
  await page.locator('[data-product]').first().waitFor();
  const { press, sees } = cashierAt(page);
  const { barcode } = shop.records('products').find({ product_name: '砧板' })!;
  await scanCode(page, barcode, barcode, barcode);
  await page.getByRole('button', { name: '临时商品' }).click();
  // A price of 5 and a quantity of 3 make the line of ¥15.00 that is awaited next.
  await press('5', 'Tab', '3', 'Enter');
  await page.locator('ol li', { hasText: '¥15.00' }).waitFor();
  await press('Enter');
  const offer = page.getByRole('dialog').getByText('满100减5，满200减15');
  await offer.waitFor();
  await press('F2', 'F6', '9', '0', 'Tab', 'Enter');
  await offer.waitFor({ state: 'detached' });
  // The member is chosen only after the price of 90 was agreed, so a discount of the card would
  // have its chance to change it.
  await press('m');
  await page.getByRole('dialog').last().locator('input').fill(String(phone));
  await page.getByRole('dialog').last().getByText(String(phone)).first().waitFor();
  await press('Enter');
  await page.getByRole('dialog').nth(1).waitFor({ state: 'detached' });
  await press('F2', 'Enter');
  await sees('上一单');
  await expect.poll(() => shop.records('orders').all()).toMatchObject([{ member_no, final_amount: 90, cash_amount: 90 }]);
});

browserTest('weighed goods are told apart where their pictures can’t be fetched', async () => {
  const till = await serveTill();
  const { url, control } = till.demo;
  const products = control.shop().records('products');
  // Changed before the page is opened, so that the card asks for the missing picture from the
  // start.
  products.change(products.find({ product_name: '杏子' })!, { product_image: `${url}/gone.png` });
  const page = await (await openContext()).newPage();
  await page.goto(till.address);
  await logIn(page);
  await page.getByRole('button', { name: '新鲜水果' }).click();
  const card = page.locator('[data-product]', { hasText: '杏子' });
  await card.waitFor();
  // A wheel turns until the server has refused it.
  await card.locator('[aria-hidden]').waitFor({ state: 'detached' });
  // The function is sent to the browser as text and runs there, so it may use nothing from this
  // module.
  expect(await card.getByText('杏子').evaluate(isInSight)).toBe(true);
});

/** Whether nothing lies on it. */
function isInSight(element: Element): boolean {
  // Tests the centre alone, in coordinates of the window. An element 100 wide at x = 20 is probed
  // at 70. Whatever covers that point is found instead, and a point outside the window finds null,
  // so both give false.
  const { x, y, width, height } = element.getBoundingClientRect();
  return document.elementFromPoint(x + width / 2, y + height / 2) === element;
}
