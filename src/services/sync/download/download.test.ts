/*
 * Runs whole downloads against a demo server and checks the local database with SQL. A test edits
 * the server's records through there() and the till's rows and queue through database(), then
 * downloads and compares both sides. Many tests download once beforehand, so that the second
 * download meets rows it already knows. control.fail plants broken, delayed or made-up answers for
 * the requests that match, and upload sends the queue where a test needs the server's side to
 * follow. Each test starts from a shop opened by beforeEach.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Control } from '../../../../demo/control';
import { demoMerchant } from '../../../../demo/server';
import { download, openShop, upload } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import { Product } from '../../../models/product';
import { shared } from '../../../utils/registry';
import { deleteGroup, readGroups } from '../../products/categories-and-units';
import { deleteProduct } from '../../products/edit-product';
import { nameOffSale } from '../../products/product-lookups';
import { createProduct, updateProduct } from '../../products/save-product';
import { storePushed } from '../../push/store-pushed';
import { NetworkManager } from '../network-manager';
import { SyncManager } from '../sync-manager';
import { SyncQueueService } from '../sync-queue-service';
import { SyncRun } from '../sync-run';
import type { ServerRow } from './page-reader';

let control: Control;

beforeEach(async () => {
  control = await openShop();
});

/**
 * What the stock and barcode tests read from a server record. Rows are cast to it by way of never,
 * so the compiler does not check that the fields are there.
 */
interface Good {
  id: number;
  barcode: string;
  current_stock: number;
}

/**
 * Named like the column, so that rows can take it in shorthand.
 */
const merchant_id = Number(demoMerchant.merchantId);
/**
 * Asks control at each call, because beforeEach puts a new one in its place for every test.
 */
const there = (kind: Parameters<ReturnType<Control['shop']>['records']>[0]) => control.shop().records(kind);
const all = (sql: string, ...args: (string | number)[]) => database().query(sql, args);
const one = async (sql: string, ...args: (string | number)[]) => (await all(sql, ...args))[0];
/**
 * SQLite counts the rows that a connection has inserted, updated or deleted since it was opened.
 * An update that sets a value to what it already was counts as well, so the difference between two
 * calls shows needless writes too.
 */
const changes = async () => Number((await one('SELECT total_changes() AS count'))!.count);

test('the first download brings the shop, a second one writes nothing anew', async () => {
  expect(await download()).toEqual({ failed: [] });
  expect(await one('SELECT (SELECT COUNT(*) FROM products) AS products, (SELECT COUNT(*) FROM members) AS members, (SELECT COUNT(*) FROM employees) AS employees')).toEqual({
    products: there('products').size,
    members: there('members').size,
    employees: 2,
  });
  const before = await changes();
  // Each type that came has one row here. The second download may touch that row twice, once when
  // expectAll zeroes it and once when noteFetched sets it: 10 types would make 20 changes.
  const types = Number((await one('SELECT COUNT(*) AS count FROM sync_metadata'))!.count);
  expect(await download()).toEqual({ failed: [] });
  // Of each type only that it was asked for, and that it came.
  expect((await changes()) - before).toBe(2 * types);
});

test.each(['drop', 'html', 'cut-json', 'break-off', { status: 200, body: { success: true, data: { rows: 5 } } }] as const)('a page that cannot be read costs its type nothing: %o', async (fault) => {
  const products = there('products');
  // Makes the list long enough for a second page, which the fault below waits for.
  while (products.size < 700) products.add({ product_name: '新品', status: 1 });
  await download();
  const before = await all('SELECT * FROM products');
  // One of the first two records changes and the other goes. If the good first page were written
  // without the broken second, the comparison with the rows from before would show it.
  products.change(products.all()[0]!, { retail_price: 0.01 });
  products.remove(products.all()[1]!);
  // Leaves the first page whole, and also the requests to the same path that carry an action.
  control.fail(fault, { path: 'api/products.php', when: ({ query }) => query.page === '2' && !query.action });
  // Naming products alone also proves that the failure held up no other type.
  expect((await download()).failed.map(({ name }) => name)).toEqual(['products']);
  expect(await all('SELECT * FROM products')).toEqual(before);
});

test('where the pages of a list overlap, what it lacks is not taken for deleted', async () => {
  const products = there('products');
  while (products.size < 700) products.add({ product_name: '新品', status: 1 });
  await download();
  const list = products.all();
  // With a first page of 500, this second one brings records 495 to 499 again and lacks 695 to
  // 699. As 500 + 200 still adds up to the total of 700, counting rows does not reveal the gap.
  control.fail({ status: 200, body: { success: true, data: { products: list.slice(495, 695), total: 700 } } }, { path: 'api/products.php', when: ({ query }) => query.page === '2' && !query.action });
  expect(await download()).toEqual({ failed: [] });
  // Goods taken for deleted would keep their row with status 0, hence the condition.
  expect(await one('SELECT COUNT(*) AS count FROM products WHERE status = 1')).toEqual({ count: 700 });
});

