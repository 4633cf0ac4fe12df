/*
 * Two spoken lists go through one page: goods taken into stock, then goods newly listed. The words
 * are posted to the demo's /counter/voice address before each recording, while a sound file plays
 * as the microphone. What the page shows is then compared with the records of the demo shop. The
 * second part carries on in the view where the first ended, without opening it again.
 */
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { connectOutsideServices } from '../demo/outside-services';
import { findBrowser } from '../host/desktop';
import { browserTest, logIn, serveTill } from './browser';
import { programFolder } from './program-folder';

browserTest('goods that are named aloud come in once, however often the buttons are pressed', async () => {
  const { address, demo, machine } = await serveTill();
  await connectOutsideServices(demo.url, machine.preferences);
  const voice = join(programFolder, 'assets/files/sounds/zhengque.wav');
  // The fake device is what plays the file as microphone input, and the fake UI grants access
  // without a prompt that nobody here could answer.
  const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream', `--use-file-for-fake-audio-capture=${voice}`] });
  onTestFinished(() => browser.close());
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 }, locale: 'zh-CN' });
  await page.goto(address, { waitUntil: 'commit' });
  await logIn(page);
  const apples = () => demo.control.shop().records('products').find({ product_name: '红富士苹果' })!;
  const before = Number(apples().current_stock);

  // A question is under way, and gives the microphone away.
  const question = page.locator('[aria-label="语音提问"]');
  await page.locator('[data-product]').first().waitFor();
  await page.keyboard.press('F12');
  await expect.poll(() => question.getAttribute('data-state')).toBe('listening');
  await fetch(`${demo.url}/counter/voice?${new URLSearchParams({ text: '红富士苹果150公斤，火星果3斤' })}`, { method: 'POST' });
  await page.getByRole('button', { name: '语音报货' }).click();
  await page.getByRole('radio', { name: '入库' }).click();
  await page.getByRole('button', { name: '点击说话' }).click();
  await page.getByText('🔊').waitFor();
  // Read once and not polled: the question must already have let go when the recording shows its
  // sign.
  expect(await question.getAttribute('data-state')).toBe('idle');
  await page.getByRole('button', { name: '点击停止' }).click();
  await page.getByText('未找到名为“火星果”的商品').waitFor();
  // 火星果 is not found, so of two named goods one is counted.
  await page.getByRole('button', { name: '批量入库 (1)' }).dblclick();
  await page.getByText('红富士苹果: +300.0斤').last().waitFor();
  await page.getByRole('button', { name: '确认', exact: true }).dblclick();
  await page.getByText('入库完成：成功 1 个，失败 0 个').waitFor();
  // One 公斤 is two 斤, so 150 become 300; booked twice, it would be 600.
  await expect.poll(() => Number(apples().current_stock)).toBe(before + 300);
  // The lengths of the arrays must match too, so a second stock change would fail here.
  expect(demo.control.shop().records('stock_changes').all()).toMatchObject([{ change_type: 'purchase', quantity: 300 }]);

  // What is put right in the form is what comes of the line, also where all of them are taken together.
  await fetch(`${demo.url}/counter/voice?${new URLSearchParams({ text: '火星饼8块一包，火星糖3块一包' })}`, { method: 'POST' });
  await page.getByRole('radio', { name: '建档' }).click();
  await page.getByRole('button', { name: '点击说话' }).click();
  await page.getByText('🔊').waitFor();
  await page.getByRole('button', { name: '点击停止' }).click();
  const name = page.locator('[name=name]');
  for (const [heard, meant] of [['火星饼', '火星饼干'], ['火星糖', '']]) {
    // The space ends the name: 火星饼 does not match a line already renamed 火星饼干.
    await page.getByRole('button', { name: new RegExp(`^${heard} `) }).click();
    // The form has to show the chosen line first, or the new name could land on the line before
    // it.
    await expect.poll(() => name.inputValue()).toBe(heard);
    await name.fill(meant!);
  }
  await page.getByRole('button', { name: '批量建档 (1)' }).click();
  await page.getByRole('button', { name: '确认', exact: true }).last().click();
  await page.getByText('导入完成：成功 1 个，失败 0 个').waitFor();
  await expect.poll(() => demo.control.shop().records('products').all().filter(({ product_name }) => String(product_name).startsWith('火星'))).toMatchObject([{ product_name: '火星饼干', retail_price: 8 }]);
});
