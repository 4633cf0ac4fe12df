/*
 * Follows changes to goods from the till to a demo server and checks both ends: the records that
 * arrived there, and the rows still waiting in the local queue. A test makes its change through
 * the product service or queues it directly, tells the control which requests shall fail, and runs
 * uploads by hand. The failure rule therefore has to be set before the upload that it should hit,
 * and it stays until it is healed, has run out of times or no longer matches. Age is simulated by
 * moving the timestamps of queue rows back.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Control } from '../../../../demo/control';
import { speakChinese } from '../../../../test/chinese';
import { download, openShop, upload } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import { storeChange } from '../../../database/store-change';
import { LocalizationService } from '../../../l10n/localization-service';
import { Product } from '../../../models/product';
import { platform } from '../../../platform';
import { shared } from '../../../utils/registry';
import { readCategories, saveGroup } from '../../products/categories-and-units';
import { findOrAddChoice } from '../../products/product-choices';
import { ProductService } from '../../products/product-service';
import { Notices } from '../../shell/notices';
import { SyncQueueService } from '../sync-queue-service';

let control: Control;
const service = new ProductService();
/**
 * A function and not a value, because control is replaced before each test and the records have to
 * be read as they are at that moment.
 */
const there = () => control.shop().records('products');
/**
 * In the order of queueing, so expected arrays list the older change first; an empty array means
 * that nothing is left to send.
 */
const waiting = () => database().query('SELECT operation, retry_count, error_message FROM sync_queue ORDER BY id');

beforeEach(async () => {
  control = await openShop();
});

test('a product and its sales do not wait for its picture, which follows as soon as it can', async () => {
  speakChinese();
  const image = 'documents/product_images/tea.png';
  await platform.files.writeBytes(image, new Uint8Array([1, 2, 3]));
  const id = (await service.createProduct(Product.create({ name: '新茶', price: 5, barcode: '111', image })))!;
  await database().addToSyncQueue('orders', 9, 'INSERT', { order_no: 'A1', items: [{ product_id: id, quantity: 1 }] });
  // The rule fits the path of the picture upload alone, so the product and the order can get
  // through while the picture fails.
  control.fail({ status: 503 }, { path: 'upload-image' });
  await upload();
  await service.updateProductPrice(id, 6);
  await upload();
  expect(there().find({ barcode: '111' })).toMatchObject({ retail_price: 6, product_image: null });
  // The order was queued with the till's own product id; it has to arrive with the id that the
  // server gave to the product.
  expect(control.shop().records('orders').find({ order_no: 'A1' })).toMatchObject({ items: [{ product_id: there().find({ barcode: '111' })!.id }] });
  await upload();
  // The picture is what still waits, as an UPDATE. Its retry_count stays 0 although several
  // uploads have failed at it, so a busy picture server does not use up the tries of the row.
  expect(await waiting()).toMatchObject([{ operation: 'UPDATE', retry_count: 0, error_message: expect.stringContaining('图片上传失败') }]);
  control.heal();
  await upload();
  expect([there().find({ barcode: '111' }), await waiting()]).toMatchObject([{ retail_price: 6, product_image: expect.stringMatching(/^http.*\.png$/) }, []]);

  // A 200 with success false is a refusal, unlike the 503 above: the picture is dropped, the queue
  // empties, and a notice tells the cashier why.
  control.fail({ status: 200, body: { success: false, message: '图片太大' } }, { path: 'upload-image' });
  await service.createProduct(Product.create({ name: '旧茶', price: 5, barcode: '112', image }));
  for (let time = 0; time < 2; time++) await upload();
  expect([there().find({ barcode: '112' }), await waiting()]).toMatchObject([{ product_name: '旧茶', product_image: null }, []]);
  expect(shared(Notices).current).toMatchObject([{ message: '「旧茶」的图片未被服务器接受：图片太大' }]);
});

