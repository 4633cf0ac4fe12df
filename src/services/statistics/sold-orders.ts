/*
 * Works out what paid orders brought and what their goods cost, as totals for a period or as a
 * paged list. The SQL pieces for sales, cost and period are shared, so totals, count and list rest
 * on the same rules. The totals go through `eachMonth`, which supplies the two bounds itself; the
 * other queries take them from `bounds`.
 */
import dayjs from 'dayjs';
import { database } from '../../database/database-helper';
import { eachMonth } from './each-month';
import { costOfLine } from './sold-goods';
import type { Period } from '../shifts/takings';

/** What one order has brought; amounts in cents. */
export interface OrderProfit {
  orderNo: string;
  /** Epoch seconds. */
  createdAt: number;
  sales: number;
  cost: number;
}

export type ProfitTotals = Pick<OrderProfit, 'sales' | 'cost'> & { count: number };

/** Change went back at once, refunds since. An order on credit that came back in part was never paid whole. */
const received = 'COALESCE(sale.paid_amount, 0) - COALESCE(sale.change_amount, 0)';
/**
 * Paid 100, change 20, final 80 and refunded 30 give min(80, 80 - 30) = 50. On credit, with 50
 * paid of 80 and 20 refunded, it is min(50, 60) = 50. A final amount of 0 or NULL gives way to
 * what was received.
 */
const sales = `MIN(${received}, COALESCE(NULLIF(sale.final_amount, 0), ${received}) - COALESCE(sale.refund_amount, 0))`;
/**
 * `costOfLine` relies on the names `item` and `product` here. TOTAL makes an order without lines
 * cost 0, not NULL.
 */
const cost = `(SELECT TOTAL(${costOfLine}) FROM order_items item LEFT JOIN products product ON product.id = item.product_id WHERE item.order_id = sale.id)`;
/**
 * Rounds each order before it is summed, so the totals match the listed orders to the cent.
 */
const cents = (yuan: string): string => `CAST(ROUND((${yuan}) * 100) AS INTEGER)`;
const inPeriod = "sale.created_at >= ? AND sale.created_at < ? AND +sale.payment_status = 'paid'";

export async function readProfitTotals(period: Period, signal?: AbortSignal): Promise<ProfitTotals> {
  const totals = { count: 0, sales: 0, cost: 0 };
  const sql = `SELECT COUNT(*) AS count, TOTAL(${cents(sales)}) AS sales, TOTAL(${cents(cost)}) AS cost FROM orders sale WHERE ${inPeriod}`;
  // The months don't overlap, so their sums can simply be added.
  await eachMonth<ProfitTotals>({ period, sql, signal }, (month) => {
    totals.count += month.count;
    totals.sales += month.sales;
    totals.cost += month.cost;
  });
  return totals;
}

const bounds = ({ from, until }: Period): [number, number] => [dayjs(from).unix(), dayjs(until).unix()];

export async function countSoldOrders(period: Period): Promise<number> {
  const [row] = await database().query<{ count: number }>(`SELECT COUNT(*) AS count FROM orders sale WHERE ${inPeriod}`, bounds(period));
  return row!.count;
}

/** The newest first. */
export function readOrderProfits(period: Period, offset: number, limit: number): Promise<OrderProfit[]> {
  return database().query<OrderProfit>(
    `SELECT sale.order_no AS orderNo, sale.created_at AS createdAt, ${cents(sales)} AS sales, ${cents(cost)} AS cost
     FROM orders sale WHERE ${inPeriod} ORDER BY sale.created_at DESC, sale.id DESC LIMIT ? OFFSET ?`,
    [...bounds(period), limit, offset],
  );
}

/** In percent; nothing sold has no margin. */
export const marginOf = ({ sales, cost }: Pick<OrderProfit, 'sales' | 'cost'>): number => (sales > 0 ? ((sales - cost) / sales) * 100 : 0);
