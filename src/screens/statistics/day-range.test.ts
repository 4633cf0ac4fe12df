/*
 * Checks DayRange against a clock that is set by hand: first the days each preset gives around the
 * edges of weeks, months and years, then what renew does after midnight. The clock must be set
 * before the range is made, because its constructor already reads today.
 */
import dayjs from 'dayjs';
import { afterEach, expect, test, vi } from 'vitest';
import { DayRange, type Preset } from './day-range';

afterEach(() => void vi.useRealTimers());

// On Sunday 15 March thisWeek still begins on Monday the 9th, since Sunday closes the week.
test.each<[now: string, preset: Preset, start: string, end: string]>([
  ['2026-01-15', 'lastMonth', '2025-12-01', '2025-12-31'],
  ['2026-03-31', 'lastMonth', '2026-02-01', '2026-02-28'],
  ['2026-03-09', 'thisWeek', '2026-03-09', '2026-03-09'],
  ['2026-03-15', 'thisWeek', '2026-03-09', '2026-03-15'],
  ['2026-03-09', 'lastWeek', '2026-03-02', '2026-03-08'],
  ['2026-03-01', 'yesterday', '2026-02-28', '2026-02-28'],
])('on %s %s is from %s to %s', (now, preset, start, end) => {
  vi.useFakeTimers({ now: new Date(`${now}T22:30:00`) });
  const range = new DayRange();
  range.choose(preset);
  expect([range.start, range.end].map((day) => dayjs(day).format('YYYY-MM-DD'))).toEqual([start, end]);
  // The period ends at the midnight after the last day: an end of 2025-12-31 gives an until of
  // 2026-01-01.
  expect(range.period.until).toEqual(dayjs(end).add(1, 'day').toDate());
});

test('after midnight, today is read anew as the new day; days picked by hand stay', () => {
  vi.useFakeTimers({ now: new Date('2026-03-09T23:59:00') });
  const range = new DayRange();
  vi.setSystemTime(new Date('2026-03-10T00:01:00'));
  range.renew();
  expect([range.preset, dayjs(range.start).format('MM-DD')]).toEqual(['today', '03-10']);
  range.pickStart(new Date('2026-03-08T00:00:00'));
  const { period } = range;
  range.renew();
  expect(range.period).toEqual(period);
  expect(range.period).not.toBe(period);
});
