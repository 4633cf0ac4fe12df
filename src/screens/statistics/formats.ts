import dayjs from 'dayjs';
import { Money } from '../../utils/money';

/** Cents, with the sign of the currency before everything. */
export const money = (cents: number): string => `¥${Money.display(cents)}`;

/** Whole where it can be. */
export const quantity = (value: number): string => (Number.isInteger(value) ? String(value) : value.toFixed(2));

export const percent = (value: number): string => `${value.toFixed(1)}%`;

/** Epoch seconds or local text, as month, day and minute. What can't be read is shown as far as it tells the time. */
export function shortTime(time: string | number | null): string {
  if (!time) return '-';
  const moment = typeof time === 'number' ? dayjs.unix(time) : dayjs(time);
  if (moment.isValid()) return moment.format('M/D HH:mm');
  return String(time).length > 10 ? String(time).slice(5, 16) : String(time);
}
