/*
 * Fills in two forms of a real till by mouse, keyboard, on-screen keys and input method, and
 * checks after each step the field's value or the name of the focused element. Both forms are
 * opened from the navigation; the first is about replacing figures, the second about where a
 * refusal by the server leaves the cursor.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill } from './browser';

browserTest('a figure gives way to what is typed, a fault and a refused save leave the cursor where it is wanted', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  const dialog = page.getByRole('dialog');
  const field = (name: string) => dialog.locator(`[name=${name}]`);
  const type = (text: string) => page.keyboard.type(text, { delay: 100 });
  const cursor = () => page.evaluate(() => (document.activeElement as HTMLInputElement).name);
  const goTo = async (name: string, section: string) => {
    await page.locator('header nav button', { hasText: name }).click();
    await page.getByRole('button', { name: section, exact: true }).click();
  };

  await goTo('会员', '会员等级');
  await page.getByRole('button', { name: '添加等级' }).click();
  await expect.poll(cursor).toBe('levelName');
  const rate = field('discountRate');
  // Of 100, in front of the 1 and behind it.
  const beside = { position: { x: 4, y: 10 } };
  await rate.click(beside);
  await type('95');
  expect(await rate.inputValue()).toBe('95');
  await rate.click(beside);
  await type('8');
  expect(await rate.inputValue()).toBe('8');
  // One click has the whole figure replaced, as 8 has just replaced 95. A second click right after
  // it sets the cursor in front, so that 7 and 8 make 78.
  await rate.click(beside);
  await rate.click(beside);
  await type('7');
  expect(await rate.inputValue()).toBe('78');
  // Refused for want of a name, and once more.
  for (const save of [() => page.keyboard.press('Enter'), () => dialog.getByRole('button', { name: '保存' }).click()]) {
    // The focus is taken away from the name first, or its return would prove nothing.
    await rate.focus();
    await save();
    await expect.poll(cursor).toBe('levelName');
  }
  await type('9');
  await rate.click();
  // Backspace has to clear the marked 78 as a whole; if it took the 8 alone, the result would be
  // 790.
  for (const key of ['退格', '9', '0']) await dialog.getByRole('button', { name: key, exact: true }).click();
  expect(await rate.inputValue()).toBe('90');
  await field('pointsRatio').focus();
  // As an input method writes them: each by itself.
  for (const character of '１。５') await page.keyboard.insertText(character);
  expect(await field('pointsRatio').inputValue()).toBe('1.5');
  await page.keyboard.press('Escape');

  await goTo('库存', '供应商');
  await page.getByRole('button', { name: '新增供应商' }).click();
  await expect.poll(cursor).toBe('name');
  await type('9');
  await field('phone').click();
  await type('1');
  // Here the server refuses, not the form: no field is named as the culprit, so the cursor stays
  // where Enter was pressed.
  demo.control.fail({ status: 400, body: { success: false, message: '不行' } });
  await page.keyboard.press('Enter');
  await page.getByText('不行').waitFor();
  await expect.poll(cursor).toBe('phone');
});