test('what was changed here and not sent survives, and what the server changed arrives', async () => {
  await download();
  const [apple, pear] = there('products').all();
  const { id } = apple!;
  // The price is queued in the next step, the feature vector is not: it has to survive merely
  // because the server does not mention it.
  await database().update('products', { retail_price: 5, ai_feature_vector: '[1]' }, 'id = ?', [id]);
  await database().addToSyncQueue('products', id, 'UPDATE', { id, retail_price: 5 });
  // Moves the waiting task out of its first state; a change has to be protected in this one too.
  await database().execute('UPDATE sync_queue SET status = 3');
  // The server still lists the pear. Without the queued DELETE the download would have reason to
  // bring it back.
  await database().delete('products', 'id = ?', [pear!.id]);
  await database().addToSyncQueue('products', pear!.id, 'DELETE', { id: pear!.id });
  // The queued UPDATE names the price alone, so protection goes by field: name and stock arrive
  // from the server, while its price of 9 loses to the 5 from here.
  there('products').change(apple!, { product_name: '红富士', retail_price: 9, current_stock: 40 });
  await download();
  expect(await one('SELECT product_name, retail_price, current_stock, ai_feature_vector FROM products WHERE id = ?', id)).toEqual({
    product_name: '红富士',
    retail_price: 5,
    current_stock: 40,
    ai_feature_vector: '[1]',
  });
  expect(await all('SELECT id FROM products WHERE id = ?', pear!.id)).toEqual([]);
});

test('what the server says nothing of stays as it is; a new record gets what it needs', async () => {
  await download();
  const { id } = there('member_coupons').all()[0]!;
  // Gives the local coupon a status and title of its own, which the shortened server record below
  // leaves out.
  await database().update('member_coupons', { status: 'used', title: '老券' }, 'coupon_id = ?', [id]);
  for (const row of there('member_coupons').all()) there('member_coupons').remove(row);
  // Brought back with its ids and member only. Fields that are absent must not overwrite what is
  // here, so status and title stay.
  there('member_coupons').restore({ id, couponId: id, member_id: 3 });
  // This coupon is unknown here, so there is nothing to keep: the missing status becomes 'unused',
  // the null title 优惠券 and the missing member 0.
  there('member_coupons').restore({ id: 900, couponId: 900, coupon_code: 'X', title: null });
  const { id: unit } = there('product_units').add({ name: '扎', status: null });
  // Sent without a source_type, which the local row is expected to have all the same.
  const { id: detail } = there('balance_details').add({ member_id: 3, change_type: 'recharge', amount_type: 'principal', amount_change: 1, balance_before: 0, balance_after: 1 });
  await download();
  expect(await one('SELECT source_type FROM balance_details WHERE id = ?', detail)).toEqual({ source_type: '' });
  expect(await all('SELECT coupon_id, status, title, member_id FROM member_coupons ORDER BY coupon_id')).toEqual([
    { coupon_id: id, status: 'used', title: '老券', member_id: 3 },
    { coupon_id: 900, status: 'unused', title: '优惠券', member_id: 0 },
  ]);
  expect(await one('SELECT unit_name, status FROM product_units WHERE id = ?', unit)).toEqual({ unit_name: '扎', status: 1 });
});

test('each unsent movement of stock counts once', async () => {
  await download();
  const [{ id, current_stock, barcode }, { id: second }] = there('products').all() as never as [Good, Good];
  await database().insert('orders', { id: 5, order_no: 'A5', merchant_id, payment_status: 'paid', created_at: 1, sync_status: 0 });
  // The same sale of 1.5 is queued below as well. It stands in two places and may be deducted
  // once.
  await database().insert('order_items', { order_id: 5, product_id: id, barcode, quantity: 1.5 });
  await database().update('products', { master_product_barcode: barcode }, 'id = ?', [second]);
  // These 100 are in order_items but not in the queued order. They may change neither the stock of
  // the second product nor, through the barcode they share, that of the first.
  await database().insert('order_items', { order_id: 5, product_id: second, quantity: 100 });
  await database().addToSyncQueue('orders', 5, 'INSERT', { order_no: 'A5', items: [{ product_id: id, quantity: 1.5 }] });
  // The queue files this under record 991, which is not the product: the product has to be taken
  // from the data.
  await database().addToSyncQueue('products', 991, 'UPDATE', { id, barcode, stock_change_type: 'auto_unpack_in', stock_change_quantity: 12 });
  await database().addToSyncQueue('stock_changes', 1, 'INSERT', { product_id: id, barcode, change_quantity: 2 });
  await database().addToSyncQueue('refunds', 0, 'INSERT', { items: [{ product_id: id, quantity: 0.5 }] });
  const stock = async () => (await one('SELECT current_stock FROM products WHERE id = ?', id))!.current_stock;
  await download();
  // The four movements add up to +13, so a server stock of 20 would be shown as 33.
  expect(await stock()).toBeCloseTo(current_stock - 1.5 + 12 + 2 + 0.5, 6);
  expect(await one('SELECT current_stock FROM products WHERE id = ?', second)).toEqual({ current_stock: there('products').get(second)!.current_stock });
  // Now the server's own figure contains the movements. The total must stay the same, which fails
  // if a sent movement is still added on top.
  await upload();
  await download();
  expect(await stock()).toBeCloseTo(current_stock - 1.5 + 12 + 2 + 0.5, 6);
});

