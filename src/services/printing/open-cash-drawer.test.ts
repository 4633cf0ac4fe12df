/*
 * Opens the drawer from both kinds of till, then with the printer unplugged, and counts pulses and
 * log entries.
 */
import { expect, test } from 'vitest';
import { setUpPrinter } from '../../../test/printer';
import { startTill } from '../../../test/till';
import { shared } from '../../utils/registry';
import { OperationLogService } from '../logs/operation-log-service';
import { openCashDrawer } from './open-cash-drawer';

test('a drawer that is opened without a sale stands in the operation log, at whichever till', async () => {
  await startTill();
  const { printer } = await setUpPrinter();
  expect([await openCashDrawer('touch'), await openCashDrawer('keyboard')]).toEqual(['opened', 'opened']);
  // One till sends a single pulse, the other bothPulses with its two: 1 + 2 = 3.
  await expect.poll(() => printer.drawerPulses).toBe(3);
  await printer.unplug();
  expect(await openCashDrawer('touch')).toBe('failed');
  expect(await shared(OperationLogService).queryLogs(new Date(0), new Date(), 'open_drawer')).toHaveLength(2);
});
