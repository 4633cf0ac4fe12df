/*
 * Drives the upload from the till's queue to the demo server behind `control`, and checks both
 * ends. A test queues changes, sets faults with `control.fail`, calls `upload()` as often as the
 * case needs, and then compares the server's records with the rows that still wait. Failures are
 * counted in the rows from one upload to the next, so the number of uploads and the place of each
 * `heal()` are part of the case. What a test queues after an upload meets rows that may have been
 * sent already, which decides whether it can join them or has to wait.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Control } from '../../../../demo/control';
import { download, openShop, upload } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import type { QueuedTable, SyncOperation } from '../../../models/sync-task';
import { platform } from '../../../platform';
import { shared } from '../../../utils/registry';
import { reuploadOrdersByDateRange } from '../../orders/reupload';
import { DataSyncService } from '../data-sync-service';
import { SyncManager } from '../sync-manager';
import { SyncQueueService } from '../sync-queue-service';

/**
 * Set anew before each test; the helpers below read it when they are called, so none of them holds
 * on to the shop of an earlier test.
 */
let control: Control;

beforeEach(async () => {
  control = await openShop();
});

/**
 * An `id` in the data wins over the record's number, as it is spread last: `queue('products', 77,
 * 'UPDATE', { id: 1, … })` makes a row of record 77 whose data speaks of product 1.
 */
const queue = (table: QueuedTable, id: number, operation: SyncOperation, data: object) => database().addToSyncQueue(table, id, operation, { id, ...data });
/**
 * Asks for no status, so a row that rests after its five failures is listed too; an empty list
 * means that the till has nothing left to send.
 */
const waiting = () => database().query('SELECT table_name, record_id, status, retry_count, error_message FROM sync_queue ORDER BY id');
const one = async (sql: string, ...args: (string | number)[]) => (await database().query(sql, args))[0];
/**
 * Read from the server on each call: a balance taken before an upload can be compared with a
 * second call after it.
 */
const member = () => control.shop().records('members').all()[0] as { id: number; member_no: string; phone: string; total_balance: number };
/**
 * With the usual 200 it is the body alone that says no. A test passes another status where that
 * has to decide, as a 404 or a 503.
 */
const refusal = (message: string, status = 200) => ({ status, body: { success: false, message } });
const sold = { order_no: 'A1', final_amount: 7, items: [{ product_id: 1, quantity: 2 }] };

// Each later attempt bears the key of the first, because `takeUp` keeps the time of the first
// attempt and `send` builds the key from it. That is how the server can tell a repetition from a
// second recharge, refund or sale.
test('money and stock move once, however often the answer is lost', async () => {
  const { id, member_no, phone, total_balance } = member();
  const tell = vi.spyOn(control.push, 'tell');
  // The till needs its own row of the member: `dataOf` takes the phone and the card from there for
  // the recharge below.
  await database().insert('members', { id, merchant_id: 100001, member_no, phone });
  const stock = Number(control.shop().records('products').get(1)!.current_stock);
  await database().addToSyncQueue('member_recharge_records', 5, 'INSERT', { member_id: id, recharge_amount: 100 });
  await database().addToSyncQueue('refunds', 0, 'INSERT', { items: [{ product_id: 1, quantity: 3 }] });
  await queue('products', 77, 'UPDATE', { id: 1, stock_change_type: 'auto_unpack', stock_change_quantity: -10 });
  await database().addToSyncQueue('orders', 9, 'INSERT', sold);
  await queue('products', 88, 'INSERT', { product_name: '砖茶', retail_price: 20 });
  // Four faults leave a row with at most four failures, one short of `failuresAtMost`, so the
  // upload after the loop still takes it up. A fifth fault here would put the rows to rest.
  for (const fault of ['lose-answer', { status: 503 }, 'cut-json', 'break-off'] as const) {
    control.fail(fault, { path: 'api/members.php' });
    control.fail(fault, { path: 'api/orders.php' });
    control.fail(fault, { path: 'api/products.php' });
    await upload();
    // Not one of the five may leave the queue while its answer is missing, even where the server
    // has done the work; the fault is given as the message to show which round broke.
    expect(await waiting(), JSON.stringify(fault)).toHaveLength(5);
    control.heal();
  }
  await upload();
  expect(await waiting()).toEqual([]);
  expect(member().total_balance).toBe(total_balance + 100);
  // The refund brings 3 back, the unpacking takes 10 and the sale takes 2, so the stock ends 9
  // lower, however many times each was sent.
  expect(control.shop().records('products').get(1)!.current_stock).toBeCloseTo(stock + 3 - 10 - 2, 6);
  expect(control.timesApplied('create', { name: '砖茶' })).toBe(1);
  // The other tills hear of each movement.
  expect(tell.mock.calls.filter(([event]) => event === 'products:updated')).toHaveLength(3);
});