test('members who share a phone both stay, and the one made here becomes the one there', async () => {
  const phone = '13100000000';
  // Two server members with one phone: the phone alone must not merge them into one row.
  const [first, second] = [there('members').add({ member_no: 'M1', phone, status: 1, total_balance: 50 }), there('members').add({ member_no: 'M2', phone, status: 1 })];
  // The till's own member has the same phone but a number that the server does not know, and is
  // still waiting to be sent.
  const id = await database().insert('members', { merchant_id, member_no: 'M9', phone, status: 1 });
  await database().insert('balance_details', { merchant_id, member_id: id, change_type: 'x', amount_type: 'x', amount_change: 1, balance_before: 0, balance_after: 1, source_type: 'x' });
  await database().addToSyncQueue('members', id, 'INSERT', { id, phone, member_no: 'M9' });
  await database().execute("UPDATE sync_queue SET status = 3, sync_status = 'failed'");
  await download();
  // Two rows and not three: the local M9 has become the first of the server's members, with that
  // one's number and balance.
  expect(await all('SELECT id, member_no, total_balance FROM members WHERE phone = ? ORDER BY id', phone)).toEqual([
    { id: first.id, member_no: 'M1', total_balance: 50 },
    { id: second.id, member_no: 'M2', total_balance: 0 },
  ]);
  // What hung on the local member has to move along to the new id, or it would belong to nobody.
  expect(await all("SELECT member_id FROM balance_details WHERE change_type = 'x'")).toEqual([{ member_id: first.id }]);
  // The waiting INSERT is gone too; sent later, it would ask for a member who is there already.
  expect(await all('SELECT id FROM sync_queue')).toEqual([]);
});

test('a newcomer who gets the card of a deleted member gets nothing else of theirs', async () => {
  await download();
  const [former] = there('members').all() as [{ id: number; member_no: string }];
  // The order of the former member exists both as a row and as a queued task, and both carry the
  // member's id.
  await database().insert('orders', { order_no: 'A6', merchant_id, member_id: former.id, created_at: 1 });
  await database().addToSyncQueue('orders', 6, 'INSERT', { order_no: 'A6', member_id: former.id });
  there('members').remove(there('members').get(former.id)!);
  // The same card number under a new id. Were the two taken for one person by their card, the
  // order would pass to the newcomer.
  const { id } = there('members').add({ member_no: former.member_no, phone: '13100000088', status: 1 });
  await download();
  // The two tables are joined without a condition, which gives a single row because one such order
  // and one task exist. Both still name the former member, while the newcomer is there with their
  // own phone.
  expect(await all("SELECT orders.member_id, data ->> '$.member_id' AS queued, (SELECT phone FROM members WHERE id = ?) AS phone FROM orders, sync_queue WHERE orders.order_no = 'A6'", Number(id))).toEqual([
    { member_id: former.id, queued: former.id, phone: '13100000088' },
  ]);
});

test('what the server has deleted goes, unless something unsent speaks against it', async () => {
  await download();
  const [gone, recharged, edited] = there('members').all();
  for (const member of [gone!, recharged!, edited!]) there('members').remove(member);
  // Speaks for the second member from another table: an unsent recharge names them in its data,
  // not as the task's own record.
  await database().addToSyncQueue('member_recharge_records', 1, 'INSERT', { member_id: recharged!.id, recharge_amount: 5 });
  await database().addToSyncQueue('members', edited!.id, 'UPDATE', { id: edited!.id, tags: 'x' });
  await database().execute("UPDATE sync_queue SET status = 3, sync_status = 'failed'");
  const product = there('products').all()[0]!;
  there('products').remove(product);
  // Empties this list entirely, and here that is believed: the promotions are expected to be gone.
  // For the three kinds tested at the end it is not.
  for (const promotion of there('promotions').all()) there('promotions').remove(promotion);
  await download();
  // The first three members have the ids 1 to 3. Just the one without unsent work has gone.
  expect(await all('SELECT id FROM members WHERE id <= 3 ORDER BY id')).toEqual([{ id: recharged!.id }, { id: edited!.id }]);
  // Goods keep their row and go off sale, whereas members and promotions lose theirs.
  expect(await one('SELECT status FROM products WHERE id = ?', product.id)).toEqual({ status: 0 });
  expect(await all('SELECT id FROM promotions')).toEqual([]);

  // An empty list is rather that of a server in trouble.
  const left = () => one('SELECT (SELECT COUNT(*) FROM products WHERE status = 0) AS gone, (SELECT COUNT(*) FROM members) AS members, (SELECT COUNT(*) FROM member_levels) AS levels');
  const before = await left();
  for (const kind of ['products', 'members', 'member_levels'] as const) for (const kept of there(kind).all()) there(kind).remove(kept);
  await download();
  // The 1 is the product deleted above. It shows that the earlier deletion took effect, and the
  // comparison shows that the empty lists added none to it.
  expect([before!.gone, await left()]).toEqual([1, before]);
});

test('the barcode of a product that was deleted elsewhere is free again', async () => {
  await download();
  const old = there('products').all()[0]!;
  there('products').remove(old);
  // Takes the old goods off sale here, although their row still has the barcode.
  await download();
  const barcode = String(old.barcode);
  expect(await nameOffSale(barcode)).toBeNull();
  await createProduct(Product.create({ name: '新胶棒', price: 5, barcode }));
  // The server carries out the create, but the till never hears of it and still has the task in
  // its queue.
  control.fail('lose-answer', { action: 'create', times: 1 });
  await upload();
  // Brings the goods back under the server's id. The till has to recognise them as its own, or the
  // next upload would create them a second time.
  await download();
  await upload();
  expect(control.timesApplied('create')).toBe(1);
  const { id } = there('products').find({ barcode })!;
  // One row on sale, with the server's id: the local one was renumbered and not doubled.
  expect(await all('SELECT id FROM products WHERE barcode = ? AND status = 1', barcode)).toEqual([{ id }]);
});

