/*
 * Takes stored rules through readRule, writeRule and readRule again, so that opening and saving an
 * offer can't change what it charges.
 */
import { expect, test } from 'vitest';
import { reductionSteps } from './activity';
import { type ActivityRule, readRule, writeRule } from './activity-rule';

test.each([
  ['full_reduction', { levels: [{ threshold: 300, reduction: 50 }, { threshold: 100, reduction: 10 }], memberScope: ['all'] }],
  ['full_reduction', { fullAmount: 200, reduceAmount: 20 }],
  ['seckill', { rules: [{ nth: 2, price: 1 }, { nth: 3, price: 0 }] }],
  ['seckill', { nthItem: 2, price: 5, productScope: 'products', selectedProducts: [{ id: 7 }, '8'] }],
  ['combo', { comboPrice: 19.9, comboCount: 2, comboProducts: [5, 6], wholesalePrice: 3 }],
  ['n_items_discount', { item_count: 4, discount_rate: 0.9 }],
])('%s stored as %j is the same offer after it was saved again', (type, stored) => {
  const read = readRule(type, stored);
  // The stored rule is also the former one, so discount_rate 0.9 stays beside the new discountRate
  // 9, which has to be read first.
  const written = writeRule(type, read, stored);
  expect(readRule(type, written)).toEqual(read);
  if (type === 'full_reduction') expect(reductionSteps(written)).toEqual(reductionSteps(stored));
  for (const unknown of ['comboProducts', 'wholesalePrice']) if (unknown in stored) expect(written).toHaveProperty(unknown);
});

test('the products of a set make way for others that are chosen', () => {
  const rule: ActivityRule = readRule('combo', { comboPrice: 10, comboProducts: [5] });
  // The former rule has no selectedProducts, so [9] differs from its empty list and counts as a
  // new choice, which drops comboProducts.
  expect(writeRule('combo', { ...rule, scope: { ...rule.scope, selectedProducts: [9] } }, { comboProducts: [5] })).not.toHaveProperty('comboProducts');
});
