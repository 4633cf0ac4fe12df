/*
 * Runs the batch, expiry and stock alert services against a till's database, started anew for
 * merchant 12 before each test. Batches are created through the service and then sold from,
 * listed, marked as processed or overwritten by a download, and the stored rows are compared with
 * worked figures. Products for the alerts are inserted directly, since those services only read
 * them.
 */
import dayjs from 'dayjs';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startTill } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import { dataSyncTypes } from '../../sync/data-sync-type';
import { OwnWrites } from '../../sync/download/own-writes';
import { saveRuleFor } from '../../sync/download/rules';
import { saveRecords } from '../../sync/download/save-run';
import { SyncRun } from '../../sync/sync-run';
import { ExpiryAlertService } from './expiry-alert-service';
import { ProductBatchService } from './product-batch-service';
import { StockAlertService } from './stock-alert-service';

const batches = new ProductBatchService();

// The merchant must be chosen before a test begins: createBatch answers null without one, and the
// batch and alert queries filter by it.
beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  await startTill();
  await database().switchToMerchant(12);
});

test('a batch knows its last day, and is stored with its change for the server', async () => {
  const id = await batches.createBatch(5, '2024-01-31', 3.5, 10, 30, { barcode: '690', batchNo: 'B1', remark: '冷藏' });
  // 2024 is a leap year: 30 days after 31 January pass 29 February and end on 1 March.
  expect(await database().query('SELECT * FROM product_batches')).toMatchObject([{ id, merchant_id: 12, expiry_date: '2024-03-01', remaining_quantity: 10, remark: '冷藏', status: 1 }]);
  const [change] = await database().query<{ data: string }>('SELECT data FROM sync_queue');
  expect(JSON.parse(change!.data)).toMatchObject({ id, product_id: 5, barcode: '690', batch_no: 'B1', production_date: '2024-01-31', expiry_date: '2024-03-01', quantity: 10 });
  expect(await batches.createBatch(5, '2024-01-31', null, 1, 30, { batchNo: 'B1' })).toBeNull();
  // No date can be read from the word, so expiryDate gives null and the batch is not stored.
  expect(await batches.createBatch(5, 'soon', null, 1, 30)).toBeNull();
  // Neither failed attempt may leave a change behind for the server.
  expect(await database().query('SELECT id FROM sync_queue')).toHaveLength(1);
  // Eight digits of the date, then the last eight of the thirteen in the millisecond clock.
  expect(batches.generateBatchNo()).toMatch(new RegExp(`^B${dayjs().format('YYYYMMDD')}\\d{8}$`));
});

test('what expires first is sold first', async () => {
  // Created first but expiring on 1 June, this batch has to wait for the one that expires on 1
  // May.
  await batches.createBatch(5, '2024-05-02', null, 5, 30, { batchNo: 'June' });
  await batches.createBatch(5, '2024-04-01', null, 5, 30, { batchNo: 'May' });
  await batches.createBatch(6, '2024-04-01', null, 5, 30, { batchNo: 'other' });
  const sell = (quantity: number) => database().transaction('sale', (txn) => batches.consumeBatchStock(5, quantity, txn));
  const left = async () => (await database().query('SELECT remaining_quantity, status FROM product_batches ORDER BY id')).map((row) => Object.values(row));
  expect(await sell(7)).toBe(true);
  // The 7 take all 5 of May, which closes it with status 0, and the remaining 2 from June, leaving
  // 3.
  expect(await left()).toEqual([[3, 1], [0, 0], [5, 1]]);
  expect(await sell(0)).toBe(true);
  expect(await sell(3)).toBe(true);
  // A sale that takes exactly what is left sets the quantity to 0 but keeps status 1; only a batch
  // that falls short is closed. Open batches need a quantity above 0, so it is not sold from
  // again.
  expect(await left()).toEqual([[0, 1], [0, 0], [5, 1]]);
  expect(await sell(1)).toBe(false);
  // Weights leave no tail of a binary fraction, which would be sold from for ever.
  await database().update('product_batches', { remaining_quantity: 0.3, status: 1 }, 'id = 1');
  // Unrounded, two sales would leave 0.09999999999999998, less than the third wants, and the batch
  // would end with status 0 instead of 1.
  for (const _ of [1, 2, 3]) await sell(0.1);
  expect((await left())[0]).toEqual([0, 1]);
});

