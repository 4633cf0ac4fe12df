import { database } from '../../database/database-helper';
import { type Bindable, places, type Row } from '../../database/executor';
import { containing } from '../../database/like';
import type { Order } from '../../models/order';
import { dateTime, integer, real, text } from '../../models/read-json';
import { epochSeconds } from '../../utils/local-time';

export interface OrderFilter {
  start: Date;
  end: Date;
  /** "refunded": whatever came back of them. */
  kind: 'all' | 'paid' | 'refunded' | 'exception';
  /** A part of the order's number, or of the name of something sold with it. */
  text: string;
}

/** An order as a list shows it. */
export interface ListedOrder extends Pick<Order, 'orderNo' | 'paymentMethod' | 'status' | 'finalAmount' | 'createdAt'> {
  id: number;
  refundAmount: number;
}

const completedRefunds = "FROM refunds WHERE refund_status = 'completed'";

const kinds: Readonly<Record<OrderFilter['kind'], string>> = {
  all: '1 = 1',
  paid: "payment_status = 'paid'",
  // Some orders were refunded without being told.
  refunded: `(refund_amount > 0 OR id IN (SELECT order_id ${completedRefunds}))`,
  exception: "payment_status = 'exception'",
};

/**
 * The ids of all orders that a filter lets through, the newest first. As one text they are here at once, however many
 * they are; the orders themselves are read when somebody looks at them.
 */
export async function findOrders({ start, end, kind, text }: OrderFilter): Promise<number[]> {
  const helper = database();
  const part = containing(text.trim());
  const conditions: [string, readonly Bindable[]][] = [
    [helper.getMerchantIdWhereClause(), helper.getMerchantIdWhereArgs()],
    ['created_at >= ? AND created_at <= ?', [epochSeconds(start), epochSeconds(end)]],
    [kinds[kind], []],
  ];
  if (text.trim()) conditions.push([`(order_no LIKE ? ESCAPE '\\' OR EXISTS (SELECT 1 FROM order_items WHERE order_id = orders.id AND product_name LIKE ? ESCAPE '\\'))`, [part, part]]);
  const where = conditions.map(([condition]) => condition).join(' AND ');
  const [found] = await helper.query<{ ids: string }>(
    `SELECT json_group_array(id) AS ids FROM (SELECT id FROM orders WHERE ${where} ORDER BY created_at DESC, id DESC)`,
    conditions.flatMap(([, args]) => args),
  );
  return JSON.parse(found?.ids ?? '[]') as number[];
}

/** In the order of their ids. */
export async function listOrders(ids: readonly number[]): Promise<ListedOrder[]> {
  const rows = await database().query(
    `SELECT id, order_no, payment_method, payment_status, final_amount, created_at,
       COALESCE(NULLIF(refund_amount, 0), (SELECT SUM(refund_amount) ${completedRefunds} AND order_id = orders.id)) AS refund_amount
     FROM orders WHERE id IN (${places(ids)})`,
    ids,
  );
  const found = new Map(rows.map((row) => [row.id, readListed(row)]));
  return ids.flatMap((id) => found.get(id) ?? []);
}

const readListed = (row: Row): ListedOrder => ({
  id: integer(row.id)!,
  orderNo: text(row.order_no) ?? '',
  paymentMethod: text(row.payment_method) ?? '',
  status: text(row.payment_status) ?? '',
  finalAmount: real(row.final_amount) ?? 0,
  refundAmount: real(row.refund_amount) ?? 0,
  createdAt: dateTime(row.created_at),
});
