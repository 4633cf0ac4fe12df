/*
 * Types strings of keys into a `NumberEntry` and compares the text that is left, with a proposed
 * number and limits where a row of the table gives them.
 */
import { expect, test } from 'vitest';
import { type NumberLimits, NumberEntry } from './number-entry';

/** "<" is backspace, "C" clear, "=" what confirms the number, "00" the key of that name. */
function type(keys: string, proposed = '', limits?: NumberLimits): string {
  const entry = new NumberEntry(proposed, limits);
  // `00` comes first in the pattern, so that two zeros are one key: `005` is `00`, which leaves
  // `0`, then `5`, which replaces it.
  for (const key of keys.match(/00|./g) ?? []) {
    if (key === '<') entry.backspace();
    else if (key === 'C') entry.clear();
    else if (key === '=') entry.renew();
    else if (key === '.') entry.pressDot();
    else entry.press(key);
  }
  return entry.text;
}

// After `=` a digit replaces what stands there, while backspace still shortens it: `50=3` leaves
// `3`, `50=<` leaves `5`.
test.each<[keys: string, text: string, proposed?: string, limits?: NumberLimits]>([
  ['1.234', '1.23'],
  ['.5', '0.5'],
  ['1..5', '1.5'],
  ['005', '5'],
  ['8', '8', '12.50'],
  ['.5', '0.5', '12.50'],
  ['<', '12.5', '12.50'],
  ['<5', '12.55', '12.50'],
  ['C7', '7', '12.50'],
  ['50=3', '3'],
  ['50=<', '5'],
  ['1.5', '15', '', { decimals: 0 }],
  ['1.2345', '1.234', '', { decimals: 3 }],
  ['1001', '100', '', { max: 100 }],
  ['2000', '1500', '', { most: 1500 }],
  ['123456789012', '1234567890'],
])('the keys %s leave %s', (keys, text, proposed, limits) => {
  expect(type(keys, proposed, limits)).toBe(text);
});
