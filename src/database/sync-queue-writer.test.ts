/*
 * Checks how a new change for the server is combined with one that still waits, first on plain
 * pairs of changes, then in the `sync_queue` table of a started till. The database tests put an
 * entry into a state by writing its columns directly: a filled `last_attempt_at` stands for one
 * sent without an answer, an emptied one for one that the server refused. `joinLaterChange` is
 * then called in a transaction, as the follow-up to the refusal.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../test/till';
import type { SyncOperation } from '../models/sync-task';
import { database } from './database-helper';
import { type ChangeData, joinLaterChange, mergeChanges } from './sync-queue-writer';

const waiting = (operation: SyncOperation, data: ChangeData, unanswered = false) => ({ id: 1, operation, data, unanswered });

// An object is the one change that takes the place of both, 'cancelled' means that neither is
// needed, and null that the two must stay apart. In the barcode case the server still knows the
// goods by A, so the earlier `locate_barcode` wins over the later B. Stock movements are amounts
// to add up: laying 2 over 1 would lose the first.
test.each([
  ['fields are laid over', waiting('UPDATE', { price: 1, name: 'a' }), 'UPDATE', { price: 2 }, { operation: 'UPDATE', data: { price: 2, name: 'a' } }],
  ['a new record stays new', waiting('INSERT', { name: 'a' }), 'UPDATE', { name: 'b' }, { operation: 'INSERT', data: { name: 'b' } }],
  ['an unsent order keeps its lines', waiting('INSERT', { items: [1] }), 'UPDATE_STATUS', { payment_status: 'x' }, { operation: 'INSERT', data: { items: [1], payment_status: 'x' } }],
  ['never sent and deleted: nothing to say', waiting('INSERT', {}), 'DELETE', {}, 'cancelled'],
  ['sent without an answer: the deletion must follow', waiting('INSERT', {}, true), 'DELETE', {}, null],
  ['deleted and made again', waiting('DELETE', { id: 1 }), 'INSERT', { name: 'a' }, { operation: 'UPDATE', data: { id: 1, name: 'a' } }],
  ['the first barcode finds it', waiting('UPDATE', { barcode: 'B', locate_barcode: 'A' }), 'UPDATE', { price: 2, locate_barcode: 'B' }, { operation: 'UPDATE', data: { barcode: 'B', locate_barcode: 'A', price: 2 } }],
  ['two movements are two', waiting('UPDATE', { stock_change_quantity: 1 }), 'UPDATE', { stock_change_quantity: 2 }, null],
] as const)('merging: %s', (_, before, operation, data, expected) => {
  expect(mergeChanges(before, { operation, data })).toEqual(expected);
});

// This runs before the merging cases above as well, though they need no database. The tests below
// count on finding the queue empty.
beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(12);
});

const queue = () => database().query('SELECT record_id, operation, data, status, retry_count FROM sync_queue ORDER BY id');

test('a record and its change are stored together or not at all', async () => {
  const change = database().transaction('new category', async (txn) => {
    await txn.insert('product_categories', { merchant_id: 12, category_name: '水果' });
    // Handing over `txn` puts the entry into the caller's transaction, so the error thrown after
    // it takes the entry back, too.
    await database().addToSyncQueue('product_categories', 1, 'INSERT', { id: 1 }, { executor: txn });
    throw new Error('power cut');
  });
  await expect(change).rejects.toThrow('power cut');
  expect(await queue()).toEqual([]);
});

test('a failed change is taken up again with the next one; one on its way is left alone', async () => {
  const id = await database().addToSyncQueue('products', 7, 'UPDATE', { id: 7, retail_price: 3 });
  // Puts the entry into the state of one that has failed after five tries; the next change must
  // set both columns back to 0.
  await database().execute('UPDATE sync_queue SET status = 3, retry_count = 5');
  await database().addToSyncQueue('products', 7, 'UPDATE', { id: 7, product_name: '苹果' });
  expect(await queue()).toMatchObject([{ status: 0, retry_count: 0, data: '{"id":7,"retail_price":3,"product_name":"苹果"}' }]);

  // The server may have the first by now, whatever becomes of its answer.
  await database().execute("UPDATE sync_queue SET last_attempt_at = 'now'");
  // The first entry may have arrived, so price 4 must not be written into it and opens a second
  // one. The unit then joins that second entry, which has not been tried yet.
  await database().addToSyncQueue('products', 7, 'UPDATE', { id: 7, retail_price: 4 });
  await database().addToSyncQueue('products', 7, 'UPDATE', { id: 7, unit: '箱' });
  expect(await queue()).toMatchObject([{ data: '{"id":7,"retail_price":3,"product_name":"苹果"}' }, { data: '{"id":7,"retail_price":4,"unit":"箱"}' }]);

  // The server has refused it: both go as one.
  await database().execute('UPDATE sync_queue SET last_attempt_at = NULL');
  await database().transaction('refused', (txn) => joinLaterChange(txn, id));
  // The data is compared as text, so the order of the keys counts: price 4 takes the place that
  // price 3 had, and the unit comes last.
  expect(await queue()).toMatchObject([{ data: '{"id":7,"retail_price":4,"product_name":"苹果","unit":"箱"}' }]);
});

test('of two prices the later one stands, however often the goods were sold in between; a deletion stays behind their sales', async () => {
  const change = (operation: SyncOperation, data: ChangeData) => database().addToSyncQueue('products', 7, operation, { id: 7, ...data });
  const sale = { stock_change_quantity: -1 };
  // Leaves out the first value of each entry, which is the id, so `id` has to stay the first key
  // of the data. A deletion without further data shows as its operation alone.
  const waits = async () => (await queue()).map(({ operation, data }) => [operation, ...Object.values(JSON.parse(String(data)) as object).slice(1)]);
  const id = await change('UPDATE', { retail_price: 1 });
  await change('UPDATE', sale);
  await change('UPDATE', { retail_price: 2 });
  // Price 2 has replaced price 1 in the first entry, past the sale between them. That is harmless
  // to the sale, as a price and a movement touch different columns.
  expect(await waits()).toEqual([['UPDATE', 2], ['UPDATE', -1]]);
  // Changes queued many at a time must follow the same rule as single ones.
  await database().transaction('many', (txn) => database().addAllToSyncQueue(txn, [{ tableName: 'products', recordId: 7, operation: 'UPDATE', data: { id: 7, retail_price: 3 } }]));
  expect(await waits()).toEqual([['UPDATE', 3], ['UPDATE', -1]]);

  // From here on the first entry counts as sent, so price 4 has to wait behind it until the
  // refusal lets the two join.
  await database().execute("UPDATE sync_queue SET last_attempt_at = 'now' WHERE id = ?", [id]);
  await change('UPDATE', { retail_price: 4 });
  await change('UPDATE', sale);
  await change('DELETE', {});
  const refuse = async () => {
    await database().execute('UPDATE sync_queue SET last_attempt_at = NULL');
    await database().transaction('refused', (txn) => joinLaterChange(txn, id));
  };
  // Repeating the refusal must not draw the sales together or bring the deletion forward: sent
  // ahead of them, it would leave the two sales without their goods.
  for (let time = 0; time < 2; time++) await refuse();
  expect(await waits()).toEqual([['UPDATE', 4], ['UPDATE', -1], ['UPDATE', -1], ['DELETE']]);
});

test('changes without a record of their own', async () => {
  await database().addToSyncQueue('refunds', 0, 'INSERT', { refund_no: 'RF1' });
  // Both have record id 0, which tells them apart from nothing; merged by table and id, RF2 would
  // overwrite RF1 and one refund would be lost.
  await database().addToSyncQueue('refunds', 0, 'INSERT', { refund_no: 'RF2' });
  expect(await queue()).toHaveLength(2);
});