test('a category that was deleted here is there again where the server has it all the same, or somebody else has made it anew', async () => {
  await download();
  const [{ id, category_name }] = there('product_categories').all() as [{ id: number; category_name: string }];
  // Answers the ids of all categories with that name, so a double would show as two entries.
  const shown = async () => (await readGroups('category')).filter(({ name }) => name === category_name).map((category) => category.id);
  await deleteGroup('category', id);
  await download();
  expect(await shown()).toEqual([]);
  // Drops the unsent deletion. With nothing left that speaks against the server's list, the
  // category returns under its old id.
  await new SyncQueueService().clearAllTasks();
  await download();
  expect(await shown()).toEqual([id]);
  await deleteGroup('category', id);
  await upload();
  // The same name under a new id, after the deletion has been sent. The deletion was meant for the
  // old record and must not hide this one.
  const anew = there('product_categories').add({ category_name, status: 1, sort_order: 0 });
  await download();
  expect(await shown()).toEqual([anew.id]);
});

test('the gifts of a recharge package follow the server, and keep their numbers', async () => {
  await download();
  const gifts = () => all('SELECT id, recharge_config_id AS package, quantity FROM member_recharge_gift_products ORDER BY id');
  // Each of the two gifts here belongs to a package of its own, so one package can be changed and
  // the other emptied.
  const [first, second] = await gifts();
  const change = (id: unknown, gift_products: unknown) => there('member_recharge_config').change(there('member_recharge_config').get(id)!, { gift_products });
  // The product stays the same and just the quantity changes, so the row has to be updated in
  // place and keep its id.
  change(first!.package, [{ product_id: there('member_recharge_config').get(first!.package)!.gift_products![0 as never]['product_id'], quantity: 2 }]);
  // An empty list is a statement, unlike a missing one: this package has no gifts any more.
  change(second!.package, []);
  // Some lists have a hole.
  control.fail({ status: 200, body: { success: true, data: { configs: [null, ...there('member_recharge_config').all()] } } }, { action: 'get_recharge_configs' });
  await download();
  // The second gift is gone and the first has its old number, which deleting and inserting anew
  // would not guarantee.
  expect(await gifts()).toEqual([{ ...first, quantity: 2 }]);
});

test('the use of a times card that names no day of its own has that of its record', async () => {
  const uses = there('times_card_consumption');
  // The record's own time steps in and is rewritten: '2026-03-01 09:30:00' is stored as
  // '2026-03-01T09:30:00.000'.
  const use = uses.change(uses.all()[0]!, { consumption_date: null, created_at: '2026-03-01 09:30:00' });
  await download();
  expect(await one('SELECT consumption_date FROM times_card_consumption WHERE id = ?', use.id)).toEqual({ consumption_date: '2026-03-01T09:30:00.000' });
});

test('a download that the till has left behind writes nothing into the next merchant', async () => {
  // Holds the answers back long enough for the merchant to change while requests are still under
  // way.
  control.fail({ delay: 100 }, { path: '.php' });
  const downloading = download();
  // The download may be rejected before the test gets to await it. This handler prevents an
  // unhandled rejection, and the expectation below still sees the error.
  downloading.catch(() => undefined);
  // Waits until a request for products is out, so that the switch really falls between question
  // and answer.
  await expect.poll(() => control.requests.filter(({ path }) => path.endsWith('products.php')).length).toBeGreaterThan(0);
  await database().switchToMerchant(777);
  await expect(downloading).rejects.toThrow('同步已中止');
  // Counts in the database of merchant 777. The fetched marks are included, as they too would be
  // written to the wrong shop.
  expect(await all('SELECT (SELECT COUNT(*) FROM products) + (SELECT COUNT(*) FROM members) + (SELECT COUNT(*) FROM sync_metadata) AS count')).toEqual([{ count: 0 }]);
  // The broken-off run must release the manager, or the next merchant could not sync.
  expect(shared(SyncManager).isBusy).toBe(false);
  // Being left behind is not a network failure and must not put the till offline.
  expect(shared(NetworkManager).isOnline).toBe(true);
});

test('a batch that was sold from does not fill up again', async () => {
  await download();
  // More than 3 remaining makes sure that the 2 set next is less than what the server says.
  const [batch] = await all('SELECT id, remaining_quantity FROM product_batches WHERE status = 1 AND remaining_quantity > 3 LIMIT 1');
  // Nothing is queued for this change, so the smaller quantity has to win by itself.
  await database().update('product_batches', { remaining_quantity: 2 }, 'id = ?', [batch!.id]);
  there('product_batches').change(there('product_batches').all().find(({ id }) => id === batch!.id)!, { supplier_name: '新供应商' });
  await download();
  // The batch was not skipped as a whole: the supplier's new name has arrived beside the kept
  // quantity.
  expect(await one('SELECT remaining_quantity, supplier_name FROM product_batches WHERE id = ?', Number(batch!.id))).toEqual({ remaining_quantity: 2, supplier_name: '新供应商' });
});

