/*
 * Works the till in a browser as a cashier would, with keys, scans and taps, and then compares the
 * screen and the records of the demo server with what was entered. The first test adds two
 * products, a category and a member in one go, each through its dialog. The second changes a price
 * from the second page of a search. Pauses and typing speeds matter throughout, because quick keys
 * count as a scanner's.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode } from './browser';

browserTest('a product, a category and a member that are added while selling are there at once, and at the server once', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  await page.locator('[data-product]').first().waitFor();
  const dialog = page.getByRole('dialog');
  // Looks in the topmost dialog only, as the one for numbers lies over the product's. `exact`
  // keeps 保存 from also matching 保存并继续添加.
  const button = (name: string | RegExp) => dialog.last().getByRole('button', { name, exact: true });
  const shop = demo.control.shop();
  // A new dialog takes no tap in its first moment.
  const pause = () => page.waitForTimeout(400);

  await page.getByRole('button', { name: '添加商品' }).click();
  /** In the number's own dialog, which is open or on its way. */
  const typePrice = async (price: string): Promise<void> => {
    // Two dialogs are the product's and the number's over it. Back at one, the price has been
    // taken.
    await expect.poll(() => dialog.count()).toBe(2);
    await pause();
    await page.keyboard.type(price, { delay: 100 });
    // An Enter that follows at once would be a scanner's.
    await pause();
    await page.keyboard.press('Enter');
    await expect.poll(() => dialog.count()).toBe(1);
  };
  const name = dialog.locator('[name=name]');
  await name.click();
  await page.keyboard.type('新品包子', { delay: 100 });
  // The price is asked for.
  await button('保存并继续添加').click();
  // Entering the price does not save yet, so the same button is tapped once more.
  await typePrice('3.5');
  await button('保存并继续添加').click();
  // The next goods are at hand already, and their name is typed at once.
  await scanCode(page, '6990009999990');
  // An emptied name shows that the form is for the next product by now. Typed sooner, the name
  // could end up with the first one.
  await expect.poll(() => name.inputValue()).toBe('');
  await page.keyboard.type('新品花卷', { delay: 100 });
  await dialog.getByRole('radio', { name: '一品多码' }).click();
  // The first code scanned for this product is its barcode; this one, after the switch to several
  // codes, must become an extra one.
  await scanCode(page, '6990009999983');
  await button(/^零售价/).click();
  await typePrice('2');
  // The box has the next keys, and not the name.
  await button('7').click();
  // A double tap must store the product once: the list that is compared below has no room for a
  // second.
  await button('保存').dblclick();
  await page.locator('[data-product]', { hasText: '新品包子' }).getByText('¥3.50').waitFor();

  await page.getByRole('button', { name: '分类管理' }).click();
  await dialog.getByPlaceholder('输入新分类名称').fill(' 馕类 ');
  await pause();
  await page.keyboard.press('Enter');
  await button('关闭').click();
  await page.getByRole('button', { name: '馕类' }).waitFor();

  await page.keyboard.press('F1');
  await dialog.waitFor();
  await pause();
  for (const key of '13912345678') await button(key).click();
  await dialog.getByLabel('卡号').focus();
  // Cut short, the card would find nobody.
  await scanCode(page, 'VIP000300000000000000');
  // The number is longer than the 20 characters allowed, so it must be refused and not shortened.
  await button('保存会员').click();
  await page.getByText('卡号最多 20 个字符').waitFor();
  await dialog.getByLabel('手机号').focus();
  // The cursor is in the phone field, yet the scan must become the card number and leave the phone
  // as it was.
  await scanCode(page, 'VIP0003');
  await dialog.getByRole('switch').click();
  await button('保存会员').dblclick();
  await page.getByRole('button', { name: /^13912345678/ }).waitFor();

  // Not polled: once the till shows the member, the server must have it, and only once in spite of
  // the double tap.
  expect(shop.records('members').all().filter(({ phone }) => phone === '13912345678')).toMatchObject([{ member_no: 'VIP0003', pay_password_enabled: 1 }]);
  await expect.poll(() => shop.records('products').all().filter(({ product_name }) => String(product_name).startsWith('新品')).map(({ product_name, retail_price }) => [product_name, retail_price])).toEqual([['新品包子', 3.5], ['新品花卷', 2]]);
  expect(shop.records('products').find({ product_name: '新品花卷' })).toMatchObject({ barcode: '6990009999990', extra_barcodes: '["6990009999983"]' });
  await expect.poll(() => JSON.stringify(shop.records('product_categories').all()).match(/馕类/g)?.length).toBeGreaterThan(0);
});

browserTest('a press that lasts changes a found product’s price, and the search stays on its page', async () => {
  const { page } = await openTill();
  await logIn(page);
  await page.getByRole('button', { name: '快速搜索' }).click();
  const search = page.locator('section', { has: page.getByRole('heading', { name: '商品搜索' }) }).last();
  await page.keyboard.type('69');
  await search.getByRole('button', { name: '下一页' }).click();
  // The second card of the second page. If the new price reset the search or its page, another
  // product would stand here at the end.
  const card = search.getByRole('button', { name: /条码/ }).nth(1);
  const name = await card.locator('b').innerText();

  // Held for 700 ms, so that it is a long press and no tap.
  await card.click({ delay: 700 });
  const dialog = page.getByRole('dialog').filter({ hasText: '修改售价' });
  await dialog.getByText(name).waitFor();
  for (const key of '7.77') await dialog.getByRole('button', { name: key, exact: true }).click();
  await dialog.getByRole('button', { name: /确定|确认/ }).click();
  await card.getByText('¥7.77/').waitFor();
  expect(await card.locator('b').innerText()).toBe(name);
});
