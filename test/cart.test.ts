/*
 * Drives the sale screen of a real till where two inputs could get in each other's way. The first
 * test keeps the focus in the search field while codes and function keys arrive; the second taps
 * where the layout changes under the finger. What a second tap would hit is read inside the page
 * at the moment of the change, because a look from the test process would come too late.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { cashierAt, piecesOf } from './keyboard-cashier';

browserTest('a search over the goods takes Chinese from an input method, and leaves codes to the till', async () => {
  const till = await openTill();
  const { page } = till;
  await logIn(page);
  await page.locator('[data-product]').first().waitFor();
  const [piece] = piecesOf(till);
  await page.getByText('快速搜索').first().click();
  const search = page.getByRole('textbox');
  const keyboard = await page.context().newCDPSession(page);
  // The composition is still open when the finished word replaces it, as when an input method
  // commits its choice.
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
  // Still one line: neither F2 nor the typed words have sold, held or added anything.
  expect(await page.locator('ol li').count()).toBe(1);
  // So it is while the checkout waits for a member.
  let answer = (): void => undefined;
  // The demo server keeps back its answer about the code until answer() is called, so F2 surely
  // falls into the wait.
  till.demo.control.fail({ until: new Promise<void>((resolve) => (answer = resolve)) }, { action: 'verifyPayCode' });
  await scanCode(page, '661000000000012345');
  await page.getByRole('button', { name: '结算' }).click();
  await page.keyboard.press('F2');
  answer();
  await page.getByRole('dialog').getByRole('button', { name: '现金', pressed: true }).waitFor();
});

/** What a tap would meet there in the very moment in which the page says so. */
const metOnce = (page: Page, text: string, [x, y]: [x: number, y: number]): Promise<unknown> =>
  page.evaluate(
    ([text, x, y]) =>
      new Promise((answer) => {
        // Callers only compare with null, which means that no button lies at the point; a button
        // arrives here as some other value.
        const look = (): void => void (document.body.textContent!.includes(text) && answer(document.elementFromPoint(x, y)!.closest('button')));
        new MutationObserver(look).observe(document.body, { subtree: true, childList: true, characterData: true });
      }),
    [text, x, y] as const,
  );

browserTest('a number after a tap on the quantity is one; the second tap on 挂单, or on the cross of a held sale, does nothing', async () => {
  const till = await openTill();
  const { page } = till;
  await logIn(page);
  await page.locator('[data-product]').first().waitFor();
  const [piece, other] = piecesOf(till);
  await scanCode(page, piece!.barcode);
  await page.getByRole('listitem').getByText('1', { exact: true }).click();
  // The two digits have to make 12, not 112 behind the old 1; the price of twelve pieces proves
  // it.
  await cashierAt(page).press('1', '2', 'Enter');
  await page.getByText(`¥${(12 * Number(piece!.retail_price)).toFixed(2)}`).first().waitFor();

  const hold = page.getByRole('button', { name: '挂单' });
  const button = (await hold.boundingBox())!;
  // Begun before the tap and awaited after it, since the moment to look at comes with the tap. The
  // place is measured beforehand too, while the button is still there.
  const met = metOnce(page, '取单', [button.x + button.width / 2, button.y + button.height / 2]);
  await hold.click();
  expect(await met).toBeNull();

  await scanCode(page, other!.barcode);
  await hold.click();
  await page.getByRole('button', { name: '取单' }).click();
  const remove = page.getByTitle('删除挂单').first();
  const cross = (await remove.boundingBox())!;
  // The list is drawn in the middle: the next cross comes to lie under the lower half of this one.
  const lower = { x: cross.width / 2, y: cross.height - 8 };
  // Two sales are held by now, so the text for one appears just when the first has gone and the
  // other has moved up.
  const metNext = metOnce(page, '共 1 单', [cross.x + lower.x, cross.y + lower.y]);
  await remove.click({ position: lower });
  expect(await metNext).toBeNull();
});