test('what the till writes while a download is on its way is newer than what came; goods that were only sold get their new price', async () => {
  await download();
  const [coupon] = there('coupons').all();
  const [, tea, nuts, figs] = there('products').all();
  // The same new price for all three: tea will be priced here, figs will only be sold, and nuts
  // stay untouched for comparison.
  for (const product of [tea!, nuts!, figs!]) there('products').change(product, { retail_price: 9 });
  control.fail({ delay: 300 }, { path: '.php' });
  const downloading = download();
  await expect.poll(() => control.requests.filter(({ path }) => path.endsWith('products.php')).length).toBeGreaterThan(3);
  // From here on the till writes while the delayed answers are on their way. None of it is queued,
  // so the download can know of it only by noticing the writes themselves.
  await database().update('coupons', { status: 'used' }, 'id = ?', [coupon!.id]);
  await database().update('products', { retail_price: 7 }, 'id = ?', [tea!.id]);
  // A sale touches the stock and the time stamp. It must protect the stock but not hold up the new
  // price.
  await database().update('products', { current_stock: -7, updated_at: 'now' }, 'id = ?', [figs!.id]);
  // Saved after the lists were asked for, so its absence from them does not mean that it was
  // deleted.
  await database().insert('products', { id: 5000, merchant_id, product_name: '服务器新品', status: 1 });
  await downloading;
  expect(await one('SELECT retail_price, current_stock FROM products WHERE id = ?', figs!.id)).toEqual({ retail_price: 9, current_stock: -7 });
  const shown = () => all('SELECT (SELECT status FROM coupons WHERE id = ?) AS coupon, (SELECT group_concat(retail_price) FROM products WHERE id IN (?, ?)) AS prices, (SELECT status FROM products WHERE id = 5000) AS saved', coupon!.id, tea!.id, nuts!.id);
  // Tea keeps the 7 set here and nuts take the 9. The decimals come from SQLite, which writes a
  // real number as text with its fraction.
  expect(await shown()).toEqual([{ coupon: 'used', prices: '7.0,9.0', saved: 1 }]);
  control.heal();
  await download();
  // This download began after those writes and none is queued, so the server's word holds again:
  // the coupon is unused, tea costs 9 and product 5000 is taken for deleted.
  expect(await shown()).toEqual([{ coupon: 'unused', prices: '9.0,9.0', saved: 0 }]);
});

test('a coupon that an order of this till has used stays used, whatever the server says', async () => {
  await download();
  const [{ id }] = there('coupons').all() as [{ id: number }];
  // No task is queued for this order. The row in orders, which names the coupon, has to be enough
  // to keep it used.
  await database().insert('orders', { id: 5, order_no: 'A5', merchant_id, payment_status: 'paid', coupon_id: id, created_at: 1, sync_status: 1 });
  await database().update('coupons', { status: 'used', order_id: 5 }, 'id = ?', [id]);
  await database().update('member_coupons', { status: 'used', used_order_id: 5 }, 'coupon_id = ?', [id]);
  // The use is noted in two tables, and both have to give the same answer.
  const states = () => all('SELECT coupon.status, mine.status AS mine FROM coupons coupon JOIN member_coupons mine ON coupon_id = id WHERE id = ?', id);
  await download();
  expect(await states()).toEqual([{ status: 'used', mine: 'used' }]);
  // Of another till's orders the server knows more.
  await database().delete('orders', 'id = 5');
  await download();
  // With the order gone, nothing here vouches for the use any longer, and both tables follow the
  // server.
  expect(await states()).toEqual([{ status: 'unused', mine: 'unused' }]);
});

test('a shop that has no points rules is in step all the same', async () => {
  await download();
  const rules = () => all('SELECT * FROM member_points_settings');
  const before = await rules();
  // A proper answer without any rules. It must neither count as a failed download nor clear the
  // row that is here.
  control.fail({ status: 200, body: { success: true, data: { config: null } } }, { action: 'get_points_config' });
  expect(await download()).toEqual({ failed: [] });
  expect(await rules()).toEqual(before);
});

test('the first member of a new level comes with it', async () => {
  await download();
  // Level and member are both new to the till in the next download. The member's level_id holds
  // only if the levels are saved before the members.
  const { id: level_id } = there('member_levels').add({ level_code: 'jade', level_name: '翡翠会员', discount_rate: 80, status: 1 });
  const { id } = there('members').add({ member_no: 'M7', phone: '13100000007', level_id, status: 1 });
  await download();
  expect(await one('SELECT level_id FROM members WHERE id = ?', id)).toEqual({ level_id });
});

test('a member gets the level that the server names by number or code, keeps the one here where it names none, else gets the usual one', async () => {
  // No case below expects this level, so a member matched to it by mistake would show.
  there('member_levels').add({ level_code: '', level_name: '员工价', discount_rate: 50, status: 1 });
  const levelOf = (code: string) => there('member_levels').find({ level_code: code })!.id;
  const [ordinary, silver, gold] = ['ordinary', 'silver', 'gold'].map(levelOf);
  // What the server sends, and the level that should come of it. A number beats a code, as silver
  // does in the last case, and a code that is not known counts like none.
  const cases: [object, unknown][] = [
    [{ level_id: null, member_level: '' }, ordinary],
    [{ level_id: null }, ordinary],
    [{}, ordinary],
    [{ member_level: 'gold' }, gold],
    [{ member_level: 'unknown' }, ordinary],
    [{ level_id: silver, member_level: 'gold' }, silver],
  ];
  const members = cases.map(([sent], index) => there('members').add({ member_no: `L${index}`, phone: `1310000010${index}`, status: 1, ...sent }));
  await download();
  // The underscore stands for one character, so this finds L0 to L5 in the order of the cases.
  const levels = async () => (await all("SELECT level_id FROM members WHERE member_no LIKE 'L_' ORDER BY member_no")).map(({ level_id: level }) => level);
  expect(await levels()).toEqual(cases.map(([, level]) => level));
  // Puts two members on silver here. Member 2, for whom the server names no level, has to keep it;
  // member 3, whom it calls gold, has to go back.
  await database().update('members', { level_id: silver! }, 'id IN (?, ?)', [members[2]!.id, members[3]!.id]);
  await download();
  expect((await levels()).slice(2, 4)).toEqual([silver, gold]);
});

