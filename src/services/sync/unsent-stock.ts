import { type Executor, places } from '../../database/executor';
import { holderId } from '../products/shelf/stock-holder';
import { isGivenUp } from './upload/queue-row';

/** Orders that the server has not got; written so that the few of them are found by an index among all the others. */
export const unsynced = '(sync_status IS NULL OR sync_status < 1 OR sync_status > 1)';

/**
 * What moved on this till and the server has not heard of, by product. The server's stock and each of these
 * movements once is the stock here; the stock here without them is what the server has to have.
 */
export async function unsentMovements(executor: Executor, productIds: readonly number[], exceptRow = 0): Promise<Map<number, number>> {
  const rows = await executor.query<{ id: number; quantity: number }>(
    `WITH unsent AS (
       SELECT id, order_no FROM orders WHERE ${unsynced} AND +payment_status IN ('paid', 'pending', 'refunded')
     ), changes AS (
       SELECT table_name, data FROM sync_queue WHERE table_name IN ('products', 'stock_changes', 'stock_records', 'refunds') AND id != ? AND json_valid(data)
     ), movements (id, quantity) AS (
       -- What is sold under a second code is told by a movement of its own.
       -- A cross join begins with the few orders, and never reads the lines of all.
       SELECT item.product_id, -item.quantity FROM unsent CROSS JOIN order_items item ON item.order_id = unsent.id
         JOIN products product ON product.id = item.product_id AND COALESCE(product.master_product_barcode, '') = ''
       UNION ALL
       SELECT json_extract(data, '$.id'), json_extract(data, '$.stock_change_quantity') FROM changes WHERE table_name = 'products'
       UNION ALL
       SELECT json_extract(data, '$.product_id'), json_extract(data, '$.change_quantity') FROM changes
         WHERE table_name = 'stock_changes' AND COALESCE(json_extract(data, '$.reference_no'), '') NOT IN (SELECT order_no FROM unsent)
       UNION ALL
       SELECT json_extract(data, '$.product_id'), json_extract(data, '$.quantity_change') FROM changes WHERE table_name = 'stock_records'
       UNION ALL
       -- The same for what comes back; some of it never returns to the shelves.
       SELECT product.id, json_extract(item.value, '$.quantity') FROM changes, json_each(data, '$.items') item
         JOIN products product ON product.id = json_extract(item.value, '$.product_id') AND COALESCE(product.master_product_barcode, '') = ''
         WHERE table_name = 'refunds' AND COALESCE(json_extract(item.value, '$.return_stock'), 1) != 0
     )
     SELECT CAST(id AS INTEGER) AS id, SUM(quantity) AS quantity FROM movements
     WHERE CAST(id AS INTEGER) IN (${places(productIds)}) AND quantity IS NOT NULL GROUP BY 1`,
    [exceptRow, ...productIds],
  );
  return new Map(rows.map(({ id, quantity }) => [id, quantity]));
}

/** Of approved inbounds that nobody has answered: the server may have added the goods, and this till has not. */
const awaitedGoods = `SELECT ${holderId} AS id FROM server_changes change, json_each(change.data, '$.body.products') item
  JOIN products product ON product.id = COALESCE(json_extract(item.value, '$.product_id'), json_extract(item.value, '$.id'))
  WHERE change.data ->> '$.type' = 'purchase_inbound' AND change.data ->> '$.body.audit_status' = 'approved'`;

/** Whether this till has yet to tell the server how much of these products lies here: what moves them there meanwhile would be taken back. */
export async function isStockAwaited(executor: Executor, productIds: readonly number[]): Promise<boolean> {
  const figures = `SELECT record_id AS id FROM sync_queue WHERE table_name = 'products' AND json_valid(data) AND data ->> '$.current_stock' IS NOT NULL AND data ->> '$.stock_change_quantity' IS NULL`;
  return (await executor.query(`SELECT id FROM (${awaitedGoods} UNION ALL ${figures}) WHERE id IN (${places(productIds)}) LIMIT 1`, productIds)).length > 0;
}

/** The products of which a movement or a delivery was sent without an answer: until it is settled nobody knows the stock there. */
export async function unclearStocks(executor: Executor, productIds: readonly number[], exceptRow = 0): Promise<Set<number>> {
  const rows = await executor.query<{ id: number }>(
    `WITH unclear AS (
       SELECT table_name, data FROM sync_queue WHERE last_attempt_at IS NOT NULL AND NOT ${isGivenUp} AND id != ?
         AND table_name IN ('orders', 'products', 'refunds', 'stock_changes', 'stock_records') AND json_valid(data)
     ), concerned (id) AS (
       SELECT json_extract(data, '$.id') FROM unclear WHERE table_name = 'products' AND json_extract(data, '$.stock_change_quantity') IS NOT NULL
       UNION ALL SELECT json_extract(data, '$.product_id') FROM unclear WHERE table_name IN ('stock_changes', 'stock_records')
       UNION ALL SELECT json_extract(item.value, '$.product_id') FROM unclear, json_each(data, '$.items') item
       UNION ALL ${awaitedGoods}
     )
     SELECT DISTINCT CAST(id AS INTEGER) AS id FROM concerned WHERE CAST(id AS INTEGER) IN (${places(productIds)})`,
    [exceptRow, ...productIds],
  );
  return new Set(rows.map(({ id }) => id));
}

/** Grams are the smallest that is counted; the tails of binary fractions are not. */
export const roundStock = (stock: number): number => Math.round(stock * 1e6) / 1e6;
