/*
 * Drives one `LongJob` through three runs in turn: to its end with failures, stopped from within,
 * and ended along with the login.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { endLongJobs, LongJob } from './long-job';

test('what fails is told and stops nothing; a stop leaves the rest, the end of a login everything', async () => {
  await startTill();
  await database().switchToMerchant('100001');
  const job = new LongJob<number>();
  const seen: number[] = [];
  const work = async (items: readonly number[]) => {
    seen.push(...items);
    if (items.includes(3)) throw new Error('taken');
    if (items.includes(7)) return [{ item: 7, reason: 'no price' }];
  };
  // The parts are [1, 2], [3, 4], [5, 6] and [7]. What 3 throws counts for 4 too, so three of
  // seven fail and four succeed.
  expect(await job.start([1, 2, 3, 4, 5, 6, 7], work, { together: 2 })).toBe(true);
  expect([job.done, job.succeeded, job.failures]).toEqual([7, 4, [{ item: 3, reason: 'taken' }, { item: 4, reason: 'taken' }, { item: 7, reason: 'no price' }]]);

  seen.length = 0;
  const stopAt = (last: number, stop: () => void) => async ([item]: readonly number[]) => {
    seen.push(item!);
    if (item === last) stop();
  };
  expect(await job.start([1, 2, 3], stopAt(2, job.stop))).toBe(false);
  expect([seen, job.state, job.done]).toEqual([[1, 2], 'stopped', 2]);

  // `seen` is not emptied before this run, hence the second 1. The job forgets itself during the
  // first item, so 2 and 3 are never begun.
  expect(await job.start([1, 2, 3], stopAt(1, endLongJobs))).toBe(false);
  expect([seen, job.state]).toEqual([[1, 2, 1], 'idle']);
});
