/*
 * Pins how `Money` rounds, as pairs of a computation and its exact result, and that it throws on
 * what is no finite number. The inputs are chosen where binary fractions fall just beside a half
 * or a whole cent.
 */
import { expect, test } from 'vitest';
import { Money } from './money';

test.each([
  [() => Money.yuanToCents(1.005), 100],
  [() => Money.yuanToCents(2.675), 268],
  [() => Money.yuanToCents(-0.015), -2],
  [() => Money.yuanToCents(0.1 + 0.2), 30],
  [() => Money.subtotalCents(1500, 0.57), 855],
  [() => Money.subtotalCents(-333, 0.5), -167],
  [() => Money.subtotalCents(199, 0.333), 66],
  [() => Money.discountCents(1500, 5 / 15), 500],
  [() => Money.weightSubtotalCents(12.8, 0.3855), 493],
  [() => Money.weightSubtotalCents(12.8, 0.38550049), 493],
  [() => Money.format(0.125), '0.13'],
  [() => Money.format(1.005), '1.00'],
  [() => Money.format(99.995), '100.00'],
  [() => Money.format(37.885), '37.89'],
  [() => Money.format(-0.001), '0.00'],
  [() => Money.format(1e308), '1e+308'],
  [() => Money.display(-5), '-0.05'],
])('%s', (compute, expected) => {
  expect(compute()).toBe(expected);
});

test.each([Number.NaN, Number.POSITIVE_INFINITY])('%d is no amount', (value) => {
  expect(() => Money.yuanToCents(value)).toThrow(RangeError);
  expect(() => Money.subtotalCents(1500, value)).toThrow(RangeError);
  expect(() => Money.weightSubtotalCents(12.8, value)).toThrow(RangeError);
});
