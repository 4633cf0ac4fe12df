/*
 * Drives a till in a real browser through what belongs to no single sale: switching pages and
 * language, the sync state, a damaged data file, a second window and double taps. Each test opens
 * its own till and logs in. State that the buttons cannot produce is made from outside, by a
 * refusing demo back-end or by writing to the data file. The till is then reloaded or opened again
 * on the same folder, and the test reads what the screen says about it.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { demoMerchant } from '../demo/logins';
import { browserTest, logIn, openTill, scanCode, writeToFile } from './browser';

browserTest('pages live on behind one another, and a change of language reaches what is on screen', async () => {
  const { page } = await openTill();
  await logIn(page);
  // A handle stays bound to this one element, where a locator would look it up anew. Were the page
  // rebuilt on the way back, the handle would point at a detached element and the later visibility
  // checks would fail.
  const cashier = await page.locator('[data-page=收银]').elementHandle();
  await page.getByRole('button', { name: '订单' }).click();
  expect(await page.locator('[data-page=订单]').isVisible()).toBe(true);
  expect(await cashier!.isVisible()).toBe(false);
  await page.getByRole('button', { name: '收银', exact: true }).click();
  expect(await cashier!.isVisible()).toBe(true);

  await page.getByRole('button', { name: '简体中文' }).click();
  await page.getByRole('button', { name: 'ئۇيغۇرچە' }).click();
  await page.getByRole('button', { name: 'تەڭشەك' }).waitFor();
  // Read only after the Uyghur label has appeared, since the three values change together with the
  // language.
  expect(await page.evaluate(() => [document.documentElement.lang, document.documentElement.dir, getComputedStyle(document.documentElement).fontSize])).toEqual(['ug', 'rtl', '13.12px']);
  expect(await page.evaluate(smallTexts)).toEqual([]);
  expect(await cashier!.isVisible()).toBe(true);
  // The session and the language are there again after a restart.
  await page.reload();
  await page.getByRole('button', { name: 'تەڭشەك' }).waitFor();
});

/** What is too small to be read at the till, in the language that is drawn smallest. */
function smallTexts(): string[] {
  // Elements count only if they hold text of their own. A container whose words lie in its
  // children is left out, as its font size need not be the one they are drawn in.
  const elements = [...document.querySelectorAll('body *')].filter((element) => element.checkVisibility() && [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent!.trim()));
  // With the root at 13.12px, text of 1rem is already reported: 13.12 < 14.
  return elements.filter((element) => parseFloat(getComputedStyle(element).fontSize) < 14).map(({ textContent }) => textContent!);
}

browserTest('what the server has not taken is never shown as synced, however often it was tried', async () => {
  const till = await openTill();
  const { page, demo } = till;
  await logIn(page);
  await page.getByRole('button', { name: '已同步' }).waitFor();
  // The refusal comes with HTTP status 200 and stands only in the body, so a till that went by the
  // status alone would take the record as accepted.
  demo.control.fail({ status: 200, body: { success: false, message: '没有权限' } }, { action: 'add-unit' });
  // The row is put in as one that has already failed. The reload then makes the page count the
  // queue afresh, and as it said 已同步 before, the one pending record is this one.
  await writeToFile(till, (file) => file.exec("INSERT INTO sync_queue (table_name, record_id, operation, data, status, sync_status) VALUES ('product_units', 1, 'INSERT', '{}', 3, 'failed')"));
  await page.reload();
  await page.getByRole('button', { name: '1 条待同步' }).waitFor();
});

browserTest('a damaged data file is told and left as it was; what is scanned meanwhile reaches nothing below the dialog', async () => {
  const { page, data, host } = await openTill();
  await logIn(page);
  // Page and host are both closed before the file is overwritten: a host that still had the
  // database open could write to it again.
  await page.context().close();
  await host.close();
  const file = join(data, 'databases', `merchant_${demoMerchant.merchantId}.db`);
  writeFileSync(file, 'no database');

  const { page: next } = await openTill({ data });
  const dialog = next.getByRole('dialog');
  await dialog.getByText('已损坏').waitFor();
  const phone = next.locator('[name=phone]');
  await phone.waitFor();
  // Tab leads out of the dialog, to the page below.
  for (let press = 0; press < 5; press++) await next.keyboard.press('Tab');
  // Had the focus slipped to the login page below, these digits would land in the phone field,
  // which is checked to be empty once the dialog has gone.
  await scanCode(next, '6901234567892');
  expect(await dialog.isVisible()).toBe(true);
  await next.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
  expect(await phone.inputValue()).toBe('');
  await phone.click();
  // The value none keeps the browser from raising its own on-screen keyboard when the field is
  // tapped.
  expect(await phone.getAttribute('inputmode')).toBe('none');
  expect(readFileSync(file, 'utf8')).toBe('no database');
});

browserTest('a second window is turned away, and closing the till ends all', async () => {
  const { page } = await openTill();
  await logIn(page);
  // The wait for the new page has to begin before the window is opened, or the event could be
  // missed. The void keeps evaluate from trying to hand back the window itself.
  const [second] = await Promise.all([page.context().waitForEvent('page'), page.evaluate(() => void window.open(location.href))]);
  await second.getByText('另一个窗口').waitFor();
  await second.close();

  await page.getByRole('button', { name: '关闭' }).click();
  await page.getByRole('button', { name: '交班并退出' }).click();
  await page.getByText('可以关闭此窗口').waitFor();
});

// On a busy machine the taps can come after the moment in which they are refused.
browserTest('the second tap of a double tap answers no dialog that the first one opened', { retry: 2 }, async () => {
  const { page } = await openTill();
  await logIn(page);
  const { width, height } = page.viewportSize()!;
  await page.getByRole('button', { name: '简体中文' }).dblclick();
  const dialog = page.getByRole('dialog');
  // Where a language lies, and beside the dialog: both taps come before anybody could have read it.
  await page.mouse.click(width / 2, height / 2);
  await page.mouse.click(10, height / 2);
  expect(await dialog.isVisible()).toBe(true);
  // The same dialog closes at an ordinary tap, so the refusal holds for the first moment and not
  // for good.
  await dialog.getByRole('button', { name: '关闭' }).click();
  await dialog.waitFor({ state: 'detached' });
});
