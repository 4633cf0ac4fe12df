import { currentId, database } from '../../../database/database-helper';
import type { Row } from '../../../database/executor';
import { dateTime } from '../../../models/read-json';
import { debugLog } from '../../../utils/debug-logger';
import { localTimeText } from '../../../utils/local-time';
import { newest, unlisted } from '../member-records';

/** One line of what a member paid, bought and owes. */
export interface StatementEntry {
  type: string;
  amount: number;
  balance_before: number | null;
  balance_after: number | null;
  /** The part of the balance that changed. */
  amount_type?: string | null;
  payment_method?: string | null;
  source_no: string | null;
  remark: string | null;
  created_at: string | null;
}

interface Source {
  table: string;
  where: string;
  columns: string;
  /** Tells entries apart where the server sends back what the till has told it. */
  key?: (entry: StatementEntry) => string;
}

/** What the debt shows of an order already, under the numbers of its payments. */
const onCredit = `(SELECT SUM(amount) FROM (SELECT MAX(amount) AS amount FROM member_transactions WHERE type = 'credit' AND member_id = orders.member_id
  AND order_no IN (SELECT orders.order_no UNION SELECT pay_order_no FROM payment_records WHERE order_id = orders.id) GROUP BY order_no))`;

/** The parts of a refund that went neither to the card nor off the debt; older refunds tell only what went to the card. */
const handedBack = `CASE WHEN refund_steps IS NULL THEN refund_amount - COALESCE(member_card_refund, 0)
  ELSE (SELECT SUM(value ->> 'amount') FROM json_each(refund_steps) WHERE value ->> 'inCash' OR value ->> 'method' NOT IN ('balance', 'credit')) END`;

/** The card's history and the debt's come first; an order or a refund stands there with what neither of them shows. */
const sources: readonly Source[] = [
  {
    table: 'balance_details',
    where: `member_id = ? AND ${unlisted}`,
    columns: 'change_type AS type, amount_change AS amount, balance_before, balance_after, amount_type, source_no, description AS remark, created_at',
    key: ({ type, amount_type, source_no }) => `${type} ${amount_type} ${source_no}`,
  },
  { table: 'member_transactions', where: 'member_id = ?', columns: 'type, amount, balance_before, balance_after, payment_method, order_no AS source_no, remark, created_at', key: ({ type, source_no }) => `${type} ${source_no}` },
  {
    table: 'orders',
    where: "member_id = ? AND (payment_status IN ('paid', 'refunded') OR order_status = 'completed')",
    columns: `'consume' AS type, ROUND(final_amount - COALESCE(member_card_amount, 0) - COALESCE(${onCredit}, 0), 2) AS amount, NULL AS balance_before, NULL AS balance_after,
      payment_method, order_no AS source_no, '零售: ' || order_no AS remark, created_at`,
  },
  {
    table: 'refunds',
    where: "member_id = ? AND refund_status = 'completed'",
    columns: `'refund' AS type, ROUND(COALESCE(${handedBack}, 0), 2) AS amount, NULL AS balance_before, NULL AS balance_after, refund_method AS payment_method, refund_no AS source_no,
      '退款: ' || refund_no || CASE WHEN COALESCE(refund_reason, '') = '' THEN '' ELSE ' (' || refund_reason || ')' END AS remark, created_at`,
  },
];

const mostEntries = 50;

/** Of each source: some are there twice. */
const mostRead = 100;

/** The newest entries of all that is known of a member's money. One source that fails leaves the others. */
export async function getMemberTransactions(memberId: number): Promise<StatementEntry[]> {
  const shown = new Set<string>();
  const entries: { entry: StatementEntry; time: number }[] = [];
  for (const source of sources) {
    for (const entry of await read(source, memberId)) {
      const { source_no, created_at, amount } = entry;
      if (!source.key && amount <= 0) continue;
      const key = source.key?.(entry);
      if (key && source_no && shown.size === shown.add(key).size) continue;
      // Orders hold seconds, the others texts of two forms.
      const time = dateTime(created_at);
      entries.push({ entry: { ...entry, created_at: typeof created_at === 'number' && time ? localTimeText(time) : created_at }, time: time?.getTime() ?? 0 });
    }
  }
  return entries.sort((one, other) => other.time - one.time).slice(0, mostEntries).map(({ entry }) => entry);
}

async function read({ table, where, columns }: Source, memberId: number): Promise<StatementEntry[]> {
  try {
    // The newest are chosen first: what an order or a refund adds is sought among all that its customer owed.
    const chosen = `SELECT * FROM ${table} WHERE ${where} AND ${database().getMerchantIdWhereClause()} ORDER BY ${newest} LIMIT ${mostRead}`;
    const rows = await database().query<Row>(`SELECT ${columns} FROM (${chosen}) AS ${table}`, [currentId('members', memberId), ...database().getMerchantIdWhereArgs()]);
    return rows as unknown as StatementEntry[];
  } catch (error) {
    debugLog(`⚠️ ${table} 表查询失败: ${String(error)}`);
    return [];
  }
}
