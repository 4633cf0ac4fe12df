/** A table in which the till notes money that came in or went out. */
interface MoneyTable {
  /** Which of its rows count. */
  counts: string;
  /** When their money moved, in seconds. */
  moment: string;
}

const epoch = (time: string): string => `unixepoch(${time}, 'utc')`;

/** A handover marks the rows that it has counted: each is in one shift, whatever the clock said when it was written. */
export const moneyRows = {
  orders: {
    // Goods on credit that came back before anybody paid were never sold.
    counts: "+payment_status IN ('paid', 'refunded') AND NOT (payment_status = 'refunded' AND payment_method IS 'credit' AND paid_at IS NULL)",
    // An order on credit counts when its customer pays for it.
    moment: "CASE WHEN typeof(paid_at) = 'integer' AND paid_at > created_at THEN paid_at ELSE created_at END",
  },
  refunds: {
    counts: "refund_status = 'completed'",
    moment: epoch('COALESCE(completed_at, created_at)'),
  },
  member_recharge_records: {
    counts: "payment_status IN ('paid', 'completed', 'success')",
    moment: `CASE typeof(created_at) WHEN 'text' THEN ${epoch('created_at')} ELSE created_at END`,
  },
  member_moves: {
    counts: "+state = 'done'",
    moment: 'COALESCE(done_at, sent_at) / 1000',
  },
  cash_returns: {
    counts: 'amount <> 0',
    moment: 'created_at',
  },
} satisfies Record<string, MoneyTable>;

const lastHandover = `(SELECT ${epoch('MAX(end_time)')} FROM shift_records WHERE end_time <= datetime('now', 'localtime'))`;

/** For rows that were handed over before there were such marks: until then the time told. */
export const markHandedOver = Object.fromEntries(
  Object.entries(moneyRows).map(([table, { counts, moment }]) => [`${table}.shift_id`, `UPDATE ${table} SET shift_id = 0 WHERE ${counts} AND ${moment} < ${lastHandover}`]),
);
