/*
 * Checks that a code from `inStoreCode` leads `readCode` back to the same product and cents, and
 * that numbers or amounts which don't fit give null.
 */
import { expect, test } from 'vitest';
import { Product } from '../../models/product';
import { inStoreCode } from './in-store-code';
import { readCode } from './scanned-code';

// For 7 at 3.5 the digits are 22, 00007 and 00350; weighted 1 and 3 in turn they sum to 29, so the
// check digit is 1.
test.each([
  ['7', 3.5, '2200007003501'],
  ['123', 12.34, '2200123012340'],
  ['00123', 999.99, '2200123999993'],
])('goods numbered %s at ¥%f carry %s, and are charged that when scanned', (plu, amount, code) => {
  expect(inStoreCode(plu, amount)).toBe(code);
  const product = Product.create({ price: 1, name: '苹果', pluCode: plu });
  const sources = { findByBarcode: () => null, findByPlu: () => product, weightMode: true, typedPrices: false, membersByNumber: true, isCoupon: () => false };
  expect(readCode(code, sources)).toEqual({ kind: 'label', label: { product, isWeight: false, value: Math.round(amount * 100), traceNo: null } });
});

test('what does not fit gets no code, rather than one of other goods or another price', () => {
  // 1000 yuan needs six digits of cents, and 0.004 is less than one cent.
  for (const [plu, amount] of [['123456', 1], ['', 1], ['0', 1], ['12a', 1], ['7', 1000], ['7', 0], ['7', 0.004]] as const) expect(inStoreCode(plu, amount)).toBeNull();
});