test('sales do not wait for a product that the server refuses for good; once it is put right, it is there with its stock', async () => {
  await shared(LocalizationService).initialize();
  const id = (await service.createProduct(Product.create({ name: '新茶', price: 5, barcode: '111', stock: 10 })))!;
  const item = { product_id: id, barcode: '111', quantity: 2 };
  await database().addToSyncQueue('orders', 9, 'INSERT', { order_no: 'A1', items: [item] });
  // Tied to the name, so the rename further down gets past the rule without a call to heal.
  control.fail({ status: 200, body: { success: false, message: '名称不合规' } }, { action: 'create', when: ({ body }) => body.name === '新茶' });
  await upload();
  // The order does not fail by itself: it waits, and carries the product's refusal as its own
  // reason.
  expect(await waiting()).toMatchObject([{ error_message: '名称不合规' }, { error_message: '等待商品先上传: 名称不合规' }]);
  for (let time = 0; time < 5; time++) await upload();
  // What rests is taken up again now and then: a later sale waits for that no more than the first.
  await new SyncQueueService().reviveFailedTasks();
  await database().addToSyncQueue('orders', 10, 'INSERT', { order_no: 'A2', items: [item] });
  await upload();
  // With the product given up, the order goes out with product_id null, and the barcode is what
  // still tells the goods.
  expect(control.shop().records('orders').all().slice(-2)).toMatchObject([{ order_no: 'A1', items: [{ product_id: null, barcode: '111' }] }, { order_no: 'A2' }]);
  // 10 less two sales of 2 is 6. The orders were put into the queue directly, without a sale being
  // stored, so the stock is set by hand.
  await database().execute("UPDATE products SET current_stock = 6 WHERE barcode = '111'");
  const before = (await service.getProductById(id))!;
  await service.updateProduct({ ...before, name: '绿茶' }, before);
  await upload();
  expect([there().find({ barcode: '111' }), await waiting()]).toMatchObject([{ product_name: '绿茶', current_stock: 6 }, []]);
});

const dayLater = async () => {
  // The queue counts in seconds, and 86400 of them are a day. The rows are made older instead of
  // the clock being moved, and this has to happen before the uploads that judge their age.
  await database().execute('UPDATE sync_queue SET created_at = created_at - 86400');
  await new SyncQueueService().reviveFailedTasks();
  for (let time = 0; time < 5; time++) await upload();
};

test('sales wait a day for goods that the server fails to add, and then name them by their barcode', async () => {
  const id = await service.createProduct(Product.create({ name: '新茶', price: 5, barcode: '111' }));
  await database().addToSyncQueue('orders', 9, 'INSERT', { order_no: 'A1', items: [{ product_id: id, barcode: '111', quantity: 2 }] });
  control.fail({ status: 500 }, { action: 'create', when: ({ body }) => body.name === '新茶' });
  for (let time = 0; time < 6; time++) await upload();
  // Six failed runs do not release the order: with a server error it is the age of the change that
  // counts, not the number of tries.
  expect(await waiting()).toHaveLength(2);
  await dayLater();
  // An empty object matches any row, but the length of the array has to agree: the order is gone
  // and one row, the product that still fails, remains.
  expect([control.shop().records('orders').find({ order_no: 'A1' }), await waiting()]).toMatchObject([{ items: [{ product_id: null, barcode: '111' }] }, [{}]]);
});

