/*
 * Feeds codes to `readCode` and `readGoods` with a small shop of two products in place of the
 * catalogue, and compares the whole answer. Each case can switch single settings of that shop,
 * since the same digits can mean different things under different settings.
 */
import { expect, test } from 'vitest';
import { Product } from '../../models/product';
import { type CodeSources, readCode, readGoods } from './scanned-code';

const apples = Product.create({ id: 3, name: '苹果', price: 12.8, pluCode: '42' });
const milk = Product.create({ id: 4, name: '牛奶', price: 5, barcode: '6901234567892' });

const shop = (more: Partial<CodeSources> = {}): CodeSources => ({
  findByBarcode: (code) => (code === milk.barcode ? milk : null),
  // A label pads the number to five digits, so "00042" has to find the goods whose code is "42".
  findByPlu: (plu) => (Number(plu) === 42 ? apples : null),
  weightMode: true,
  typedPrices: false,
  membersByNumber: false,
  isCoupon: (code) => code.includes('v.douyin'),
  ...more,
});

const label = (isWeight: boolean, value: number, traceNo: string | null = null) => ({ kind: 'label', label: { product: apples, isWeight, value, traceNo } });

// "2000042015007" splits into prefix 20, goods 00042, value 01500 and a check digit. Prefix 22
// makes the value an amount although `weightMode` is on; 19 is no label prefix at all.
test.each([
  ['134567890123456789', { kind: 'payment', wallet: 'WECHAT' }],
  ['2812345678901234', { kind: 'payment', wallet: 'ALIPAY' }],
  ['6212345678901234567', { kind: 'payment', wallet: 'UNIONPAY' }],
  ['010000000000000000', { kind: 'payment', wallet: 'DCEP' }],
  ['661234567890123456', { kind: 'memberPayCode' }],
  ['https://v.douyin.com/x', { kind: 'coupon' }],
  ['2000042015007', label(true, 1500)],
  ['2200042015007', label(false, 1500)],
  ['1900042015007', { kind: 'unknown' }],
  // The same number, as a traced label of our own goods and as somebody's wallet.
  ['2500042015003123456789', label(true, 1500, '2500042015003123456789')],
  ['2500043015001123456789', { kind: 'payment', wallet: 'ALIPAY' }],
  ['6901234567892', { kind: 'product', product: milk, traceNo: null }],
  ['6901234567892123456789', { kind: 'product', product: milk, traceNo: '6901234567892123456789' }],
  ['13800138000', { kind: 'unknown' }],
])('%s', (code, expected) => {
  expect(readCode(code, shop())).toEqual(expected);
});

test('plain numbers name members where the shop wants it, and labels name amounts', () => {
  expect(readCode('13800138000', shop({ membersByNumber: true }))).toEqual({ kind: 'member', byPhone: true });
  expect(readCode('10023456', shop({ membersByNumber: true }))).toEqual({ kind: 'member', byPhone: false });
  // With `weightMode` off the same 1500 is read as cents instead of grams.
  expect(readCode('2000042015007', shop({ weightMode: false }))).toEqual(label(false, 1500));
});

// At most four digits count, without the point: "99.999" has five. "0.001" has four but comes to
// no whole cent, and a price of zero is none.
test.each([
  ['12.5', 12.5],
  ['.5', 0.5],
  ['1234', 1234],
  ['12345', undefined],
  ['99.999', undefined],
  ['0', undefined],
  ['-3', undefined],
  ['1e3', undefined],
  ['0.001', undefined],
])('%s typed is a price of %s', (code, price) => {
  expect(readCode(code, shop({ typedPrices: true }))).toEqual(price ? { kind: 'price', price } : { kind: 'unknown' });
});

test('a traced label names its goods where only goods are looked for, too', () => {
  // The scale label pattern fits exactly 13 digits, so these 22 are found only because `readGoods`
  // tries the traced form first.
  expect(readGoods('2500042015003123456789', shop())).toEqual(label(true, 1500, '2500042015003123456789'));
});
