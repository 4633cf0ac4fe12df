import type { CDPSession, Page } from 'playwright-core';
import { openTill } from '../browser';
import { measure } from '../measure';

/** Opens the page once more, as a browser that has nothing of it yet; answers when the login can be typed, in ms. */
async function openAnew(prepare: (browser: CDPSession) => Promise<unknown>): Promise<number> {
  const { page } = await openTill();
  await loginStands(page);
  const browser = await page.context().newCDPSession(page);
  await browser.send('Network.enable');
  await browser.send('Network.setCacheDisabled', { cacheDisabled: true });
  await prepare(browser);
  await page.reload({ waitUntil: 'commit' });
  return loginStands(page);
}

async function loginStands(page: Page): Promise<number> {
  const stands = await page.waitForFunction(() => document.querySelector('input[type=password]')?.checkVisibility() && performance.now());
  return Number(await stands.jsonValue());
}

measure('login screen usable, the processor slowed six times', '1500 ms', () =>
  openAnew((browser) => browser.send('Emulation.setCPUThrottlingRate', { rate: 6 })),
);

measure('download until the login screen stands, compressed', '350 kB', async () => {
  let bytes = 0;
  await openAnew(async (browser) => browser.on('Network.loadingFinished', ({ encodedDataLength }) => (bytes += encodedDataLength)));
  return bytes / 1000;
});
