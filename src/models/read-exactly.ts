import { dateTime, type JsonRecord } from './read-json';

/** Reads an entry of a record that the till wrote itself: null where there is none, and an error where it is of another kind. */
const reader =
  <Value>(fits: (value: unknown) => value is Value) =>
  (record: JsonRecord, name: string): Value | null => {
    const value = record[name] ?? null;
    if (value === null || fits(value)) return value;
    throw new TypeError(`${name}: ${JSON.stringify(value)}`);
  };

export const exactText = reader((value) => typeof value === 'string');
export const exactNumber = reader((value) => typeof value === 'number');
export const exactInteger = reader((value): value is number => Number.isInteger(value));
export const exactFlag = reader((value) => typeof value === 'boolean');

export function required<Value>(value: Value | null, name: string): Value {
  if (value === null) throw new TypeError(`${name} is missing`);
  return value;
}

/** Records of earlier versions have no time: they count as made now. */
export function exactTime(record: JsonRecord, name: string): Date {
  const text = exactText(record, name);
  return text === null ? new Date() : required(dateTime(text), name);
}
