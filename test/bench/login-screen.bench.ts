/*
 * Times how soon the till can be used after its page is asked for: on a first visit, on a second
 * one and after a restart. It also counts the bytes that the login needs. The timed pages come
 * from `openSlowly`, whose `whenTrue` answers with the moment at which a condition held.
 */
import type { Page } from 'playwright-core';
import { logIn, openTill, serveTill } from '../browser';
import { measure } from '../measure';
import { openSlowly, type UnwatchedPage } from '../unwatched-page';

/** When the login has taken a key, in ms since the page was asked for. It listens a little later than it is drawn. */
async function keyTaken(page: UnwatchedPage): Promise<number> {
  await page.whenTrue(`document.querySelector('[name=phone]')`);
  // Set up before the first key, so that the moment is caught whichever press gets through.
  const taken = page.whenTrue(`document.querySelector('[name=phone]')?.value`);
  let time = 0;
  // A press that finishes first yields 0 and the loop presses again; once the field holds a digit,
  // `taken` yields its time and ends it.
  while (!time) time = await Promise.race([taken, page.press('1').then(() => 0)]);
  return time;
}

measure('login takes a key, in a browser that sees the till for the first time, the processor slowed six times', '1500 ms', async () => keyTaken(await openSlowly((await serveTill()).address)));

measure('the same, the page opened again', '1500 ms', async () => {
  const { address } = await serveTill();
  const page = await openSlowly(address);
  await keyTaken(page);
  await page.goTo(address);
  return keyTaken(page);
});

measure('main frame after a restart, slowed as well', '1500 ms', async () => {
  const { page, data, host } = await openTill();
  await logIn(page);
  await page.context().close();
  // The next host works on the same folder, so this one has to let go of it first.
  await host.close();
  return (await openSlowly((await serveTill({ data })).address)).whenTrue(`document.querySelector('header nav')`);
});

measure('download until the login stands, compressed', '350 kB', async () => {
  let bytes = 0;
  const count = async (page: Page): Promise<void> => {
    const browser = await page.context().newCDPSession(page);
    await browser.send('Network.enable');
    // `encodedDataLength` is the size as received over the network, so compressed responses count
    // compressed.
    browser.on('Network.loadingFinished', ({ encodedDataLength }) => (bytes += encodedDataLength));
  };
  await (await openTill({ prepare: count })).page.locator('[name=phone]').waitFor();
  return bytes / 1000;
});
