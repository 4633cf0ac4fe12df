/*
 * Runs the product service against a real till database and checks both sides of each write: the
 * row in `products` and the change in `sync_queue` that the server is to get. Most tests create
 * products, empty the queue as if it had been sent, act, and then compare the two. Others cover
 * products arriving from the server, deletion with its events and log, the lookups, and the query
 * plans of what each sale reads. Each test begins with a till started anew and merchant 12 chosen,
 * so rows inserted directly have to carry that merchant too.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Product } from '../../models/product';
import { localDateText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { DuplicateProductException } from './duplicate-product-exception';
import { ProductBatchService } from './shelf/product-batch-service';
import { ProductEvents } from './product-events';
import { ProductService } from './product-service';

const service = new ProductService();

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  await startTill();
  await database().switchToMerchant(12);
});

/**
 * Goes through the service, so codes, defaults, batch and queue entry come about as in use. A
 * refused product rejects the promise.
 */
const create = async (values: Partial<Product>): Promise<number> => (await service.createProduct(Product.create({ name: '苹果', price: 5, ...values })))!;
/**
 * Reads the table directly, so it also shows products that are off sale, which `getProductById`
 * does not return.
 */
const stored = async (id: number): Promise<Product> => Product.fromJson((await database().query('SELECT * FROM products WHERE id = ?', [id]))[0]!);
/**
 * The state before is read immediately before the edit, so `change` is the only difference the
 * service sees. Tests about outdated state call `updateProduct` themselves.
 */
const edit = async (id: number, change: Partial<Product>): Promise<boolean> => {
  const before = await stored(id);
  return service.updateProduct({ ...before, ...change }, before);
};
/**
 * In the order in which the changes were queued, which several tests rely on.
 */
const queue = async () => (await database().query<{ operation: string; data: string }>('SELECT operation, data FROM sync_queue ORDER BY id')).map(({ operation, data }) => [operation, JSON.parse(data)]);
/**
 * Empties the queue as if the server had taken everything, so that what follows is an update of a
 * known product and not part of its insertion.
 */
const sent = () => database().delete('sync_queue', '1');

test('a new product with its codes, its first batch and its change for the server', async () => {
  await database().insert('product_categories', { id: 3, merchant_id: 12, category_name: '水果' });
  // The empty unit, the missing type and the missing mnemonic code are left for the service to
  // fill: 件, `weight` from the switch, and HFS5J from the initials and the digit of the name. The
  // cost price goes to two columns.
  const id = await create({ name: '红富士 5斤', unit: '', isWeighed: 1, pluCode: '0042', categoryId: 3, stock: 5, shelfLife: 30, costPrice: 3, extraBarcodes: ['691'] });
  const [row] = await database().query('SELECT * FROM products');
  expect(row).toMatchObject({ id, merchant_id: 12, unit: '件', unit_name: '件', product_type: 'weight', mnemonic_code: 'HFS5J', purchase_price: 3, cost_price: 3, extra_barcodes: '["691"]', safety_stock: 10 });
  const changes = await queue();
  // The product comes before its batch, which names it. The batch takes the whole stock of 5 and
  // today as its production date.
  expect(changes).toMatchObject([['INSERT', { id, category_name: '水果', retail_price: 5 }], ['INSERT', { product_id: id, production_date: localDateText(), quantity: 5 }]]);
  await create({ name: '牙刷', pluCode: '43', stock: 5 });
  await create({ name: '瓜子', pluCode: '10000', isWeighed: 1, shelfLife: 30 });
  // 牙刷 has stock but no shelf life, and 瓜子 has a shelf life but names no stock. Neither gets a
  // batch, so the first product's remains the only one.
  expect(await database().query('SELECT id FROM product_batches')).toHaveLength(1);
});

