import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

measure('a member found among 50,000 by phone, card or name, the processor slowed six times', '50 ms', async () => {
  const page = await openMachinePage();
  await page.evaluate(async () => (await (await window.machine).members()).openMembers(50_000));
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 6 });
  return page.evaluate(async () => (await (await window.machine).members()).findThem(['13900012345', '80012345', '会员12345', '2345']));
});
