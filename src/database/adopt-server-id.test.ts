/*
 * Checks how records made here give up their local numbers for the server's. Each test lays down
 * rows and, where needed, references and waiting changes, then either closes the file and queries
 * it again or runs `adoptServerId` inside a transaction. It then reads back the table, the rows
 * that refer to it and `sync_queue`, because a number that changes in one place and not in another
 * would tie a sale or a change to the wrong record.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../test/till';
import { adoptServerId } from './adopt-server-id';
import { database } from './database-helper';

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(12);
});

const all = (sql: string) => database().query(sql);

test('what is made here never has a number that the server may give to something else', async () => {
  // As a file was left by an earlier version, which counted on from the server's numbers.
  await database().delete('sqlite_sequence', "name = 'products'");
  await database().insert('products', { id: 6, merchant_id: 12, product_name: '服务器的' });
  await database().insert('products', { id: 7, merchant_id: 12, product_name: '新品' });
  await database().insert('order_items', { order_id: 1, product_id: 7 });
  // The waiting INSERT marks 7 as made here; product 6 has none and keeps its number.
  // `category_id` is 7 as well but names a category, so it must stay when the product's id is
  // replaced.
  await database().addToSyncQueue('products', 7, 'INSERT', { id: 7, category_id: 7 });
  await database().close();

  const [{ id }] = (await all("SELECT id FROM products WHERE product_name = '新品'")) as [{ id: number }];
  expect(id).toBeGreaterThan(1_000_000_000);
  expect(await all('SELECT product_id FROM order_items')).toEqual([{ product_id: id }]);
  expect(await all('SELECT record_id, data FROM sync_queue')).toEqual([{ record_id: id, data: `{"id":${id},"category_id":7}` }]);
  // The highest id was 7, so the record moves to 1,000,000,001. The sequence is then set to that
  // number, and the next insert lands above it.
  expect(await database().insert('products', { merchant_id: 12 })).toBeGreaterThan(id);
  expect(await all('SELECT id FROM products WHERE id = 6')).toHaveLength(1);
});

test("where the server's copy has come already, the two become one, with what is still to be sent", async () => {
  const id = await database().insert('products', { merchant_id: 12, product_name: '茶', retail_price: 6, current_stock: 3 });
  await database().insert('products', { id: 70, merchant_id: 12, product_name: '茶', retail_price: 5, current_stock: 9 });
  // Names `retail_price` as changed and unsent, so 6 outlives the server's 5. The stock of 3 wins
  // over 9 without being named, because stock is counted here.
  await database().addToSyncQueue('products', id, 'UPDATE', { id, retail_price: 6 });
  await database().transaction('adopt', (txn) => adoptServerId(txn, 'products', id, 70));
  expect(await all('SELECT id, retail_price, current_stock FROM products')).toEqual([{ id: 70, retail_price: 6, current_stock: 3 }]);
  expect(await all('SELECT record_id, data_json FROM sync_queue')).toEqual([{ record_id: 70, data_json: '{"id":70,"retail_price":6}' }]);
});

test.each([
  ['products', 'product_name', { status: 0, is_absent: 1 }],
  ['product_categories', 'category_name', { is_deleted: 1 }],
] as const)('what was deleted, and the server has revived as the new record, is the new one: %s', async (table, name, deleted) => {
  const id = await database().insert(table, { merchant_id: 12, [name]: '新的' });
  await database().insert(table, { id: 70, merchant_id: 12, [name]: '旧的', ...deleted });
  // This is an UPDATE, so record 70 doesn't count as made here and isn't moved aside. It is
  // deleted along with this change, which leaves the queue empty.
  await database().addToSyncQueue(table, 70, 'UPDATE', { id: 70, [name]: '旧的' });
  await database().transaction('adopt', (txn) => adoptServerId(txn, table, id, 70));
  // Takes the last key, so `is_absent` has to stay behind `status` in the cases above.
  const mark = Object.keys(deleted).at(-1)!;
  expect([await all(`SELECT id, ${name} AS name, status, ${mark} AS mark FROM ${table}`), await all('SELECT id FROM sync_queue')]).toEqual([[{ id: 70, name: '新的', status: 1, mark: 0 }], []]);
});

test('a new record that has the number of another by chance makes room for it', async () => {
  await database().insert('products', { id: 7, merchant_id: 12, product_name: '茶' });
  await database().insert('products', { id: 8, merchant_id: 12, product_name: '糖' });
  await database().insert('order_items', { order_id: 1, product_id: 7 });
  await database().insert('order_items', { order_id: 2, product_id: 8 });
  await database().addToSyncQueue('products', 8, 'INSERT', { id: 8 });
  // Sugar has to leave 8 before tea takes it: the other way round, both order items would name 8
  // and nothing could tell them apart.
  await database().transaction('adopt', (txn) => adoptServerId(txn, 'products', 7, 8));
  expect(await all('SELECT products.product_name FROM order_items JOIN products ON products.id = product_id ORDER BY order_id')).toEqual([{ product_name: '茶' }, { product_name: '糖' }]);
  expect(await all("SELECT id FROM products WHERE product_name = '茶'")).toEqual([{ id: 8 }]);
  expect(await all('SELECT record_id FROM sync_queue')).toEqual(await all("SELECT id AS record_id FROM products WHERE product_name = '糖'"));
});
