import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { piecesOf } from './keyboard-cashier';

browserTest('a search over the goods takes Chinese from an input method, and leaves codes to the till', async () => {
  const till = await openTill();
  const { page } = till;
  await logIn(page);
  await page.locator('[data-product]').first().waitFor();
  const [piece] = piecesOf(till);
  await page.getByText('快速搜索').first().click();
  const search = page.getByRole('textbox');
  const keyboard = await page.context().newCDPSession(page);
  await keyboard.send('Input.imeSetComposition', { text: 'ping', selectionStart: 4, selectionEnd: 4 });
  await keyboard.send('Input.insertText', { text: '苹果' });
  await page.locator('button', { hasText: '红富士苹果' }).first().waitFor();
  await scanCode(page, piece!.barcode);
  await page.locator('ol li', { hasText: String(piece!.product_name) }).waitFor();
  expect(await search.inputValue()).toBe('苹果');
  // Cash is meant, and no cart is to be held.
  await page.keyboard.press('F2');
  await page.keyboard.type('没有', { delay: 400 });
  await page.getByText('没有匹配的商品').waitFor();
  expect(await page.locator('ol li').count()).toBe(1);
  // So it is while the checkout waits for a member.
  let answer = (): void => undefined;
  till.demo.control.fail({ until: new Promise<void>((resolve) => (answer = resolve)) }, { action: 'verifyPayCode' });
  await scanCode(page, '661000000000012345');
  await page.getByRole('button', { name: '结算' }).click();
  await page.keyboard.press('F2');
  answer();
  await page.getByRole('dialog').getByRole('button', { name: '现金', pressed: true }).waitFor();
});

browserTest('the second tap on the button that holds a cart does not open the list of held ones', async () => {
  const till = await openTill();
  const { page } = till;
  await logIn(page);
  await page.locator('[data-product]').first().waitFor();
  const [piece] = piecesOf(till);
  await scanCode(page, piece!.barcode);
  await page.locator('ol li').waitFor();
  const hold = page.getByRole('button', { name: '挂单' });
  const { x, y, width, height } = (await hold.boundingBox())!;
  const middle: [number, number] = [x + width / 2, y + height / 2];
  // What a tap would meet in the very moment in which the button has its new meaning.
  const met = page.evaluate(
    (point) =>
      new Promise((answer) => {
        const look = (): void => void (document.body.textContent!.includes('取单') && answer(document.elementFromPoint(...point)!.closest('button')));
        new MutationObserver(look).observe(document.body, { subtree: true, childList: true, characterData: true });
      }),
    middle,
  );
  await hold.click();
  expect(await met).toBeNull();
});
