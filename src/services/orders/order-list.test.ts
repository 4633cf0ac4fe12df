/*
 * Fills a till's database with orders and checks which ones a filter lists, and in what order.
 * Each search first writes its list with listOrders and then reads it back with listedOrders, so a
 * read shows whatever the last search left. One test covers day, kind and text, the other the
 * label of a weighed pack.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { epochSeconds } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { ScaleBarcodeModeService } from '../scales/scale-barcode-mode-service';
import { listedOrders, listOrders, type OrderFilter } from './order-list';

const today = { start: new Date(2026, 11, 20), end: new Date(2026, 11, 20, 23, 59, 59) };

async function openBooks(): Promise<void> {
  await startTill();
  await database().switchToMerchant(7);
  const orders = [
    { order_no: 'XAB12', payment_status: 'paid', at: '09:00', goods: ['苹果 50%'] },
    { order_no: '5201', payment_status: 'completed', at: '10:00', goods: ['Abc', '梨'], refund_amount: 5 },
    { order_no: '5202', payment_status: 'paid', at: '23:59', goods: ['苹果 500g'], refunded: [3, 4] },
    { order_no: '5203', payment_status: 'exception', at: '00:00', goods: [] },
    { order_no: '5204', payment_status: 'paid', at: '12:00', day: 19, goods: ['苹果'] },
    { order_no: '5205', payment_status: 'paid', at: '12:00', merchant_id: 8, goods: ['苹果'] },
  ];
  for (const { at, day = 20, goods, refunded = [], ...order } of orders) {
    // Without a zone the text is read as local time, as the bounds in `today` are.
    const created_at = epochSeconds(new Date(`2026-12-${day}T${at}`));
    const order_id = await database().insert('orders', { merchant_id: 7, final_amount: 12.5, payment_method: 'cash', ...order, created_at });
    for (const product_name of goods) await database().insert('order_items', { order_id, product_name });
    // Leaves the order's own refund_amount alone, so 5202 counts as refunded only through these
    // rows.
    for (const refund_amount of refunded) await database().insert('refunds', { merchant_id: 7, order_id, refund_no: `R${refund_amount}`, refund_amount, refund_status: 'completed', operator_id: 1 });
  }
}

test('orders are found by day, kind, number and goods, the newest first', async () => {
  await openBooks();
  const numbers = async (filter: Partial<OrderFilter>): Promise<string[]> => {
    const count = await listOrders({ ...today, kind: 'all', text: '', ...filter });
    const orders = await listedOrders(0, 100);
    // The count answered must agree with the rows kept.
    expect(orders).toHaveLength(count);
    return orders.map(({ orderNo }) => orderNo);
  };
  expect(await numbers({ text: '  ' })).toEqual(['5202', '5201', 'XAB12', '5203']);
  // Case does not matter: one order matches by its number, the other by its goods "Abc".
  expect(await numbers({ text: 'ab' })).toEqual(['5201', 'XAB12']);
  // The percent sign is meant literally; as a wildcard it would let "苹果 500g" through as well.
  expect(await numbers({ text: '苹果 50%' })).toEqual(['XAB12']);
  // 520 is a part and stays within the day. 5204 is a whole number once trimmed, so it is found a
  // day earlier; 5205 belongs to another merchant.
  expect([await numbers({ text: '520' }), await numbers({ text: '5204 ' }), await numbers({ text: '5205' })]).toEqual([['5202', '5201', '5203'], ['5204'], []]);
  expect(await numbers({ kind: 'paid' })).toEqual(['5202', 'XAB12']);
  expect(await numbers({ kind: 'paid', text: '500g' })).toEqual(['5202']);
  expect(await numbers({ kind: 'exception' })).toEqual(['5203']);
  expect(await numbers({ start: today.end, end: today.start })).toEqual([]);
  // One was refunded without being told.
  expect(await numbers({ kind: 'refunded' })).toEqual(['5202', '5201']);
  // Still the list of refunded orders from the search above. 3 and 4 add up to 7, while 5201 below
  // shows the 5 stored with it.
  expect(await listedOrders(0, 1)).toMatchObject([{ orderNo: '5202', refundAmount: 7, finalAmount: 12.5, createdAt: new Date(2026, 11, 20, 23, 59) }]);
  expect(await listedOrders(1, 1)).toMatchObject([{ orderNo: '5201', refundAmount: 5 }]);
});

test('who bought the pack whose label is scanned comes before later buyers of such goods', async () => {
  await startTill();
  await database().switchToMerchant(7);
  const product_id = await database().insert('products', { merchant_id: '7', product_name: '米', plu_code: '123', retail_price: 8, unit_name: '斤', is_weighed: 1, status: 1 });
  await shared(ProductCatalogue).load();
  // The first one is a member, who paid less than the label says.
  for (const [order_no, quantity, subtotal] of [['A', 1.5, 10.8], ['B', 2, 16], ['C', 3, 24]]) {
    // All three have the same time, so the later id goes first: C, B, A, unless the label lifts
    // one.
    const order_id = await database().insert('orders', { merchant_id: 7, order_no, created_at: epochSeconds(today.start) });
    await database().insert('order_items', { order_id, product_id, quantity, subtotal, original_price: 8 });
  }
  const found = async (text: string): Promise<string[]> => {
    await listOrders({ ...today, kind: 'all', text });
    return (await listedOrders(0, 9)).map(({ orderNo }) => orderNo);
  };
  // A's 1.5 at 8 make 12.00, which is matched although only 10.80 was paid.
  expect(await found('2200123012000')).toEqual(['A', 'C', 'B']);
  await shared(ScaleBarcodeModeService).save('weight');
  // Now the quantity decides: B's 2 斤 are one kilogram.
  expect(await found('2100123010000')).toEqual(['B', 'C', 'A']);
});