test('a barcode belongs to one product, on sale or not', async () => {
  await create({ name: '旧苹果', barcode: '690', status: 0 });
  await expect(create({ barcode: '690' })).rejects.toMatchObject({ value: '690', productName: '旧苹果' });
  const id = await create({ barcode: '691' });
  // An empty or null barcode claims nothing, so any number of products can go without one.
  await create({ barcode: '' });
  await create({ barcode: null });
  expect(await edit(id, { price: 6 })).toBe(true);
  await expect(edit(id, { barcode: '690', price: 7 })).rejects.toThrow(DuplicateProductException);
  // The refused edit also carried price 7; the 6 shows that nothing of it was written.
  expect(await stored(id)).toMatchObject({ barcode: '691', price: 6 });

  await create({ name: '梨', extraBarcodes: ['692'] });
  // An extra barcode is claimed like a main one, whichever of the two fields the other product
  // enters it in.
  for (const taken of [{ barcode: '692' }, { extraBarcodes: ['693', '692'] }]) await expect(edit(id, taken)).rejects.toMatchObject({ value: '692', productName: '梨' });
  // Lists from elsewhere can name one barcode twice.
  const twin = await database().insert('products', { merchant_id: 12, product_name: '苹果', barcode: '691' });
  // The twin shares 691 with an earlier product, but this edit does not touch that barcode, so it
  // must not be refused for it.
  expect(await edit(twin, { price: 7, extraBarcodes: ['694'] })).toBe(true);
});

test('an edit writes and sends what it changed, and no old stock', async () => {
  const id = await create({ barcode: '690', stock: 10, unit: '斤', isWeighed: 1, pluCode: '7' });
  await sent();
  const before = await stored(id);
  // Stands for a sale and a price change that happen while the edit form is open: `before` still
  // says stock 10 and price 5.
  await database().execute('UPDATE products SET current_stock = 8, retail_price = 4 WHERE id = ?', [id]);
  expect(await service.updateProduct({ ...before, memberPrice: 3, barcode: '691' }, before)).toBe(true);
  expect(await stored(id)).toMatchObject({ stock: 8, price: 4, memberPrice: 3 });
  // An exact comparison, so neither stock nor price may be in the change. `locate_barcode` is the
  // old barcode, by which the product can still be found where the new one is not known yet.
  expect(await queue()).toEqual([['UPDATE', { id, barcode: '691', member_price: 3, locate_barcode: '690', updated_at: expect.any(String) }]]);

  await sent();
  expect(await edit(id, {})).toBe(true);
  expect(await edit(id, { unit: null })).toBe(true);
  // The edit without a change succeeded but left no entry of its own; clearing the unit falls back
  // to 件 in both unit columns.
  expect(await queue()).toMatchObject([['UPDATE', { unit: '件', unit_name: '件' }]]);
  // An id without a row and a null id are both answered with false, not with an exception.
  expect(await service.updateProduct({ ...before, id: 99 }, before)).toBe(false);
  expect(await service.updateProduct({ ...before, id: null }, before)).toBe(false);
});

test('what names a product by its barcode follows it to a new one, here and at the server', async () => {
  const id = await create({ barcode: '690' });
  // The last product names 69, the beginning of 690, and has to stay as it is: links are matched
  // by the whole barcode.
  const linked = await Promise.all([create({ masterProductBarcode: '690' }), create({ smallPackageBarcode: '690' }), create({ largePackageBarcode: '690' }), create({ barcode: '69', masterProductBarcode: '69' })]);
  await sent();
  await edit(id, { barcode: '691' });
  const links = (await Promise.all(linked.map(stored))).map(({ masterProductBarcode, smallPackageBarcode, largePackageBarcode }) => [masterProductBarcode, smallPackageBarcode, largePackageBarcode]);
  expect(links).toEqual([['691', null, null], [null, '691', null], [null, null, '691'], ['69', null, null]]);
  // The renamed product goes first, then one change for each product that named it. The fourth
  // product has none.
  expect((await queue()).map(([, change]) => change)).toMatchObject([{ id, locate_barcode: '690' }, { id: linked[0], master_product_barcode: '691' }, { id: linked[1], small_package_barcode: '691' }, { id: linked[2], large_package_barcode: '691' }]);
});

