import { openSync, readFileSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startTill } from '../../test/till';
import { database } from './database-helper';
import { insertRows } from './executor';
import { replaceDamaged } from './salvage';

const pageSize = 4096;

test('whatever can still be read of a damaged file goes along, under its own numbers', async () => {
  const { data } = await startTill();
  await database().switchToMerchant(7);
  const file = 'merchant_7.db';
  const logs = Array.from({ length: 2000 }, (_, index) => ({ id: index + 1, operation_type: 'sale', operator_id: '1', operator_name: '李', description: `第${index + 1}次${'x'.repeat(100)}`, created_at: 1 }));
  await database().batch([insertRows('operation_logs', logs)]);
  await database().insert('open_sales', { id: 'S1', till: 'touch', state: 'held', sale: '{"lines":[]}', created_at: '1', updated_at: '1' });
  const waiting = await database().addToSyncQueue('members', 12, 'UPDATE', { name: '李' });
  await database().execute('DELETE FROM sync_queue WHERE id < ?', [waiting]);
  await database().insert('products', { id: 5, product_name: '苹果', extra_barcodes: '["690"]' });
  await database().insert('sync_metadata', { table_name: 'products', last_sync_time: 5 });
  const [{ root }] = (await database().query<{ root: number }>("SELECT rootpage AS root FROM sqlite_schema WHERE name = 'members'")) as [{ root: number }];
  await database().close();
  const path = join(data, 'databases', file);
  const pages = readFileSync(path);
  const descriptor = openSync(path, 'r+');
  // In the midst of one table, and the beginning of another.
  for (const at of [Math.floor(pages.indexOf('第1000次') / pageSize), root - 1]) writeSync(descriptor, Buffer.alloc(pageSize, 7), 0, pageSize, at * pageSize);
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
