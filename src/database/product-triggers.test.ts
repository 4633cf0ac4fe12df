/*
 * Writes products through a running till and reads what the triggers leave in
 * product_extra_barcodes, then drops one trigger and the table to see both restored at the next
 * opening.
 */
import { expect, test, vi } from 'vitest';
import { startTill } from '../../test/till';
import { database } from './database-helper';

test('the further barcodes of products are listed, those of an older file too', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue();
  await startTill();
  const listed = () => database().query('SELECT barcode, product_id AS id FROM product_extra_barcodes ORDER BY id, barcode');
  await database().insert('products', { id: 1, extra_barcodes: '["690", "", 691]' });
  // SQLite fires no delete trigger for a replaced row unless recursive triggers are on, so
  // product_added must itself clear id 1 first; otherwise 691 would stay listed.
  await database().insert('products', { id: 1, extra_barcodes: '["690","692"]' }, 'replace');
  await database().insert('products', { id: 2, extra_barcodes: '[broken' });
  await database().execute('UPDATE products SET id = 7 WHERE id = 1');
  await database().delete('products', 'id = 2');
  const codes = [{ barcode: '690', id: 7 }, { barcode: '692', id: 7 }];
  expect(await listed()).toEqual(codes);

  await database().execute('DROP TRIGGER product_changed');
  await database().execute('DROP TABLE product_extra_barcodes');
  // The first reopening has to restore and log it once; the second finds everything in place and
  // logs nothing.
  for (const completed of [1, 0]) {
    await database().close();
    log.mockClear();
    expect(await listed()).toEqual(codes);
    expect(log.mock.calls.filter(([line]) => String(line).includes('数据库补全'))).toHaveLength(completed);
  }
});
