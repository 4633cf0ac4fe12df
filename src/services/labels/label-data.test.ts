/*
 * Checks the fields that a pack, a shelf tag and a plain product listing get for given goods.
 * Cases start from one sample apple and override a few of its values. Expected codes and totals
 * follow from its price of 12.50 and PLU 123, so changing either means working them out again.
 */
import { expect, test } from 'vitest';
import { Product } from '../../models/product';
import { packFields, productFields, shelfTagFields } from './label-data';

const product = (values: Partial<Product>): Product => Product.create({ name: '苹果', price: 12.5, pluCode: '123', barcode: '6901234567892', ...values });

test.each([
  ['weighed goods bear their amount', { unit: '斤', isWeighed: 1 }, 1.052, { barcode: '2200123013156', quantity: '1.052', unit: '斤', subtotal: '13.15' }],
  ['those sold by the 两 too', { unit: '两', isWeighed: 1, price: 1.25 }, 10.52, { barcode: '2200123013156', quantity: '10.520', unit: '两', subtotal: '13.15' }],
  ['other units mean kilograms', { unit: '件', isWeighed: 1 }, 0.526, { quantity: '0.526', unit: 'kg', subtotal: '6.57' }],
  ['each portion bears the price of one', { unit: '份' }, 3, { barcode: '2200123012500', quantity: '3', weight: '3.000', unit: '份', subtotal: '37.50' }],
  ['pieces keep their own code', { unit: null }, 2, { barcode: '6901234567892', quantity: '2', unit: '件', subtotal: '25.00' }],
  ['so do goods without a PLU', { unit: 'kg', isWeighed: 1, pluCode: null }, 0.526, { barcode: '6901234567892', plu: '' }],
] as const)('%s', (_, values, quantity, fields) => {
  expect(packFields({ product: product(values), quantity }, '鲜果店')).toMatchObject({ productName: '苹果', storeName: '鲜果店', ...fields });
});

test('a code that would sell other goods, or another price, is on no pack; a shelf tag has the product’s own', () => {
  // That is 123456 cents, six digits where the code has room for five.
  const portion = product({ unit: '份', price: 1234.56 });
  expect(packFields({ product: portion, quantity: 1 }, '')).toBeNull();
  expect(packFields({ product: product({ unit: 'kg', isWeighed: 1, pluCode: '1234567' }), quantity: 1 }, '')).toBeNull();
  expect(shelfTagFields(portion, '').barcode).toBe('6901234567892');
  expect(shelfTagFields(product({ unit: '份' }), '').barcode).toBe('2200123012500');
  expect(shelfTagFields(product({ unit: '件', isWeighed: 1 }), '').unit).toBe('kg');
});

test('a label tells what is known of a product, and leaves out the rest', () => {
  const known = { memberPrice: 10, stock: 1.5, productionDate: '2024-01-30', shelfLife: 30, specifications: '大' };
  // Day 30 + 30 of January 2024 is 29 February. With toEqual, an extra field such as an empty
  // origin would fail.
  expect(productFields(product(known), true, 0.333)).toEqual({
    productName: '苹果', price: '12.50', unit: '件', plu: '123', barcode: '6901234567892', stock: '1.500', memberPrice: '10.00', memberSubtotal: '3.33', spec: '大',
    productionDate: '2024-01-30', shelfLife: '30天', expiryDate: '2024-02-29',
  });
  // A member price of 0 counts as none; a date that can't be parsed is printed as it stands, but
  // gives no expiry.
  expect(productFields(product({ stock: 12, memberPrice: 0, productionDate: '春天', shelfLife: 7 }), false, 1)).toEqual({
    productName: '苹果', price: '12.50', unit: '件', plu: '123', barcode: '6901234567892', stock: '12', productionDate: '春天', shelfLife: '7天',
  });
});
