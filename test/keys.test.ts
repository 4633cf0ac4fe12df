/*
 * Checks on the touch till that input counts for what it was meant for: a fast run of keys as a
 * scanned code, a slow one as typing, the second of two quick taps as nothing. Taps and codes are
 * sent into moments where they could land wrongly, such as on a focused button, in an open dialog
 * or just after one has closed. The outcome is read from the cart, a field, a button's state or
 * the shop's records. The last test asks instead which fields call the platform's own keyboard.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode, strike } from './browser';
import { cashierAt, piecesOf } from './keyboard-cashier';

browserTest('the Enter that ends a scanned code presses no button that was tapped before it', async () => {
  const { page } = await openTill();
  await logIn(page);
  const labels = page.getByRole('button', { name: '预包装' });
  await labels.click();
  await scanCode(page, '6901234567892');
  // The tap has left the focus on this button, and a browser clicks a focused button on Enter. Had
  // the scanner's Enter got through, the state would be back to false.
  expect(await labels.getAttribute('aria-pressed')).toBe('true');
});

browserTest('a double tap switches once, also on a label; keys, and taps on other buttons, count each time', async () => {
  const till = await openTill();
  const { page } = till;
  const remember = page.getByRole('checkbox').first();
  const isRemembered = await remember.isChecked();
  // Two clicks that both counted would put the box back where it was, so one switch shows as the
  // opposite of the state read before.
  await page.getByText('记住密码').first().dblclick();
  expect(await remember.isChecked()).toBe(!isRemembered);
  await logIn(page);

  const labels = page.getByRole('button', { name: '预包装' });
  const isOn = () => labels.getAttribute('aria-pressed');
  await labels.dblclick();
  await expect.poll(isOn).toBe('true');
  // Space goes to whatever has the focus. Two presses must both count, from true to false and
  // back, unlike the two taps above.
  await labels.focus();
  await page.keyboard.press('Space');
  await expect.poll(isOn).toBe('false');
  await page.keyboard.press('Space');
  await expect.poll(isOn).toBe('true');

  await scanCode(page, piecesOf(till)[0]!.barcode);
  await page.locator('ol li').getByRole('button', { name: '+' }).dblclick();
  // One piece from the scan and two from the double tap make 3, so this button is exempt from the
  // rule that a double tap counts once.
  await page.locator('ol li', { hasText: '3' }).waitFor();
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
  // The field had the cursor during the scan, yet holds none of its digits. That the closing Enter
  // saved no category either is checked at the end of the test.
  expect(await name.inputValue()).toBe('馕');
  await press('Escape');

  await page.getByRole('button', { name: '关闭', exact: true }).click();
  await sees('应交现金');
  // A price that was meant for the till hands nothing over.
  await press('1', '2');
  await press('Enter');
  const print = dialog.getByRole('button', { name: '打印当班汇总' });
  await print.focus();
  await press('Enter');
  await page.getByText('未配置小票打印机').waitFor();
  // With the focus on a button, Enter does press it, as the message about the printer shows. The
  // dialog stays open, so nothing else was confirmed along with it.
  expect(await print.isVisible()).toBe(true);
  await press('Escape');

  // Goods lie below the category.
  await page.getByTitle('查看全部分类').click();
  // The first tap closes the dialog, so the second would fall on the goods behind it and add a
  // line. The count of 1 below leaves room for the scanned product alone.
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

browserTest('a scanned code is searched for wherever the cursor stands, and whatever was typed before; its letters are Latin', async () => {
  const { page } = await openTill();
  await logIn(page);
  for (const name of ['订单', '商品']) {
    await page.locator('header nav button', { hasText: name }).click();
    const search = page.locator('input[data-codes]:visible');
    await search.waitFor();
    await scanCode(page, '6901234567892');
    await expect.poll(() => search.inputValue()).toBe('6901234567892');
    await search.click();
    await page.keyboard.type('梨2', { delay: 100 });
    // Slow keys and then a pause keep the typed text apart from the code that follows. The code
    // must replace it, not be appended to it.
    await page.waitForTimeout(400);
    // Each pair is the character that an Arabic layout yields and the physical key. Reading the
    // key turns the two letters into a and b, hence ab-1234567.
    await strike(page, [['ھ', 'KeyA'], ['ب', 'KeyB'], ...'-1234567', 'Enter']);
    await expect.poll(() => search.inputValue()).toBe('ab-1234567');
  }
});

browserTest('the second of two slow taps on 结算 sells nothing to the next customer; taps elsewhere count', async () => {
  const till = await openTill();
  const { page } = till;
  await logIn(page);
  // Time enough for a busy machine.
  await page.addStyleTag({ content: '[class*=lastTap] { animation-duration: 60s !important }' });
  const [product] = piecesOf(till);
  const goods = page.locator('[data-product]', { hasText: '记号笔' });
  const lines = page.locator('ol li');
  await goods.waitFor();
  await scanCode(page, product!.barcode);
  await lines.waitFor();
  await page.getByRole('button', { name: '结算' }).click();
  await page.getByRole('dialog').waitFor();
  await page.keyboard.press('F2');
  const settle = page.getByRole('dialog').getByRole('button', { name: '结算' });
  await settle.waitFor();
  // Goods lie below that part of it.
  const position = { x: 20, y: 40 };
  // Measured while the button exists. It is gone after the first tap, so the second one has to go
  // to bare coordinates.
  const { x, y } = (await settle.boundingBox())!;
  const tap = () => page.mouse.click(x + position.x, y + position.y);
  await settle.click({ position });
  await lines.waitFor({ state: 'detached' });
  await goods.click();
  // This tap falls where 结算 was and must add nothing. The taps on the goods before and after it
  // both count, which makes one line with a quantity of 2.
  await tap();
  await goods.click();
  await page.locator('ol li', { hasText: '2' }).waitFor();
  expect(await lines.count()).toBe(1);
});

browserTest('the platform’s keyboard comes to the fields that no keypad of the till types into', async () => {
  const { page } = await openTill();
  await logIn(page);
  // Gives the name of the focused field and its input mode. With `none` a browser keeps its
  // on-screen keyboard away; an empty mode leaves it free to come.
  const calledBy = () => page.evaluate(() => [document.activeElement!.getAttribute('aria-label') ?? document.activeElement!.getAttribute('placeholder'), (document.activeElement as HTMLElement).inputMode]);
  const goTo = (name: string) => page.locator('header nav button', { hasText: name }).click();

  await goTo('商品');
  const search = page.locator('input[data-codes]:visible');
  await search.click();
  expect(await calledBy()).toEqual(['名称 / 条码', '']);
  await page.getByText('修改', { exact: true }).first().click();
  // The cursor comes back by itself.
  await page.getByRole('dialog').waitFor();
  await page.keyboard.press('Escape');
  // The same search had an empty mode after a tap. When the cursor returns by itself after a
  // dialog, the mode is `none`, so no keyboard pops up unasked.
  await expect.poll(calledBy).toEqual(['名称 / 条码', 'none']);
  await page.getByRole('button', { name: '添加商品' }).click();
  await page.getByLabel('商品条码').click();
  expect(await calledBy()).toEqual(['商品条码', 'none']);
  // It asks for a text, and has the cursor from the beginning.
  await page.getByRole('button', { name: '新增', exact: true }).first().click();
  await expect.poll(calledBy).toEqual(['请输入分类名称', '']);
});
