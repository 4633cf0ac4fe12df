/*
 * Checks who is told when tables of the till's database are written, and how the written table is
 * read out of an SQL statement. Two watchers with overlapping tables note their calls in one
 * shared list, which is emptied after each step. The steps build on each other: the last one needs
 * the first watcher to have been stopped.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../test/till';
import { database } from './database-helper';
import { writtenTable } from './table-watch';

test('everybody who watches a table hears of what was stored in it, and of nothing else', async () => {
  await startTill();
  await database().switchToMerchant(12);
  const heard: string[] = [];
  const stop = database().watch(['products', 'members'], () => heard.push('one'));
  database().watch(['products'], () => heard.push('other'));
  // Swallows a failure of the work, then empties the list, so that each expectation sees only its
  // own calls.
  const heardOf = async (work: Promise<unknown>): Promise<string[]> => {
    await work.catch(() => undefined);
    return heard.splice(0);
  };

  expect(await heardOf(database().insert('members', { merchant_id: 12 }))).toEqual(['one']);
  expect(await heardOf(database().insert('suppliers', { merchant_id: 12, supplier_name: '绿源' }))).toEqual([]);
  const sale = database().transaction('sale', async (txn) => {
    await txn.insert('products', { merchant_id: 12 });
    await txn.execute('UPDATE products SET status = 1 RETURNING id');
    // Inside the transaction nothing is stored yet, so nobody may have been told.
    expect(heard).toEqual([]);
  });
  expect(await heardOf(sale)).toEqual(['one', 'other']);
  const failing = database().transaction('sale', async (txn) => {
    await txn.delete('products', '1');
    throw new Error('power cut');
  });
  expect(await heardOf(failing)).toEqual([]);
  stop();
  expect(await heardOf(database().switchToMerchant(13))).toEqual(['other']);
});

// In the last case neither the function `replace(` nor the column `updated_at` may pass for a
// write.
test.each([
  ['UPDATE OR REPLACE "orders" SET a = 1', 'orders'],
  ['WITH x AS (SELECT 1) INSERT OR IGNORE INTO main.Members SELECT * FROM x', 'members'],
  ['DELETE FROM sync_queue WHERE id = 1', 'sync_queue'],
  ['SELECT replace(updated_at, 1, 2) FROM products', undefined],
])('%s', (sql, table) => expect(writtenTable(sql)).toBe(table));
