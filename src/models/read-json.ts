import { debugLog } from '../utils/debug-logger';

/** A record as a file, a server, a peer or a table row holds it. */
export type JsonRecord = Readonly<Record<string, unknown>>;

// Each reader takes a value of whatever kind it came as, and answers null where it cannot be what is wanted.

export function text(value: unknown): string | null {
  if (typeof value === 'string') return value;
  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : null;
}

export const filledText = (value: unknown): string | null => text(value) || null;

export function real(value: unknown): number | null {
  if (typeof value === 'string') return value.trim() ? real(Number(value)) : null;
  return typeof value === 'number' && Number.isFinite(value) ? value : null;
}

/** A switch is 1 or 0. A real is cut off; in a text it is no whole number. */
export function integer(value: unknown): number | null {
  if (typeof value === 'boolean') return Number(value);
  const number = real(value);
  if (number === null || Number.isInteger(number)) return number;
  return typeof value === 'string' ? null : Math.trunc(number);
}

export const flag = (value: unknown): boolean => value === true || value === 1;

/** Epoch seconds, or ISO text; without a zone it is local time. */
export function dateTime(value: unknown): Date | null {
  if (value instanceof Date) return value;
  if (typeof value === 'number') return Number.isInteger(value) ? new Date(value * 1000) : null;
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\d/.test(value)) return null;
  const date = new Date(value.length === 10 ? `${value}T00:00` : value.replace(' ', 'T'));
  return Number.isNaN(date.getTime()) ? null : date;
}

/** The entries that hold something. */
export function given<T extends object>(values: T): { [Name in keyof T]?: NonNullable<T[Name]> } {
  const filled: { [Name in keyof T]?: NonNullable<T[Name]> } = {};
  for (const name of Object.keys(values) as (keyof T)[]) {
    const value = values[name];
    if (value !== null && value !== undefined) filled[name] = value;
  }
  return filled;
}

/** A list of records in which a damaged one costs only itself. */
export function readList<T>(list: unknown, read: (map: JsonRecord) => T, what: string): T[] {
  if (!Array.isArray(list)) return [];
  const records: T[] = [];
  let damaged = 0;
  for (const entry of list as unknown[]) {
    try {
      if (typeof entry !== 'object' || entry === null || Array.isArray(entry)) throw new TypeError('not a record');
      records.push(read(entry as JsonRecord));
    } catch {
      damaged++;
    }
  }
  if (damaged) debugLog(`⚠️ ${what}: ${damaged} 条数据无法读取，已跳过`);
  return records;
}