// A 500 leaves open whether the work was done. What moves stock or adds a record therefore stays
// as it was sent, while a plain update counts as refused and may be joined by a later change.
test.each([
  ['why', '{"success":false,"message":"系统错误"}'],
  ['nothing more', ''],
])('what the server has done is done once, though it says that it failed, and %s; what it has not done can be corrected', async (_, said) => {
  const products = control.shop().records('products');
  const [stock, size] = [Number(products.get(1)!.current_stock), products.size];
  const request = platform.http.request.bind(platform.http);
  // The request does reach the server and is carried out; only the answer to a POST is then
  // replaced by a 500. The till can't tell this from a server that did nothing.
  platform.http.request = async (sent) => {
    const answer = await request(sent);
    return sent.method === 'POST' ? { ...answer, status: 500, body: new TextEncoder().encode(said) } : answer;
  };
  await queue('products', 77, 'UPDATE', { id: 1, stock_change_type: 'auto_unpack', stock_change_quantity: -10 });
  await queue('products', 88, 'INSERT', { product_name: '砖茶' });
  await upload();
  platform.http.request = request;
  // From here on the 500 is meant: the server does nothing for this name. Both the new product and
  // the change of product 2 carry it.
  control.fail({ status: 500, body: said }, { when: ({ body }) => body.name === '太长的名字' });
  const id = await database().insert('products', { merchant_id: 100001, product_name: '太长的名字' });
  await queue('products', id, 'INSERT', { product_name: '太长的名字' });
  await queue('products', 2, 'UPDATE', { product_name: '太长的名字' });
  // The first round settles the two rows from before, whose work was done already, and fails at
  // the long name; the second makes the new product a repetition that was answered, which
  // `noteLastWord` marks at once.
  for (let attempt = 0; attempt < 2; attempt++) await upload();
  expect([products.get(1)!.current_stock, products.size]).toEqual([stock - 10, size + 1]);
  // For product 2 the correction can take the place of the refused change. For the new product it
  // has to wait, as the server may have that under the long name.
  for (const record of [id, 2]) await queue('products', record, 'UPDATE', { product_name: '名字' });
  await upload();
  expect(products.get(2)!.product_name).toBe('名字');
  // The list that is fetched here lacks the new product, which settles the doubt; only then can
  // the next upload send it under the corrected name.
  await download();
  await upload();
  expect([products.all().at(-1)!.product_name, await waiting()]).toEqual(['名字', []]);

  // What it can't delete is here again once the cashier gives that up.
  await database().delete('products', 'id = 3');
  await queue('products', 3, 'DELETE', {});
  control.fail({ status: 500, body: said }, { action: 'delete' });
  await upload();
  // Clearing the queue gives the deletion up. With no row left that speaks for it, the download
  // brings product 3 back from the server.
  await new SyncQueueService().clearAllTasks();
  await download();
  expect(await one('SELECT id FROM products WHERE id = 3')).toEqual({ id: 3 });
});

// `takeUp` marks the row before it is sent, and a marked row is left as it is. Were the second
// price written into it, the end of the first sending would delete both.
test('a change that comes while its record is being sent stays, and follows', async () => {
  await queue('products', 1, 'UPDATE', { retail_price: 5 });
  control.fail({ delay: 150 }, { action: 'update', times: 1 });
  const sending = upload();
  // The second change must come while the first is under way: the delay of 150 ms holds the answer
  // back, and the poll waits until the request has been seen.
  await expect.poll(() => control.requests.filter(({ action }) => action === 'update')).toHaveLength(1);
  await queue('products', 1, 'UPDATE', { retail_price: 6 });
  await sending;
  await upload();
  expect(control.shop().records('products').get(1)).toMatchObject({ retail_price: 6 });
  // Two requests with 5 and then 6 show that the first went out as it was queued and that the
  // second had a row of its own.
  expect(control.requests.filter(({ action }) => action === 'update').map(({ body }) => body.retail_price)).toEqual([5, 6]);
});

test('a change that comes while another is being refused goes with it', async () => {
  let deletion: Promise<number> | undefined;
  await queue('suppliers', 5, 'INSERT', { supplier_name: '新疆果业' });
  // The condition queues the deletion as a side effect, at the moment when the server has the
  // request and the till has no answer. A promise is truthy, so the refusal applies as well.
  control.fail(refusal('没有权限'), { action: 'saveSupplier', when: () => !!(deletion = queue('suppliers', 5, 'DELETE', {})) });
  await upload();
  expect(await deletion).toBeGreaterThan(0);
  // The refusal takes the mark off the row and joins it with the deletion in one transaction. A
  // record that the server never had and that is deleted here leaves nothing to send.
  expect(await waiting()).toEqual([]);
});

// The product is named in three places: a line of a stored order, the queued data of a sale, and a
// list inside the queued data of a card. Each has to follow when the number changes.
test('a new record takes over its number on the server, everywhere', async () => {
  const id = await database().insert('products', { merchant_id: 100001, product_name: '砖茶', barcode: '6999' });
  await queue('products', id, 'INSERT', { product_name: '砖茶', barcode: '6999' });
  await database().insert('order_items', { order_id: 1, product_id: id, product_name: '砖茶', quantity: 1 });
  await database().addToSyncQueue('orders', 9, 'INSERT', { ...sold, items: [{ product_id: id, quantity: 1 }] });
  // The list is a JSON text within the JSON of the row, so the number sits one level deeper than
  // in the sale; the server gets it as `applicable_product_ids`.
  await queue('member_times_card_config', 4, 'INSERT', { card_name: '茶卡', applicable_products: JSON.stringify([{ id, quantity: 1 }]) });
  // The sale and the card fail while the product gets through, so they are still queued when its
  // number changes and go out with it in the second upload.
  control.fail({ status: 503 }, { path: 'orders.php' });
  control.fail({ status: 503 }, { path: 'members.php' });
  await upload();
  control.heal();
  await upload();
  const serverId = control.shop().records('products').find({ barcode: '6999' })!.id;
  // Were the two numbers equal, the checks below would pass without anything having been
  // renumbered.
  expect(serverId).not.toBe(id);
  expect(await one('SELECT product_name FROM products WHERE id = ?', serverId)).toEqual({ product_name: '砖茶' });
  expect(await one('SELECT product_id FROM order_items')).toEqual({ product_id: serverId });
  expect(control.shop().records('orders').find({ order_no: 'A1' })!.items).toEqual([{ product_id: serverId, quantity: 1 }]);
  expect(control.shop().records('member_times_card_config').find({ card_name: '茶卡' })).toMatchObject({ applicable_product_ids: [serverId] });
});

