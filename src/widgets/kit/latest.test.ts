/*
 * Takes one `Latest` through an overtaken answer, then a failure.
 */
import { expect, test, vi } from 'vitest';
import { Latest } from './latest';

test('of several questions the last one counts, and one that fails leaves no figures of other days', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const report = new Latest<string>();
  // Set during the first `ask`, which calls its reader before it awaits anything.
  let answerLate!: (value: string) => void;
  const late = report.ask(() => new Promise((resolve) => (answerLate = resolve)));
  await report.ask(async () => 'this week');
  answerLate('last week');
  await late;
  expect(report).toMatchObject({ answer: 'this week', isLoading: false });
  // `keeps` is false here, so the failure also drops 'this week'.
  await report.ask(() => Promise.reject(new Error('disk')));
  expect(report).toMatchObject({ answer: null, error: new Error('disk'), isLoading: false });
});