// Each row gives the product as created, the edit, and the stored columns. If only the type or
// only the switch changes, the other follows; in the last row neither does, so `count` survives
// beside an empty switch.
test.each([
  [{ productType: 'normal', isWeighed: 0 }, { productType: 'weight', isWeighed: 1 }, { product_type: 'weight', is_weighed: 1 }],
  [{ productType: 'normal', isWeighed: 0 }, { productType: 'weight' }, { product_type: 'weight', is_weighed: 1 }],
  [{ isWeighed: 1 }, { isWeighed: 0 }, { product_type: 'normal', is_weighed: 0 }],
  [{ productType: 'count' }, { unit: '盒', origin: '新疆' }, { product_type: 'count', is_weighed: null, origin: '新疆' }],
])('a product that was %o is sold as the edit %o says', async (old, change, row) => {
  const id = await create(old);
  await edit(id, change);
  expect((await database().query('SELECT * FROM products'))[0]).toMatchObject(row);
});

// A code that was made from the old name, or is blank, is made anew from 香蕉 as XJ. One that
// differs from it, or comes with the edit, is kept.
test.each([
  ['made from the old name', {}, {}, 'XJ'],
  ['chosen by hand', { mnemonic: 'GOOD' }, {}, 'GOOD'],
  ['brought along with the new name', {}, { mnemonic: 'NEW' }, 'NEW'],
  ['there was none', { mnemonic: ' ' }, { mnemonic: null }, 'XJ'],
])('a product is renamed; its mnemonic code was %s', async (_, old, change, mnemonic) => {
  const id = await create(old);
  await edit(id, { name: '香蕉', ...change });
  expect((await stored(id)).mnemonic).toBe(mnemonic);
});

test('a product of the server takes its number from a stranger that was made here, and from nobody else', async () => {
  const id = await create({ name: '本地商品', barcode: '690', stock: 4 });
  // Uses the id that the local product was just given, so the two collide although they are
  // different goods with different barcodes.
  const bread = Product.create({ id, name: '面包', price: 8, barcode: '777', costPrice: 5 });
  expect(await service.saveProductToLocalWithSupplier(bread, 9)).toBe(true);
  expect(await service.saveProductToLocal({ ...bread, price: 9 })).toBe(true);
  const rows = await database().query('SELECT product_name, retail_price, mnemonic_code, current_stock FROM products ORDER BY id');
  // Bread holds the contested id and the local product has moved to a higher one with its stock of
  // 4. The second save found bread under its own id and only changed the price.
  expect(rows).toEqual([
    { product_name: '面包', retail_price: 9, mnemonic_code: 'MB', current_stock: 0 },
    { product_name: '本地商品', retail_price: 5, mnemonic_code: 'BDSP', current_stock: 4 },
  ]);
  // The one entry is the local product's own creation; what came from the server is not sent back
  // to it.
  expect(await queue()).toHaveLength(1);
  expect(await service.saveProductToLocal({ ...bread, id: null })).toBe(false);
});

test('a document about a known product changes what it names, and nothing that is still to be sent', async () => {
  const id = await create({ name: '面包', barcode: '777', price: 8, costPrice: 5, stock: 12, categoryId: 3, image: 'https://shop/1.png', unit: '袋', memberPrice: 7 });
  await sent();
  // This edit stays in the queue, so member price 6 has to outlast the 7.5 that the document
  // brings.
  await edit(id, { memberPrice: 6 });
  await service.saveProductToLocalWithSupplier(Product.create({ id, name: '全麦面包', barcode: '777', price: 0, costPrice: 4, memberPrice: 7.5 }), 9);
  const [row] = await database().query('SELECT * FROM products');
  // Price 0 does not replace the 8, and stock, category, image and unit stay because the document
  // does not give them. The name, both cost columns and the supplier are taken over, and the
  // mnemonic code follows the new name.
  expect(row).toMatchObject({ product_name: '全麦面包', retail_price: 8, purchase_price: 4, cost_price: 4, member_price: 6, current_stock: 12, category_id: 3, product_image: 'https://shop/1.png', unit: '袋', supplier_id: 9, mnemonic_code: 'QMMB' });
});

