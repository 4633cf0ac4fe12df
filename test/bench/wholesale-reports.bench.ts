/*
 * Opens a trader's year in a page and returns the time that the wholesale report itself states for
 * its long reading, setup left out.
 */
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

measure('all figures of the wholesale reports over a year with 200,000 orders, the processor slowed six times', '1000 ms', async () => {
  const page = await openMachinePage();
  await page.evaluate(async () => (await (await window.machine).reports()).openTradersYear());
  // Slowed only now, so that opening the year runs at full speed.
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 6 });
  return page.evaluate(async () => {
    const reports = await (await window.machine).reports();
    // The page opens with today's.
    await reports.readReport('wholesale', 1);
    return (await reports.readReport('wholesale', 364)).time;
  });
});
