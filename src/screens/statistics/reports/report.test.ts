/*
 * Checks which answer a report keeps when loads overlap, and what is left of it after a load that
 * fails.
 */
import { expect, test, vi } from 'vitest';
import { Report } from './report';

test('of several questions the last one counts, and one that fails leaves no figures of other days', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const report = new Report<string>();
  let answerLate!: (value: string) => void;
  const late = report.load(() => new Promise((resolve) => (answerLate = resolve)));
  await report.load(async () => 'this week');
  // The older question is answered after the newer one is done, so taking answers as they arrive
  // would leave 'last week' here.
  answerLate('last week');
  await late;
  expect(report).toMatchObject({ figures: 'this week', isLoading: false });
  await report.load(() => Promise.reject(new Error('disk')));
  expect(report).toMatchObject({ figures: null, error: new Error('disk'), isLoading: false });
});