test('goods expire by the day of this place', async () => {
  const alerts = new ExpiryAlertService();
  vi.stubEnv('TZ', 'Asia/Shanghai');
  // Six in the morning in Shanghai is still 9 June in UTC, so a UTC day would not yet count the
  // first batch as expired. The zone is set before this date is built, and only Date is faked, so
  // real timers keep running for the awaited calls.
  vi.useFakeTimers({ now: new Date(2024, 5, 10, 6, 0), toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers().unstubAllEnvs());
  await database().insert('products', { id: 5, merchant_id: 12, product_name: '酸奶 10%', barcode: '690' });
  // A shelf life of 0 makes each batch expire on its production date. Product 6 has no record,
  // which must not hide its batch.
  for (const [batchNo, productionDate, productId] of [['old', '2024-06-09', 5], ['today', '2024-06-10', 5], ['week', '2024-06-17', 6], ['later', '2024-06-18', 5]] as const) {
    await batches.createBatch(productId, productionDate, null, 4, 0, { batchNo });
  }
  const listed = async (...args: Parameters<typeof alerts.getAllBatches>) => (await alerts.getAllBatches(...args)).map((row) => [row.batch_no, row.status_type, Math.trunc(row.days_diff!)]);
  // The clock stands at 10.25 June: 9 June is 1.25 days past, 17 June 6.75 days ahead. The last
  // day of the 7 still counts as expiring. Today's batch gives -0.25, which truncates to -0, and
  // toEqual tells that from 0.
  expect(await listed(7)).toEqual([['old', 'expired', 1], ['today', 'expiring', -0], ['week', 'expiring', 6], ['later', 'normal', 7]]);
  expect(await alerts.getExpiryStats(7)).toEqual({ expired: 1, expiring: 2, normal: 1 });
  // No row comes back for an empty kind; its 0 is filled in by getExpiryStats.
  expect(await alerts.getExpiryStats(30)).toEqual({ expired: 1, expiring: 3, normal: 0 });
  expect(await listed(7, 'expiring', 'ee')).toEqual([['week', 'expiring', 6]]);
  expect(await listed(7, null, '0%')).toHaveLength(3);
  expect(await listed(7, null, "'%_")).toEqual([]);

  const { id } = (await alerts.getAllBatches(7))[0]!;
  // The earliest to expire is listed first, so this is the expired batch. No row has id 99, hence
  // false.
  expect([await alerts.markBatchAsProcessed(id, '已处理'), await alerts.markBatchAsProcessed(99, '')]).toEqual([true, false]);
  expect(await alerts.getExpiryStats(7)).toEqual({ expired: 0, expiring: 2, normal: 1 });

  // The server knows the same batch by a number of its own, and not that it was processed.
  await database().delete('sync_queue', '1');
  const run = SyncRun.forCurrentMerchant()!;
  await run.begin();
  const type = dataSyncTypes.find(({ name }) => name === 'productBatches')!;
  await saveRecords(run, type, saveRuleFor(type.name), { rows: [{ id: 77, batch_no: 'old', status: 1, quantity: 9 }], complete: false }, new Set([id]), await OwnWrites.note(run.connection, 'download', []), () => undefined);
  // One row remains: it takes the server's id and quantity but keeps the status and remark set
  // here, so a processed batch does not return to the alerts.
  expect(await database().query("SELECT id, status, remark, quantity FROM product_batches WHERE batch_no = 'old'")).toEqual([{ id: 77, status: -1, remark: '已处理', quantity: 9 }]);
});

test('a product with a safety stock is out, low or in stock', async () => {
  const alerts = new StockAlertService();
  await database().execute(
    `INSERT INTO products (merchant_id, product_name, plu_code, current_stock, safety_stock, status, cost_price, purchase_price)
     VALUES (12, 'none', NULL, 0, 5, 1, 0, 3), (12, 'owed', NULL, -2, 5, 1, 4, 3), (12, 'low', '1234', 5, 5, 1, NULL, NULL), (12, 'enough', NULL, 5.5, 5, 1, NULL, NULL),
       (12, 'unknown', NULL, NULL, 5, 1, NULL, NULL), (12, 'free', NULL, 0, 0, 1, NULL, NULL), (12, 'gone', NULL, 0, 5, 0, NULL, NULL), (13, 'others', NULL, 0, 5, 1, NULL, NULL)`,
  );
  await database().insert('products', { merchant_id: 12, product_name: 'second code', master_product_barcode: '690', safety_stock: 5, status: 1 });
  // Out are 0, -2 and the unknown stock, which counts as 0; a stock equal to the safety stock is
  // low. Left out are a safety stock of 0, status 0, another merchant and the second code.
  expect(await alerts.getStockAlertStats()).toEqual({ out_of_stock: 3, low_stock: 1, normal: 1, total: 5 });
  // Within a state the raw stock decides, and SQLite sorts NULL before -2. A cost price of 0 or
  // NULL gives way to the purchase price, and that to 0.
  expect((await alerts.getStockAlertProducts()).map((row) => [row.product_name, row.stock_quantity, row.cost_price])).toEqual([['unknown', 0, 0], ['owed', -2, 4], ['none', 0, 3], ['low', 5, 0], ['enough', 5.5, 0]]);
  expect(await alerts.getStockAlertProducts('low_stock', '23')).toHaveLength(1);
  // A single space is still a search, and no watched product has one in its name or codes.
  expect(await alerts.getStockAlertProducts(null, ' ')).toEqual([]);
});
