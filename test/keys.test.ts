import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { cashierAt, piecesOf } from './keyboard-cashier';

browserTest('the Enter that ends a scanned code presses no button that was tapped before it', async () => {
  const { page } = await openTill();
  await logIn(page);
  const labels = page.getByRole('button', { name: '预包装' });
  await labels.click();
  await scanCode(page, '6901234567892');
  expect(await labels.getAttribute('aria-pressed')).toBe('true');
});

browserTest('a code, a second tap and Enter do nothing that nobody asked for, in front of a dialog and when it closes', async () => {
  const till = await openTill();
  const { page, demo } = till;
  const { press, scan, sees } = cashierAt(page);
  const dialog = page.getByRole('dialog');
  const [first, second] = piecesOf(till);
  await logIn(page);
  await page.locator('[data-product]').first().waitFor();

  await page.getByRole('button', { name: '分类管理' }).click();
  const name = dialog.getByPlaceholder('输入新分类名称');
  await name.fill('馕');
  await scan(first!.barcode);
  await sees('扫码未录入：此处不接收条码');
  expect(await name.inputValue()).toBe('馕');
  await press('Escape');

  await page.getByRole('button', { name: '关闭', exact: true }).click();
  await sees('应交现金');
  const print = dialog.getByRole('button', { name: '打印当班汇总' });
  await print.focus();
  await press('Enter');
  await page.getByText('未配置小票打印机').waitFor();
  expect(await print.isVisible()).toBe(true);
  await press('Escape');

  // Goods lie below the category.
  await page.getByTitle('查看全部分类').click();
  await dialog.getByRole('button', { name: '日用百货' }).dblclick({ delay: 30 });
  await dialog.waitFor({ state: 'detached' });
  await scan(first!.barcode);
  await page.locator('ol li', { hasText: String(first!.product_name) }).waitFor();
  expect(await page.locator('ol li').count()).toBe(1);

  // The next customer's goods, while this one types a password.
  demo.control.hesitation = 600_000;
  await scan('134567890123456788');
  await sees('取消支付');
  await scan(second!.barcode);
  await sees('扫码未录入：此处不接收条码');
  demo.control.trades()[0]!.pays_at = 0;
  await sees('上一单');
  expect(demo.control.shop().records('product_categories').all().filter(({ category_name }) => String(category_name).startsWith('馕'))).toEqual([]);
});

browserTest('a code that is scanned into a search takes the place of the one before', async () => {
  const { page } = await openTill();
  await logIn(page);
  for (const name of ['订单', '商品']) {
    await page.locator('header nav button', { hasText: name }).click();
    const search = page.locator('input[data-codes]:visible');
    await search.click();
    for (const code of ['6901234567892', '6990000001388']) {
      await scanCode(page, code);
      await expect.poll(() => search.inputValue()).toBe(code);
      // Whoever scans waits for what it finds.
      await page.waitForTimeout(300);
    }
  }
});

browserTest('the platform’s keyboard comes to the fields that no keypad of the till types into', async () => {
  const { page } = await openTill();
  await logIn(page);
  const modeOf = (label: string) => page.getByLabel(label).evaluate((field: HTMLInputElement) => [(field.focus(), field.inputMode), field === document.activeElement]);
  const goTo = (name: string) => page.locator('header nav button', { hasText: name }).click();

  await goTo('设置');
  await page.getByText('防损设置').click();
  expect(await modeOf('超时时间（分钟）')).toEqual(['', true]);
  await page.keyboard.press('Escape');
  await goTo('商品');
  await page.getByRole('button', { name: '添加商品' }).click();
  expect(await modeOf('商品条码')).toEqual(['none', true]);
  // It has the cursor from the beginning.
  await page.getByRole('button', { name: '新增', exact: true }).first().click();
  await expect.poll(() => page.evaluate(() => [document.activeElement!.getAttribute('placeholder'), (document.activeElement as HTMLElement).inputMode])).toEqual(['请输入分类名称', '']);
});
