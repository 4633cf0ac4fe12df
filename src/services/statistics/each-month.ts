import dayjs from 'dayjs';
import { database } from '../../database/database-helper';
import type { Bindable } from '../../database/executor';
import type { Period } from '../shifts/takings';

interface MonthlyQuery {
  period: Period;
  /** Its first two places are the bounds of the time, in epoch seconds. */
  sql: string;
  args?: readonly Bindable[];
  /** Nobody wants the answer any more. */
  signal?: AbortSignal;
}

/** Runs a query month by month: a whole year at once would keep waiting whoever else reads or writes. */
export async function eachMonth<Row extends object>({ period, sql, args = [], signal }: MonthlyQuery, take: (row: Row) => void): Promise<void> {
  const end = dayjs(period.until);
  let start = dayjs(period.from);
  while (start.isBefore(end)) {
    signal?.throwIfAborted();
    const next = start.add(1, 'month');
    const rows = await database().query<Row>(sql, [start.unix(), Math.min(next.unix(), end.unix()), ...args]);
    rows.forEach(take);
    start = next;
  }
}
