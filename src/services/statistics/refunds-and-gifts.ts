/*
 * Shows completed refunds and gift lines as one paged list, though they come from two separate
 * queries. `refunds` and `gifts` each build the FROM part with its arguments, which both counting
 * and loading use, so the two agree on what belongs to the list. `load` fills a page with refunds
 * and goes on to gifts where they run out.
 */
import dayjs from 'dayjs';
import { database } from '../../database/database-helper';
import type { Bindable, Row } from '../../database/executor';
import { integer, real, text } from '../../models/read-json';
import { findRefund } from '../orders/refunds/refund-store';
import type { Period } from '../shifts/takings';

/** Goods that brought nothing, or no longer: a refund, or a line that was given away. */
export interface RefundOrGift {
  kind: 'refund' | 'gift';
  orderNo: string;
  /** Local text for a refund, epoch seconds for a gift. */
  time: string | number | null;
  /** Empty where a refund does not name its goods. */
  productName: string;
  quantity: number;
  /** Yuan. */
  amount: number;
  reason: string;
}

export interface RefundOrGiftFilter {
  period: Period;
  kind: RefundOrGift['kind'] | 'all';
  /** A part of an order's number or of a product's name. */
  search: string;
}

interface Query {
  from: string;
  args: readonly Bindable[];
}

/**
 * A refund without a completion time falls back to when it was created.
 */
const completion = 'COALESCE(refund.completed_at, refund.created_at)';

function refunds({ period: { from, until }, search }: RefundOrGiftFilter): Query {
  // The times are compared as text, so a 'T' between date and time has to become the space that
  // the bounds have.
  const time = `replace(${completion}, 'T', ' ')`;
  const bounds = [from, until].map((moment) => dayjs(moment).format('YYYY-MM-DD HH:mm:ss'));
  const found = searchIn(search, 'sale.order_no', 'refund.refund_items');
  // The left join keeps a refund whose order can't be found; its number then reads as empty.
  return { from: `FROM refunds refund LEFT JOIN orders sale ON sale.id = refund.order_id WHERE refund.refund_status = 'completed' AND ${time} >= ? AND ${time} < ?${found.condition}`, args: [...bounds, ...found.args] };
}

function gifts({ period: { from, until }, search }: RefundOrGiftFilter): Query {
  const found = searchIn(search, 'sale.order_no', 'item.product_name');
  // In SQLite a CROSS JOIN fixes the order of the loops: the orders of the period come first, then
  // the lines of each.
  return { from: `FROM orders sale CROSS JOIN order_items item ON item.order_id = sale.id WHERE sale.created_at >= ? AND sale.created_at < ? AND item.is_gift = 1${found.condition}`, args: [dayjs(from).unix(), dayjs(until).unix(), ...found.args] };
}

/** What was typed may hold wildcards. */
export function searchIn(search: string, ...columns: string[]): { condition: string; args: string[] } {
  // Without a search the condition is empty text, so callers can append it either way.
  if (!search) return { condition: '', args: [] };
  // The brackets keep the ORs from undoing the conditions before them. Two columns give `AND (a
  // LIKE ? OR b LIKE ?)` and the same pattern twice. Column names go into the SQL as they are and
  // must be fixed text; what was typed is bound.
  return { condition: ` AND (${columns.map((column) => `${column} LIKE ?`).join(' OR ')})`, args: columns.map(() => `%${search}%`) };
}

/** All refunds first, then all gifts; the newest of each first. */
export const refundsAndGifts = (filter: RefundOrGiftFilter) => ({
  async count(): Promise<number> {
    const [refunded, given] = await Promise.all([countOf(filter, 'refund'), countOf(filter, 'gift')]);
    return refunded + given;
  },

  async load(offset: number, limit: number): Promise<RefundOrGift[]> {
    const refunded = filter.kind === 'gift' ? [] : await loadRefunds(refunds(filter), offset, limit);
    // A page full of refunds needs no gifts, which also spares the count below.
    if (filter.kind === 'refund' || refunded.length === limit) return refunded;
    // The offset runs over both lists. With 25 refunds, offset 20 and limit 10 give 5 refunds and
    // gifts from max(0, 20 - 25) = 0, 5 of them; offset 30 then starts at gift 5. When only gifts
    // are asked for, this count is 0 and the offset stays as it is.
    const before = await countOf(filter, 'refund');
    return [...refunded, ...(await loadGifts(gifts(filter), Math.max(0, offset - before), limit - refunded.length))];
  },
});

async function countOf(filter: RefundOrGiftFilter, kind: RefundOrGift['kind']): Promise<number> {
  // A kind that the filter leaves out counts as 0 without a query.
  if (filter.kind !== 'all' && filter.kind !== kind) return 0;
  const { from, args } = kind === 'refund' ? refunds(filter) : gifts(filter);
  const [row] = await database().query<{ count: number }>(`SELECT COUNT(*) AS count ${from}`, args);
  return row!.count;
}

async function loadRefunds({ from, args }: Query, offset: number, limit: number): Promise<RefundOrGift[]> {
  const sql = `SELECT refund.id, sale.order_no, ${completion} AS time, refund.refund_reason ${from} ORDER BY ${completion} DESC, refund.id DESC LIMIT ? OFFSET ?`;
  const rows = await database().query(sql, [...args, limit, offset]);
  // One more lookup for each refund, so the page size bounds the work. The result keeps the order
  // of the rows.
  return Promise.all(rows.map(readRefundRow));
}

async function readRefundRow(row: Row): Promise<RefundOrGift> {
  const refund = await findRefund(database(), integer(row.id)!);
  const items = refund?.items ?? [];
  // Goods without a quantity count as one, and so does a refund that names no goods: quantities of
  // 2 and none make 3.
  return {
    kind: 'refund',
    orderNo: text(row.order_no) ?? '',
    time: text(row.time),
    productName: items.flatMap(({ productName }) => productName || []).join(', '),
    quantity: items.reduce((sum, { quantity }) => sum + (quantity || 1), 0) || 1,
    amount: refund?.amount ?? 0,
    reason: text(row.refund_reason) ?? '',
  };
}

async function loadGifts({ from, args }: Query, offset: number, limit: number): Promise<RefundOrGift[]> {
  const sql = `SELECT sale.order_no, sale.created_at, item.product_name, item.quantity, item.subtotal ${from} ORDER BY sale.created_at DESC, item.id DESC LIMIT ? OFFSET ?`;
  const rows = await database().query(sql, [...args, limit, offset]);
  // The amount is the subtotal stored with the line, although the customer did not pay it.
  return rows.map((row) => ({
    kind: 'gift',
    orderNo: text(row.order_no) ?? '',
    time: integer(row.created_at),
    productName: text(row.product_name) ?? '',
    quantity: real(row.quantity) ?? 0,
    amount: real(row.subtotal) ?? 0,
    reason: '',
  }));
}
