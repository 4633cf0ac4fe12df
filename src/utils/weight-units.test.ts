import { expect, test } from 'vitest';
import { fromKilograms, toKilograms } from './weight-units';

test.each([
  ['kg', 0.526],
  ['公斤', 0.526],
  ['斤', 1.052],
  ['500g', 1.052],
  ['两', 10.52],
  ['克', 526],
  [' G ', 526],
  ['件', 0.526],
  ['constructor', 0.526],
  [null, 0.526],
])('0.526 kg in %s is %f', (unit, weight) => {
  expect(fromKilograms(0.526, unit)).toBe(weight);
  expect(toKilograms(weight, unit)).toBe(0.526);
});
