/*
 * Checks that a batch edit writes the chosen columns and what follows from the unit, reports a
 * product that is gone, and merges with changes still waiting in the queue. The rows are altered
 * after the list was read, so the batch works on a stale list, as it may in use. The deletion then
 * runs on what the edit left.
 */
import { expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Product } from '../../models/product';
import { shared } from '../../utils/registry';
import { isGone, ProductBatch } from './batch-edit';

const all = (sql: string) => database().query(sql);
const queue = async () => (await all('SELECT record_id, operation, data FROM sync_queue ORDER BY id')).map(({ record_id, operation, data }) => [record_id, operation, JSON.parse(String(data))]);

test('many products are changed together: by what was chosen alone, each with its change for the server', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  await startTill();
  await database().switchToMerchant(12);
  const goods = { merchant_id: 12, unit: '斤', unit_name: '斤', product_type: 'weight', is_weighed: 1, category_id: 1 };
  for (const id of [1, 2, 3]) await database().insert('products', { id, product_name: `苹果${id}`, barcode: `69${id}`, current_stock: 10, ...goods });
  const listed = Product.fromRows(await all('SELECT * FROM products ORDER BY id'));
  // One was sold from since, one has a price on its way, one is gone.
  await database().update('products', { current_stock: 8 }, 'id = 1');
  // Only the queue gets this price; the row in products is not touched.
  await database().addToSyncQueue('products', 2, 'UPDATE', { id: 2, retail_price: 7 });
  await database().delete('products', 'id = 3');

  const batch = shared(ProductBatch);
  await batch.edit(listed, { unit: '个', categoryId: 1, allowDiscount: 0 });
  // Products 1 and 2 are written; product 3 has no row left and comes back as the one failure.
  expect([batch.job.succeeded, batch.job.failures.map(isGone)]).toEqual([2, [true]]);
  const changed = { unit: '个', unit_name: '个', product_type: 'normal', is_weighed: 0, is_discount: 0 };
  expect(await all('SELECT * FROM products ORDER BY id')).toMatchObject([{ ...changed, current_stock: 8 }, changed]);
  const data = { ...changed, updated_at: expect.any(String) };
  // Product 2 keeps its earlier place, with price and edit in one entry; product 1 is queued
  // behind it.
  expect(await queue()).toEqual([[2, 'UPDATE', { id: 2, retail_price: 7, ...data }], [1, 'UPDATE', { id: 1, ...data }]]);

  await batch.delete(listed.slice(0, 2));
  expect(await all('SELECT id FROM products')).toEqual([]);
  // Each deletion has replaced the waiting update: two entries, not four.
  expect(await queue()).toMatchObject([[2, 'DELETE', { id: 2 }], [1, 'DELETE', { id: 1 }]]);
});
