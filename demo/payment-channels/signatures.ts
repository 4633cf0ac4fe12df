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
