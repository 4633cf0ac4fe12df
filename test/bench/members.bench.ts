/*
 * Measures members in two ways. The first has the machine page search among 50,000 for several
 * kinds of text; the second writes 100,000 into the database of a running till and times the real
 * members page from the click to its first row.
 */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { demoMerchant } from '../../demo/logins';
import { logIn, openTill } from '../browser';
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

measure('a member found among 50,000 by phone, card or name, the processor slowed six times', '50 ms', async () => {
  const page = await openMachinePage();
  await page.evaluate(async () => (await (await window.machine).members()).openMembers(50_000));
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 6 });
  return page.evaluate(async () => (await (await window.machine).members()).findThem(['13900012345', '80012345', '会员12345', '2345']));
});

measure('the members page opened on 100,000 members, the processor slowed six times', '300 ms', async () => {
  const { page, data } = await openTill();
  await logIn(page);
  // Products on screen mean that the merchant's database file is there to be opened.
  await page.locator('[data-product]').first().waitFor();
  const { merchantId } = demoMerchant;
  const file = new Database(join(data, 'databases', `merchant_${merchantId}.db`));
  // Numbers and phones count up with n, so they stay distinct: member 1 has number 70000001 and
  // phone 15000000001. Creation times lie a second apart, the last being 100,000 seconds into
  // 2026.
  file.exec(`INSERT INTO members (merchant_id, member_no, member_name, phone, status, created_at)
    WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 100000)
    SELECT ${merchantId}, 70000000 + n, '会员' || n, 15000000000 + n, 1, datetime('2026-01-01', n || ' seconds') FROM numbers`);
  file.close();
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 6 });
  // Click and wait both happen inside the page, so the way to the browser and back isn't counted.
  return page.evaluate(async () => {
    const start = performance.now();
    [...document.querySelectorAll<HTMLElement>('nav button')].find(({ textContent }) => textContent === '会员')!.click();
    // Looked for once a frame; a cell within a row shows that a member is listed and not just the
    // empty page.
    while (!document.querySelector('[data-page=会员] [role=row] [role=cell]')) {
      if (performance.now() - start > 10_000) throw new Error('no member is listed');
      await new Promise(requestAnimationFrame);
    }
    return performance.now() - start;
  });
});