test('of two loose goods that two tills gave one code, the later gets another, with all that was done to it', async () => {
  await download();
  const id = await database().insert('products', { merchant_id, product_name: '散装瓜子', barcode: '02000', plu_code: '2000', product_type: 'weight', current_stock: 4, status: 1 });
  const sold = { product_id: id, barcode: '02000', quantity: 1 };
  // Drops each POST until heal, so that the three tasks queued below are still unsent when the
  // download meets the other goods.
  control.fail('drop', { path: '.php', when: ({ method }) => method === 'POST' });
  await database().addToSyncQueue('products', id, 'INSERT', { id, product_name: '散装瓜子', barcode: '02000', plu_code: '2000', current_stock: 4 });
  // The sale names the goods by id and by the barcode that is about to change, so the task has to
  // be corrected as well.
  await database().addToSyncQueue('orders', 5, 'INSERT', { order_no: 'A5', items: [sold] });
  // Bagged goods point to the loose ones by barcode. This link has to move along with the new
  // code.
  const bagged = { product_name: '袋装瓜子', barcode: '6901', master_product_barcode: '02000', status: 1 };
  const bag = await database().insert('products', { merchant_id, ...bagged });
  await database().addToSyncQueue('products', bag, 'INSERT', { id: bag, ...bagged });
  // Another till's goods are already on the server with the same code, which makes those made here
  // the later ones.
  const other = there('products').add({ product_name: '散装核桃', barcode: '02000', plu_code: '2000', current_stock: 9, status: 1 });
  there('products').add({ product_name: '袋装核桃', barcode: '6902', master_product_barcode: '02000', status: 1 });
  await download();
  const loose = () => all("SELECT product_name, barcode, plu_code, current_stock FROM products WHERE product_name LIKE '散装%' AND barcode LIKE '02%' ORDER BY barcode");
  const both = [{ product_name: '散装核桃', barcode: '02000', plu_code: '2000', current_stock: 9 }, { product_name: '散装瓜子', barcode: '02001', plu_code: '2001', current_stock: 4 }];
  // The server's goods keep 02000, and the local ones move on to 02001 with the matching plu_code.
  // Their stock of 4 is unharmed.
  expect(await loose()).toEqual(both);
  control.heal();
  await upload();
  // A sale sent with the old barcode would have been taken from these goods and left 8.
  expect(there('products').get(other.id)).toMatchObject({ current_stock: 9 });
  // Created with 4 and then sold from once, which makes 3.
  expect(there('products').find({ barcode: '02001' })).toMatchObject({ product_name: '散装瓜子', plu_code: '2001', current_stock: 3 });
  // Each bag still leads to its own loose goods: 6901 has followed to the new code, 6902 stays
  // with the old.
  const masters = ['6901', '6902'].map((barcode) => there('products').find({ barcode })!.master_product_barcode);
  expect(masters).toEqual(['02001', '02000']);
});

test('the later of two gets another code as well when the server has taken both', async () => {
  await download();
  // Added first, so it has the lower id and counts as the earlier of the two, although it gets its
  // code last.
  const other = there('products').add({ product_name: '散装核桃', status: 1 });
  const own = { merchant_id, product_name: '散装瓜子', barcode: '02000', plu_code: '2000', status: 1 };
  const id = await database().insert('products', own);
  await database().addToSyncQueue('products', id, 'INSERT', { id, ...own });
  await upload();
  // Now two server records have one code. Nothing waits in the queue that could mark one of them
  // as local, so the ids must decide.
  there('products').change(other, { barcode: '02000', plu_code: '2000' });
  await download();
  // The new code is given out here, and this second upload takes it to the server.
  await upload();
  expect(there('products').all().filter(({ product_name: name }) => ['散装核桃', '散装瓜子'].includes(String(name)))).toMatchObject([{ id: other.id, barcode: '02000' }, { id: other.id + 1, barcode: '02001', plu_code: '2001' }]);
});

test('goods that another till has begun to weigh are weighed here too', async () => {
  await download();
  const { id } = there('products').find({ product_type: 'normal' })!;
  // Sets the local flag against weighing. The server sends a product_type and no such flag, so the
  // flag has to be derived anew from the type.
  await database().update('products', { is_weighed: 0 }, 'id = ?', [id]);
  there('products').change(there('products').get(id)!, { product_type: 'weight', unit: '千克' });
  await download();
  expect(await one('SELECT is_weighed, product_type FROM products WHERE id = ?', id)).toEqual({ is_weighed: 1, product_type: 'weight' });
});

