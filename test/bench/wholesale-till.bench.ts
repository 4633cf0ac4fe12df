/*
 * Sells on one large till and takes three figures from it: the script time for a scanned code, the
 * script time for a changed weight, and the longest frame. The sale runs once, and its promise is
 * shared by the three measures. Codes and weights take turns, each with a fixed wait after it,
 * while the page watches its frames throughout.
 */
import type { Socket } from 'node:net';
import { textPreference } from '../keyboard-cashier';
import { measure } from '../measure';
import { startScale } from '../scale';
import { barcode, openLargeShop } from './large-shop';

/**
 * Sorts a copy; of an even number it takes the upper middle, so of 20 times the one at index 10.
 */
const median = (times: readonly number[]): number => [...times].sort((one, other) => one - other)[times.length >> 1]!;

interface Figures {
  scan: number;
  weight: number;
  frame: number;
}

async function sell(): Promise<Figures> {
  let line: Socket | undefined;
  const port = await startScale((socket) => (line = socket));
  // 300 grams go out as 000300 between the opening byte and the space. Nothing is written before
  // the till has connected.
  const weigh = (grams: number): unknown => line?.write(`\x02${String(grams).padStart(6, '0')} \r`);
  const { page, inspector } = await openLargeShop({ preferences: { ai_comm_port: textPreference(port), ai_comm_protocol: textPreference('托利多') } });
  await page.locator('header nav button', { hasText: '设置' }).click();
  await page.getByRole('button', { name: '模式', exact: true }).click();
  await page.getByRole('button', { name: '进入' }).click();
  await page.locator('main').last().locator('[data-product]').first().waitFor();
  await inspector.send('Performance.enable');
  /** What the program itself has worked so far, in milliseconds. */
  const worked = async (): Promise<number> => (await inspector.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'ScriptDuration')!.value * 1000;
  // These ten lines are not measured, and the second after them lets their work run out.
  for (let n = 1; n <= 10; n++) await page.evaluate(`scan('${barcode(n)}')`);
  await page.waitForTimeout(1000);

  const [scans, weights]: [number[], number[]] = [[], []];
  await page.evaluate('window.stop = watchFrames()');
  for (let n = 11; n <= 30; n++) {
    await page.evaluate(`type('${barcode(n)}')`);
    // Read after the typing, so that only the work for Enter counts.
    let before = await worked();
    await page.evaluate(`press('Enter')`);
    await page.waitForTimeout(150);
    scans.push((await worked()) - before);
    await page.waitForTimeout(350);
    before = await worked();
    weigh(n * 100);
    await page.waitForTimeout(150);
    weights.push((await worked()) - before);
  }
  return { scan: median(scans), weight: median(weights), frame: Number(await page.evaluate('stop()')) };
}

let figures: Promise<Figures> | undefined;
const figure = (take: (figures: Figures) => number) => async () => take(await (figures ??= sell()));

measure("wholesale till, 50,000 products, 20 lines: the program's work for a scanned code, slowed six times", '16 ms', figure(({ scan }) => scan));
measure('the same for a changed weight', '16 ms', figure(({ weight }) => weight));
measure('the longest frame meanwhile', '50 ms', figure(({ frame }) => frame));
