import { expect, test } from 'vitest';
import { DatabaseConnection } from '../src/database/connection';
import { startTill } from '../test/till';

test('a disk that fills up in the middle of a sale costs that sale, whole, and nothing else', async () => {
  await startTill();
  const connection = await DatabaseConnection.open('sales.db');
  await connection.execute('CREATE TABLE sales (id INTEGER PRIMARY KEY, receipt TEXT)');
  await connection.insert('sales', { receipt: 'before' });
  await connection.query('PRAGMA max_page_count = 5');
  const failing = connection.transaction('sale', async (txn) => {
    await txn.insert('sales', { receipt: 'first half' });
    await expect(txn.insert('sales', { receipt: 'x'.repeat(100_000) })).rejects.toMatchObject({ code: 'SQLITE_FULL' });
    await txn.insert('sales', { receipt: 'second half' });
  });
  await expect(failing).rejects.toMatchObject({ code: 'SQLITE_FULL' });
  await connection.insert('sales', { receipt: 'after' });
  expect(await connection.query('SELECT receipt FROM sales')).toEqual([{ receipt: 'before' }, { receipt: 'after' }]);
});