// The server may have the product since the first attempt, but the till doesn't know by which
// number. A refund that goes out now would name goods that the server can't find.
test('what names a new record waits until the number that it has there is known', async () => {
  const walnuts = { product_name: '核桃', barcode: '6901234500011', current_stock: 10 };
  const id = await database().insert('products', { merchant_id: 100001, ...walnuts });
  await queue('products', id, 'INSERT', walnuts);
  control.fail('lose-answer', { action: 'create', times: 1 });
  await upload();
  // The till's own stock has the 2 that came back already, while the queued product still says 10:
  // it was sent before the refund, and must not change any more.
  await database().update('products', { current_stock: 12 }, 'id = ?', [id]);
  await database().addToSyncQueue('refunds', 0, 'INSERT', { items: [{ product_id: id, quantity: 2 }] });
  control.fail('lose-answer', { action: 'create', times: 1 });
  await upload();
  // The second lost answer keeps the number unknown, so `takeUp` holds the refund and takes its
  // mark off again; no request for it may have been made.
  expect(control.requests.some(({ action }) => action === 'refund')).toBe(false);
  await upload();
  // The product arrives with 10 and the refund adds 2. Had the product gone with today's 12, the
  // refund would have made it 14.
  expect(control.shop().records('products').all().at(-1)).toMatchObject({ product_name: '核桃', current_stock: 12 });
});

// Without the key of a repetition, the till has to find out for itself whether its first attempt
// got through, before it adds the record again.
test.each([
  ['member_recharge_config', { name: '新的', recharge_amount: 100 }],
  ['member_times_card_config', { card_name: '新的', total_times: 5, sale_price: 50 }],
  ['coupon_templates', { template_name: '新的', coupon_type: 'cash', discount_value: 5, total_quantity: 9 }],
  ['wholesalers', { wholesaler_name: '新的' }],
  ['suppliers', { supplier_name: '新的' }],
  ['products', { product_name: '新的' }],
] as const)('a new record is there once, though the server does not heed that a request comes again: %s', async (table, record) => {
  const request = platform.http.request.bind(platform.http);
  // Drops the key, in whatever case it is written, before the request goes out: the server sees a
  // repetition as a new request.
  platform.http.request = ({ headers, ...sent }) => request({ ...sent, headers: Object.fromEntries(Object.entries(headers ?? {}).filter(([name]) => !/^idempotency-key$/i.test(name))) });
  const id = await database().insert(table, { merchant_id: 100001, ...record });
  await queue(table, id, 'INSERT', record);
  control.fail('lose-answer', { when: ({ method }) => method === 'POST', times: 1 });
  for (let attempt = 0; attempt < 2; attempt++) await upload();
  // The name stands under another key in each of these tables, so the record is found by its value
  // in any field.
  const there = control.shop().records(table).all().filter((row) => Object.values(row).includes('新的'));
  // Compares the numbers on both sides: one record at the server, and the till's only row under
  // the same number.
  expect([await waiting(), there.map((row) => row.id)]).toEqual([[], (await database().query(`SELECT id FROM ${table}`)).map((row) => row.id)]);
});

// The refusal in the second round says nothing of the first, which was carried out. If it counted
// as undone, the row would get a new time and with it a new key, and the stock would go down by
// 20.
test('a refusal after a lost answer is none: all is there once, with its latest change', async () => {
  const [products, suppliers] = [control.shop().records('products'), control.shop().records('suppliers')];
  const stock = Number(products.get(1)!.current_stock);
  await queue('suppliers', 5, 'INSERT', { supplier_name: '新疆果业' });
  await queue('products', 77, 'UPDATE', { id: 1, stock_change_type: 'auto_unpack', stock_change_quantity: -10 });
  const card = await database().insert('members', { merchant_id: 100001, member_no: 'M9', member_name: '旧名' });
  await queue('members', card, 'INSERT', { member_no: 'M9', member_name: '旧名' });
  control.fail('lose-answer', { path: '.php' });
  await upload();
  // The new name can't be written into the queued member, which was sent already. It gets its own
  // row, and that is held until the earlier one is settled.
  await queue('members', card, 'UPDATE', { member_name: '新名' });
  control.heal();
  control.fail(refusal('系统繁忙'), { path: '.php' });
  await upload();
  control.heal();
  await upload();
  expect(await waiting()).toEqual([]);
  expect(suppliers.all().filter(({ supplier_name: name }) => name === '新疆果业')).toHaveLength(1);
  expect(products.get(1)!.current_stock).toBe(stock - 10);
  expect(control.shop().records('members').find({ member_no: 'M9' })).toMatchObject({ member_name: '新名' });
});

// A row with an open answer holds up the later changes of its record. A plain price does no harm
// when it is set twice, so its fifth failure, if the server has said no, counts as undone.
test('a change that was refused for good after a lost answer does not hold up the ones that follow it', async () => {
  await queue('products', 1, 'UPDATE', { retail_price: -5 });
  control.fail('lose-answer', { action: 'update', times: 1 });
  await upload();
  control.fail(refusal('价格不能为负'), { action: 'update', when: ({ body }) => Number(body.retail_price) < 0 });
  // The lost answer was the first failure; these four bring the count to 5, and only the last of
  // them lets go of the row.
  for (let attempt = 0; attempt < 4; attempt++) await upload();
  await queue('products', 1, 'UPDATE', { retail_price: 5 });
  await upload();
  expect([await waiting(), control.shop().records('products').get(1)!.retail_price]).toEqual([[], 5]);
});

