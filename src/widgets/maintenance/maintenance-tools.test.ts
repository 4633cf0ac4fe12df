/*
 * Runs the database check against a stubbed service and answers its question through the
 * navigator, following the tool's state from refusal through a run to a failure.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { speakChinese } from '../../../test/chinese';
import { startTill } from '../../../test/till';
import { MaintenanceService } from '../../services/maintenance/maintenance-service';
import { shared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { MaintenanceTools } from './maintenance-tools';

beforeEach(speakChinese);

test('the database check runs only for a user who agrees to it, and once at a time', async () => {
  await startTill();
  const result = { ok: true, message: '数据库正常', details: [] };
  // The 50 ms delay keeps the check unfinished long enough for the running state to be seen and a
  // second run to be tried.
  const check = vi.spyOn(shared(MaintenanceService), 'checkDatabase').mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 50, result)));
  const panel = new MaintenanceTools();
  const tool = panel.tools.find(({ id }) => id === 'db_check')!;
  // Undefined stands for a dialog closed without an answer, false for a plain no.
  for (const answer of [undefined, false]) {
    const run = panel.run(tool);
    navigator().top!.close(answer);
    await run;
  }
  expect(check).not.toHaveBeenCalled();
  expect(panel.stateOf(tool)).toBeUndefined();

  const run = panel.run(tool);
  navigator().top!.close(true);
  await vi.waitFor(() => expect(panel.stateOf(tool)).toBe('running'));
  // Returns at once with no question, as the first run is still under way.
  await panel.run(tool);
  await run;
  expect(check).toHaveBeenCalledOnce();
  expect(panel.stateOf(tool)).toEqual(result);

  check.mockRejectedValueOnce(new Error('broken'));
  const failing = panel.run(tool);
  navigator().top!.close(true);
  await failing;
  expect(panel.stateOf(tool)).toEqual({ ok: false, message: '执行异常：Error: broken', details: [] });
});
