/*
 * Puts goods into the cart of the touch till by label and by piece and compares the resulting
 * lines, then asks whether stored goods may be sold. The cart tests hand two products straight to
 * the selling functions; the last one goes through database rows and the loaded catalogue.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Product } from '../../models/product';
import { shared } from '../../utils/registry';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { mayBeSold, sellLabel, sellPiece } from './add-product';
import { type CartEntry, CartEntries } from './cart-entries';
import { saleAt } from './sale-service';

const bread = Product.create({ id: 1, name: '面包', price: 8.5, unit: '袋' });
const apples = Product.create({ id: 2, name: '苹果', price: 8, unit: 'kg', isWeighed: 1 });
const traceNo = '2500042015003123456789';

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(100001);
});

const shown = () => saleAt('touch').sale.lines.map(({ product, quantity, subtotal }) => [product.name, quantity, subtotal]);

// Values are in cents: 500 / 800 gives 0.625 kg, and 1700 / 850 gives 2 packs. 500 is no multiple
// of 850, so that pack becomes one piece at 5 yuan.
test.each([
  ['weighed goods', apples, 500, [0.625, 5]],
  ['packs at their price', bread, 1700, [2, 17]],
  ['a pack that was marked down', bread, 500, [1, 5]],
])('a label with the amount of %s', (_name, product, value, expected) => {
  sellLabel(saleAt('touch'), { product, isWeight: false, value, traceNo: null });
  // A piece at the shelf price is another line.
  sellPiece(saleAt('touch'), product, { scanned: true });
  expect(shown()).toEqual([[product.name, ...expected], [product.name, 1, product.price]]);
});

test('a piece with a number of its own stays a line of its own, and whoever listens hears of each entry', async () => {
  const heard: CartEntry[] = [];
  shared(CartEntries).listen((entry) => heard.push(entry));
  const service = saleAt('touch');
  // Four entries make three lines: the two pieces without a number join, though a numbered line
  // stands before them.
  for (const origin of [{ traceNo }, {}, {}, { traceNo: traceNo.replace('9', '8') }]) sellPiece(service, bread, { scanned: true, ...origin });
  expect(shown()).toEqual([['面包', 1, 8.5], ['面包', 2, 17], ['面包', 1, 8.5]]);
  await expect.poll(() => heard).toHaveLength(4);
  expect(heard[0]).toEqual({ till: 'touch', product: bread, quantity: 1, traceNo });
});

test('each length is a line of its own', () => {
  for (const scanned of [true, false]) sellPiece(saleAt('touch'), { ...bread, unit: '米' }, { scanned });
  expect(shown()).toEqual([['面包', 1, 8.5], ['面包', 1, 8.5]]);
});

test('a price that has changed since the last piece holds for all of them', () => {
  // The second piece reprices the first: 2 × 9 = 18, not 17.5.
  for (const price of [8.5, 9]) sellPiece(saleAt('touch'), { ...bread, price }, { scanned: true });
  expect(shown()).toEqual([['面包', 2, 18]]);
});

// Without stock or leave to oversell, only a larger package could allow the sale, and none is
// stored here.
test.each([
  [100, 0, true],
  [0, 0, false],
  [0, 1, true],
])('with %d of the main product, which may be oversold: %d, its second code may be sold: %s', async (current_stock, allow_oversell, expected) => {
  const goods = { merchant_id: 100001, product_name: '苹果' };
  // The second code gets the opposite stock and oversell values, so reading them from the wrong
  // row would turn every result around.
  await database().insert('products', { ...goods, barcode: 'M', current_stock, allow_oversell });
  // Whatever stands on the second code itself does not count.
  const id = await database().insert('products', { ...goods, barcode: 'F', master_product_barcode: 'M', current_stock: expected ? 0 : 5, allow_oversell: expected ? 0 : 1 });
  // Loading follows both inserts, because the product is then looked up in the catalogue.
  await shared(ProductCatalogue).load();
  expect(await mayBeSold(shared(ProductCatalogue).findById(id)!)).toBe(expected);
});