// An addition is never taken for undone by the count alone, because it might be there twice in the
// end. What settles it is the server's list, after a refusal that came to a repetition.
test('a new record that was refused after a lost answer can be put right, once the server’s list shows that it is not there', async () => {
  const id = await database().insert('products', { merchant_id: 100001, product_name: '', barcode: '6999' });
  await queue('products', id, 'INSERT', { product_name: '', barcode: '6999' });
  control.fail('drop', { action: 'create', times: 1 });
  await upload();
  control.fail(refusal('缺少名称'), { action: 'create', when: ({ body }) => !body.name });
  // The name waits behind the addition, which may have arrived without one. After the next refusal
  // the till fetches the list, finds the product missing, and can send it with its name.
  await queue('products', id, 'UPDATE', { product_name: '砖茶' });
  await upload();
  await download();
  await upload();
  expect([await waiting(), control.shop().records('products').find({ barcode: '6999' })?.product_name]).toEqual([[], '砖茶']);
});

// For a while the server knows the product by its own number and the till by another. A download
// in that time must not add the server's copy beside the till's.
test('a new record that the server lists before it has answered is not there twice', async () => {
  const id = await database().insert('products', { merchant_id: 100001, product_name: '散装核桃', current_stock: 10 });
  await queue('products', id, 'INSERT', { product_name: '散装核桃', current_stock: 10 });
  control.fail('lose-answer', { action: 'create' });
  await upload();
  const here = () => database().query("SELECT id, current_stock FROM products WHERE product_name = '散装核桃'");
  await download();
  // The row keeps the till's number here: the answer that would have brought the other one is
  // still missing.
  expect(await here()).toEqual([{ id, current_stock: 10 }]);
  control.heal();
  await upload();
  await download();
  expect(await here()).toEqual([{ id: control.shop().records('products').find({ product_name: '散装核桃' })!.id, current_stock: 10 }]);
});

// The server starts at 20, and the sale of 5 leaves 15 at the till. As long as it is open whether
// the server's figure has the sale in it, the till can't take that figure over.
test('the stock here stays as long as nobody knows whether the server has a sale, and follows the server once it has failed at that for a day', async () => {
  const { id } = control.shop().records('products').all()[0]!;
  const leave = (current_stock: number) => control.shop().records('products').change(control.shop().records('products').get(id)!, { current_stock });
  leave(20);
  await download();
  await database().insert('orders', { id: 9, order_no: 'A1', merchant_id: 100001, payment_status: 'paid', created_at: 1 });
  await database().insert('order_items', { order_id: 9, product_id: id, quantity: 5 });
  await database().update('products', { current_stock: 15 }, 'id = ?', [id]);
  await database().addToSyncQueue('orders', 9, 'INSERT', { ...sold, items: [{ product_id: id, quantity: 5 }] });
  control.fail({ status: 500 }, { action: 'create' });
  // Five failures put the sale to rest, but within the same day, so `isGivenUp` does not hold yet
  // and the server's 17 has to wait.
  for (let attempt = 0; attempt < 5; attempt++) await upload();
  leave(17);
  const here = async () => (await download(), (await one('SELECT current_stock FROM products WHERE id = ?', id))!.current_stock);
  expect(await here()).toBe(15);
  // A till that was off for two days has yet to try.
  await database().execute('UPDATE sync_queue SET created_at = created_at - 172800, updated_at = updated_at - 172800');
  // Both times went back by two days, so the gap between them is as small as before. The age of
  // the row alone must not count as a day of failing.
  expect(await here()).toBe(15);
  await new SyncQueueService().reviveFailedTasks();
  for (let attempt = 0; attempt < 5; attempt++) await upload();
  // The new failures set `updated_at` to now, while `created_at` is two days old: more than 86400
  // seconds apart. The server's 17 now counts, less the 5 that it has not heard of.
  expect(await here()).toBe(12);
  // It is tried again with each login, before all is fetched.
  leave(16);
  await new SyncQueueService().reviveFailedTasks();
  await upload();
  // The figure follows the server again, 16 less 5, although the sale was taken up once more in
  // between.
  expect(await here()).toBe(11);
});

test('what names a new record waits as long as that is not there, and nothing else does', async () => {
  const id = await database().insert('products', { merchant_id: 100001, product_name: '散装核桃' });
  const card = await database().insert('members', { merchant_id: 100001, member_no: 'M9' });
  // The product and the member have to share a number here: whoever looked for a waiting record by
  // number alone would mix up the two tables.
  expect(card).toBe(id);
  await queue('members', card, 'INSERT', { member_no: 'M9' });
  await queue('products', id, 'INSERT', { product_name: '散装核桃' });
  await queue('product_batches', 3, 'INSERT', { product_id: id, batch_no: 'B1' });
  await database().addToSyncQueue('orders', 9, 'INSERT', { ...sold, member_id: card });
  // The sale is sent with the action `create` too, so the name in the body limits the refusal to
  // the product.
  control.fail(refusal('没有权限'), { action: 'create', when: ({ body }) => body.name === '散装核桃' });
  for (let attempt = 0; attempt < 6; attempt++) await upload();
  // The product has had its five refusals and rests as failed. The batch was held each time, which
  // adds no failure, so it is still pending after six rounds; the sale needed only the member, and
  // is gone.
  expect((await waiting()).map(({ table_name: table, status }) => [table, status])).toEqual([['products', 3], ['product_batches', 0]]);
  expect(control.shop().records('orders').find({ order_no: 'A1' })).toMatchObject({ member_id: control.shop().records('members').find({ member_no: 'M9' })!.id });
  control.heal();
  await new SyncQueueService().reviveFailedTasks();
  // The product gets through first and takes its number; the batch that names it follows in the
  // same upload, as the data shows the number from the server.
  await upload();
  const [product] = control.shop().records('products').all().slice(-1);
  expect([await waiting(), control.shop().records('product_batches').find({ batch_no: 'B1' })?.product_id]).toEqual([[], product!.id]);
});

