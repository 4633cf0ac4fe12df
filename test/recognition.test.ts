import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Locator, type Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { findBrowser } from '../host/desktop';
import { PreferencesHost } from '../host/preferences';
import { browserTest, logIn, openTill, scanCode, serveTill } from './browser';
import { piecesOf } from './keyboard-cashier';
import { temporaryFolder } from './till';

/** What lies there, what it is sold as, and the first letters of that. */
const goods = [
  ['苹果', '红富士苹果', 'HFSPG'],
  ['香蕉', '香蕉', 'XJ'],
  ['土豆', '土豆', 'TD'],
] as const;

const resultsOn = (page: Page): Locator => page.getByRole('region', { name: '秤上的商品' });

/** Says what lies there, for want of a better offer. */
async function searchFor(page: Page, product: string, letters: string): Promise<void> {
  for (const letter of letters) await resultsOn(page).getByRole('button', { name: letter, exact: true }).click();
  await resultsOn(page).locator('button', { hasText: product }).first().click();
}

/** Lays goods on the counter's scale, each time elsewhere and in another light, and takes them off again. */
async function openCounter(page: Page, demo: string): Promise<(name: string) => Promise<void>> {
  const counter = await page.context().newPage();
  await counter.goto(`${demo}/counter`);
  await page.bringToFront();
  // A tap of the test tool would wait for a page that is in front.
  return (name) => counter.locator('#goods button', { hasText: name }).evaluate((button: HTMLElement) => button.click());
}

browserTest('goods on the scale are taught by selling them once, and known from then on', async () => {
  const till = await openTill({ hasPan: true });
  const { page, demo } = till;
  await logIn(page);
  const lay = await openCounter(page, demo.url);
  const results = resultsOn(page);
  const offered = results.locator('b');
  const clear = async (): Promise<void> => {
    await lay('拿走');
    await page.getByText('0.000 kg').waitFor();
  };

  for (const [kind, product, letters] of goods) {
    await lay(kind);
    // Nobody has taught these: those that came before are not offered in their place.
    await results.getByText('未识别到商品').waitFor();
    await searchFor(page, product, letters);
    await results.waitFor({ state: 'detached' });
    await clear();
  }
  for (const [kind, product] of goods) {
    await lay(kind);
    await offered.first().waitFor();
    expect(await offered.allTextContents(), kind).toEqual([product]);
    await results.locator('button', { hasText: product }).click();
    await results.waitFor({ state: 'detached' });
    await clear();
  }

  // Whatever is scanned meanwhile is sold as ever, also into the search; and the goods are nobody's once they are taken off.
  await lay('香蕉');
  await results.getByRole('button', { name: 'X', exact: true }).click();
  const search = results.getByRole('textbox');
  await search.click();
  await scanCode(page, piecesOf(till)[0]!.barcode);
  await expect.poll(() => page.getByRole('listitem').count()).toBe(2 * goods.length + 1);
  expect(await search.inputValue()).toBe('X');

  // One dialog follows another: what is typed is the price, and the search has the cursor again in the end.
  await page.waitForTimeout(400);
  await results.getByRole('button', { name: '更多' }).first().click();
  await page.getByRole('button', { name: '永久改价' }).click();
  await page.getByText('新售价').waitFor();
  await page.keyboard.type('7.77', { delay: 100 });
  await page.keyboard.press('Enter');
  await results.getByText('¥7.77').first().waitFor();
  expect(await search.evaluate((field: HTMLInputElement) => [field.value, field === document.activeElement])).toEqual(['X', true]);
  await lay('拿走');
  await results.waitFor({ state: 'detached' });
});

browserTest('goods that were taught are sold by themselves, once; what may have been sold before is only offered', async () => {
  const data = temporaryFolder();
  await new PreferencesHost(join(data, 'preferences.json')).write({ ai_auto_add_to_cart: { type: 'bool', value: true }, ai_auto_add_delay: { type: 'int', value: 0 } });
  const till = await openTill({ data, hasPan: true });
  const { page, demo } = till;
  await logIn(page);
  const lay = await openCounter(page, demo.url);
  const results = resultsOn(page);
  /** The camera goes on seeing the same goods. */
  const put = async (kilograms: number): Promise<void> => {
    await fetch(`${demo.url}/counter/scale?load=${kilograms}`, { method: 'POST' });
    await page.getByText(`${kilograms.toFixed(3)} kg`).first().waitFor();
  };
  const sold = (count: number) => expect.poll(() => page.getByRole('listitem').count()).toBe(count);
  /** Nothing has taken them off the screen. */
  const offered = async (): Promise<void> => {
    await results.locator('b', { hasText: '香蕉' }).waitFor();
    await results.getByRole('button', { name: '关闭' }).click();
    await put(0);
  };

  await lay('香蕉');
  await results.getByText('未识别到商品').waitFor();
  await searchFor(page, '香蕉', 'XJ');
  await sold(1);
  await put(0);
  // Those of the next customer.
  await page.keyboard.press('F2');
  await sold(0);
  await put(2);
  await sold(1);
  await put(0);
  await put(2);
  await offered();

  // Whoever is searching is shown nothing else until something is sold, and goes on after it.
  await page.getByRole('button', { name: '快速搜索' }).click();
  for (const letter of 'XJ') await page.getByRole('button', { name: letter, exact: true }).click();
  const search = page.getByRole('textbox');
  await put(3);
  await scanCode(page, piecesOf(till)[0]!.barcode);
  await results.locator('button', { hasText: '香蕉' }).click();
  await sold(3);
  expect(await search.inputValue()).toBe('XJ');
  await put(0);
  // A member's code is scanned into the search that was left open, and searches for nothing.
  await scanCode(page, '661390000000800001');
  await page.getByText('13900000008').first().waitFor();
  await put(4);
  await offered();

  const bananas = demo.control.shop().records('products').all().find(({ product_name }) => product_name === '香蕉')!;
  await scanCode(page, `22${String(bananas.plu_code).padStart(5, '0')}005000`);
  await sold(4);
  await put(1);
  await offered();
  await sold(4);
});

browserTest('a camera that the browser reaches shows the pan as well', async () => {
  const data = temporaryFolder();
  await new PreferencesHost(join(data, 'preferences.json')).write({ ai_camera_index: { type: 'string', value: '1' } });
  const { address, demo } = await serveTill({ data, hasPan: true });
  const film = join(temporaryFolder(), 'pan.mjpeg');
  const start = (...args: string[]) => chromium.launch({ executablePath: findBrowser(), args });

  const painter = await start();
  const counter = await painter.newPage();
  await counter.goto(`${demo.url}/counter`);
  await counter.locator('#goods button', { hasText: '香蕉' }).click();
  await expect.poll(async () => (await fetch(`${demo.url}/counter/camera`)).status).toBe(200);
  const picture = Buffer.from(await (await fetch(`${demo.url}/counter/camera`)).arrayBuffer());
  writeFileSync(film, Buffer.concat(Array.from({ length: 10 }, () => picture)));
  await painter.close();

  const browser = await start('--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream', `--use-file-for-fake-video-capture=${film}`);
  onTestFinished(() => browser.close());
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 }, locale: 'zh-CN' });
  await page.goto(address, { waitUntil: 'commit' });
  await logIn(page);
  const put = (kilograms: number) => fetch(`${demo.url}/counter/scale?load=${kilograms}`, { method: 'POST' });
  await searchFor(page, '香蕉', 'XJ');
  await put(0);
  await page.getByText('0.000 kg').waitFor();
  await put(0.6);
  await resultsOn(page).locator('b', { hasText: '香蕉' }).waitFor();
});
