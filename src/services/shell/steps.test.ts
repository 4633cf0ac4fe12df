/*
 * Runs four steps in a row, three of them broken, to show that `runStep` itself never rejects.
 */
import { expect, test } from 'vitest';
import { runStep } from './steps';

test('a step that fails, at once or later, or never ends leaves the next ones their turn', async () => {
  const done: string[] = [];
  const steps = {
    throws: () => {
      throw new Error('no printer');
    },
    rejects: () => Promise.reject(new Error('no camera')),
    // Never settles, so only the timeout of 20 milliseconds lets the loop reach `works`.
    hangs: () => new Promise(() => undefined),
    works: () => done.push('works'),
  };
  for (const [failure, run] of Object.entries(steps)) await runStep({ failure, timeout: 20, run });
  expect(done).toEqual(['works']);
});
