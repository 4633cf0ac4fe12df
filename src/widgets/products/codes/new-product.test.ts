/*
 * Plays one product through the till and the demo server: it is entered from a central barcode
 * record during a sale, sold, restocked and repriced, then compared on both sides. Between the
 * steps `sent` waits until the sync queue is empty, so later steps work on records that the server
 * has already taken in. The same `product` object is used throughout, with the id that the save
 * gave it.
 */
import { expect, test, vi } from 'vitest';
import { demoNewBarcode } from '../../../../demo/server';
import { download, openShop } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import { Product } from '../../../models/product';
import { addPiece } from '../../../services/cart/cart-lines';
import { SaleService } from '../../../services/cart/sale-service';
import { CentralBarcodeService } from '../../../services/products/codes/central-barcode-service';
import { ProductService } from '../../../services/products/product-service';
import { payInCash } from '../../../services/checkout/pay-sale';
import { SyncManager } from '../../../services/sync/sync-manager';
import { shared } from '../../../utils/registry';
import { CentralBarcodeForm } from './central-barcode-form';

/** The till's own sync runs all the while: each step finds the records of the one before under new numbers. */
const sent = (): Promise<void> => vi.waitFor(async () => expect(await database().query('SELECT table_name, error_message FROM sync_queue')).toEqual([]), { interval: 50 });

test('a product that is entered in the middle of a sale is the same here and at the server', async () => {
  const control = await openShop();
  await download();
  await shared(SyncManager).initialize();
  const products = new ProductService();
  const [known] = (await products.getProducts()).products;

  // The record's category is swapped for another name, so that a category has to travel to the
  // server along with the product.
  const record = (await shared(CentralBarcodeService).queryByBarcode(demoNewBarcode))!;
  const form = new CentralBarcodeForm(demoNewBarcode, { ...record, category_name: '新到商品' });
  await form.load();
  // The cashier goes on with something else, and the new category gets its number from the server meanwhile.
  await products.updateProductPrice(known!.id!, 3);
  await sent();
  // Pressed one by one, as on the keypad: 8, the point, 8 make 8.8.
  for (const key of '8.8') form.pressKey(key);
  const outcome = await form.save();
  if (outcome.kind !== 'saved') throw new Error(JSON.stringify(outcome));
  const { product } = outcome;

  const till = shared(SaleService);
  // Two pieces go into the cart before the stock is set to 20; paying takes them off, which leaves
  // the 18 expected below.
  till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(addPiece(sale.lines, product), product) }));
  await sent();
  expect(await products.updateProductStock(product.id!, 20)).toBe(true);
  expect(await payInCash(till, till.totals.left)).toEqual({ state: 'settled' });
  expect(await products.updateProductPrice(product.id!, 9.9)).toBe(true);
  await sent();
  await download();

  const shop = control.shop();
  // A second record with this barcode at the server would land in `others` and fail the test.
  const [there, ...others] = shop.records('products').all().filter(({ barcode }) => barcode === demoNewBarcode);
  expect(others).toEqual([]);
  const category = shop.records('product_categories').get(there!.category_id);
  const rows = await database().query('SELECT p.*, c.category_name FROM products p LEFT JOIN product_categories c ON c.id = p.category_id WHERE barcode = ?', [demoNewBarcode]);
  const expected = { price: 9.9, stock: 18, categoryName: '新到商品' };
  expect(Product.fromRows(rows)).toMatchObject([{ id: there!.id, ...expected }]);
  // The server's product holds only the number of its category, so the name is added before both
  // sides are held against the same values.
  expect(Product.fromJson({ ...there, category_name: category!.category_name })).toMatchObject(expected);
});