test('a list that calls weighed goods 件 leaves them their unit; all else follows it', async () => {
  // Each case starts from weighed goods in 斤. 件 counts pieces and does not suit them, so it is
  // ignored just like null; 公斤 is a weight and is taken over, and so is 件 once the goods are no
  // longer weighed.
  const cases: [Record<string, unknown>, string][] = [
    [{ unit: '件' }, '斤'],
    [{ unit: null }, '斤'],
    [{ unit: '公斤' }, '公斤'],
    [{ unit: '件', product_type: 'normal' }, '件'],
  ];
  const goods = cases.map(() => there('products').add({ product_name: '散装苹果', product_type: 'weight', unit: '斤', status: 1 }));
  await download();
  cases.forEach(([sent], index) => there('products').change(goods[index]!, sent));
  await download();
  // The goods were added in the order of the cases, so sorting by id lines the two lists up.
  expect((await all("SELECT unit FROM products WHERE product_name = '散装苹果' ORDER BY id")).map(({ unit }) => unit)).toEqual(cases.map(([, unit]) => unit));
});

test('goods are found by their first letters, also where the server sends none; letters that the till has for their name stay', async () => {
  const { id } = there('products').add({ barcode: '770', product_name: '进口梨', retail_price: 5, status: 1, mnemonic_code: '' });
  const letters = async () => (await one('SELECT mnemonic_code AS letters FROM products WHERE id = ?', id))!.letters;
  await download();
  // The initials of jin, kou and li, worked out here from the name.
  expect(await letters()).toBe('JKL');
  // Other letters for the same name, which a download must not work out over again.
  await database().execute("UPDATE products SET mnemonic_code = 'LI' WHERE id = ?", [id]);
  await download();
  expect(await letters()).toBe('LI');
  // The letters kept so far belonged to the old name. With tao in place of li they are made anew,
  // and 'LI' gives way to JKT.
  there('products').change(there('products').get(id)!, { product_name: '进口桃' });
  await download();
  expect(await letters()).toBe('JKT');
});

test('goods that were deleted by mistake are on sale again once they are back, though their list names no status', async () => {
  await download();
  const product = there('products').all()[0]!;
  const status = async () => (await one('SELECT status FROM products WHERE id = ?', product.id))!.status;
  there('products').remove(product);
  await download();
  expect(await status()).toBe(0);
  // Laid over the copy, undefined takes the status out of the record. A missing field otherwise
  // leaves the local value alone, which here would keep the goods at 0 for good.
  there('products').restore({ ...product, status: undefined });
  await download();
  expect(await status()).toBe(1);
});

test('second codes follow their goods to the barcode that the office gives them, unless other goods have the old one', async () => {
  const [apple, pear, plum] = there('products').all() as never as [Good, Good, Good];
  // Two second codes, 6900 for the apple and 6901 for the pear, each linked by the barcode that
  // its goods have at this time.
  const codes = [apple, pear].map(({ barcode }, index) => there('products').add({ product_name: '二维码', barcode: `690${index}`, master_product_barcode: barcode, status: 1 }));
  await download();
  there('products').change(there('products').get(apple.id)!, { barcode: '6911' });
  there('products').change(there('products').get(pear.id)!, { barcode: '6912' });
  // The plum takes over the pear's old barcode. The link of 6901 therefore still leads to goods,
  // and is left as it is.
  there('products').change(there('products').get(plum.id)!, { barcode: pear.barcode });
  await download();
  const masters = ['6911', pear.barcode];
  expect((await all("SELECT master_product_barcode AS master FROM products WHERE product_name = '二维码' ORDER BY id")).map(({ master }) => master)).toEqual(masters);
  // The server was told of the new barcodes only, so the corrected links have to reach it from
  // here.
  await upload();
  expect(codes.map(({ id }) => there('products').get(id)!.master_product_barcode)).toEqual(masters);
});

test.each(['a download', 'a push'])('second codes stay with their goods where nobody has the barcode that %s links them to', async (way) => {
  const products = there('products');
  const [apple, pear] = products.all() as never as [Good, Good];
  const { id } = products.add({ product_name: '二维码', barcode: '6900', master_product_barcode: apple.barcode, status: 1 });
  await download();
  const run = SyncRun.forCurrentMerchant()!;
  await run.begin();
  // A push stores just the rows it is told. A download takes no notice of them and reads the
  // lists, where the same changes stand.
  const bring = (...told: ServerRow[]) => (way === 'a push' ? storePushed(run, 'products', () => told) : download());
  const master = async () => (await one('SELECT master_product_barcode AS master FROM products WHERE id = ?', id))!.master;
  // Another till has deleted the pears, and given their barcode to the apples: the server took the link alone.
  products.remove(products.get(pear.id)!);
  // A download finds out by itself that the pears are gone. A push is told of the second code
  // alone, so their deletion is written in here beforehand.
  if (way === 'a push') await database().update('products', { status: 0, is_absent: 1 }, 'id = ?', [pear.id]);
  await bring(products.change(products.get(id)!, { master_product_barcode: pear.barcode }));
  // The pear's barcode has no goods on sale behind it, so following the link would cut the second
  // code off from the apples.
  expect(await master()).toBe(apple.barcode);
  // One that is new can be told before the goods that it names.
  await bring(products.change(products.get(apple.id)!, { small_package_barcode: 'S1' }));
  expect(await one('SELECT small_package_barcode AS small FROM products WHERE id = ?', apple.id)).toEqual({ small: 'S1' });

  // Puts many records between the second code and the goods that it is about to name, so that they
  // are far apart in the list.
  while (products.size < 300) products.add({ product_name: '新品', status: 1 });
  // The pushed rows also name the second code before its new goods. Whether the link leads
  // anywhere can be judged only with both at hand.
  await bring(products.get(id)!, products.add({ product_name: '新梨', barcode: pear.barcode, status: 1 }));
  expect(await master()).toBe(pear.barcode);
});