// That the number exists does not settle the sale here, since the order at the server is another
// one. The till gives its own a fresh number there and sends it again within the same upload.
test('a sale whose number another till’s has taken goes under a fresh one, and its refund with it', async () => {
  const orders = control.shop().records('orders');
  const stock = Number(control.shop().records('products').get(1)!.current_stock);
  orders.add({ order_no: 'A1', final_amount: 99 });
  await database().insert('orders', { id: 9, order_no: 'A1', merchant_id: 100001, payment_status: 'paid', created_at: 1 });
  await database().addToSyncQueue('orders', 9, 'INSERT', sold);
  // Whoever got no answer the first time learns that too.
  control.fail('drop', { action: 'create', times: 1 });
  await upload();
  // Only the sending under the fresh number loses its answer. The third upload must then find that
  // very order, and not hand out yet another number.
  control.fail('lose-answer', { action: 'create', when: ({ body }) => body.order_no !== 'A1', times: 1 });
  await upload();
  await upload();
  await database().addToSyncQueue('refunds', 3, 'INSERT', { order_no: 'A1', refund_no: 'R1', items: [{ product_id: 1, quantity: 2 }] });
  await upload();
  const [other, own] = orders.all().slice(-2);
  expect([other, own]).toMatchObject([{ order_no: 'A1', final_amount: 99 }, { final_amount: 7, remark: '小票单号 A1' }]);
  // The refund was queued with the till's number A1, which at the server is the other till's sale.
  // It has to go with the number that the own sale was given there.
  expect(control.shop().records('refunds').find({ refund_no: 'R1' })).toMatchObject({ order_no: own!.order_no });
  // On the till the sale keeps A1, as printed on the receipt; only `cloud_id` ties it to the order
  // at the server.
  expect([await waiting(), await one('SELECT order_no, cloud_id, sync_status FROM orders')]).toEqual([[], { order_no: 'A1', cloud_id: own!.id, sync_status: 1 }]);
  // The sale took 2 and the refund brought 2 back. The sale of the other till was put in directly
  // and moved nothing.
  expect(control.shop().records('products').get(1)!.current_stock).toBe(stock);
});

test('a sale that the server has already is not there twice, though this till knows nothing of it', async () => {
  const orders = control.shop().records('orders');
  const { id } = orders.add({ ...sold, final_amount: '7.00' });
  await database().insert('orders', { id: 9, order_no: 'A1', merchant_id: 100001, payment_status: 'paid', final_amount: 7, created_at: 1 });
  // Amounts are compared as numbers, because the server writes '7.00' where the till has 7. No
  // `cloud_no` means that the sale was not taken for another one and renumbered.
  const known = async () => [orders.all().filter(({ final_amount }) => Number(final_amount) === 7).length, await waiting(), await one('SELECT cloud_id, cloud_no FROM orders')];
  // As in an old copy of the data.
  await database().addToSyncQueue('orders', 9, 'INSERT', sold);
  control.fail({ status: 503 }, { path: 'api/orders.php', when: ({ method }) => method === 'GET', times: 1 });
  await upload();
  expect(await waiting()).toHaveLength(1);
  await upload();
  expect(await known()).toEqual([1, [], { cloud_id: id, cloud_no: null }]);

  // Makes the sale look unsent again, now for the upload by date range, which reads the stored
  // order and its lines instead of the queue.
  await database().update('orders', { sync_status: 0, cloud_id: null }, 'id = 9');
  await database().insert('order_items', { order_id: 9, product_id: 1, quantity: 2 });
  const range = { start: new Date(0), end: new Date(), onlyUnsynced: true };
  const sent = await shared(SyncManager).exclusive('orders', (run) => reuploadOrdersByDateRange(run, range), { wait: 10_000 });
  expect(sent).toMatchObject({ result: { duplicate: 1 } });
  expect(await known()).toEqual([1, [], { cloud_id: id, cloud_no: null }]);
});

// A repetition is recognised by comparing the orders, which must allow for how the server stores
// them: text for numbers, two decimals, and no space at the end of a name.
test('a sale whose answer was lost is there once, though the server writes its lines in its own way', async () => {
  const orders = control.shop().records('orders');
  await database().insert('orders', { id: 9, order_no: 'A1', merchant_id: 100001, payment_status: 'paid', created_at: 1 });
  await database().addToSyncQueue('orders', 9, 'INSERT', { ...sold, items: [{ product_id: 1, product_name: '苹果 ', quantity: 1.234, subtotal: 7 }] });
  control.fail('lose-answer', { action: 'create', times: 1 });
  await upload();
  // Rewrites the stored sale before the second attempt: 1.234 has become '1.23', and 7 is '7.00'.
  // A comparison to the letter would take it for somebody else's.
  orders.change(orders.find({ order_no: 'A1' })!, { final_amount: '7.00', items: [{ product_id: 1, product_name: '苹果', quantity: '1.23', subtotal: '7.00' }] });
  await upload();
  expect([orders.size, await waiting()]).toEqual([1, []]);
});

