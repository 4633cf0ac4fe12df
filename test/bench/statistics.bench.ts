/*
 * Measures statistics over a year of 200,000 orders in two ways. The first measurement opens the
 * statistics page in a real till, with the orders written straight into the merchant's database
 * file. The others call the reports directly in a machine page, one after another, and share the
 * figures of that single run.
 */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { demoMerchant } from '../../demo/logins';
import { logIn, openTill } from '../browser';
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';
import type { ReportName } from '../page/reports';
import { yearOfSales } from '../page/year';

measure("the statistics page opened with today's figures, among 200,000 orders of a year, the processor slowed six times", '300 ms', async () => {
  const { page, data } = await openTill();
  await logIn(page);
  // Products on the screen show that the till has set up its database, which is opened from
  // outside next.
  await page.locator('[data-product]').first().waitFor();
  const file = new Database(join(data, 'databases', `merchant_${demoMerchant.merchantId}.db`));
  for (const sql of yearOfSales(Number(demoMerchant.merchantId), 200_000)) file.exec(sql);
  // The second connection is closed before the clock starts, so that it holds no lock while the
  // till reads.
  file.close();
  // Slowed only now, since login and preparation are not measured.
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 6 });
  return page.evaluate(async () => {
    const button = [...document.querySelectorAll<HTMLElement>('nav button')].find(({ textContent }) => textContent === '统计')!;
    const start = performance.now();
    button.click();
    // Looks once a frame until the page has its first section, so the figure is precise to about a
    // frame.
    while (!document.querySelector('[data-page="统计"] section')) await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });
});

const all: readonly ReportName[] = ['business', 'product', 'category', 'supplier', 'profit', 'members', 'refunds'];

async function readAll(): Promise<Record<string, { time: number; longestFrame: number }>> {
  const page = await openMachinePage();
  return page.evaluate(async (all) => {
    const reports = await (await window.machine).reports();
    await reports.openYear();
    // The handover is the business report over one day instead of 364, kept under a key of its own
    // beside the report names.
    const figures: Awaited<ReturnType<typeof readAll>> = { handover: await reports.readReport('business', 1) };
    for (const name of all) figures[name] = await reports.readReport(name, 364);
    return figures;
  }, all);
}

let figures: ReturnType<typeof readAll> | undefined;

measure("a day's takings, as a handover needs them", '200 ms', async () => (await (figures ??= readAll())).handover!.time);
for (const name of all) measure(`the report "${name}" over that year`, '1000 ms', async () => (await (figures ??= readAll()))[name]!.time);
measure('the longest frame meanwhile', '50 ms', async () => Math.max(...Object.values(await (figures ??= readAll())).map(({ longestFrame }) => longestFrame)));
