import { localFrom } from '../../database/adopt-server-id';
import { currentId, database } from '../../database/database-helper';
import type { Bindable, Row } from '../../database/executor';
import type { Member } from '../../models/member';
import { MemberTimesCard } from '../../models/member-times-card';
import { dateTime, filledText, integer, type JsonRecord, readList, real, text } from '../../models/read-json';

// What stands in the till's books about one member, the newest first.

/** A phone number that reaches somebody. Members who came by the mini program can have an account's name in its place. */
export const isPhone = (phone: string | null): boolean => /^\d{11}$/.test(phone ?? '');

export interface Purchase {
  orderNo: string;
  time: Date | null;
  /** Pieces. */
  quantity: number;
  method: string;
  amount: number;
  state: 'paid' | 'refunded' | 'unpaid';
}

/** Visits that were taken off a times card. */
export interface TimesCardUse {
  cardName: string | null;
  productName: string | null;
  times: number;
  time: Date | null;
}

export interface BalanceChange {
  type: string;
  /** "principal" or "gift". */
  part: string;
  change: number;
  after: number;
  description: string;
  time: Date | null;
}

export interface PointsChange {
  source: string;
  change: number;
  after: number;
  description: string;
  time: Date | null;
}

type Owner = Pick<Member, 'id' | 'memberNo' | 'phone' | 'name'>;

/** Rows that name this member by any of these columns. Each is searched by its own index: together they would read the whole table. */
function ofMember(table: 'orders' | 'balance_details', { id, memberNo, phone }: Owner): { ids: string[]; args: Bindable[] } {
  const keys: [string, Bindable][] = [['member_id', currentId('members', id)]];
  if (memberNo) keys.push(['member_no', memberNo]);
  if (isPhone(phone)) keys.push(['member_phone', phone]);
  return { ids: keys.map(([column]) => `SELECT id FROM ${table} WHERE ${column} = ?`), args: keys.map(([, value]) => value) };
}

export async function purchasesOf(member: Owner): Promise<Purchase[]> {
  const { ids, args } = ofMember('orders', member);
  // A name tells a member only where nothing better does.
  ids.push("SELECT id FROM orders WHERE member_name = ? AND COALESCE(member_id, 0) = 0 AND COALESCE(member_no, '') = '' AND COALESCE(member_phone, '') = ''");
  const rows = await database().query(
    `SELECT order_no, created_at, total_quantity, payment_method, final_amount, paid_amount, payment_status FROM orders
     WHERE id IN (${ids.join(' UNION ')}) ORDER BY created_at DESC, id DESC LIMIT 50`,
    [...args, member.name],
  );
  return readList(rows, readPurchase, '消费记录');
}

const readPurchase = ({ order_no, created_at, total_quantity, payment_method, final_amount, paid_amount, payment_status }: JsonRecord): Purchase => ({
  orderNo: text(order_no) ?? '',
  time: dateTime(created_at),
  quantity: real(total_quantity) ?? 0,
  method: text(payment_method) ?? '',
  amount: real(final_amount) ?? 0,
  state: payment_status === 'refunded' ? 'refunded' : payment_status === 'paid' || (real(paid_amount) ?? 0) > 0 ? 'paid' : 'unpaid',
});

/** An order for rows: by time, since those made here bear higher numbers than the server's. That writes a space where the till writes a T. */
export const newest = "replace(created_at, 'T', ' ') DESC, id DESC";

/**
 * Leaves out a correction by hand, which has no number, once the server lists it too: one for one, the oldest first. An equal
 * one of another day is another one. Cashback has none either, but its rows are far too many for this.
 */
export const unlisted = `NOT (id >= ${localFrom} AND change_type = 'adjust' AND (
  SELECT SUM(CASE WHEN twin.id < ${localFrom} THEN 1 WHEN twin.id <= balance_details.id THEN -1 ELSE 0 END) FROM balance_details twin
  WHERE twin.member_id = balance_details.member_id AND COALESCE(twin.source_no, '') = '' AND twin.amount_type = balance_details.amount_type
    AND twin.amount_change = balance_details.amount_change AND COALESCE(twin.description, '') = COALESCE(balance_details.description, '')
    AND ABS(julianday(twin.created_at) - julianday(balance_details.created_at)) < 1) >= 0)`;

