import type { CDPSession, Page } from 'playwright-core';
import { logIn, openTill } from '../browser';
import { measure } from '../measure';

const inspect = (page: Page): Promise<CDPSession> => page.context().newCDPSession(page);

/** To the processor of a cheap terminal. */
async function slowDown(page: Page): Promise<void> {
  await (await inspect(page)).send('Emulation.setCPUThrottlingRate', { rate: 6 });
}

/** When the login has taken a key, in ms since the page was asked for. */
async function keyTaken(page: Page): Promise<number> {
  await page.locator('[name=phone]').waitFor();
  await page.keyboard.type('1');
  const taken = await page.waitForFunction(() => document.querySelector<HTMLInputElement>('[name=phone]')?.value === '1' && performance.now());
  return Number(await taken.jsonValue());
}

async function frameStands(page: Page): Promise<number> {
  await page.locator('header nav').waitFor();
  return page.evaluate(() => performance.now());
}

measure('login takes a key, in a browser that sees the till for the first time, the processor slowed six times', '1500 ms', async () => keyTaken((await openTill({ prepare: slowDown })).page));

measure('the same, the page opened again', '1500 ms', async () => {
  const { page } = await openTill();
  await keyTaken(page);
  await slowDown(page);
  await page.reload({ waitUntil: 'commit' });
  return keyTaken(page);
});

measure('main frame after a restart, slowed as well', '1500 ms', async () => {
  const { page, data, host } = await openTill();
  await logIn(page);
  await page.context().close();
  await host.close();
  return frameStands((await openTill({ data, prepare: slowDown })).page);
});

measure('download until the login stands, compressed', '350 kB', async () => {
  let bytes = 0;
  const count = async (page: Page): Promise<void> => {
    const browser = await inspect(page);
    await browser.send('Network.enable');
    browser.on('Network.loadingFinished', ({ encodedDataLength }) => (bytes += encodedDataLength));
  };
  await keyTaken((await openTill({ prepare: count })).page);
  return bytes / 1000;
});