// In each case a name for the new goods and the price they should end with. Other goods keep the
// office's 99; for the same goods, where null stands for the old name, the 0.5 set here carries
// over.
test.each([
  ['other goods', '礼盒', 99],
  ['the same goods, made anew', null, 0.5],
])('a price changed here of goods that the office has deleted, and %s with their barcode', async (_, name, price) => {
  await download();
  const old = there('products').all()[0]!;
  const before = Product.fromJson((await one('SELECT * FROM products WHERE id = ?', old.id))!);
  await updateProduct({ ...before, price: 0.5 }, before);
  there('products').remove(old);
  // The id is new and the barcode is the old one in both cases, so the name is what tells the two
  // apart.
  const { id } = there('products').add({ product_name: name ?? old.product_name, barcode: old.barcode, retail_price: 99, status: 1 });
  await upload();
  await download();
  expect(await one('SELECT retail_price FROM products WHERE id = ?', id)).toEqual({ retail_price: price });
  await upload();
  // The carried price has to reach the server too, and the other goods must not be given it there.
  expect(there('products').get(id)!.retail_price).toBe(price);

  // The old ones are restored after all: nothing that is meant for them reaches the others.
  expect(database().currentId('products', old.id)).toBe(id);
  // The old goods return under another barcode and are a record of their own again. The old number
  // must then stand for itself, and its row in renumbered_records has to go.
  there('products').restore({ ...old, barcode: '6999' });
  await download();
  expect([database().currentId('products', old.id), await all('SELECT new_id FROM renumbered_records WHERE old_id = ?', old.id)]).toEqual([old.id, []]);
});

// The number says how often the upload is tried before the download: once, or six times, by which
// the refusals have been repeated.
test.each([
  ['its next list', 1],
  ['a later list', 6],
  ['its answer', 6],
])('goods that the server would not delete, and that were made anew, stay as they were made: known by %s', async (way, times) => {
  const { id, barcode } = there('products').all()[0] as never as Good;
  // Gives the old goods a price that the new ones lack, to show whether anything of the old is
  // left over.
  there('products').change(there('products').get(id)!, { member_price: 1 });
  await download();
  await deleteProduct(id);
  // To the till these are new goods under an id of its own, while the server still has the barcode
  // under the old one.
  await createProduct(Product.create({ name: '新名', price: 5, barcode, stock: 3 }));
  control.fail({ status: 200, body: { success: false, message: '商品有库存，不能删除' } }, { action: 'delete' });
  // This refusal names the id that holds the barcode, from which the till can learn which goods
  // its own are.
  if (way === 'its answer') control.fail({ status: 200, body: { success: false, message: '条码已存在', data: { id } } }, { action: 'create' });
  for (let time = 0; time < times; time++) await upload();
  await download();
  control.heal();
  await upload();
  // One record with the old id and the new contents. The member price of 1 is gone, and the stock
  // is the 3 entered here.
  const anew = { id, product_name: '新名', retail_price: 5, member_price: null, current_stock: 3 };
  expect(there('products').get(id)).toMatchObject(anew);
  expect(await all('SELECT id, product_name, retail_price, member_price, current_stock FROM products WHERE barcode = ?', barcode)).toEqual([anew]);
  // Neither the refused deletion nor the creation is left over to be tried again.
  expect(await all('SELECT id FROM sync_queue')).toEqual([]);
});

test('a refused change of goods that are gone here as well does not wait for good', async () => {
  await download();
  const { id } = there('products').all()[0]!;
  there('products').remove(there('products').get(id)!);
  await database().addToSyncQueue('products', id, 'UPDATE', { id, retail_price: 1 });
  // As a push deletes them.
  await database().delete('products', 'id = ?', [id]);
  // Uploading alone does not settle the task: after five tries it is still there.
  for (let time = 0; time < 5; time++) await upload();
  expect(await all('SELECT id FROM sync_queue')).toHaveLength(1);
  // The download finds the goods neither in the list nor here, so the change has nothing left to
  // apply to and is dropped.
  await download();
  expect(await all('SELECT id FROM sync_queue')).toEqual([]);
});

test('a member whom the office has disabled and enabled again is enabled, though this till has written their row since', async () => {
  await download();
  const { id } = there('members').find({ status: 1 })!;
  // Sets the status on the server, downloads, and answers the status that the till then has.
  const enable = async (status: number) => {
    there('members').change(there('members').get(id)!, { status });
    await download();
    // Dates the local row a minute ahead, so that it looks newer than the server's next change.
    // Comparing times alone would then ignore that change.
    await database().update('members', { updated_at: Math.floor(Date.now() / 1000) + 60 }, 'id = ?', [id]);
    return (await one('SELECT status FROM members WHERE id = ?', id))!.status;
  };
  // The elements are evaluated in order: first the member is disabled, then enabled over a row
  // that the first call has dated ahead.
  expect([await enable(0), await enable(1)]).toEqual([0, 1]);
});
