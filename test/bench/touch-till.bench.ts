import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { CDPSession, Page } from 'playwright-core';
import { demoMerchant } from '../../demo/logins';
import { PreferencesHost } from '../../host/preferences';
import type { StoredPreference } from '../../src/platform/preferences';
import { logIn, openTill } from '../browser';
import { measure } from '../measure';

const barcode = (n: number): string => String(6_900_000_000_000 + n);

/** Fifty thousand products beside those of the sample shop. */
function fillShelves(data: string): void {
  const file = new Database(join(data, 'databases', `merchant_${demoMerchant.merchantId}.db`));
  file.exec(`INSERT INTO products (merchant_id, product_name, barcode, mnemonic_code, category_id, retail_price, member_price, current_stock, unit, sync_status)
    WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 50000)
    SELECT ${demoMerchant.merchantId}, '纯牛奶 ' || n, 6900000000000 + n, 'CNN' || n, 1 + n % 12, 3 + n % 40, 2.5 + n % 40, 1000, '盒', 1 FROM numbers`);
  file.close();
}

interface Till {
  page: Page;
  inspector: CDPSession;
}

async function openLargeShop({ rate = 6, preferences = {} }: { rate?: number; preferences?: Record<string, StoredPreference> } = {}): Promise<Till> {
  const first = await openTill();
  await logIn(first.page);
  await first.page.locator('[data-product]').first().waitFor();
  await first.page.context().close();
  await first.host.close();
  fillShelves(first.data);
  await new PreferencesHost(join(first.data, 'preferences.json')).write(preferences);
  const { page } = await openTill({ data: first.data });
  await page.locator('[data-product]').first().waitFor();
  await page.evaluate(tools);
  const inspector = await page.context().newCDPSession(page);
  await inspector.send('Emulation.setCPUThrottlingRate', { rate });
  return { page, inspector };
}

/** As text: the compiler of these files would call helpers that the page does not have. */
const tools = `
  window.press = (key) => window.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  window.frame = () => new Promise(requestAnimationFrame);
  window.until = async (stands) => {
    const start = performance.now();
    while (!stands()) {
      if (performance.now() - start > 10000) throw new Error('nothing came of ' + stands);
      await frame();
    }
    // What stands is drawn with this frame.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    return performance.now() - start;
  };
  /** The longest that a frame had to wait, until it is asked. */
  window.watchFrames = () => {
    let longest = 0, last = performance.now(), stopped = false;
    requestAnimationFrame(function next(now) {
      longest = Math.max(longest, now - last);
      last = now;
      if (!stopped) requestAnimationFrame(next);
    });
    return () => ((stopped = true), Math.round(longest));
  };
  window.type = async (code) => {
    for (const key of code) press(key);
    await until(() => true);
  };
  window.scan = async (code) => {
    await type(code);
    press('Enter');
    await until(() => true);
  };
  window.dialog = () => document.querySelector('[role=dialog]');
`;

const median = (times: readonly number[]): number => [...times].sort((one, other) => one - other)[times.length >> 1]!;

interface Figures {
  scan: number;
  scanFrame: number;
  checkout: number;
  cash: number;
  gridFrame: number;
}

