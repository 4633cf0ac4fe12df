/*
 * Checks how a spoken line becomes stock and price in the product's own unit, and which products a
 * spoken name finds.
 */
import { expect, test } from 'vitest';
import { Product } from '../../../models/product';
import { newGoods, newPrice, productMatcher, readItem } from './spoken-items';

// Prices are converted by the thousand: 1000 斤 are 500 公斤, so 5 yuan each becomes 5000 / 500 = 10.
// Per gram, 5 yuan a 公斤 is 0.005, too far from a whole cent, hence null. Packs such as 箱 or 条
// never match single pieces, while 个 and 件 do.
test.each([
  ['300 斤', '公斤', 1, 150, 10],
  ['300 公斤', '斤', 1, 600, 2.5],
  ['300 斤', 'g', 1, 150_000, 0.01],
  ['300 公斤', 'g', 1, 300_000, null],
  ['300 两', '件', 1, 15, 100],
  ['300', '斤', 1, 300, 5],
  ['300 件', '件', 1, null, null],
  ['300 斤', '袋', 0, null, null],
  ['300 个', '斤', 1, null, null],
  ['300 箱', '瓶', 0, null, null],
  ['300 条', '包', 0, null, null],
  ['300 个', '件', 0, 300, 5],
])('%s of goods sold by %s', (spoken, unit, isWeighed, goods, price) => {
  const [quantity, spokenUnit = null] = spoken.split(' ');
  const item = readItem({ name: '测试果', quantity, price: 5, unit: spokenUnit })!;
  const product = Product.create({ name: '测试果', price: 1, unit, isWeighed });
  expect([newGoods(item, product), newPrice(item, product)]).toEqual([goods, price]);
});

test('a typed price is for the product’s own unit; what came is still counted in the spoken one', () => {
  // A null `priceUnit` skips conversion, so 8 stays 8 while 300 斤 still become 150 公斤.
  const item = { ...readItem({ name: '测试果', quantity: 300, price: 5, unit: '斤' })!, price: 8, priceUnit: null };
  const product = Product.create({ name: '测试果', price: 1, unit: '公斤', isWeighed: 1 });
  expect([newGoods(item, product), newPrice(item, product)]).toEqual([150, 8]);
});

test('the products that a name may mean, the best first', () => {
  const products = ['红富士苹果', 'Apple Juice', '苹果', '苹果醋'].map((name, id) => Product.create({ id, name, price: 1 }));
  const match = productMatcher(products);
  // Equal ranks keep the order of the list. Juice is found once spaces, hyphens and case are
  // dropped.
  expect(['苹果', 'apple-juice 1L', '梨', ''].map((name) => match(name).map((product) => product.name))).toEqual([['苹果', '红富士苹果', '苹果醋'], ['Apple Juice'], [], []]);
  expect(productMatcher(products, 2)('苹果')).toHaveLength(2);
});
