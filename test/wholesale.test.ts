/*
 * Wholesale trade is played through in the browser: credit, split payment, prices typed by hand
 * and the daily change of prices. Each test starts from a newly opened till that is switched to
 * wholesale through the settings. Keys, scans and clicks drive the page, and most outcomes are
 * checked against the demo shop's records as well as on the screen.
 */
import { expect } from 'vitest';
import { browserTest, logIn, type OpenedTill, openTill } from './browser';
import { cashierAt, piecesOf } from './keyboard-cashier';

/** Through the settings, as a trader does it the first time. */
async function openWholesale(): Promise<OpenedTill & { home: ReturnType<OpenedTill['page']['locator']> }> {
  const till = await openTill();
  const { page } = till;
  await logIn(page);
  await page.locator('header nav button', { hasText: '设置' }).click();
  await page.getByRole('button', { name: '模式', exact: true }).click();
  await page.getByRole('button', { name: '进入' }).click();
  // A locator is looked up anew at each use, so home still works after the page has been reloaded.
  const home = page.locator('main').last();
  await home.locator('[data-product]').first().waitFor();
  return { ...till, home };
}

browserTest('a trader sells on credit, and another till takes the place of this one', async () => {
  const till = await openWholesale();
  const { page, demo, home } = till;
  const { scan, sees } = cashierAt(page);
  const members = demo.control.shop().records('members');
  // Another till has sold to the same customer since.
  const customer = members.change(members.all()[0]!, { credit_limit: 10, debt: 9.5 });
  const piece = piecesOf(till).find(({ wholesale_price }) => Number(wholesale_price) > 1)!;
  await scan(piece.barcode);
  await home.getByRole('button', { name: '挂账' }).click();
  await page.getByRole('dialog').locator('input').fill(String(customer.phone));
  await page.getByRole('dialog').getByText(String(customer.member_name)).first().waitFor();
  await page.keyboard.press('Enter');
  // The refusal is not final: the sale goes through only after the button that forces it.
  await sees('超出信用额度');
  await page.getByRole('button', { name: '强制挂账' }).click();
  await sees('上笔订单（挂账）');
  const price = Number(piece.wholesale_price);
  await expect.poll(() => demo.control.shop().records('orders').all()).toMatchObject([{ payment_status: 'pending', paid_amount: 0, final_amount: price, member_no: customer.member_no }]);
  // Compared to two decimals, since sums of prices are rarely exact in floating point.
  expect(members.get(Number(customer.id))!.debt).toBeCloseTo(9.5 + price, 2);

  await page.locator('nav button', { hasText: '系统设置' }).click();
  await home.getByRole('button', { name: '模式', exact: true }).click();
  // With force, the click skips Playwright's checks that the element is visible and not covered.
  await home.getByLabel('触屏模式').click({ force: true });
  await page.locator('header nav').waitFor();
});

browserTest('cash and a code pay together, across a restart that leads back to the wholesale till', async () => {
  const till = await openWholesale();
  const { page, demo, home } = till;
  const { scan, sees } = cashierAt(page);
  // Above 2, more than 1 is still owed after the cash of 1. At a price of 3.50, for example, 2.50
  // remain.
  const piece = piecesOf(till).find(({ wholesale_price }) => Number(wholesale_price) > 2)!;
  const due = Number(piece.wholesale_price);
  await scan(piece.barcode);
  await home.getByRole('button', { name: '现金' }).click();
  await home.getByRole('button', { name: '1', exact: true }).last().click();
  await home.getByRole('button', { name: /^结算/ }).click();
  await sees(`现金支付 ¥1.00 成功，还需支付 ¥${(due - 1).toFixed(2)}`);

  // The cash already taken has to survive the reload: the button afterwards asks for the rest, not
  // for the full price.
  await page.reload();
  await home.getByRole('button', { name: `结算 ¥${(due - 1).toFixed(2)}` }).waitFor();
  await home.getByRole('button', { name: '扫码', exact: true }).click();
  await page.getByPlaceholder('扫描或输入付款码').waitFor();
  await scan('134567890123456781');
  await sees('上笔订单');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  // A single order holds both parts: cash_amount is the 1 paid before the reload, and the scanned
  // rest stands in wechat_amount.
  await expect.poll(() => demo.control.shop().records('orders').all()).toMatchObject([{ payment_method: 'mixed', final_amount: due, cash_amount: 1, wechat_amount: due - 1 }]);
});

browserTest('a trader’s price is what is typed first, for weighed goods too; after credit that nobody agreed to, cash is', async () => {
  const { page, demo, home } = await openWholesale();
  const { press, scan, sees } = cashierAt(page);
  const { barcode, product_name } = demo.control.shop().records('products').all().find(({ product_type }) => product_type === 'weight')!;
  await scan(barcode);
  await home.locator('ol li', { hasText: String(product_name) }).click();
  // The digits go to the chosen line as its price, not its weight, which is why the total reads
  // ¥14.00.
  await press('1', '4', 'Enter');
  await home.getByRole('button', { name: '结算 ¥14.00' }).waitFor();
  await home.getByRole('button', { name: '挂账' }).click();
  await page.getByRole('dialog').waitFor();
  await press('Escape');
  // No method is chosen after the credit dialog is left with Escape. The 5 has to count as cash
  // all the same, leaving 14 - 5 = 9.
  await home.getByRole('button', { name: '5', exact: true }).last().click();
  await home.getByRole('button', { name: /^结算/ }).click();
  await sees('现金支付 ¥5.00 成功，还需支付 ¥9.00');
});

browserTest('the next price of the day is for the goods that were scanned or searched for last', async () => {
  const till = await openWholesale();
  const { page, demo } = till;
  const { press, scan, sees } = cashierAt(page);
  const [scanned, searched] = piecesOf(till);
  // Reads both prices afresh at each call, in the order scanned, searched, so that one comparison
  // also shows that the other product was left alone.
  const prices = () => [scanned, searched].map((product) => demo.control.shop().records('products').get(Number(product!.id))!.retail_price);
  await page.locator('nav button', { hasText: '每日调价' }).click();
  await sees('请从左侧选择商品');
  await scan(scanned!.barcode);
  // No field is clicked first: the scan alone must make the product ready for its price.
  await press('7', 'Enter');
  await expect.poll(prices).toEqual([7, searched!.retail_price]);
  await page.getByPlaceholder('输入助记码/条码/PLU搜索').fill(String(searched!.product_name));
  // The first Enter takes the product that was searched for, the second stores the 8.
  await press('Enter', '8', 'Enter');
  await expect.poll(prices).toEqual([7, 8]);

  // The number of loose goods stands in the codes of others too.
  const all = demo.control.shop().records('products').all();
  // Picks a product whose plu_code also occurs inside some 13-character barcode, so a search by
  // that number can find more than the product meant.
  const loose = all.find(({ plu_code }) => plu_code && all.some(({ barcode }) => String(barcode).length === 13 && String(barcode).includes(String(plu_code))))!;
  await page.getByPlaceholder('输入助记码/条码/PLU搜索').fill(String(loose.plu_code));
  await press('Enter', '9', 'Enter');
  // The 9 must reach the product with exactly that number, not one that merely contains it.
  await expect.poll(() => demo.control.shop().records('products').get(loose.id)!.retail_price).toBe(9);
});
