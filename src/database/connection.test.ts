/*
 * Checks that a transaction has the connection to itself. The tests start transactions and plain
 * statements without awaiting them in between, so that they compete for it, and then look at what
 * was stored and in which order. The last one holds a transaction open on purpose, to see a
 * waiting statement give up.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTill } from '../../test/till';
import { DatabaseConnection } from './connection';

test('a transaction holds the connection and leaves nothing behind when it fails', async () => {
  await startTill();
  const connection = await DatabaseConnection.open('test.db');
  await connection.execute('CREATE TABLE sales (id INTEGER PRIMARY KEY, name TEXT)');

  const failing = connection.transaction('failing sale', async (txn) => {
    await txn.insert('sales', { name: 'half a sale' });
    throw new Error('the drawer is jammed');
  });
  // `transaction` takes the connection before its first await, so this insert already has to wait,
  // and runs only after the rollback.
  const meanwhile = connection.insert('sales', { name: '12' });
  await expect(failing).rejects.toThrow('the drawer is jammed');
  await meanwhile;

  const seen: unknown[] = [];
  for await (const rows of connection.slices('SELECT * FROM sales')) seen.push(...rows);
  // The row has id 1 because the half sale was rolled back and used up no number.
  expect(seen).toEqual([{ id: 1, name: '12' }]);
  await connection.close();
  await expect(connection.query('SELECT 1')).rejects.toMatchObject({ code: 'DATABASE_CLOSED' });
});

test('what begins in the same moment never meets inside one transaction', async () => {
  await startTill();
  const connection = await DatabaseConnection.open('test.db');
  await connection.execute('CREATE TABLE sales (id INTEGER PRIMARY KEY, name TEXT)');
  const sell = (name: string, fails = false): Promise<void> =>
    connection.transaction(name, async (txn) => {
      await txn.insert('sales', { name });
      if (fails) throw new Error(name);
      await txn.insert('sales', { name });
    });
  // All five start in one go: the first sale holds the connection and the others queue. A plain
  // insert that slipped between a sale's two inserts would show in the order below.
  const outcomes = await Promise.allSettled([
    sell('first'), connection.insert('sales', { name: 'plain' }), sell('refused', true), connection.insert('sales', { name: 'plain' }), sell('last'),
  ]);
  expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'fulfilled', 'rejected', 'fulfilled', 'fulfilled']);
  expect((await connection.query('SELECT name FROM sales')).map(({ name }) => name)).toEqual(['first', 'first', 'plain', 'plain', 'last', 'last']);
});

test('a statement that waits too long names the transaction that holds the connection', async () => {
  await startTill();
  const connection = await DatabaseConnection.open('test.db');
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let finish!: () => void;
  const stuck = connection.transaction('stuck sale', () => new Promise<void>((resolve) => (finish = resolve)));
  // The expectation is attached before the clock moves, so the rejection finds its handler when it
  // comes.
  const waiting = expect(connection.query('SELECT 1')).rejects.toThrow('"stuck sale"');
  await vi.advanceTimersByTimeAsync(10_000);
  await waiting;
  finish();
  await stuck;
  // The statement that gave up has left the queue, and the connection serves new ones once the
  // transaction has ended.
  expect(await connection.query('SELECT 1 AS one')).toEqual([{ one: 1 }]);
});
