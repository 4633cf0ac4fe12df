/*
 * Checks the in-memory product catalogue against rows written straight to the database. The first
 * load reads everything and installs the triggers that note later writes; after that a timer
 * brings the changes in, so an expectation that follows a write has to wait with `vi.waitFor`,
 * while one right after `load` need not. The last test never calls `load` and looks goods up
 * through `fetchGoods` and `readGoods` instead.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import { adoptServerId } from '../../../database/adopt-server-id';
import { shared } from '../../../utils/registry';
import { codeSources, fetchGoods } from '../../cart/code-sources';
import { readGoods } from '../../cart/scanned-code';
import { ProductCatalogue } from './product-catalogue';
import { searchAndRankProducts } from './product-search-ranker';

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  await startTill();
  await database().switchToMerchant(12);
});

/**
 * `more` is spread last, so a test can override the defaults, such as the merchant.
 */
const product = (id: number, product_name: string, more = {}) => database().insert('products', { id, merchant_id: 12, product_name, retail_price: 1, ...more });

test('the products on sale are found by each of their codes', async () => {
  await product(1, '苹果', { barcode: '690', extra_barcodes: '["691","69_2"]', plu_code: '0015' });
  // Shares barcode 690 and, once leading zeros are dropped, PLU 15 with product 1. Its further
  // code is stored bare, not as a JSON list; both forms must be found.
  await product(2, '梨', { barcode: '690', extra_barcodes: '693', plu_code: '15' });
  await product(3, '桃', { barcode: '695', status: 0 });
  await product(4, '别家', { barcode: '696', merchant_id: 13 });
  const catalogue = shared(ProductCatalogue);
  await catalogue.load();
  expect(catalogue.products.map(({ name }) => name)).toEqual(['梨', '苹果']);
  // Of two holders of 690 the lowest id wins, hence 1. 695 is off sale, 696 belongs to merchant
  // 13, and an empty code is never indexed.
  const found = ['690', '691', '69_2', '693', '695', '696', ''].map((code) => catalogue.findByBarcode(code)?.id);
  expect(found).toEqual([1, 1, 1, 2, undefined, undefined, undefined]);
  // For a PLU the highest id wins, the reverse of barcodes: "00015" becomes "15" and names product
  // 2.
  expect(['15', '00015', '16', 'A'].map((plu) => catalogue.findByPlu(plu)?.id)).toEqual([2, 2, undefined, undefined]);
});

test('whatever writes a product, the catalogue follows', async () => {
  await product(1, '苹果', { barcode: '690', current_stock: 9, category_id: 5 });
  await product(2, '梨', { barcode: '691' });
  const catalogue = shared(ProductCatalogue);
  await catalogue.load();

  await database().transaction('sale', async (txn) => {
    await txn.execute('UPDATE products SET current_stock = current_stock - 2 WHERE id = 1');
    // Product 1 already points at category 5. No product row is written here, so only the trigger
    // on the categories can note that its category name changed.
    await txn.insert('product_categories', { id: 5, merchant_id: 12, category_name: '水果' });
    await txn.insert('products', { id: 3, merchant_id: 12, product_name: '桃', barcode: '692', extra_barcodes: '["6920"]' });
    await txn.delete('products', 'id = 2');
  });
  await vi.waitFor(() => expect(catalogue.products.map(({ name }) => name)).toEqual(['桃', '苹果']));
  expect(catalogue.findById(1)).toMatchObject({ stock: 7, categoryName: '水果' });
  expect([catalogue.findByBarcode('691'), catalogue.findByBarcode('6920')?.name]).toEqual([null, '桃']);

  // The product moves from id 3 to 70. `findById(3)` below finds nothing under 3 and then asks
  // `currentId`, which leads to 70; a length of 2 shows that no entry stayed behind under the old
  // id.
  await database().transaction('upload', (txn) => adoptServerId(txn, 'products', 3, 70));
  await database().update('products', { product_name: '水蜜桃', barcode: '693' }, 'id = 70');
  await vi.waitFor(() => expect(catalogue.findByBarcode('693')).toMatchObject({ id: 70, name: '水蜜桃' }));
  expect([catalogue.findById(3)?.id, catalogue.findByBarcode('692'), catalogue.products.length]).toEqual([70, null, 2]);
  expect(searchAndRankProducts(catalogue.products, '桃', () => 0).map(({ id }) => id)).toEqual([70]);
});

test('a price that changes while something holds the database is sold a moment later', async () => {
  await product(1, '苹果', { barcode: '690' });
  const catalogue = shared(ProductCatalogue);
  await catalogue.load();
  const connection = await database().database();
  // Makes the catalogue's own read of the changes fail while the connection stays open, so the
  // error reaches the timer, which tries again after `retryAfter`. `lastChange` moves only at the
  // end of a successful pass, so the new price is still pending then.
  const query = vi.spyOn(connection, 'query').mockRejectedValue(new Error('busy'));
  await database().update('products', { retail_price: 2 }, 'id = 1');
  await vi.waitFor(() => expect(query).toHaveBeenCalled());
  query.mockRestore();
  await vi.waitFor(() => expect(catalogue.findById(1)?.price).toBe(2));
});

test('another merchant sells only what is his', async () => {
  await product(1, '苹果', { barcode: '690' });
  const catalogue = shared(ProductCatalogue);
  await catalogue.load();
  await database().switchToMerchant(13);
  const loading = catalogue.load();
  // Looked at before `loading` is awaited: the old merchant's products must go before the new ones
  // are read, not after.
  await vi.waitFor(() => expect(catalogue.findByBarcode('690')).toBeNull());
  await loading;
  expect(catalogue.products).toEqual([]);
  await database().insert('products', { merchant_id: 13, product_name: '面包', barcode: '690' });
  await vi.waitFor(() => expect(catalogue.findByBarcode('690')?.name).toBe('面包'));
});

test('after its file was closed for a moment the catalogue follows again', async () => {
  await product(1, '苹果');
  const catalogue = shared(ProductCatalogue);
  await catalogue.load();
  await database().close();
  await catalogue.load();
  // The temporary table and triggers end with their connection, so nothing notes the insert that
  // follows. The catalogue has to see that the connection is another one and read everything
  // again.
  await database().close();
  await product(2, '梨');
  await vi.waitFor(() => expect(catalogue.products.map(({ name }) => name)).toEqual(['梨', '苹果']));
});

test('before everything is read, the database knows what goods a code names', async () => {
  await product(1, '苹果', { barcode: '6901234567892', extra_barcodes: '["691"]', plu_code: '0015' });
  await product(2, '梨', { barcode: '6901234567892', plu_code: '15' });
  await product(3, '桃', { barcode: '692', status: 0 });
  const find = async (code: string) => {
    await fetchGoods(code);
    return readGoods(code, codeSources('touch'));
  };
  expect(await find('6901234567892')).toMatchObject({ kind: 'product', product: { id: 1 } });
  expect(await find('691')).toMatchObject({ kind: 'product', product: { id: 1 } });
  // The digits 00015 name PLU 15 and 01234 give the value 1234. Products 1 and 2 share that PLU,
  // and the newer one is taken.
  expect(await find('2000015012345')).toMatchObject({ kind: 'label', label: { product: { id: 2 }, value: 1234 } });
  expect(await find('692')).toEqual({ kind: 'unknown' });
  // `readNamed` puts products where lookups find them but does not publish them, so the list stays
  // empty until a full load.
  expect(shared(ProductCatalogue).products).toEqual([]);
});
