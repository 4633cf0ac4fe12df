/*
 * Measures a cashier's work at a touch till with 50,000 products. One slowed session scans codes,
 * pays seven times in cash and scrolls the product grid, and five measurements read its figures.
 * Another till is started afresh to see how soon a scan takes effect. A last one, not slowed,
 * makes two thousand sales to show whether the till grows slower or heavier over a day. Most steps
 * are text run in the page, using helpers of the large shop.
 */
import { serveTill } from '../browser';
import { measure } from '../measure';
import { openSlowly } from '../unwatched-page';
import { barcode, makeLargeShop, openLargeShop } from './large-shop';

/**
 * Sorts a copy, so the caller's list keeps its order.
 */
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
  // Ten codes go in first and twenty more are timed, so the cart grows from 10 to 30 codes, around
  // the 20 lines that the title names.
  for (let n = 1; n <= 10; n++) await page.evaluate(`scan('${barcode(n)}')`);
  await page.waitForTimeout(1000);

  const scans: number[] = [];
  await page.evaluate('window.stop = watchFrames()');
  for (let n = 11; n <= 30; n++) {
    await page.evaluate(`type('${barcode(n)}')`);
    // Read after the digits were typed, so that only the work set off by Enter is counted.
    const before = await worked();
    await page.evaluate(`press('Enter')`);
    // The work that follows the key has to fall inside this window; the longer pause after the
    // second reading keeps it out of the next scan.
    await page.waitForTimeout(150);
    scans.push((await worked()) - before);
    await page.waitForTimeout(350);
  }
  const scanFrame = Number(await page.evaluate('stop()'));

  const checkouts: number[] = [];
  const cashes: number[] = [];
  for (let round = 0; round < 7; round++) {
    // The first round pays for the cart left by the scans above. Later ones scan five codes of
    // their own: round 1 takes 11 to 15, round 2 takes 21 to 25.
    const goods = round ? 5 : 0;
    for (let n = 1; n <= goods; n++) await page.evaluate(`scan('${barcode(round * 10 + n)}')`);
    await page.waitForTimeout(600);
    checkouts.push(Number(await page.evaluate(`(async () => { press('Enter'); return until(() => dialog()?.querySelector('input, [class*=_keys]')); })()`)));
    await page.waitForTimeout(300);
    await page.evaluate(`press('F2')`);
    await page.waitForTimeout(500);
    // The sale is over only when both the dialog and the lines of the cart are gone, which is when
    // the next customer could be served.
    cashes.push(Number(await page.evaluate(`(async () => { press('Enter'); return until(() => !dialog() && !document.querySelector('ol > li')); })()`)));
    await page.waitForTimeout(1500);
  }

  await page.evaluate('window.stop = watchFrames()');
  // The first chip comes last, so the grid is scrolled below with that one chosen again.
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

measure('after a start with 50,000 products, until a scanned code is in the cart', '3000 ms', async () => {
  const { address } = await serveTill({ data: await makeLargeShop() });
  const page = await openSlowly(address);
  // As a cashier does whose first scans come too early.
  const scan = `[...'${barcode(7)}', 'Enter'].forEach((key) => window.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })))`;
  // The scan yields undefined, so the condition stays false and each new check scans again until a
  // line is in the cart.
  return page.whenTrue(`document.querySelector('ol > li') || ${scan}`);
});

interface Day {
  /** How much longer one of the last hundred sales took than one of the first. */
  slower: number;
  /** What the page still holds after them. */
  grown: number;
}

/** Two thousand customers, one after another, who pay in cash. */
async function sellAllDay(): Promise<Day> {
  // At full speed, since the aim is a comparison of early and late sales and not a single
  // duration.
  const { page, inspector } = await openLargeShop({ rate: 1, preferences: { quick_cash_pay_enabled: { type: 'bool', value: true } } });
  // Gives the mean time of one sale in milliseconds. The cash button serves as the signal: it is
  // awaited enabled before the click and disabled after it, so sales never overlap.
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
    // Without a collection first, garbage that merely awaits its turn would count as growth.
    await inspector.send('HeapProfiler.collectGarbage');
    return (await inspector.send('Runtime.getHeapUsage')).usedSize / 1000;
  };
  // The first hundred warm the page up before the heap is read. With the nineteen hundreds below
  // that makes 2,000 sales, and the comparison is between the second hundred and the last.
  await sellHundred();
  const before = await held();
  const times: number[] = [];
  for (let hundred = 0; hundred < 19; hundred++) times.push(await sellHundred());
  return { slower: times.at(-1)! - times[0]!, grown: (await held()) - before };
}

let day: Promise<Day> | undefined;

measure('a day of 2,000 sales: how much longer one of the last takes than one of the first', '10 ms', async () => (await (day ??= sellAllDay())).slower);
measure('what the page holds more at its end', '5000 kB', async () => (await (day ??= sellAllDay())).grown);