// The takings don't wait for a member who will never be there, but a recharge has to reach an
// account. So the sale goes without the number, and the recharge is held.
test('the sales of a member whom the server refuses for good name them by phone and card; what was paid in waits', async () => {
  const id = await database().insert('members', { merchant_id: 100001, member_no: 'M9', phone: '13100000009' });
  await queue('members', id, 'INSERT', { member_no: 'M9', phone: '13100000009' });
  control.fail(refusal('手机号不合规'), { action: 'add' });
  // The fifth refusal puts the member to rest and notes the reason as the last word, which is what
  // lets the sale go without him.
  for (let attempt = 0; attempt < 5; attempt++) await upload();
  await database().addToSyncQueue('orders', 9, 'INSERT', { ...sold, member_id: id });
  await database().addToSyncQueue('member_recharge_records', 5, 'INSERT', { member_id: id, recharge_amount: 100 });
  await upload();
  expect(control.requests.findLast(({ action }) => action === 'create')!.body).toMatchObject({ member_id: null, member_no: 'M9', member_phone: '13100000009' });
  // The held recharge shows the reason for which the member was refused, so that whoever reads the
  // queue learns what to put right.
  expect(await waiting()).toMatchObject([{ table_name: 'members' }, { table_name: 'member_recharge_records', error_message: expect.stringContaining('手机号不合规') }]);
});

test('a record that can’t take its new number holds up no other', async () => {
  // Makes the till itself fail at the answer: the server has the supplier, but its row here can't
  // take the number. The transaction is rolled back, so the queued row is kept with the trigger's
  // text as its error.
  await database().execute("CREATE TRIGGER stubborn BEFORE UPDATE OF id ON suppliers BEGIN SELECT RAISE(ABORT, 'no'); END");
  const id = await database().insert('suppliers', { merchant_id: 100001, supplier_name: '新疆果业' });
  await queue('suppliers', id, 'INSERT', { supplier_name: '新疆果业' });
  await queue('wholesale_returns', 3, 'INSERT', { return_no: 'R1' });
  await upload();
  expect(await waiting()).toMatchObject([{ table_name: 'suppliers', error_message: 'no' }]);
});

// The count of 18 was taken after the sale of 2. Were it set at the server first and the sale
// taken off afterwards, 16 would be left; both go in one upload, and 18 has to remain.
test('a stock that was counted is the stock there, once the sales that are still on their way have come', async () => {
  const { id } = control.shop().records('products').all()[0]!;
  await database().insert('products', { id, merchant_id: 100001, current_stock: 18 });
  await database().insert('orders', { id: 9, order_no: 'A1', payment_status: 'paid', created_at: 1 });
  await database().insert('order_items', { order_id: 9, product_id: id, quantity: 2 });
  await database().addToSyncQueue('orders', 9, 'INSERT', { ...sold, items: [{ product_id: id, quantity: 2 }] });
  await queue('products', id, 'UPDATE', { current_stock: 18 });
  await upload();
  expect(control.shop().records('products').get(id)).toMatchObject({ current_stock: 18 });
});

// What a no means depends on what was asked: "there already" can settle an addition, "not there" a
// deletion, and neither settles an update. A 503 or a broken connection settles nothing, whatever
// the words say.
test.each([
  ['a record that is there settles its adding', 'product_units', 'INSERT', refusal('单位已存在'), true],
  ['but not its change', 'product_categories', 'UPDATE', refusal('分类已存在'), false],
  ['a refused change of a category has failed', 'product_categories', 'UPDATE', refusal('没有权限'), false],
  ['a record that is gone settles its deletion', 'product_categories', 'DELETE', refusal('Not found'), true],
  ['so does a 404', 'product_categories', 'DELETE', refusal('', 404), true],
  ['an order that the office’s list lacks needs no status', 'orders', 'UPDATE_STATUS', refusal('订单不存在'), true],
  ['what may be a deleted record settles no adding', 'suppliers', 'INSERT', refusal('供应商已存在'), false],
  ['nor that of a package', 'member_recharge_config', 'INSERT', refusal('充值套餐已存在'), false],
  ['a server in trouble settles nothing', 'product_categories', 'DELETE', refusal('不存在', 503), false],
  ['nor does a lost connection', 'member_times_card_config', 'DELETE', 'drop', false],
  ['a gateway has not said no', 'coupon_templates', 'DELETE', 'html', false],
] as const)('%s', async (_, table, operation, fault, isSettled) => {
  await queue(table, 7, operation, { name: '水果' });
  // The fault has no limit, so it also meets whatever else the rule asks of these scripts during
  // the upload.
  control.fail(fault, { path: '.php' });
  await upload();
  expect((await waiting()).length === 0).toBe(isSettled);
});

test('what fails for good rests after five times, and holds up no other record', async () => {
  await queue('wholesale_returns', 3, 'INSERT', { return_no: 'R1' });
  await queue('wholesalers', 400, 'UPDATE', { wholesaler_name: '无此客户' });
  // The sixth round no longer takes the wholesaler up: the count stays at 5. The return was
  // through in the first round and is applied once.
  for (let attempt = 0; attempt < 6; attempt++) await upload();
  expect(await waiting()).toEqual([{ table_name: 'wholesalers', record_id: 400, status: 3, retry_count: 5, error_message: '批发客户不存在' }]);
  expect(control.timesApplied('createWholesaleReturn', { return_no: 'R1' })).toBe(1);
});

// A status report that is refused to the end is dropped as needless, but not when the server only
// says that it is busy: that tells nothing about the order.
test('an order that the customer has cancelled while it was packed needs no report', async () => {
  await queue('orders', 7, 'UPDATE_STATUS', { order_no: 'G1', payment_status: 'sorting_completed' });
  // The two faults follow each other: five answers of a server under maintenance, then the one
  // that the order is cancelled.
  control.fail(refusal('系统维护中'), { action: 'update_sorting_status', times: 5 });
  control.fail(refusal('订单已取消'), { action: 'update_sorting_status' });
  // The fifth of these is the last attempt, and still the row stays, because `saysBusy` keeps it
  // from counting as needless.
  for (let attempt = 0; attempt < 5; attempt++) await upload();
  await new SyncQueueService().reviveFailedTasks();
  // Four refusals after the revival are not enough; with the fifth the attempt is the last one
  // again, and this time the words allow the row to end.
  for (let attempt = 0; attempt < 4; attempt++) await upload();
  expect(await waiting()).toHaveLength(1);
  await upload();
  expect(await waiting()).toEqual([]);
});

