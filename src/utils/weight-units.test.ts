/*
 * Checks the conversions between kilograms and other units in both directions, and which units
 * count as weights.
 */
import { expect, test } from 'vitest';
import { fromKilograms, inOtherUnit, isWeightUnit, toKilograms } from './weight-units';

// 0.526 kg is 0.526 / 0.5 = 1.052 斤. Units that the table lacks, `constructor` and null among
// them, count as kilograms.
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

test('goods are sold by weight under some units', () => {
  expect(['Kg', '两', '500g', '个'].map(isWeightUnit)).toEqual([true, true, false, false]);
});

test('what is kept in another unit is converted between weights only', () => {
  const sold = { unit: '斤', isWeighed: true };
  const kept = [{ unit: 'kg', isWeighed: true }, { unit: '公斤', isWeighed: false }, { unit: '件', isWeighed: true }, { unit: '箱', isWeighed: false }];
  // 公斤 counts as a weight by its unit, 件 by its flag; 箱 has neither, so the 10 stays 10.
  expect(kept.map((to) => inOtherUnit(10, sold, to))).toEqual([5, 5, 5, 10]);
  expect(inOtherUnit(5, kept[0]!, sold)).toBe(10);
  const pound = { unit: 'lb', isWeighed: true };
  expect(inOtherUnit(1, pound, pound)).toBe(1);
});
