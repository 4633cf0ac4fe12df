import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { CDPSession, Page } from 'playwright-core';
import { demoMerchant } from '../../demo/logins';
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

async function openLargeShop({ rate = 6 } = {}): Promise<Till> {
  const first = await openTill();
  await logIn(first.page);
  await first.page.locator('[data-product]').first().waitFor();
  await first.page.context().close();
  await first.host.close();
  fillShelves(first.data);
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
    return () => ((stopped = true), longest);
  };
  window.scan = async (code) => {
    for (const key of code) press(key);
    // The keys before it have been drawn.
    await until(() => true);
    const lines = document.querySelectorAll('ol > li').length;
    const start = performance.now();
    press('Enter');
    const work = performance.now() - start;
    await until(() => document.querySelectorAll('ol > li').length > lines);
    return work;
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
  const work = async (): Promise<number> => (await inspector.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  await inspector.send('Performance.enable');
  for (let n = 1; n <= 20; n++) await page.evaluate(`scan('${barcode(n)}')`);
  await page.waitForTimeout(1000);

  const scans: number[] = [];
  await page.evaluate('window.stop = watchFrames()');
  for (let n = 21; n <= 41; n++) {
    await page.evaluate(`(async () => { for (const key of '${barcode(n)}') press(key); await until(() => true); })()`);
    const before = await work();
    await page.evaluate(`press('Enter')`);
    await page.waitForTimeout(120);
    scans.push((await work()) - before);
    await page.evaluate(`(async () => { press('Backspace'); document.querySelector('ol > li:last-child button').click(); })()`);
    await page.waitForTimeout(500);
  }
  const scanFrame = Number(await page.evaluate('stop()'));

  const checkouts: number[] = [];
  const cashes: number[] = [];
  for (let round = 0; round < 7; round++) {
    if (round) for (let n = 1; n <= 5; n++) await page.evaluate(`scan('${barcode(round * 10 + n)}')`);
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

measure('touch till, 50,000 products, 20 lines: work for a scanned code, the processor slowed six times', '16 ms', figure(({ scan }) => scan));
measure('the longest frame meanwhile', '50 ms', figure(({ scanFrame }) => scanFrame));
measure('from Enter to a checkout that can be used', '150 ms', figure(({ checkout }) => checkout));
measure('cash taken, the order stored, and the till ready for the next scan', '150 ms', figure(({ cash }) => cash));
measure('the longest frame while categories change and the grid is scrolled', '50 ms', figure(({ gridFrame }) => gridFrame));
