/*
 * Runs deliveries through saveDocument against a demo server and then compares two places: the
 * server's own records and the till's database. The server starts with 10 of product 1, and the
 * till learns this by a download. Approved goods are booked into the till's stock, stock records
 * and batches, and an upload carries the result back. The tests share the demo server and a
 * running number for saves, so within a test the order of downloads, faults, saves and uploads
 * decides the figures expected.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Control, Fault } from '../../../demo/control';
import { download, openShop, upload } from '../../../test/shop';
import { database } from '../../database/database-helper';
import type { JsonRecord } from '../../models/read-json';
import { shared } from '../../utils/registry';
import { handOut } from '../orders/hand-out';
import { readDocumentGoods, readDocuments } from '../labels/shelf-tag-goods';
import { type ChangeOutcome, settleChanges } from '../sync/send-change';
import { deleteDocument, saveDocument, type StoredDocument } from './document-changes';
import { linesHere } from './goods-in';
import { ServerStock } from './server-stock';

let server: Control;
// The 10 is set after the shop is opened and on the server alone, so a test has to download before
// it reads the till's stock. The sums below start from this figure.
beforeEach(async () => {
  server = await openShop();
  server.shop().records('products').change(there(1), { current_stock: 10 });
});

/**
 * Looks the record up at each call, so a comparison after an upload sees the new figures. It also
 * serves as the handle for change and remove, and finds nothing once the product is removed.
 */
const there = (id: number) => server.shop().records('products').get(id)!;
const here = async (id: number) => (await database().query('SELECT * FROM products WHERE id = ?', [id]))[0]!;
const count = async (table: string) => (await database().query(`SELECT id FROM ${table}`)).length;
/**
 * Batches without an inbound are not counted, so the figure tells only what deliveries brought in.
 */
const batches = async () => (await database().query('SELECT id FROM product_batches WHERE inbound_id IS NOT NULL')).length;
/**
 * Its 2.4 differs from the line costs used below, which shows that a batch is stored at the cost
 * of its line and not at this price.
 */
const batch_data = { batch_no: 'B1', production_date: '2026-12-01', shelf_life: 30, purchase_price: 2.4 };

/**
 * Cost falls back to 2. Price and batch do not enter the body: they travel beside it as extras of
 * the line.
 */
interface Line {
  id: number;
  quantity: number;
  cost?: number;
  price?: number;
  batch?: JsonRecord;
}

/**
 * Is not reset between tests, so each save has a number of its own, even two drafts within one
 * test.
 */
let last = 0;
/**
 * Without a stored document this adds an inbound, with one it changes that one. Saving with the
 * default status also approves it, as an inbound has no approve action of its own.
 */
function receive(lines: readonly Line[], { audit_status = 'approved', stored = null as StoredDocument | null } = {}): Promise<ChangeOutcome> {
  // Both status fields must agree, because statusOf reads "status" before "audit_status" for an
  // inbound: 已审核 counts as approved, 待审核 as waiting.
  const body = {
    ...(stored && { id: stored.id }), supplier_id: 1, supplier_name: '绿源', inbound_date: '2026-12-23', operator_id: 1, operator_name: '李明', audit_status, status: audit_status === 'approved' ? '已审核' : '待审核', remark: '',
    products: lines.map(({ id, quantity, cost = 2 }) => ({ id, product_id: id, product_name: 'x', barcode: '', quantity, unit_price: cost, total_price: quantity * cost })),
  };
  // The extras are matched to the products by position, so both arrays have to come from the same
  // lines in the same order.
  return saveDocument(String(++last), 'purchase_inbound', stored, body, { lines: lines.map(({ price, batch }) => ({ retail_price: price, batch_data: batch })) });
}

test.each<Fault | null>([null, 'lose-answer', 'cut-json'])('goods come in once, on both sides, when saving them meets %j', async (fault) => {
  // One is off sale, one is a second code of another, in half its unit.
  server.shop().records('products').change(there(1), { product_type: 'weight', unit: 'kg' });
  server.shop().records('products').change(there(2), { status: 0 });
  // One 斤 is half a kilogram: 2 of this code at 1.5 are 1 kg of product 1 at 3.
  server.shop().records('products').change(there(3), { product_type: 'weight', unit: '斤', master_product_barcode: there(1).barcode });
  await download();
  const [second, third] = [await here(2), await here(3)];
  if (fault) server.fail(fault, { action: 'addPurchaseInbound', times: 1 });
  expect(await receive([{ id: 1, quantity: 2.5, cost: 3, price: 9.9, batch: batch_data }, { id: 2, quantity: 4, cost: 0 }, { id: 3, quantity: 2, cost: 1.5, batch: batch_data }])).toMatchObject({ state: 'done' });

  // 10 + 2.5 + 1 = 13.5, as the goods of the second code lie in the stock of its main product.
  expect(await here(1)).toMatchObject({ current_stock: 13.5, purchase_price: 3, cost_price: 3, retail_price: 9.9 });
  // A cost of 0 leaves the purchase price as it was, and a line without a price leaves the retail
  // price.
  expect(await here(2)).toMatchObject({ current_stock: Number(second.current_stock) + 4, purchase_price: second.purchase_price, retail_price: second.retail_price });
  // The second code takes the new purchase price per 斤, but its own stock figure does not move.
  expect(await here(3)).toMatchObject({ current_stock: third.current_stock, purchase_price: 1.5 });
  expect(await database().query("SELECT product_id, quantity_change, stock_before, stock_after, reference_no FROM stock_records WHERE change_type = 'purchase_in' ORDER BY id")).toMatchObject([
    { product_id: 1, quantity_change: 2.5, stock_before: 10, stock_after: 12.5, reference_no: expect.stringContaining('RK') },
    { product_id: 2, quantity_change: 4 },
    { product_id: 1, quantity_change: 1, stock_before: 12.5 },
  ]);
  // Both were given the same number.
  expect(await database().query('SELECT product_id, quantity, purchase_price, supplier_name, inbound_id FROM product_batches ORDER BY id DESC LIMIT 2')).toEqual([
    { product_id: 1, quantity: 1, purchase_price: 3, supplier_name: '绿源', inbound_id: 1 },
    { product_id: 1, quantity: 2.5, purchase_price: 3, supplier_name: '绿源', inbound_id: 1 },
  ]);
  // The server must end at the same 13.5: a larger figure would mean that the goods were added on
  // both sides and then once more.
  await upload();
  expect(there(1)).toMatchObject({ current_stock: 13.5, retail_price: 9.9, purchase_price: 3 });
  expect(there(2).current_stock).toBe(Number(second.current_stock) + 4);
});

