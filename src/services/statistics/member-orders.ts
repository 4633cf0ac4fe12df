/*
 * Lists the paid orders of a period that carry a member, page by page. The condition and its
 * arguments are built once and shared by `count` and `load`, so the number of rows and the pages
 * follow the same filter. A page is read from the database first; the shelf price of its orders is
 * then worked out separately and joined on by order id.
 */
import dayjs from 'dayjs';
import { database } from '../../database/database-helper';
import type { Row } from '../../database/executor';
import { integer, real, text } from '../../models/read-json';
import { priceOf } from '../orders/order-price';
import { ordersOf } from '../orders/order-queries';
import { searchIn } from './refunds-and-gifts';
import type { Period } from '../shifts/takings';

/** What a member bought; amounts in yuan. */
export interface MemberOrder {
  orderNo: string;
  /** Epoch seconds. */
  createdAt: number;
  memberName: string;
  memberPhone: string;
  levelName: string;
  /** What the goods cost on the shelf. */
  originalAmount: number;
  /** Less change. */
  paidAmount: number;
  paymentMethod: string | null;
  pointsEarned: number;
  pointsUsed: number;
}

/**
 * Columns that are NULL make a comparison NULL, not true, so an order with none of the three set
 * drops out.
 */
const isOfMember = "(sale.member_id > 0 OR sale.member_name != '' OR sale.member_phone != '')";

/** The newest first. `search` is a part of the order's number, or of the name or phone that stand on it. */
export function memberOrders({ from, until }: Period, search: string) {
  const found = searchIn(search, 'sale.order_no', 'sale.member_name', 'sale.member_phone');
  // The plus sign keeps SQLite from using an index on the payment status. The end of the period is
  // left out, so adjoining periods share no order.
  const where = `WHERE sale.created_at >= ? AND sale.created_at < ? AND +sale.payment_status = 'paid' AND ${isOfMember}${found.condition}`;
  // The order must follow the question marks above: the bounds, then one text for each searched
  // column.
  const args = [dayjs(from).unix(), dayjs(until).unix(), ...found.args];
  return {
    async count(): Promise<number> {
      const [row] = await database().query<{ count: number }>(`SELECT COUNT(*) AS count FROM orders sale ${where}`, args);
      return row!.count;
    },

    async load(offset: number, limit: number): Promise<MemberOrder[]> {
      // The left joins keep an order whose member is gone. The level is the one the member has
      // now, not one stored with the order. The id settles the order of sales made in the same
      // second, so that pages don't shuffle them.
      const rows = await database().query(
        `SELECT sale.*, COALESCE(sale.member_name, member.member_name) AS name, COALESCE(sale.member_phone, member.phone) AS phone, level.level_name
         FROM orders sale LEFT JOIN members member ON member.id = sale.member_id LEFT JOIN member_levels level ON level.id = member.level_id
         ${where} ORDER BY sale.created_at DESC, sale.id DESC LIMIT ? OFFSET ?`,
        [...args, limit, offset],
      );
      const full = new Map((await ordersOf(database(), rows)).map((order) => [order.id, priceOf(order).full]));
      return rows.map((row) => readMemberOrder(row, full.get(integer(row.id)) ?? 0));
    },
  };
}

/**
 * Only the payment method may stay null. Paid 100 with 12.5 in change gives a paid amount of 87.5.
 */
const readMemberOrder = (row: Row, originalAmount: number): MemberOrder => ({
  orderNo: text(row.order_no) ?? '',
  createdAt: integer(row.created_at) ?? 0,
  memberName: text(row.name) ?? '',
  memberPhone: text(row.phone) ?? '',
  levelName: text(row.level_name) ?? '',
  originalAmount,
  paidAmount: (real(row.paid_amount) ?? 0) - (real(row.change_amount) ?? 0),
  paymentMethod: text(row.payment_method),
  pointsEarned: integer(row.points_earned) ?? 0,
  pointsUsed: integer(row.points_used) ?? 0,
});
