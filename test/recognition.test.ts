import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { findBrowser } from '../host/desktop';
import { PreferencesHost } from '../host/preferences';
import { browserTest, logIn, openTill, serveTill } from './browser';
import { temporaryFolder } from './till';

const goods = { 苹果: '红富士苹果', 香蕉: '香蕉', 葡萄: '巨峰葡萄' };

/** Lays goods on the counter's scale, each time elsewhere and in another light, and takes them off again. */
async function openCounter(page: Page, demo: string): Promise<(name: string) => Promise<void>> {
  const counter = await page.context().newPage();
  await counter.goto(`${demo}/counter`);
  await page.bringToFront();
  // A tap of the test tool would wait for a page that is in front.
  return (name) => counter.locator('#goods button', { hasText: name }).evaluate((button: HTMLElement) => button.click());
}

browserTest('goods on the scale are taught by selling them once, and known from then on', async () => {
  const { page, demo } = await openTill({ hasPan: true });
  await logIn(page);
  const lay = await openCounter(page, demo.url);
  const offer = page.getByRole('complementary', { name: '秤上的商品' });
  const clear = async (): Promise<void> => {
    await lay('拿走');
    await page.getByText('0.000 kg').waitFor();
  };
  await page.getByRole('button', { name: '新鲜水果', exact: true }).click();

  for (const [kind, product] of Object.entries(goods)) {
    await lay(kind);
    // Nobody has taught these: those that came before are not offered in their place.
    await offer.waitFor();
    expect(await offer.locator('b').allTextContents(), kind).toEqual([]);
    await page.locator('[data-product]', { hasText: product }).first().click();
    await offer.waitFor({ state: 'detached' });
    await clear();
  }
  for (const [kind, product] of Object.entries(goods)) {
    await lay(kind);
    await offer.waitFor();
    expect(await offer.locator('b').allTextContents(), kind).toEqual([product]);
    await offer.locator('button', { hasText: product }).click();
    await offer.waitFor({ state: 'detached' });
    await clear();
  }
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
  const offer = page.getByRole('complementary', { name: '秤上的商品' });
  const put = (kilograms: number) => fetch(`${demo.url}/counter/scale?load=${kilograms}`, { method: 'POST' });
  await page.getByRole('button', { name: '新鲜水果', exact: true }).click();
  await offer.waitFor();
  await page.locator('[data-product]', { hasText: '香蕉' }).click();
  await put(0);
  await page.getByText('0.000 kg').waitFor();
  await put(0.6);
  await offer.locator('button', { hasText: '香蕉' }).waitFor();
});