test('a category and a unit keep what a change does not speak of', async () => {
  await download();
  const [category, unit] = (['product_categories', 'product_units'] as const).map((table) => control.shop().records(table).all()[0]!);
  const { category_name: name } = category!;
  const { unit_name } = unit!;
  await queue('product_categories', Number(category!.id), 'UPDATE', { sort_order: 9 });
  await queue('product_units', Number(unit!.id), 'UPDATE', { sort_order: 9 });
  await upload();
  expect([control.shop().records('product_categories').get(category!.id), control.shop().records('product_units').get(unit!.id)]).toMatchObject([{ category_name: name, sort_order: 9 }, { unit_name }]);
});

// The server refuses the new unit because the old one still has its name. To take that for the new
// one would be wrong, as the waiting deletion would then remove it.
test('what was deleted and made anew is there in the end, also where its deletion comes late', async () => {
  const units = control.shop().records('product_units');
  const { id, unit_name } = units.all()[0] as { id: number; unit_name: string };
  await queue('product_units', id, 'DELETE', {});
  const made = await database().insert('product_units', { merchant_id: 100001, unit_name });
  await queue('product_units', made, 'INSERT', { unit_name });
  // The deletion fails once, so the new unit meets the old name and is held. In the second round
  // the deletion goes first, and the addition after it.
  control.fail({ status: 503 }, { action: 'delete-unit', times: 1 });
  for (let time = 0; time < 2; time++) await upload();
  const anew = units.all().filter((unit) => unit.unit_name === unit_name);
  expect([anew.length, await one('SELECT id FROM product_units'), await waiting()]).toEqual([1, { id: anew[0]!.id }, []]);
  // Another number shows that the old unit is really gone and a new one was made, instead of the
  // two having been taken for the same.
  expect(anew[0]!.id).not.toBe(id);

  // Where the server never deletes it, the old one is the new one, and stays.
  await queue('product_units', anew[0]!.id, 'DELETE', {});
  await queue('product_units', await database().insert('product_units', { merchant_id: 100001, unit_name }), 'INSERT', { unit_name });
  control.fail(refusal('单位正在使用'), { action: 'delete-unit' });
  // Five refusals put the deletion to rest with its last word noted. `isToBeDeleted` then no
  // longer counts it, and the new unit is settled by the one that is there.
  for (let time = 0; time < 6; time++) await upload();
  control.heal();
  await upload();
  // Once the server is well again, no deletion may be left to send: it would remove the unit that
  // the till now uses.
  expect([units.get(anew[0]!.id), await waiting()]).toMatchObject([{ unit_name }, []]);
});

test('a unit that was deleted here goes at the server too', async () => {
  const { id } = control.shop().records('product_units').all()[0]!;
  await queue('product_units', id, 'DELETE', {});
  await upload();
  expect([control.shop().records('product_units').get(id), await waiting()]).toEqual([undefined, []]);
});

// The receipt needs the order's number at the server, which the till learns only from an answer.
// It is therefore tied to the acceptance, which happens once, and not to the sending.
test('a member gets the receipt once, under the number that the order has at the server', async () => {
  const { id } = member();
  await database().insert('orders', { id: 9, order_no: 'A1', merchant_id: 100001, member_id: id, payment_status: 'paid', created_at: 1, sync_status: 0 });
  await database().addToSyncQueue('orders', 9, 'INSERT', { ...sold, member_id: id });
  control.fail('lose-answer', { action: 'create', times: 1 });
  const receipts = () => control.requests.filter(({ path }) => path.includes('receipt_push')).map(({ query }) => Number(query.order_id));
  await upload();
  expect(receipts()).toEqual([]);
  await upload();
  // Polls, so the push may also come after the upload has ended; exactly one number has to appear,
  // that of the stored order.
  await expect.poll(receipts).toEqual([control.shop().records('orders').find({ order_no: 'A1' })!.id]);
});

test('an update says only what has changed', async () => {
  const { id } = member();
  // The till has not fetched these figures. An update that filled up the fields it wasn't asked to
  // change would overwrite them.
  control.shop().records('members').change(member() as never, { debt: 35, credit_limit: 200 });
  await queue('members', id, 'UPDATE', { tags: '老客户' });
  await queue('products', 1, 'UPDATE', { retail_price: 5 });
  await upload();
  expect(member()).toMatchObject({ tags: '老客户', debt: 35, credit_limit: 200 });
  const sent = control.requests.filter(({ action }) => action === 'update').map(({ body }) => body);
  // Compared exactly: beside the change itself only the record's number and the merchant, which
  // `dataOf` adds, may be in the body.
  expect(sent).toEqual([
    { id: 1, merchant_id: 100001, retail_price: 5 },
    { id, merchant_id: 100001, tags: '老客户' },
  ]);
});