export async function balanceChangesOf(member: Owner): Promise<BalanceChange[]> {
  const { ids, args } = ofMember('balance_details', member);
  const rows = await database().query(`SELECT * FROM balance_details WHERE id IN (${ids.join(' UNION ')}) AND ${unlisted} ORDER BY ${newest} LIMIT 200`, args);
  // The server sends back what the till has written down.
  const shown = new Set<string>();
  const isNews = (row: Row): boolean => !row.source_no || shown.size < shown.add(sameChange.map((column) => row[column]).join(' ')).size;
  return readList(rows.filter(isNews).slice(0, 100), readBalanceChange, '余额明细');
}

const sameChange = ['source_no', 'change_type', 'amount_type', 'amount_change', 'balance_after'];

const readBalanceChange = (row: JsonRecord): BalanceChange => ({
  type: text(row.change_type) ?? '',
  part: text(row.amount_type) ?? '',
  change: real(row.amount_change) ?? 0,
  after: real(row.balance_after) ?? 0,
  description: text(row.description) ?? '',
  time: dateTime(row.created_at),
});

export async function pointsChangesOf({ id }: Owner): Promise<PointsChange[]> {
  const rows = await database().query(`SELECT * FROM member_points_records WHERE member_id = ? ORDER BY ${newest} LIMIT 100`, [currentId('members', id)]);
  return readList(rows, readPointsChange, '积分明细');
}

const readPointsChange = (row: JsonRecord): PointsChange => ({
  source: text(row.source_type) ?? '',
  change: real(row.points_change) ?? 0,
  after: real(row.points_after) ?? 0,
  description: text(row.description) ?? '',
  time: dateTime(row.created_at),
});

/** A card is called what its kind is called. */
const withKind = `LEFT JOIN member_times_card_config kind ON kind.id = COALESCE(NULLIF(card.card_config_id, 0), card.times_card_id)`;

/** All of them, those included that are used up or have expired. */
export async function timesCardsOf({ id }: Owner): Promise<MemberTimesCard[]> {
  const rows = await database().query<Row>(
    `SELECT card.*, COALESCE(kind.card_name, card.card_name) AS card_name, COALESCE(NULLIF(card.total_times, 0), kind.total_times + kind.bonus_times) AS total_times,
       COALESCE(NULLIF(kind.applicable_products, ''), card.applicable_products) AS applicable_products,
       EXISTS (SELECT 1 FROM orders WHERE order_no = card.card_no AND refund_status IS NOT NULL) AS is_refunded
     FROM member_times_cards card ${withKind} WHERE card.member_id = ? ORDER BY card.created_at DESC, card.id DESC`,
    [currentId('members', id)],
  );
  return readList(rows, MemberTimesCard.fromJson, '会员次卡');
}

export async function timesCardUsesOf({ id }: Owner): Promise<TimesCardUse[]> {
  const rows = await database().query(
    `SELECT COALESCE(kind.card_name, card.card_name, card.card_no) AS card_name, used.product_name, used.times_used, COALESCE(used.consumption_date, used.created_at) AS time
     FROM times_card_consumption used LEFT JOIN member_times_cards card ON card.id = used.member_times_card_id ${withKind}
     WHERE used.member_id = ? ORDER BY replace(time, 'T', ' ') DESC, used.id DESC LIMIT 50`,
    [currentId('members', id)],
  );
  return readList(rows, readUse, '次卡使用记录');
}

const readUse = (row: JsonRecord): TimesCardUse => ({ cardName: filledText(row.card_name), productName: filledText(row.product_name), times: integer(row.times_used) ?? 1, time: dateTime(row.time) });