test('prices, stock and packages are changed one by one', async () => {
  const id = await create({ barcode: '690', pluCode: '0042', stock: 5, smallPackageBarcode: '691', packagingQuantity: 12, masterProductBarcode: '555' });
  // Set directly in the table so that clearing the package relation has a parent to remove.
  await database().update('products', { parent_product_id: 7 }, 'id = ?', [id]);
  await sent();
  expect(await service.updatePrice(id, 6.5)).toMatchObject({ success: true, message: '价格更新成功', data: { product_name: '苹果', retail_price: 6.5 } });
  expect(await service.updateProductPriceByBarcode('690', 7)).toBe(true);
  // No product has barcode 000, so the id decides; without an id the same call fails.
  expect(await service.updateProductPriceByBarcode('000', 7.5, id)).toBe(true);
  expect(await service.updateProductPriceByBarcode('000', 9)).toBe(false);
  expect(await service.updateProductStock(id, 2.5)).toBe(true);
  expect(await service.clearPackageRelation(id)).toBe(true);
  // Clearing the package relation removes the small package, its quantity and the parent, but
  // leaves the link to the master product alone.
  expect(await stored(id)).toMatchObject({ price: 7.5, stock: 2.5, smallPackageBarcode: null, packagingQuantity: null, parentProductId: null, masterProductBarcode: '555' });
  // Five writes to one product leave a single queued update with the last values: 7.5 replaces 6.5
  // and 7.
  expect(await queue()).toMatchObject([['UPDATE', { id, retail_price: 7.5, current_stock: 2.5, locate_barcode: '690', small_package_barcode: null }]]);

  await database().update('products', { status: 0 }, 'id = ?', [id]);
  // A product off sale is treated like one that does not exist, and the caller gets a message
  // instead of an exception.
  expect(await service.updatePrice(id, 1)).toEqual({ success: false, message: '商品不存在或已下架' });
  expect([await service.updateProductPrice(99, 1), await service.updateProductStock(99, 1), await service.clearPackageRelation(99)]).toEqual([false, false, false]);
});

test('deleted products are told to the server and to whoever learned them', async () => {
  const deleted = vi.fn();
  // The listener has to be on the shared instance, because that is where the service announces its
  // deletions.
  shared(ProductEvents).listen((event) => event.kind === 'deleted' && deleted(event.products));
  const [first, second, third] = [await create({ barcode: '690' }), await create({}), await create({})] as [number, number, number];
  await sent();
  expect(await service.deleteProduct(first)).toBe(true);
  expect(await service.deleteProduct(first)).toBe(false);
  // The unknown 99 is not counted, yet the queue below holds a deletion for it as well.
  expect(await service.deleteProducts([second, third, 99])).toBe(2);
  expect(await service.deleteProducts([])).toBe(0);
  expect((await queue()).map(([operation, { id }]) => [operation, id])).toEqual([first, second, third, 99].map((id) => ['DELETE', id]));
  // One event for each call that deleted something, with barcodes read before the rows were gone.
  // Events and the log entry may arrive after the call has returned, hence the waiting.
  await vi.waitFor(() => expect(deleted.mock.calls).toMatchObject([[[{ id: first, barcode: '690' }]], [[{ id: second, barcode: null }, { id: third, barcode: null }]]]));
  await vi.waitFor(async () => expect(await database().query("SELECT description FROM operation_logs WHERE operation_type = 'product_batch_delete'")).toEqual([{ description: '批量删除 2 个商品' }]));
});

test('a product that the server never heard of leaves nothing for it', async () => {
  const id = (await create({ stock: 5, shelfLife: 30 }))!;
  expect(await queue()).toHaveLength(2);
  await service.deleteProduct(id);
  // The two insertions were still unsent, so they are withdrawn and no deletion takes their place.
  expect(await queue()).toEqual([]);
  expect(await database().query('SELECT id FROM product_batches')).toEqual([]);
});

