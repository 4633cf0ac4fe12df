/*
 * Takes one category through insertion, update, marking as deleted and removal, and compares after
 * the steps what the table holds with what was queued for the server. The steps build on each
 * other: the id comes from the insertion, and each reading of the queue also empties it, so an
 * expectation covers just what was queued since the reading before.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../test/till';
import { database } from './database-helper';
import type { Values } from './executor';
import { storeChange, type StoredRecord } from './store-change';

test('what differs is written and sent, once; what differs in nothing is neither', async () => {
  await startTill();
  await database().switchToMerchant(12);
  const table = 'product_categories';
  // A DELETE gets no `updated_at`: with a column beside the id it would mark the row instead of
  // removing it.
  const store = (operation: 'UPDATE' | 'DELETE', record: Values & { id: number }): Promise<StoredRecord | null> => database().transaction('change', (txn) => storeChange(txn, table, operation, { ...record, ...(operation === 'UPDATE' && { updated_at: 'now' }) }));
  const sent = async () => {
    const rows = await database().query<{ operation: string; data: string }>('SELECT operation, data FROM sync_queue ORDER BY id');
    await database().delete('sync_queue', '1');
    return rows.map(({ operation, data }) => [operation, JSON.parse(data)]);
  };

  const { id } = await database().transaction('add', (txn) => storeChange(txn, table, 'INSERT', { category_name: '水果', sort_order: 2, status: true }, { place: 'A' }));
  expect(await sent()).toEqual([['INSERT', { id, category_name: '水果', sort_order: 2, status: 1, place: 'A' }]]);
  expect(await store('UPDATE', { id, category_name: '水果', sort_order: 3, status: true })).toMatchObject({ id, category_name: '水果', sort_order: 3, status: 1 });
  // `status` is given as true and held as 1, which counts as equal, so of the three columns only
  // the sort order, 2 to 3, is sent with the time.
  expect(await sent()).toEqual([['UPDATE', { id, sort_order: 3, updated_at: 'now' }]]);
  // Only `updated_at` differs here, and that alone is not worth a message.
  await store('UPDATE', { id, sort_order: 3 });
  expect(await store('UPDATE', { id: 99, sort_order: 3 })).toBeNull();
  expect(await sent()).toEqual([]);

  // With a column given, the row stays and is marked, yet the server is told of a DELETE.
  await store('DELETE', { id, is_deleted: 1 });
  expect([await sent(), await database().query(`SELECT is_deleted FROM ${table}`)]).toEqual([[['DELETE', { id, is_deleted: 1 }]], [{ is_deleted: 1 }]]);
  // The server may still have what is no longer here.
  for (const gone of [id, 99]) await store('DELETE', { id: gone });
  expect([await sent(), await database().query(`SELECT id FROM ${table}`)]).toEqual([[['DELETE', { id }], ['DELETE', { id: 99 }]], []]);
});
