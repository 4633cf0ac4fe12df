import dayjs from 'dayjs';

export type DayPreset = 'today' | 'yesterday' | 'custom';

/** From the first moment of a day to the last second of a day. */
export interface Days {
  start: Date;
  end: Date;
}

export const wholeDays = (from: Date, to = from): Days => ({ start: dayjs(from).startOf('day').toDate(), end: dayjs(to).endOf('day').toDate() });

/** Worked out anew with each load: a page that stands open over midnight goes on with the new day. */
export function daysOf(preset: DayPreset, chosen: Days): Days {
  if (preset === 'custom') return chosen;
  return wholeDays(dayjs().subtract(preset === 'yesterday' ? 1 : 0, 'day').toDate());
}

/** 12/01-12/20 */
export const daysText = ({ start, end }: Days): string => `${dayText(start)}-${dayText(end)}`;

const dayText = (day: Date): string => dayjs(day).format('MM/DD');