test('goods wait a day for a supplier and a category that the server refuses, and then go without', async () => {
  await download();
  const [categories, old] = [control.shop().records('product_categories'), there().all()[0]!];
  const refused = { status: 200, body: { success: false, message: '名称不合规' } };
  control.fail(refused, { action: 'add-category' });
  control.fail(refused, { action: 'saveSupplier' });
  const add = (table: 'product_categories' | 'suppliers', record: Record<string, string>) =>
    database().transaction('new', async (txn) => (await storeChange(txn, table, 'INSERT', { merchant_id: 100001, ...record })).id);
  const [categoryId, supplierId] = [await add('product_categories', { category_name: '新品' }), await add('suppliers', { supplier_name: '新疆果业' })];
  const id = await service.createProduct(Product.create({ name: '新茶', price: 5, barcode: '111', categoryId, supplierId }));
  const before = (await service.getProductById(old.id))!;
  // An existing product is moved to the refused category together with a new price, to show that
  // the price does not get lost with the category.
  await service.updateProduct({ ...before, price: 77, categoryId }, before);
  await database().addToSyncQueue('orders', 9, 'INSERT', { order_no: 'A1', items: [{ product_id: id, barcode: '111', quantity: 2 }] });
  for (let time = 0; time < 6; time++) await upload();
  expect(there().find({ barcode: '111' })).toBeUndefined();
  await dayLater();
  const made = there().find({ barcode: '111' })!;
  // Without its own category the new product lands in the server's default one, while the supplier
  // is simply left empty.
  expect(made).toMatchObject({ supplier_id: null, category_id: categories.find({ category_name: '默认分类' })!.id });
  // The existing product keeps the category it had at the server; falling back to the default
  // would have moved it.
  expect(there().get(old.id)).toMatchObject({ retail_price: 77, category_id: old.category_id });
  expect([categories.find({ category_name: '新品' }), control.shop().records('orders').find({ order_no: 'A1' })]).toMatchObject([undefined, { items: [{ product_id: made.id }] }]);
  // The refused category and supplier themselves are still queued.
  expect(await waiting()).toHaveLength(2);
});

test('goods keep their supplier after a day on which no answer came', async () => {
  // No answer is not a refusal. Had the product gone without its supplier during the day,
  // supplier_id would be missing at the end.
  control.fail('drop', { action: 'saveSupplier' });
  const { id: supplierId } = await findOrAddChoice('supplier', { name: '新疆果业' });
  await service.createProduct(Product.create({ name: '新茶', price: 5, barcode: '111', supplierId }));
  await dayLater();
  control.heal();
  await new SyncQueueService().reviveFailedTasks();
  await upload();
  expect(there().find({ barcode: '111' })).toMatchObject({ supplier_id: control.shop().records('suppliers').find({ supplier_name: '新疆果业' })!.id });
});

test('goods that are made while the server fails for a day have their supplier once it is well again', async () => {
  control.fail({ status: 500 }, { action: 'saveSupplier' });
  const { id: supplierId } = await findOrAddChoice('supplier', { name: '新疆果业' });
  await dayLater();
  await service.createProduct(Product.create({ name: '新茶', price: 5, barcode: '111', supplierId }));
  // Makes the product a minute old, while the supplier has waited for more than a day: the
  // product's own wait has hardly begun, so it must not go without the supplier yet.
  await database().execute('UPDATE sync_queue SET created_at = created_at - 60, updated_at = updated_at - 60');
  control.heal();
  await upload();
  // The server is well again, but the supplier rests after its failures until reviveFailedTasks
  // takes it up, and the product stays back with it.
  expect(there().find({ barcode: '111' })).toBeUndefined();
  await new SyncQueueService().reviveFailedTasks();
  await upload();
  expect(there().find({ barcode: '111' })).toMatchObject({ supplier_id: control.shop().records('suppliers').find({ supplier_name: '新疆果业' })!.id });
});

test('a movement of stock that the server fails at holds back a counted stock, and nothing else', async () => {
  there().change(there().get(1)!, { current_stock: 10 });
  await download();
  // The current_stock of 0 must not be taken as a count: beside a stock_change_quantity, the
  // change is what matters.
  const move = (stock_change_quantity: number) => database().addToSyncQueue('products', 1, 'UPDATE', { id: 1, current_stock: 0, stock_change_quantity });
  control.fail({ status: 500 }, { when: ({ body }) => body.stock_change_quantity === -1 });
  await move(-1);
  await upload();
  await move(-2);
  await database().addToSyncQueue('products', 1, 'UPDATE', { id: 1, current_stock: 50 });
  for (let time = 0; time < 2; time++) await upload();
  // From 10, the movement of -2 arrives and makes 8, while -1 still fails. The count of 50 has to
  // wait, since nobody can tell whether it would already include the unsettled movement.
  expect([there().get(1), await waiting()]).toMatchObject([{ current_stock: 8 }, [{}, { error_message: '等待库存变动的结果' }]]);
});

