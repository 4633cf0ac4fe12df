/*
 * Runs typedNumber over texts and rules: blank text gives null, a plain number within its limits
 * its value, and the rest NaN.
 */
import { expect, test } from 'vitest';
import { typedNumber } from './typed-number';

test.each([
  ['', undefined, null],
  ['  ', undefined, null],
  ['12.80', undefined, 12.8],
  ['.5', undefined, NaN],
  ['1,5', undefined, NaN],
  ['12..5', undefined, NaN],
  ['1e3', undefined, NaN],
  ['-1', undefined, NaN],
  ['-1', { least: -5 }, -1],
  ['10.5', { decimals: 0 }, NaN],
  ['10.', { decimals: 0 }, 10],
  ['101', { most: 100 }, NaN],
  ['6990000003566', undefined, NaN],
])('%s is read as it stands, or not at all', (text, rule, value) => {
  // toBe compares as Object.is does, so NaN equals NaN here.
  expect(typedNumber(text, rule)).toBe(value);
});
