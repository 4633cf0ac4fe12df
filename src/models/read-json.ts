import { debugLog } from '../utils/debug-logger';

/** A record as a file, a server, a peer or a table row holds it. */
export type JsonRecord = Readonly<Record<string, unknown>>;

/** Reads a value of whatever kind it came as; null where it cannot be taken for what is wanted. */
export type Reader<T> = (value: unknown) => T | null;

export const text: Reader<string> = (value) => (typeof value === 'string' ? value : typeof value === 'number' || typeof value === 'boolean' ? String(value) : null);

export const filledText: Reader<string> = (value) => text(value) || null;

export const real: Reader<number> = (value) => {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value === 'boolean') return Number(value);
  if (typeof value !== 'string' || !value.trim()) return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
};

/** A text has to be a whole number; a real is cut off. */
export const integer: Reader<number> = (value) => {
  const number = real(value);
  if (number === null || (typeof value === 'string' && !Number.isInteger(number))) return null;
  return Math.trunc(number);
};

export const flag: Reader<boolean> = (value) => value === true || value === 1;

/** Epoch seconds, or ISO text; without a zone it is local time. */
export const dateTime: Reader<Date> = (value) => {
  if (value instanceof Date) return value;
  if (typeof value === 'number') return Number.isInteger(value) ? new Date(value * 1000) : null;
  if (typeof value !== 'string') return null;
  const date = new Date(/^\d{4}-\d\d-\d\d$/.test(value) ? `${value}T00:00` : value.replace(' ', 'T'));
  return Number.isNaN(date.getTime()) ? null : date;
};

export interface Field<T> {
  /** Where the value may stand; the first that can be read counts. */
  keys: readonly string[];
  read: Reader<NonNullable<T>>;
  otherwise?: T;
  /** The key under which it is written; a field without one is only read. */
  json?: string;
  /** Written even when it is not set. */
  always?: boolean;
}

export type Fields<T> = { readonly [Name in keyof T]: Field<T[Name]> };

export interface RecordReader<T> {
  (map: JsonRecord): T;
  /** Reads many maps that have the same keys, as rows of a table do, several times as fast. */
  rows(maps: readonly JsonRecord[]): T[];
}

/** Makes the reader of a record out of its table of fields. Every record gets all its fields in the same order. */
export function recordReader<T extends object>(fields: Fields<T>): RecordReader<T> {
  const entries = Object.entries(fields) as [string, Field<unknown>][];
  const blank = Object.fromEntries(entries.map(([name, { otherwise = null }]) => [name, otherwise]));
  const reader = (map: JsonRecord, steps = entries): T => {
    const record: Record<string, unknown> = { ...blank };
    for (const [name, { keys, read }] of steps) {
      const value = firstReadable(map, keys, read);
      if (value !== null) record[name] = value;
    }
    return record as T;
  };
  const rows = (maps: readonly JsonRecord[]): T[] => {
    const present = new Set(Object.keys(maps[0] ?? {}));
    const steps = entries.map(([name, field]): [string, Field<unknown>] => [name, { ...field, keys: field.keys.filter((key) => present.has(key)) }]).filter(([, { keys }]) => keys.length);
    return maps.map((map) => reader(map, steps));
  };
  return Object.assign((map: JsonRecord) => reader(map), { rows });
}

function firstReadable(map: JsonRecord, keys: readonly string[], read: Reader<unknown>): unknown {
  for (const key of keys) {
    const value = map[key];
    if (value === null || value === undefined) continue;
    const found = read(value);
    if (found !== null) return found;
  }
  return null;
}

/** Makes the writer of a record out of the same table. */
export function recordWriter<T extends object>(fields: Fields<T>): (record: T) => Record<string, unknown> {
  const entries = Object.entries(fields) as [keyof T, Field<unknown>][];
  return (record) => {
    const map: Record<string, unknown> = {};
    for (const [name, { json, always }] of entries) {
      const value = record[name];
      if (json && (always || (value !== null && value !== undefined))) map[json] = typeof value === 'boolean' ? Number(value) : value;
    }
    return map;
  };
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
