/*
 * Reads orders from the database and turns their rows into `Order` records. Queries for whole
 * orders hand their rows to `ordersOf`, which fetches the lines and completed refunds of all of
 * them in two further queries, groups these by order id and joins them to the rows. `getOrders`
 * and `getOrderIdByOrderNo` log a failed query and answer empty or null, while `getOrderByNo` and
 * `getOrderById` let it reject.
 */
import { database } from '../../database/database-helper';
import { type Bindable, type Executor, places, type Row } from '../../database/executor';
import { Order } from '../../models/order';
import { readList, real } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { epochSeconds } from '../../utils/local-time';
import { Money } from '../../utils/money';

export interface OrderSpan {
  startDate?: Date | null;
  endDate?: Date | null;
  /** Counts from 1; without it the newest are answered. */
  page?: number | null;
  pageSize?: number;
}

/** The orders of a time span, the newest first, each with its lines and what was refunded. Empty where they cannot be read. */
export async function getOrders({ startDate, endDate, page, pageSize = 2000 }: OrderSpan = {}): Promise<Order[]> {
  const helper = database();
  // Each condition travels with its own arguments, so placeholders and values stay in step
  // whichever conditions apply.
  const conditions: [string, readonly Bindable[]][] = [];
  if (helper.currentMerchantIdStr !== null) conditions.push([helper.getMerchantIdWhereClause(), helper.getMerchantIdWhereArgs()]);
  if (startDate) conditions.push(['created_at >= ?', [epochSeconds(startDate)]]);
  if (endDate) conditions.push(['created_at <= ?', [epochSeconds(endDate)]]);
  const where = conditions.map(([condition]) => condition).join(' AND ') || '1 = 1';
  try {
    // Orders of the same second are told apart by id; without that, one could show up on two pages
    // or on none. Page 2 with a size of 2 skips (2 - 1) * 2 = 2 rows.
    const rows = await helper.query(`SELECT * FROM orders WHERE ${where} ORDER BY created_at DESC, id DESC LIMIT ? OFFSET ?`, [
      ...conditions.flatMap(([, args]) => args),
      pageSize,
      page ? (page - 1) * pageSize : 0,
    ]);
    return await ordersOf(helper, rows);
  } catch (error) {
    debugLog(`❌ [订单查询] 获取订单列表失败: ${String(error)}`);
    return [];
  }
}

/** Null when no order has the number. */
export async function getOrderByNo(orderNo: string, executor: Executor = database()): Promise<Order | null> {
  const [order] = await ordersOf(executor, await executor.query('SELECT * FROM orders WHERE order_no = ? LIMIT 1', [orderNo]));
  return order ?? null;
}

export async function getOrderById(id: number, executor: Executor = database()): Promise<Order | null> {
  const [order] = await ordersOf(executor, await executor.query('SELECT * FROM orders WHERE id = ?', [id]));
  return order ?? null;
}

export async function getOrderIdByOrderNo(orderNo: string): Promise<number | null> {
  try {
    const [row] = await database().query<{ id: number }>('SELECT id FROM orders WHERE order_no = ? LIMIT 1', [orderNo]);
    return row?.id ?? null;
  } catch (error) {
    debugLog(`❌ 获取订单ID失败: ${String(error)}`);
    return null;
  }
}

/** Rows of `orders` as records, with all their lines and refunds fetched at once. One that cannot be read costs only itself. */
export async function ordersOf(executor: Executor, rows: readonly Row[]): Promise<Order[]> {
  if (!rows.length) return [];
  const ids = rows.map(({ id }) => id);
  const [items, refunds] = await Promise.all([
    executor.query(`SELECT * FROM order_items WHERE order_id IN (${places(ids)}) ORDER BY id`, ids),
    executor.query(`SELECT order_id, refund_amount, refund_reason FROM refunds WHERE order_id IN (${places(ids)}) AND refund_status = 'completed' ORDER BY id`, ids),
  ]);
  const [itemsOf, refundsOf] = [byOrder(items), byOrder(refunds)];
  // The later spread wins: refunds that were added up replace the stored columns, and an empty
  // object leaves them as they are.
  return readList(rows.map((row) => ({ ...row, ...refundedBy(row, refundsOf.get(row.id) ?? []), items: itemsOf.get(row.id) ?? [] })), Order.fromJson, '订单');
}

/** Some orders were refunded without being told. */
function refundedBy({ refund_amount: told }: Row, refunds: readonly Row[]): Row {
  // Added up in cents, 1.1 and 2.2 make exactly 3.3 yuan, which floating-point yuan would miss.
  const cents = refunds.reduce((sum, { refund_amount: amount }) => sum + Money.yuanToCents(real(amount) ?? 0), 0);
  // Null and 0 both count as not told. Any other stored amount stands, whatever the refunds come
  // to. The reason is that of the refund with the lowest id.
  return Number(told ?? 0) === 0 && cents > 0 ? { refund_amount: Money.centsToYuan(cents), refund_status: 'completed', refund_reason: refunds[0]!.refund_reason! } : {};
}

/**
 * Rows keep the order of their query within a group, so lines and refunds stay sorted by id.
 */
function byOrder(rows: readonly Row[]): Map<unknown, Row[]> {
  const groups = new Map<unknown, Row[]>();
  for (const row of rows) {
    const group = groups.get(row.order_id);
    if (group) group.push(row);
    else groups.set(row.order_id, [row]);
  }
  return groups;
}
