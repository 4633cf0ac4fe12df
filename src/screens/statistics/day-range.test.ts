import dayjs from 'dayjs';
import { afterEach, expect, test, vi } from 'vitest';
import { DayRange, type Preset } from './day-range';

afterEach(() => void vi.useRealTimers());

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
  expect(range.period.until).toEqual(dayjs(end).add(1, 'day').toDate());
});
