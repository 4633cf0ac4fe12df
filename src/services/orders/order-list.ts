import { database } from '../../database/database-helper';
import type { Bindable, Row, Statement } from '../../database/executor';
import { containing } from '../../database/like';
import type { Order } from '../../models/order';
import { dateTime, integer, real, text } from '../../models/read-json';
import { epochSeconds } from '../../utils/local-time';
import { fromKilograms } from '../../utils/weight-units';
import { codeSources } from '../cart/code-sources';
import { readGoods, type ScaleLabel } from '../cart/scanned-code';

export interface OrderFilter {
  start: Date;
  end: Date;
  /** "refunded": whatever came back of them. */
  kind: 'all' | 'paid' | 'refunded' | 'exception';
  /** A part of the order's number, or of the name of something sold with it, or the code on that. A whole number is found whatever its day. */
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
  // Most are: found by their time.
  paid: "+payment_status = 'paid'",
  // Some orders were refunded without being told.
  refunded: `(refund_amount > 0 OR id IN (SELECT order_id ${completedRefunds}))`,
  exception: "payment_status = 'exception'",
};

/** The connection keeps the list: however long it is, only the rows that somebody looks at ever leave the database. */
const emptyList: readonly Statement[] = [
  { sql: 'CREATE TEMP TABLE IF NOT EXISTS listed_orders (place INTEGER PRIMARY KEY, order_id INTEGER)' },
  { sql: 'DELETE FROM listed_orders' },
];

/** Lists all orders that a filter lets through, the newest first, but before them those with the pack whose label was scanned, in the place of the former list. Answers how many they are. */
export async function listOrders({ start, end, kind, text }: OrderFilter): Promise<number> {
  const helper = database();
  const conditions = [helper.getMerchantIdWhereClause(), kinds[kind]];
  const args: Bindable[] = [...helper.getMerchantIdWhereArgs()];
  const add = (condition: string, ...values: Bindable[]): void => {
    conditions.push(condition);
    args.push(...values);
  };
  let order = 'created_at DESC, id DESC';
  const wanted = text.trim();
  const isWhole = wanted && (await helper.query(`SELECT 1 FROM orders WHERE order_no = ? AND ${conditions[0]}`, [wanted, ...args])).length > 0;
  // Whoever holds the receipt need not know its day.
  if (isWhole) add('order_no = ?', wanted);
  else add('created_at >= ? AND created_at <= ?', epochSeconds(start), epochSeconds(end));
  if (wanted && !isWhole) {
    const part = containing(wanted);
    const goods = goodsOf(wanted);
    const [bears, code] = goods ? [' OR product_id = ?', [goods.product.id]] : ['', []];
    add(`(order_no LIKE ? ESCAPE '\\' OR EXISTS (SELECT 1 FROM order_items WHERE order_id = orders.id AND (product_name LIKE ? ESCAPE '\\'${bears})))`, part, part, ...code);
    if (goods && 'value' in goods) {
      const [isPack, pack] = packOf(goods);
      order = `EXISTS (SELECT 1 FROM order_items WHERE order_id = orders.id AND product_id = ? AND ${isPack}) DESC, ${order}`;
      args.push(goods.product.id, pack);
    }
  }
  const find = `INSERT INTO listed_orders (order_id) SELECT id FROM orders WHERE ${conditions.join(' AND ')} ORDER BY ${order}`;
  const written = await helper.batch([...emptyList, { sql: find, args }]);
  return written.at(-1)!.changes;
}

/** Which goods bear a code: their barcode, or the label of a scale. What has spaces or other letters than Latin ones is a name, and costs no look. */
function goodsOf(code: string): ScaleLabel | Pick<ScaleLabel, 'product'> | null {
  if (/[^!-~]/.test(code)) return null;
  const found = readGoods(code, codeSources('touch'));
  if (found.kind === 'label') return found.label;
  return found.kind === 'product' ? found : null;
}

/** Tells the line of this very pack from others of its goods. Members have paid less than its label says. */
const packOf = ({ product, isWeight, value }: ScaleLabel): [condition: string, amount: number] =>
  isWeight ? ['ABS(quantity - ?) < 0.0005', fromKilograms(value / 1000, product.unit)] : ['? IN (ROUND(100 * subtotal), ROUND(100 * quantity * original_price))', value];

export const isListed = async (id: number): Promise<boolean> => (await database().query('SELECT 1 FROM listed_orders WHERE order_id = ?', [id])).length > 0;

/** A part of the list, counted from 0. */
export async function listedOrders(offset: number, limit: number): Promise<ListedOrder[]> {
  const rows = await database().query(
    `SELECT id, order_no, payment_method, payment_status, final_amount, created_at,
       COALESCE(NULLIF(refund_amount, 0), (SELECT SUM(refund_amount) ${completedRefunds} AND order_id = orders.id)) AS refund_amount
     FROM listed_orders JOIN orders ON id = order_id WHERE place > ? AND place <= ? ORDER BY place`,
    [offset, offset + limit],
  );
  return rows.map(readListed);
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
