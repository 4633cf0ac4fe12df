/*
 * Scans products at the till and times how soon the customer's window shows them. Thirty scans
 * fill the cart at full speed, then both windows are slowed and fifteen more are timed. The till
 * page notes when a code ends, an observer in the display notes when the name is drawn, and the
 * difference is the figure.
 */
import { join } from 'node:path';
import { PreferencesHost } from '../../host/preferences';
import { logIn, openTill } from '../browser';
import { measure } from '../measure';
import { temporaryFolder } from '../till';

/** Milliseconds from the end of a scanned code to the frame in which the customer sees its product, in the median, with thirty lines in the cart. */
async function followedWithin(): Promise<number> {
  const data = temporaryFolder();
  // Written before the till opens, so that it finds the second screen switched on.
  await new PreferencesHost(join(data, 'preferences.json')).write({ secondary_screen_enabled: { type: 'bool', value: true } });
  const { page, demo } = await openTill({ data });
  // Awaited from before the login, since a window that opens during it would otherwise be missed.
  const opened = page.context().waitForEvent('page');
  await logIn(page);
  const display = await opened;
  await display.locator('main').waitFor();
  await page.locator('[data-product]').first().waitFor();
  // Thirty to fill the cart and fifteen to time, leaving out goods sold by weight or without a
  // barcode.
  const goods = demo.control.shop().records('products').all().filter(({ barcode, product_type: type }) => barcode && type !== 'weight').slice(0, 45);
  // As text: the compiler of these files would call helpers that the page does not have.
  await page.evaluate(`{
    const press = (key) => window.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
    window.scan = (code) => { for (const key of code) press(key); window.scannedAt = performance.timeOrigin + performance.now(); press('Enter'); return window.scannedAt; };
  }`);
  const scan = (barcode: unknown): Promise<number> => page.evaluate(`scan('${String(barcode)}')`);
  for (const { barcode } of goods.slice(0, 30)) {
    await scan(barcode);
    await page.waitForTimeout(50);
  }
  for (const each of [page, display]) await (await page.context().newCDPSession(each)).send('Emulation.setCPUThrottlingRate', { rate: 6 });
  const times: number[] = [];
  for (const { barcode, product_name: name } of goods.slice(30)) {
    // Not awaited yet: the observer has to be watching before the scan. The timeout inside the
    // frame callback runs once that frame has been drawn.
    const seen = display.evaluate(`new Promise((resolve) => {
      const watch = new MutationObserver(() => {
        if (!document.querySelector('main').textContent.includes(${JSON.stringify(name)})) return;
        watch.disconnect();
        requestAnimationFrame(() => setTimeout(() => resolve(performance.timeOrigin + performance.now())));
      });
      watch.observe(document.body, { subtree: true, childList: true, characterData: true });
    })`) as Promise<number>;
    await page.waitForTimeout(300);
    const scannedAt = await scan(barcode);
    // Both moments include their page's `timeOrigin`; bare `performance.now()` values of two pages
    // have different zeros.
    times.push((await seen) - scannedAt);
  }
  return times.sort((one, other) => one - other)[times.length >> 1]!;
}

measure('customer display, 30 lines: from a scanned code to its product there, the processor slowed six times', '100 ms', followedWithin);
