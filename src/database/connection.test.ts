import { expect, test } from 'vitest';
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
  const meanwhile = connection.insert('sales', { name: '12' });
  await expect(failing).rejects.toThrow('the drawer is jammed');
  await meanwhile;

  const seen: unknown[] = [];
  for await (const rows of connection.slices('SELECT * FROM sales')) seen.push(...rows);
  expect(seen).toEqual([{ id: 1, name: '12' }]);
  await connection.close();
  await expect(connection.query('SELECT 1')).rejects.toMatchObject({ code: 'DATABASE_CLOSED' });
});