/** As a sale is stored, and queued for the server. */
const sell = (product_id: number, quantity: number) =>
  database().transaction('sale', async (txn) => {
    const order_id = await txn.insert('orders', { order_no: 'A1', merchant_id: 100001, payment_status: 'paid', created_at: 1 });
    await txn.insert('order_items', { order_id, product_id, quantity });
    await txn.execute('UPDATE products SET current_stock = current_stock - ? WHERE id = ?', [quantity, product_id]);
    // Handing over the transaction makes the queue row part of the sale, so neither is stored
    // without the other.
    await database().addToSyncQueue('orders', order_id, 'INSERT', { order_no: 'A1', items: [{ product_id, barcode: '111', quantity }] }, { executor: txn });
  });

test('a counted stock that got no answer, nor did a sale after it, takes back nothing that another till has sold since', async () => {
  const { id } = there().change(there().get(1)!, { barcode: '111' });
  await download();
  const before = (await service.getProductById(Number(id)))!;
  await service.updateProduct({ ...before, price: 77, stock: 50 }, before);
  await sell(Number(id), 1);
  // The edit and the sale each lose their answer once, so the till cannot know whether the server
  // has applied them.
  for (const action of ['update', 'create']) control.fail('lose-answer', { action, times: 1 });
  await upload();
  // 50 less the sale of 1 is 49; 44 stands for five more sold at another till. Sending 50 or 49
  // again would bring those five back.
  there().change(there().get(id)!, { current_stock: 44 });
  for (let time = 0; time < 2; time++) await upload();
  expect([there().get(id), await waiting()]).toMatchObject([{ retail_price: 77, current_stock: 44 }, []]);
});

test('goods that are put right after a sale went without them, and got no answer, are there without what was sold', async () => {
  const id = (await service.createProduct(Product.create({ name: '新茶', price: 5, barcode: '111', stock: 10 })))!;
  control.fail({ status: 200, body: { success: false, message: '名称不合规' } }, { when: ({ body }) => body.name === '新茶' });
  for (let time = 0; time < 5; time++) await upload();
  await sell(id, 2);
  // The order has gone without its product, and the till does not learn that it arrived.
  control.fail('lose-answer', { times: 1, when: ({ body }) => body.order_no === 'A1' });
  await upload();
  const before = (await service.getProductById(id))!;
  await service.updateProduct({ ...before, name: '绿茶' }, before);
  await upload();
  // 10 less the 2 sold is 8. The sale has to count once: 10 would forget it, and 6 would take it
  // off twice.
  expect([there().find({ barcode: '111' }), await waiting()]).toMatchObject([{ product_name: '绿茶', current_stock: 8 }, []]);
});

test('goods that give up their number on the scales give it up at the server too', async () => {
  const id = (await service.createProduct(Product.create({ name: '散装茶', price: 5, barcode: '111', pluCode: '3001' })))!;
  await upload();
  const before = (await service.getProductById(id))!;
  // The null arrives as an empty string, which overwrites the 3001 that the first upload brought.
  await service.updateProduct({ ...before, pluCode: null }, before);
  await upload();
  expect(there().find({ barcode: '111' })).toMatchObject({ plu_code: '' });
});

