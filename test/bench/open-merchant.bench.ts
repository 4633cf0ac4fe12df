/*
 * Times the reopening of a merchant's database in a fresh page.
 */
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

measure("opening a merchant's existing file, the whole schema made sure of", '150 ms', async () => {
  const page = await openMachinePage();
  // Creates the file, so that the timed call finds one.
  await page.evaluate(async () => (await window.machine).database().switchToMerchant(7));
  // Drops what the page holds in memory; the second switch starts anew.
  await page.reload();
  return page.evaluate(async () => {
    const { database } = await window.machine;
    const start = performance.now();
    await database().switchToMerchant(7);
    return performance.now() - start;
  });
});
