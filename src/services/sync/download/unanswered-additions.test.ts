/*
 * Drives uploads and downloads against a demo shop whose answers can be made to fail, and checks
 * what becomes of a queued change when its answer is lost, late or a refusal. The cases queue a
 * change, disturb one step through `control`, and let later uploads and downloads settle it. Their
 * order is the scenario itself, and each case ends with an empty queue.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Control } from '../../../../demo/control';
import { download, openShop, upload } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import type { QueuedTable } from '../../../models/sync-task';
import { platform } from '../../../platform';

let control: Control;

beforeEach(async () => {
  control = await openShop();
});

const merchant_id = 100001;
const all = (sql: string, ...args: (string | number)[]) => database().query(sql, args);
const waiting = () => all('SELECT table_name, operation FROM sync_queue ORDER BY id');
/**
 * The request succeeds as HTTP and the body says no, so the till did get an answer, unlike with a
 * lost one.
 */
const refusal = (message: string) => ({ status: 200, body: { success: false, message } });

/**
 * Puts the record into the table and queues its addition under the same local number, which is
 * returned for later changes.
 */
async function add(table: QueuedTable, record: Record<string, string | number>): Promise<number> {
  const id = await database().insert(table, { merchant_id, ...record });
  await database().addToSyncQueue(table, id, 'INSERT', { id, ...record });
  return id;
}

test.each(['with the next upload', 'with the next download'])('loose goods whose adding got no answer are there once, and found %s', async (when) => {
  const nuts = { product_name: '散装核桃', barcode: '02000', plu_code: '2000', status: 1 };
  await add('products', nuts);
  control.fail('lose-answer', { action: 'create', times: 1 });
  await upload();
  // This server does not heed that a request comes again.
  control.fail(refusal('条码已存在'), { action: 'create' });
  if (when.endsWith('upload')) await upload();
  else {
    // With `list` refused as well, the uploads cannot look the barcode up there, and the addition
    // has to outlast seven of them until the download meets it.
    control.fail(refusal('未知操作'), { action: 'list' });
    for (let time = 0; time < 7; time++) await upload();
    await download();
  }
  const there = control.shop().records('products').all().filter(({ barcode }) => barcode === '02000');
  expect(there).toHaveLength(1);
  expect([await waiting(), await all("SELECT id, product_name FROM products WHERE barcode = '02000'")]).toEqual([[], [{ id: there[0]!.id, product_name: '散装核桃' }]]);
});

test.each([
  ['products', 'create', { product_name: '散装核桃' }],
  ['member_recharge_config', 'add_recharge_config', { name: '新套餐', recharge_amount: 100 }],
  ['member_times_card_config', 'add_times_card', { card_name: '新次卡', total_times: 5 }],
] as const)('what the server adds only after the till has stopped waiting is there once: %s', async (table, action, record) => {
  const before = control.shop().records(table).size;
  const request = platform.http.request.bind(platform.http);
  let endLate: (() => Promise<unknown>) | undefined;
  platform.http.request = (sent) => {
    // Only the first matching request is kept, however often the till repeats it. Calling
    // `endLate` sends it past this wrapper, as a server would that finishes long after its 504.
    if (sent.url.includes(`action=${action}`)) endLate ??= () => request(sent);
    return request(sent);
  };
  control.fail({ status: 504, body: '<html>504 Gateway Time-out</html>' }, { action, times: 1 });
  await add(table, record);
  await upload();
  // It is still at it, and wants to hear of it no second time.
  control.fail({ status: 200, body: { success: false, message: '请求处理中' } }, { action });
  await upload();
  await download();
  control.heal();
  await endLate!();
  await upload();
  await download();
  expect([await waiting(), control.shop().records(table).size]).toEqual([[], before + 1]);
});

test.each([
  ['member_times_card_config', 'card_name', 'add_times_card', {}],
  ['member_recharge_config', 'name', 'add_recharge_config', { recharge_amount: 100 }],
  ['coupon_templates', 'template_name', 'add_coupon', { coupon_type: 'cash', discount_value: 5, total_quantity: 9 }],
  ['products', 'product_name', 'create', {}],
] as const)('what is corrected after a lost request gets there, where no code tells it: %s', async (table, name, action, needed) => {
  // This makes the record with the usual name known before the addition is queued. `noteLost`
  // looks only among new records, so that namesake is not taken for the lost addition.
  await download();
  const usual = String(control.shop().records(table).all()[0]![name]);
  const id = await add(table, { ...needed, [name]: usual });
  control.fail('drop', { action, times: 1 });
  await upload();
  // Only the usual name is refused, so the addition can pass once it carries the corrected one.
  control.fail(refusal('名称不合规'), { action, when: ({ body }) => (body[name] ?? body.name) === usual });
  await upload();
  await database().update(table, { [name]: '新名' }, 'id = ?', [id]);
  await database().addToSyncQueue(table, id, 'UPDATE', { id, [name]: '新名' });
  await upload();
  // The download finds no such new record and frees the refused addition, joined with the
  // correction; the upload after it sends both as one.
  await download();
  await upload();
  expect([await waiting(), control.shop().records(table).find({ [name]: '新名' })]).toMatchObject([[], {}]);
});

test('a coupon whose adding got no answer is there once, and stays used', async () => {
  const coupon_code = 'C1';
  const id = await add('coupons', { coupon_code, member_id: 1, status: 'unused' });
  control.fail('lose-answer', { action: 'sync_coupon', times: 1 });
  await upload();
  await database().insert('orders', { id: 5, order_no: 'A5', merchant_id, coupon_id: id, created_at: 1 });
  // No change is queued for this use, so the queue does not protect the status when the server's
  // row arrives.
  await database().update('coupons', { status: 'used', order_id: 5 }, 'id = ?', [id]);
  // The second round brings the server's row again after the first has settled the number, and
  // `used` must outlast that too.
  for (let time = 0; time < 2; time++) await download();
  const there = control.shop().records('coupons').find({ coupon_code })!;
  expect([await waiting(), await all('SELECT id, status FROM coupons WHERE coupon_code = ?', coupon_code)]).toEqual([[], [{ id: there.id, status: 'used' }]]);
});

test('a change of a record that the office has deleted ends, once the server has refused it for good', async () => {
  await download();
  const supplier = control.shop().records('suppliers').all()[0]!;
  control.shop().records('suppliers').remove(supplier);
  await database().addToSyncQueue('suppliers', supplier.id, 'UPDATE', { id: supplier.id, phone: '1' });
  await upload();
  await download();
  // One refusal does not end the change, and while it waits it keeps the record from being removed
  // as absent.
  expect(await waiting()).toHaveLength(1);
  // After these refusals the download ends the change before it looks for absent records, so the
  // supplier goes in the same pass.
  for (let time = 0; time < 5; time++) await upload();
  await download();
  expect([await waiting(), await all('SELECT id FROM suppliers WHERE id = ?', supplier.id)]).toEqual([[], []]);
});
