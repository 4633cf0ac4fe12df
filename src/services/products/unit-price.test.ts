/*
 * Runs unitPrice on a product at 9.99 yuan to pin which of the level's discount, the member price
 * and the retail price wins.
 */
import { expect, test } from 'vitest';
import { Product } from '../../models/product';
import { unitPrice } from './unit-price';

const level = { discountRate: null, memberPrices: true };
// A rate is applied in whole cents: 999 × 0.88 is 879.12, so 8.79 is due. A member price counts
// only above 0 and below 9.99, so 0 and 12 both leave the retail price.
test.each([
  ['nobody', {}, null, 9.99],
  ['a discount', {}, { ...level, discountRate: 0.88 }, 8.79],
  ['a discount goes first', { memberPrice: 5 }, { ...level, discountRate: 0.9 }, 8.99],
  ['a rate of 0, which is none', { memberPrice: 8 }, { ...level, discountRate: 0 }, 8],
  ['a member price', { memberPrice: 8 }, { ...level, discountRate: 1 }, 8],
  ['none at this level', { memberPrice: 8 }, { ...level, memberPrices: false }, 9.99],
  ['one that is none', { memberPrice: 0 }, level, 9.99],
  ['one above the retail price', { memberPrice: 12 }, level, 9.99],
  ['no discount allowed', { memberPrice: 8, allowDiscount: 0 }, { ...level, discountRate: 0.9 }, 9.99],
])('a member pays, with %s', (_, values, terms, price) => {
  expect(unitPrice(Product.create({ name: '', price: 9.99, ...values }), terms)).toBe(price);
});
