/*
 * Checks that the unit told for weighed goods turns kilograms into the same quantity as the
 * product's own unit, whatever its spelling, even when there is none.
 */
import { expect, test } from 'vitest';
import { Product } from '../../models/product';
import { fromKilograms } from '../../utils/weight-units';
import { soldUnit } from './sold-unit';

test.each(['斤', 'kg', 'KG', '两', 'g', '500g', '500G', 'lb', '件', '盒', null])('goods weighed under %s are told in the unit that they are charged by', (unit) => {
  const product = Product.create({ name: '苹果', price: 8, unit, isWeighed: 1 });
  const shown = soldUnit(product);
  expect(fromKilograms(1.2, shown)).toBe(fromKilograms(1.2, product.unit));
  expect(shown).not.toBe('件');
});