// The other way round from the plain updates: a field that is absent here would be lost at the
// server, so the change has to be completed from the rest of the record.
test('what the server writes whole is sent whole', async () => {
  await download();
  const [packages, cards] = [control.shop().records('member_recharge_config'), control.shop().records('member_times_card_config')];
  const [gifts, card] = [packages.all().at(-1)!, cards.all()[0]!];
  await queue('member_recharge_config', gifts.id, 'UPDATE', { name: '大礼包' });
  await queue('member_times_card_config', card.id, 'UPDATE', { sale_price: 66 });
  await upload();
  const { name, recharge_amount, sort_order, gift_products } = packages.get(gifts.id)!;
  expect({ name, recharge_amount, sort_order }).toEqual({ name: '大礼包', recharge_amount: gifts.recharge_amount, sort_order: gifts.sort_order });
  expect(gift_products).toMatchObject(gifts.gift_products as object[]);
  expect(cards.get(card.id)).toMatchObject({ card_name: card.card_name, total_times: card.total_times, sale_price: 66 });
});

test.each([
  ['coupon_templates', { issued_quantity: 7 }, { status: 0 }],
  ['member_recharge_config', { name: '新名' }, { bonus_amount: 77, gift_products: [{ product_id: 2, barcode: null, product_name: '换的', quantity: 3, limit_type: 'none', limit_quantity: 0, valid_days: 30, status: 'active' }] }],
  ['member_times_card_config', { sale_price: 66 }, { total_times: 7 }],
  ['product_categories', { category_name: '新名' }, { sort_order: 77 }],
  ['member_points_settings', { earn_points: 7 }, { redeem_ratio: 0.07 }],
] as const)('a change leaves what the office has changed since: %s', async (table, change, since) => {
  await download();
  const records = control.shop().records(table);
  const { id } = records.all().at(-1)!;
  // The office's change comes after the till's download, so the till's copy is out of date. To
  // complete the record from that copy would undo `since`.
  records.change(records.get(id)!, since);
  // Nobody knows it before the server has shown it.
  control.fail(refusal('系统繁忙'), { when: ({ method }) => method === 'GET' });
  await queue(table, id, 'UPDATE', change);
  await upload();
  // The current record can't be read, so the change waits instead of going out with old values.
  expect(await waiting()).toHaveLength(1);
  control.heal();
  await upload();
  expect([records.get(id), await waiting()]).toMatchObject([{ ...change, ...since }, []]);

  // A server without such a list gets the change all the same.
  control.fail(refusal('未知操作'), { when: ({ method }) => method === 'GET' });
  await queue(table, id, 'UPDATE', change);
  await upload();
  expect(await waiting()).toEqual([]);
});

// The phone is taken, yet the server lists no member who has it. The refusal can't mean this
// member, so the addition has failed, and the download must leave the till's only copy alone.
test('a new member stays here as long as the server keeps the phone for one whom the office has deleted', async () => {
  await download();
  control.fail(refusal('手机号已存在'), { path: 'members.php', action: 'add' });
  const record = { member_no: 'M9', phone: '13100000009', member_name: '新客' };
  const id = await database().insert('members', { merchant_id: 100001, ...record });
  await queue('members', id, 'INSERT', record);
  await upload();
  await download();
  expect([await one('SELECT member_name FROM members WHERE id = ?', id), await waiting()]).toMatchObject([{ member_name: '新客' }, [{ error_message: '手机号已存在' }]]);
});

test('what the office has stopped, and lists no more, does not run again for a change that comes late', async () => {
  await download();
  const templates = control.shop().records('coupon_templates');
  const { id } = templates.all().at(-1)!;
  templates.change(templates.get(id)!, { status: 0 });
  // Bound before it is replaced: the new function needs the old one, and would otherwise call
  // itself without end.
  const all = templates.all.bind(templates);
  templates.all = () => all().filter(({ status }) => status !== 0);
  await queue('coupon_templates', id, 'UPDATE', { issued_quantity: 7 });
  await upload();
  // The late change must not bring the template back with the status that the till remembers; its
  // row ends all the same, so that it isn't tried for ever.
  expect([templates.get(id)!.status, await waiting()]).toEqual([0, []]);
});

test("a product's picture is sent from the till's own folder, and from nowhere else", async () => {
  const picture = 'documents/product_images/tea.png';
  await platform.files.writeBytes(picture, new Uint8Array([1, 2, 3]));
  await queue('products', 1, 'UPDATE', { product_image: picture });
  // This path lies outside the folder of the till. Both rows go in the same upload, so a single
  // image request shows that its file was not read and sent.
  await queue('products', 2, 'UPDATE', { product_image: '/etc/hostname' });
  await upload();
  expect(control.shop().records('products').get(1)!.product_image).toMatch(/^http.*\.png$/);
  expect(control.requests.filter(({ path }) => path.endsWith('upload-image'))).toHaveLength(1);
});

// Both ways have to store the same record: `total_sales` arrives as `total_amount`, and the order
// count that nobody gave as 0.
test('a shift reaches the server whole, at once or by the queue', async () => {
  const service = new DataSyncService();
  const shift = { merchant_id: 100001, shift_no: 'S1', total_sales: 88, wechat_amount: 50, end_time: '2026-03-01 22:00:00' };
  expect(await service.uploadShiftRecord({ shift_no: 'S1' })).toEqual({ success: false, message: '缺少商户ID' });
  expect(await service.uploadShiftRecord(shift)).toEqual({ success: true, message: '上传成功' });
  // The same shift a second time counts as a success, since the server has it; the check at the
  // end shows that it is there once.
  expect(await service.uploadShiftRecord(shift)).toEqual({ success: true, message: '记录已存在' });
  await queue('shift_records', 2, 'INSERT', { ...shift, shift_no: 'S2' });
  await upload();
  const stored = { total_amount: 88, wechat_amount: 50, order_count: 0, end_time: '2026-03-01 22:00:00' };
  expect(control.shop().records('shift_records').all()).toMatchObject([{ shift_no: 'S1', ...stored }, { shift_no: 'S2', ...stored }]);
});