test('what an edit changed arrives under the server’s names, and nothing else', async () => {
  const id = (await service.createProduct(Product.create({ name: '新茶', price: 5, barcode: '111' })))!;
  await upload();
  const [row] = await database().query("SELECT * FROM products WHERE barcode = '111'");
  // After the upload the local row no longer has the id that createProduct answered, so the
  // product is read again by its barcode before it is edited.
  expect(row!.id).not.toBe(id);
  const before = Product.fromJson(row!);
  const change = { costPrice: 3, allowPoints: 0, allowDiscount: 0, origin: '云南', unit: '盒', extraBarcodes: ['112'], productType: 'count' };
  expect(await service.updateProduct({ ...before, ...change }, before)).toBe(true);
  await upload();
  const sent = { cost_price: 3, enable_points: 0, is_discount: 0, origin: '云南', unit: '盒', unit_name: '盒', extra_barcodes: '["112"]', product_type: 'count' };
  // toEqual allows no further fields, so an unchanged name, price or barcode in the body would
  // fail here. Several names differ from the till's: allowPoints becomes enable_points, unit is
  // sent twice, and the extra barcodes travel as JSON text.
  expect(control.requests.at(-1)!.body).toEqual({ id: before.id, merchant_id: 100001, ...sent });
});

test('a code that every till hands out does not make another till’s product this one', async () => {
  await service.createProduct(Product.create({ name: '散装瓜子', price: 5, barcode: '02000', pluCode: '2000' }));
  control.fail({ status: 200, body: { success: false, message: '条码已存在' } }, { action: 'create' });
  await upload();
  // Still an INSERT: the answer that the barcode exists has not turned it into an update of the
  // product that holds 02000 there.
  expect(await waiting()).toMatchObject([{ operation: 'INSERT' }]);
});

test('goods made anew stay on sale, and wait, as long as the server keeps their barcode for the ones that the office deleted', async () => {
  const old = there().all().find(({ barcode }) => barcode)!;
  const barcode = String(old.barcode);
  await download();
  there().remove(old);
  // Keeps the barcode occupied although the product itself is gone, so that creating new goods
  // under it is refused.
  const kept = control.shop().records('deleted_products').add({ barcode });
  await download();
  await service.createProduct(Product.create({ name: '新茶', price: 5, barcode }));
  await upload();
  // Downloading while the INSERT still waits must not take the new goods off sale as if they were
  // the deleted ones.
  await download();
  const here = () => database().query('SELECT product_name, retail_price FROM products WHERE barcode = ? AND status = 1', [barcode]);
  expect([await here(), await waiting()]).toMatchObject([[{ product_name: '新茶', retail_price: 5 }], [{ operation: 'INSERT', error_message: '条码在后台已被占用，可能属于已删除的商品' }]]);
  // Frees the barcode. The next upload then succeeds without the row being revived first.
  control.shop().records('deleted_products').remove(kept);
  await upload();
  await download();
  expect([await here(), await waiting(), there().find({ barcode })]).toMatchObject([[{ product_name: '新茶' }], [], { product_name: '新茶' }]);
});

test('a category that was renamed here, with goods from before and after, is the same one at the server', async () => {
  await download();
  const categories = control.shop().records('product_categories');
  const [before, { id, sortOrder }] = [categories.size, (await readCategories())[0]!];
  // Holds back the rename alone, so the goods queued before and after it meet a server that still
  // knows the old name.
  control.fail({ status: 503 }, { action: 'update-category' });
  await service.createProduct(Product.create({ name: '新茶', price: 5, barcode: '111', categoryId: id }));
  await saveGroup('category', { id: id!, name: '新名', sortOrder: sortOrder ?? 0, unitType: '普通' });
  await service.createProduct(Product.create({ name: '旧茶', price: 5, barcode: '112', categoryId: id }));
  // Also where the new name gets there late.
  await upload();
  control.heal();
  await upload();
  // The same number of categories as before: the new name has not created a second one.
  expect(categories.size).toBe(before);
  expect([categories.get(id), there().find({ barcode: '111' }), there().find({ barcode: '112' })]).toMatchObject([{ category_name: '新名' }, { category_id: id }, { category_id: id }]);
});