test('lookups find what is on sale, and exactly that', async () => {
  await database().batch([
    {
      sql: `INSERT INTO products (id, merchant_id, product_name, barcode, plu_code, mnemonic_code, extra_barcodes, small_package_barcode, master_product_barcode, status, current_stock, safety_stock)
        VALUES (1, 12, '苹果 100%', '690', '0015', 'PG', '["69_1","692"]', NULL, NULL, 1, 10, NULL), (2, 12, '整箱苹果', '700', NULL, NULL, NULL, '690', NULL, 1, 10.5, NULL),
          (3, 12, '散装苹果', '701', '16A', NULL, '703', NULL, '690', 1, 3, 2), (4, 12, '坏苹果', '702', '99', NULL, '["704"]', NULL, NULL, 0, 0, 5), (5, 12, '100人套餐', '705', NULL, NULL, NULL, NULL, NULL, NULL, 0, 0)`,
    },
  ]);
  const ids = async (codes: string[], find: (code: string) => Promise<Product | null>) => Promise.all(codes.map(async (code) => (await find(code))?.id));
  // The underscore in 69_1 must not act as a wildcard, or 69x1 would match too, and 69 must not
  // match as a beginning. Extra barcodes are found both in a JSON list and as bare text such as
  // 703; 702 and 704 belong to a product off sale.
  expect(await ids(['690', '69_1', '692', '69x1', '69', '703', '704', '702', ''], service.getProductByBarcode)).toEqual([1, 1, 1, undefined, undefined, 3, undefined, undefined, undefined]);
  // Leading zeros and spaces do not count, so 15 finds 0015, and 16 finds 16A. Blank input finds
  // nothing.
  expect(await ids([' 15 ', '0015', '16A', '16', '99', '  '], service.getProductByPluCode)).toEqual([1, 1, 3, 3, undefined, undefined]);
  expect([(await service.getLargeProductBySmallBarcode('690'))?.id, (await service.getSubProductByMasterBarcode('690'))?.id, await service.getProductById(4)]).toEqual([2, 3, null]);
  // The percent sign is taken literally; as a wildcard it would also find 100人套餐.
  expect((await service.searchProducts('0%', 3)).map(({ id }) => id)).toEqual([1]);
  expect(await service.searchProducts("'\"", 3)).toEqual([]);
  expect(await service.searchProducts('', 3)).toEqual([]);
  // Product 1 has no safety stock and is low at 10, while 10.5 is not. Product 3 is above its own
  // limit of 2, a limit of 0 reports nothing even at stock 0, and product 4 is off sale.
  expect((await service.getLowStockProducts()).map(({ id }) => id)).toEqual([1]);
  expect(await service.getProducts({ pageSize: 2 })).toMatchObject({ products: [{ id: 5 }, { id: 3 }], total: 4, page: 1, pageSize: 2, totalPages: 2 });
  expect(await service.getProducts({ keyword: '0%' })).toMatchObject({ products: [{ id: 1 }], total: 1 });
  expect(await service.getProducts({ status: 0, keyword: '苹果' })).toMatchObject({ products: [{ id: 4 }], totalPages: 1 });
});

test('what every sold line reads is found without going through a table', async () => {
  const asked = vi.spyOn(database(), 'query');
  await service.getProductByBarcode('690');
  await service.getLargeProductBySmallBarcode('690');
  const statements = asked.mock.calls.map(([sql]) => sql);
  asked.mockRestore();
  // The batch query runs on the transaction's own connection object, so it needs a second spy.
  await database().transaction('sale', async (txn) => {
    const drawn = vi.spyOn(txn, 'query');
    await new ProductBatchService().consumeBatchStock(1, 2, txn);
    statements.push(...drawn.mock.calls.map(([sql]) => sql));
  });
  // Makes sure that the loop has something to check: without recorded statements it would pass
  // unnoticed.
  expect(statements).toHaveLength(4);
  for (const sql of statements) {
    // The plan is asked for without arguments, so each placeholder becomes a literal. SQLite
    // reports a walk through a whole table as SCAN and an index access as SEARCH.
    const plan = await database().query<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql.replaceAll('?', "'1'")}`);
    expect(plan.filter(({ detail }) => detail.startsWith('SCAN'))).toEqual([]);
  }
});