async function sell(): Promise<Figures> {
  const { page, inspector } = await openLargeShop();
  await inspector.send('Performance.enable');
  /** What the program itself has worked so far, in milliseconds. */
  const worked = async (): Promise<number> => (await inspector.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'ScriptDuration')!.value * 1000;
  for (let n = 1; n <= 10; n++) await page.evaluate(`scan('${barcode(n)}')`);
  await page.waitForTimeout(1000);

  const scans: number[] = [];
  await page.evaluate('window.stop = watchFrames()');
  for (let n = 11; n <= 30; n++) {
    await page.evaluate(`type('${barcode(n)}')`);
    const before = await worked();
    await page.evaluate(`press('Enter')`);
    await page.waitForTimeout(150);
    scans.push((await worked()) - before);
    await page.waitForTimeout(350);
  }
  const scanFrame = Number(await page.evaluate('stop()'));

  const checkouts: number[] = [];
  const cashes: number[] = [];
  for (let round = 0; round < 7; round++) {
    const goods = round ? 5 : 0;
    for (let n = 1; n <= goods; n++) await page.evaluate(`scan('${barcode(round * 10 + n)}')`);
    await page.waitForTimeout(600);
    checkouts.push(Number(await page.evaluate(`(async () => { press('Enter'); return until(() => dialog()?.querySelector('input, [class*=keypad]')); })()`)));
    await page.waitForTimeout(300);
    await page.evaluate(`press('F2')`);
    await page.waitForTimeout(500);
    cashes.push(Number(await page.evaluate(`(async () => { press('Enter'); return until(() => !dialog() && !document.querySelector('ol > li')); })()`)));
    await page.waitForTimeout(1500);
  }

  await page.evaluate('window.stop = watchFrames()');
  for (const chip of [1, 2, 3, 0]) {
    await page.evaluate(`document.querySelectorAll('[aria-pressed]')[${chip}].click()`);
    await page.waitForTimeout(400);
  }
  await page.evaluate(`(async () => {
    const grid = document.querySelector('[data-product]').closest('[style*=card-type]');
    for (let step = 0; step < 60; step++) { grid.scrollTop += 90; await frame(); }
  })()`);
  const gridFrame = Number(await page.evaluate('stop()'));
  return { scan: median(scans), scanFrame, checkout: median(checkouts), cash: median(cashes), gridFrame };
}

let figures: Promise<Figures> | undefined;
const figure = (take: (figures: Figures) => number) => async () => take(await (figures ??= sell()));

measure("touch till, 50,000 products, 20 lines: the program's work for a scanned code, slowed six times", '16 ms', figure(({ scan }) => scan));
measure('the longest frame meanwhile', '50 ms', figure(({ scanFrame }) => scanFrame));
measure('from Enter to a checkout that can be used', '150 ms', figure(({ checkout }) => checkout));
measure('cash taken, the order stored, and the till ready for the next scan', '150 ms', figure(({ cash }) => cash));
measure('the longest frame while categories change and the grid is scrolled', '50 ms', figure(({ gridFrame }) => gridFrame));

interface Day {
  /** How much longer one of the last hundred sales took than one of the first. */
  slower: number;
  /** What the page still holds after them. */
  grown: number;
}

/** Two thousand customers, one after another, who pay in cash. */
async function sellAllDay(): Promise<Day> {
  const { page, inspector } = await openLargeShop({ rate: 1, preferences: { quick_cash_pay_enabled: { type: 'bool', value: true } } });
  const sellHundred = (): Promise<number> =>
    page.evaluate(`(async () => {
      const pause = () => new Promise((resolve) => setTimeout(resolve));
      const cash = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === '现金');
      const start = performance.now();
      for (let sale = 0; sale < 100; sale++) {
        for (const key of '${barcode(1)}') press(key);
        press('Enter');
        while (cash.disabled) await pause();
        cash.click();
        while (!cash.disabled) await pause();
      }
      return (performance.now() - start) / 100;
    })()`);
  const held = async (): Promise<number> => {
    await inspector.send('HeapProfiler.collectGarbage');
    return (await inspector.send('Runtime.getHeapUsage')).usedSize / 1000;
  };
  await sellHundred();
  const before = await held();
  const times: number[] = [];
  for (let hundred = 0; hundred < 19; hundred++) times.push(await sellHundred());
  return { slower: times.at(-1)! - times[0]!, grown: (await held()) - before };
}

let day: Promise<Day> | undefined;

measure('a day of 2,000 sales: how much longer one of the last takes than one of the first', '10 ms', async () => (await (day ??= sellAllDay())).slower);
measure('what the page holds more at its end', '5000 kB', async () => (await (day ??= sellAllDay())).grown);
