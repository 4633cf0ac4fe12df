import { createHash } from 'node:crypto';
import type { Fields } from '../records';

export const md5 = (text: string): string => createHash('md5').update(text, 'utf8').digest('hex');

/** The filled fields in the order of their names, as most channels have them signed: a=1&b=2. */
export const fieldsText = (fields: Fields, ...leftOut: string[]): string =>
  Object.keys(fields)
    .filter((name) => !['sign', ...leftOut].includes(name) && fields[name] !== '' && fields[name] !== null)
    .sort()
    .map((name) => `${name}=${typeof fields[name] === 'object' ? JSON.stringify(fields[name]) : String(fields[name])}`)
    .join('&');

/** Those that are told when they are asked go by Beijing's clock, and take nobody for the shop who is minutes late. */
export function isOfNow(time: unknown): boolean {
  const [year, month, day, hour, minute, second] = String(time).match(/^\d{4}|\d\d/g) ?? [];
  return Math.abs(Date.parse(`${year}-${month}-${day}T${hour}:${minute}:${second}+08:00`) - Date.now()) < 600_000;
}
