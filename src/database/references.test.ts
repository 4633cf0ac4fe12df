/*
 * Checks, on a merchant's own database, that the references declared in the schema scripts and the
 * columns that really exist agree, and that a new number reaches whatever used the old one. The
 * first two tests take their cases from the declarations, so a new column is covered without being
 * named here. The others fix how mapReferences treats each shape of data, and when currentId
 * begins to answer with the new number.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../test/till';
import { adoptServerId, localFrom } from './adopt-server-id';
import { currentId, database } from './database-helper';
import type { Values } from './executor';
import { mapReferences, numberedTables, type Reference, referencesTo } from './references';

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(12);
});

/** A row that names a record, with something in every other column that must not be empty. */
async function insertNaming({ table, column, isJson }: Reference, id: number): Promise<void> {
  // Only columns that SQLite would refuse to leave out are filled: not null, without a default and
  // outside the primary key. The reference itself is set last and so wins over its filler.
  const columns = await database().query<{ name: string; type: string }>('SELECT name, type FROM pragma_table_info(?) WHERE "notnull" AND dflt_value IS NULL AND NOT pk', [table]);
  const needed: Values = Object.fromEntries(columns.map(({ name, type }) => [name, type === 'TEXT' ? `${column} ${id}` : 0]));
  await database().insert(table, { ...needed, [column]: isJson ? JSON.stringify([{ id, quantity: id }]) : id });
}

test('whatever names a record follows it to its new number', async () => {
  const tables = numberedTables();
  expect(tables).toHaveLength(17);
  const references = tables.flatMap(referencesTo);
  // Each table has its own number: the third goes from localFrom + 52 to 52. A column followed for
  // the wrong table would therefore keep its old value.
  const ids = new Map(tables.map((table, index) => [table, localFrom + 50 + index]));
  for (const reference of references) await insertNaming(reference, ids.get(reference.target)!);
  await database().transaction('adopt', async (txn) => {
    for (const [table, id] of ids) await adoptServerId(txn, table, id, id - localFrom);
  });
  for (const { table, column, target, isJson } of references) {
    const id = ids.get(target)! - localFrom;
    // The quantity began as the same number as the id and must keep it, which shows that only the
    // id was followed.
    const value = isJson ? JSON.stringify([{ id, quantity: id + localFrom }]) : id;
    expect(await database().query(`SELECT ${column} FROM ${table} WHERE ${column} = ?`, [value]), `${table}.${column}`).toHaveLength(1);
  }
});

test('a column is declared wherever its name is', async () => {
  const declared = [...numberedTables(), 'orders'].flatMap(referencesTo);
  const names = new Set(declared.map(({ column }) => column));
  const places = new Set(declared.map(({ table, column }) => `${table}.${column}`));
  const columns = await database().query<{ table: string; column: string }>(
    `SELECT owner.name AS "table", info.name AS "column" FROM sqlite_master owner JOIN pragma_table_info(owner.name) info WHERE owner.type = 'table'`,
  );
  // Documents that are no sales, and a coupon's own number.
  const others = ['purchase_order_items.order_id', 'wholesale_order_details.order_id', 'sorting_queue.order_id', 'member_coupons.coupon_id'];
  // Equality works both ways: an undeclared column with a known name fails here, and so does an
  // exception that no longer exists.
  expect(columns.flatMap(({ table, column }) => (names.has(column) && !places.has(`${table}.${column}`) ? `${table}.${column}` : [])).sort()).toEqual(others.sort());
});

test('references are found in lists, in records and in packed text, and only there', () => {
  const renumber = (table: string, id: number): number => (table === 'products' && id === 7 ? 70 : id);
  const order = { id: 7, total: 7, items: [{ id: 7, product_id: 7, quantity: 7 }], note: '[7]' };
  // The order's own id is asked for as one of orders and stays 7. A line's id has no target, as
  // items refers to nothing, while product_id is known by its name alone.
  expect(mapReferences('orders', order, renumber)).toEqual({ ...order, items: [{ id: 7, product_id: 70, quantity: 7 }] });
  expect(mapReferences('products', { id: '7', price: 7, category_id: 7 }, renumber)).toEqual({ id: '70', price: 7, category_id: 7 });
  // Packed text is written anew once a number in it changes, hence the lost spaces; "7" is
  // followed but remains a string.
  expect(mapReferences('coupon_templates', { applicable_products: '[7, "7", 8]' }, renumber)).toEqual({ applicable_products: '[70,"70",8]' });
});

test('whoever holds an old number finds the record, as soon as the new one is stored, and after a restart', async () => {
  const id = await database().insert('products', { merchant_id: 12 });
  const adopt = (from: number, to: number) => database().transaction('adopt', (txn) => adoptServerId(txn, 'products', from, to));
  // The error comes after the number was adopted but before the commit, so neither the stored rows
  // nor the numbers in memory may change.
  const failing = database().transaction('adopt', async (txn) => {
    await adoptServerId(txn, 'products', id, 361);
    throw new Error('power cut');
  });
  await expect(failing).rejects.toThrow('power cut');
  expect(currentId('products', id)).toBe(id);

  await adopt(id, 361);
  expect([currentId('products', id), currentId('members', id), currentId('products', null)]).toEqual([361, id, null]);
  await database().addToSyncQueue('products', id, 'UPDATE', { id, retail_price: 5 });
  expect(await database().query('SELECT record_id, data FROM sync_queue')).toEqual([{ record_id: 361, data: '{"id":361,"retail_price":5}' }]);

  // The oldest number now takes two steps, id to 361 to 400, and both must be read back from the
  // file after the restart. Another merchant's file knows neither.
  await adopt(361, 400);
  await database().close();
  await database().initialize();
  expect(currentId('products', id)).toBe(400);
  await database().switchToMerchant(13);
  expect(currentId('products', id)).toBe(id);
});