test('the stock of a second code is known without fetching all goods, once its main product is deleted', async () => {
  server.shop().records('products').change(there(3), { master_product_barcode: there(1).barcode });
  await download();
  server.shop().records('products').remove(there(1));
  await download();
  // Product requests without a search word fail from here on, so fetching the whole list cannot
  // help.
  server.fail({ status: 503 }, { path: 'products.php', when: ({ query }) => !query.search });
  expect(await shared(ServerStock).learnStocks([3])).toBe(true);
});

test('a draft changes prices alone, keeps its batches, and brings its goods in when it is approved', async () => {
  await download();
  const { retail_price } = await here(1);
  const outcome = await receive([{ id: 1, quantity: 5, cost: 3, batch: batch_data }], { audit_status: 'draft' });
  const { id, inbound_no: number } = (outcome as { data: JsonRecord }).data as { id: number; inbound_no: string };
  // The cost of 3 is taken over at once, while the stock stays at 10 until approval.
  expect(await here(1)).toMatchObject({ current_stock: 10, retail_price, purchase_price: 3 });
  expect(await linesHere(id)).toMatchObject([{ product_id: 1, batch_data }]);
  expect([await batches(), await count('stock_records')]).toEqual([0, 0]);

  // Saved again as approved, with 6 instead of the draft's 5: 10 + 6 = 16. Two lines give two
  // stock records, but only the first has a batch.
  expect(await receive([{ id: 1, quantity: 6, batch: batch_data }, { id: 2, quantity: 1 }], { stored: { id, number } })).toMatchObject({ state: 'done' });
  expect([(await here(1)).current_stock, await batches(), await count('stock_records')]).toEqual([16, 1, 2]);
  expect(await readDocuments('stock_in', '2000-01-01')).toMatchObject([{ id, no: number, supplier: '绿源', lineCount: 2 }]);
  expect((await readDocumentGoods('stock_in', id)).map((product) => product.id)).toEqual([1, 2]);
  // Another one, which is deleted.
  const draft = await receive([{ id: 1, quantity: 1 }], { audit_status: 'draft' });
  await deleteDocument('d', 'purchase_inbound', { id: Number((draft as { data: JsonRecord }).data.id), number: '' });
  expect(await count('purchase_inbounds')).toBe(1);
});

test('a till that ends before the answer brings the goods in after its next start, beside what was sold meanwhile', async () => {
  await download();
  const isSaved = () => server.shop().records('purchase_inbounds').size > 0;
  server.fail('lose-answer', { action: 'addPurchaseInbound', times: 1 });
  // The look-up fails only once the inbound is stored, so the till cannot find out that its lost
  // save succeeded.
  server.fail({ status: 503 }, { action: 'getPurchaseInbound', when: isSaved });
  const saving = receive([{ id: 1, quantity: 5 }]);
  await expect.poll(isSaved).toBe(true);
  await database().transaction('gift', (txn) => handOut(txn, { productId: 1, quantity: 2, changeType: 'gift_claim', reason: '', referenceNo: 'G1' }));
  // This server adds the goods by itself.
  server.shop().records('products').change(there(1), { current_stock: 15 });
  await download();
  // 10 - 2 = 8: the server's 15 must not show yet, or the 5 would be counted again when the
  // delivery is settled.
  expect((await here(1)).current_stock).toBe(8);

  // Closing the database stands for the end of the till. The waiting save gives up as unknown, and
  // settleChanges has to finish the work.
  await database().close();
  expect(await saving).toMatchObject({ state: 'unknown' });
  server.heal();
  expect(await settleChanges()).toEqual([]);
  // 8 + 5 = 13, so the gift handed out in between is kept.
  expect((await here(1)).current_stock).toBe(13);
  await upload();
  await download();
  expect([there(1).current_stock, (await here(1)).current_stock]).toEqual([13, 13]);
  // Settling once more must not bring the same 5 in again.
  expect(await settleChanges()).toEqual([]);
  expect((await here(1)).current_stock).toBe(13);
});
