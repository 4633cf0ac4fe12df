/*
 * Spoils a merchant's file on the disk, by writing over pages or cutting it short, and checks what
 * replaceDamaged carries into its successor. The database must be closed both while bytes are
 * changed and while the file is replaced, so the replacement is either handed to close or called
 * after it. The next query then opens the successor under the old name, and integrity_check shows
 * whether that is sound.
 */
import { closeSync, openSync, readFileSync, statSync, truncateSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startTill } from '../../test/till';
import { platform } from '../platform';
import { adoptServerId } from './adopt-server-id';
import { currentId, database } from './database-helper';
import { insertRows } from './executor';
import { replaceDamaged } from './salvage';

/**
 * Positions in the file are reckoned with it, so it must equal the page size of the databases
 * under test.
 */
const pageSize = 4096;

test('whatever can still be read of a damaged file goes along, under its own numbers', async () => {
  const { data } = await startTill();
  await database().switchToMerchant(7);
  const file = 'merchant_7.db';
  // Each description alone has over 100 bytes, so a page of 4096 holds fewer than 40 rows. That is
  // where the limit on lost rows below comes from.
  const logs = Array.from({ length: 2000 }, (_, index) => ({ id: index + 1, operation_type: 'sale', operator_id: '1', operator_name: '李', description: `第${index + 1}次${'x'.repeat(100)}`, created_at: 1 }));
  await database().batch([insertRows('operation_logs', logs)]);
  await database().insert('open_sales', { id: 'S1', till: 'touch', state: 'held', sale: '{"lines":[]}', created_at: '1', updated_at: '1' });
  const waiting = await database().addToSyncQueue('members', 12, 'UPDATE', { name: '李' });
  // Leaves just the entry queued above, whose id must come through unchanged.
  await database().execute('DELETE FROM sync_queue WHERE id < ?', [waiting]);
  // The barcode list isn't copied: it is there afterwards only because inserting the product into
  // the new file fires its trigger.
  await database().insert('products', { id: 5, product_name: '苹果', extra_barcodes: '["690"]' });
  // Left behind on purpose, so that products are fetched again in full; the last check expects
  // this table to be empty.
  await database().insert('sync_metadata', { table_name: 'products', last_sync_time: 5 });
  // SQLite counts pages from 1 and overwrite from 0, hence root - 1 wherever a root page is
  // spoiled.
  const [{ root }] = (await database().query<{ root: number }>("SELECT rootpage AS root FROM sqlite_schema WHERE name = 'members'")) as [{ root: number }];
  await database().close();
  const path = join(data, 'databases', file);
  const pages = readFileSync(path);
  // In the midst of one table, and the beginning of another.
  for (const at of [Math.floor(pages.indexOf('第1000次') / pageSize), root - 1]) overwrite(path, at);
  await expect(database().query('SELECT * FROM operation_logs')).rejects.toMatchObject({ trouble: 'damaged' });

  await database().close(async () => void (await replaceDamaged(file)));
  expect(await database().query('PRAGMA integrity_check')).toEqual([{ integrity_check: 'ok' }]);
  const kept = new Set((await database().query<{ id: number }>('SELECT id FROM operation_logs')).map(({ id }) => id));
  const lost = logs.filter(({ id }) => !kept.has(id)).map(({ id }) => id);
  expect(lost).toContain(1000);
  expect(lost.length).toBeLessThan(40);
  expect(await database().query('SELECT id, state, sale FROM open_sales')).toEqual([{ id: 'S1', state: 'held', sale: '{"lines":[]}' }]);
  expect(await database().query('SELECT id, record_id FROM sync_queue')).toEqual([{ id: waiting, record_id: 12 }]);
  expect(await database().query('SELECT barcode, product_id FROM product_extra_barcodes')).toEqual([{ barcode: '690', product_id: 5 }]);
  expect(await database().query('SELECT * FROM sync_metadata')).toEqual([]);
});

test('no new record gets the number of one that the server has numbered since, or that was lost', async () => {
  await startTill();
  await database().switchToMerchant(7);
  const former = await database().insert('products', { product_name: '苹果' });
  // If the new file gave out the former number again, currentId would take the new product for the
  // one that is now 57.
  await database().transaction('adopt', (txn) => adoptServerId(txn, 'products', former, 57));
  const lost = await database().insert('orders', { order_no: 'A1' });
  // With its only row gone, the copied orders say nothing of the number it had; it has to come
  // from sqlite_sequence.
  await database().delete('orders', 'id = ?', [lost]);
  await database().close(async () => void (await replaceDamaged('merchant_7.db')));
  const made = await database().insert('products', { product_name: '香蕉' });
  expect(currentId('products', made)).toBe(made);
  expect(await database().insert('orders', { order_no: 'A2' })).toBeGreaterThan(lost);
});

test.each([
  ['the first page', (path: string) => overwrite(path, 0)],
  ['the end', (path: string) => truncateSync(path, statSync(path).size - pageSize)],
  ['the way to the rows of a table', (path: string, root: number) => overwrite(path, root - 1)],
])('rows outlive a file that has lost %s', async (_, damage) => {
  const { data } = await startTill();
  await database().switchToMerchant(7);
  // Of 300 orders 100 are deleted again before the damage, so a salvage that took rows from free
  // pages would count more than 200.
  const orders = Array.from({ length: 300 }, (__, index) => ({ id: index + 1, order_no: `A${index}`, remark: 'x'.repeat(100) }));
  await database().batch([insertRows('orders', orders)]);
  const waiting = await database().addToSyncQueue('orders', 1, 'INSERT', { order_no: 'A0' });
  // Their pages are free, and still hold them.
  await database().delete('orders', 'id > 200');
  const [{ root }] = (await database().query<{ root: number }>("SELECT rootpage AS root FROM sqlite_schema WHERE name = 'orders'")) as [{ root: number }];
  await database().close();
  damage(join(data, 'databases', 'merchant_7.db'), root);

  await replaceDamaged('merchant_7.db');
  expect(await database().query('SELECT COUNT(*) AS count, MAX(id) AS last FROM orders')).toEqual([{ count: 200, last: 200 }]);
  expect(await database().query('SELECT id FROM sync_queue')).toEqual([{ id: waiting }]);
  expect(await database().query('PRAGMA integrity_check')).toEqual([{ integrity_check: 'ok' }]);
  // Neither the half-built successor nor the copy that was read may remain among the databases.
  expect((await platform.sqlite.list()).map(({ file }) => file)).toEqual(['merchant_7.db']);
});

/**
 * Counts pages from 0 and needs a closed database. 'r+' writes in place, so the rest of the file
 * and its length stay as they were.
 */
function overwrite(path: string, page: number): void {
  const descriptor = openSync(path, 'r+');
  writeSync(descriptor, Buffer.alloc(pageSize, 7), 0, pageSize, page * pageSize);
  closeSync(descriptor);
}
