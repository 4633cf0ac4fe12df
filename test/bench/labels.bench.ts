/*
 * Has the slowed page make eleven labels in a row and reports the median of the times it returns.
 */
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

measure('a label from the tap to its bytes, the processor slowed six times', '60 ms', async () => {
  const page = await openMachinePage();
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 6 });
  const times = await page.evaluate(async () => {
    const { labelApples } = await (await window.machine).labels();
    const times: number[] = [];
    for (let label = 0; label < 11; label++) times.push((await labelApples({ labelBrandId: 'tsc' })).time);
    return times;
  });
  // With eleven times, index 5 is the exact middle.
  return times.sort((one, other) => one - other)[5]!;
});
