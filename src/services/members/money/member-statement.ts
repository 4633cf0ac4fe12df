import { currentId, database } from '../../../database/database-helper';
import type { Row } from '../../../database/executor';
import { dateTime } from '../../../models/read-json';
import { debugLog } from '../../../utils/debug-logger';
import { localTimeText } from '../../../utils/local-time';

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
  /** Tells entries of this source apart; the others go by their number alone. */
  key?: (entry: StatementEntry) => string;
}

const sources: readonly Source[] = [
  {
    table: 'balance_details',
    where: 'member_id = ?',
    columns: 'change_type AS type, amount_change AS amount, balance_before, balance_after, amount_type, source_no, description AS remark, created_at',
    // The server sends back what the till has told it.
    key: ({ type, amount_type, source_no }) => `${type} ${amount_type} ${source_no}`,
  },
  { table: 'member_transactions', where: 'member_id = ?', columns: 'type, amount, balance_before, balance_after, payment_method, order_no AS source_no, remark, created_at', key: ({ type, source_no }) => `${type} ${source_no}` },
  {
    table: 'orders',
    where: "member_id = ? AND (payment_status = 'paid' OR order_status = 'completed')",
    columns: "'consume' AS type, final_amount AS amount, NULL AS balance_before, NULL AS balance_after, payment_method, order_no AS source_no, '零售: ' || order_no AS remark, created_at",
  },
  {
    table: 'wholesale_orders',
    where: 'customer_id = ?',
    columns: `CASE WHEN payment_status IN ('credit', 'pending') OR payment_method = 'credit' THEN 'debt_add' ELSE 'wholesale' END AS type, COALESCE(final_amount, 0) AS amount,
      NULL AS balance_before, NULL AS balance_after, COALESCE(payment_method, '') AS payment_method, wholesale_no AS source_no, '批发: ' || wholesale_no AS remark, created_at`,
  },
  {
    table: 'refunds',
    where: "member_id = ? AND refund_status = 'completed'",
    columns: `'refund' AS type, refund_amount AS amount, NULL AS balance_before, NULL AS balance_after, refund_method AS payment_method, refund_no AS source_no,
      '退款: ' || refund_no || CASE WHEN COALESCE(refund_reason, '') = '' THEN '' ELSE ' (' || refund_reason || ')' END AS remark, created_at`,
  },
];

const mostEntries = 50;

/** The newest entries of all that is known of a member's money. One source that fails leaves the others. */
export async function getMemberTransactions(memberId: number): Promise<StatementEntry[]> {
  const shown = new Set<string>();
  const entries: { entry: StatementEntry; time: number }[] = [];
  for (const source of sources) {
    for (const entry of await read(source, memberId)) {
      const { source_no, created_at } = entry;
      const key = source.key?.(entry) ?? source_no ?? '';
      if (source_no && shown.has(key)) continue;
      if (source_no) shown.add(key).add(source_no);
      // Orders hold seconds, the others texts of two forms.
      const time = dateTime(created_at);
      entries.push({ entry: { ...entry, created_at: typeof created_at === 'number' && time ? localTimeText(time) : created_at }, time: time?.getTime() ?? 0 });
    }
  }
  return entries.sort((one, other) => other.time - one.time).slice(0, mostEntries).map(({ entry }) => entry);
}

async function read({ table, where, columns }: Source, memberId: number): Promise<StatementEntry[]> {
  try {
    const rows = await database().query<Row>(`SELECT ${columns} FROM ${table} WHERE ${where} AND ${database().getMerchantIdWhereClause()} ORDER BY id DESC LIMIT ${mostEntries}`, [currentId('members', memberId), ...database().getMerchantIdWhereArgs()]);
    return rows as unknown as StatementEntry[];
  } catch (error) {
    debugLog(`⚠️ ${table} 表查询失败: ${String(error)}`);
    return [];
  }
}
