/*
 * Carries label rows from the local log to the loss reports and sums up one day of them. Rows with
 * upload_status 1 are read oldest print first, alertOf turns a row into the object to send, and
 * markReported then moves the rows on to upload_status 2. The functions keep no state: what has
 * been reported is recorded in the table alone. summaryOf stands apart from this path and reads
 * the same table for totals.
 */
import type { Executor } from '../../database/executor';
import type { JsonObject } from '../../utils/json';
import { type LabelRow, labelStatus } from './label-log';

/** In one request. */
const most = 200;

export const readUnreported = (books: Executor): Promise<LabelRow[]> => books.query<LabelRow>('SELECT * FROM label_print_log WHERE upload_status = 1 ORDER BY print_time LIMIT ?', [most]);

/** Unless something new has become of it meanwhile. */
export async function markReported(books: Executor, rows: readonly LabelRow[]): Promise<number> {
  // Status, scan count and handling must still be as they were read. A label read with scan_count
  // 1 and scanned again meanwhile matches no row here, so its newer state is not marked as
  // reported.
  const sql = 'UPDATE label_print_log SET upload_status = 2 WHERE trace_no = ? AND status = ? AND scan_count = ? AND handle_status = ?';
  const written = await books.batch(rows.map(({ trace_no, status, scan_count, handle_status }) => ({ sql, args: [trace_no, status, scan_count, handle_status] })));
  // May be lower than the number of rows passed in, by those that changed in between.
  return written.reduce((count, { changes }) => count + changes, 0);
}

function alertTypeOf({ status, scan_count }: LabelRow): number {
  if (status === labelStatus.unknown) return 5;
  if (status === labelStatus.voided) return 3;
  // An overtime label stays type 1 however often it was scanned; a settled one with scan_count 2
  // gives type 2.
  return status !== labelStatus.overtime && scan_count > 1 ? 2 : 1;
}

/**
 * An unsettled label is measured up to now. Printed at 1000 and settled at 91400, it gives 90;
 * without a print time there is nothing to measure, hence null.
 */
const overtimeSeconds = ({ print_time, settle_time }: LabelRow): number | null => (print_time > 0 ? Math.round(((settle_time ?? Date.now()) - print_time) / 1000) : null);

/** `own`: this till, for labels that no other has printed. */
export function alertOf(row: LabelRow, own: { alias: string; code: string }): JsonObject {
  const { trace_no, barcode13, device_seq, plu, product_name, weight, amount, operator_id, operator_name, print_time, settle_time, scan_count } = row;
  return {
    trace_no,
    barcode13,
    device_seq,
    device_alias: row.src_alias || own.alias,
    device_code: row.src_device_code || own.code,
    plu,
    product_name,
    weight,
    amount,
    operator_id,
    operator_name,
    alert_type: alertTypeOf(row),
    print_time,
    ...(settle_time !== null && { settle_time }),
    overtime_sec: overtimeSeconds(row),
    scan_count,
  };
}

interface Summary {
  print_count: number;
  settled_count: number;
  overtime_count: number;
  void_count: number;
  print_amount: number;
  overtime_amount: number;
}

/** Where the main till judges for all, this one's own labels are not marked here. */
const isOvertime = '(status = 2 OR status = 0 AND overtime_deadline < ?)';

/**
 * The overtime condition stands twice in the query, so the current time is bound twice before the
 * day.
 */
export async function summaryOf(books: Executor, day: string): Promise<Summary> {
  const now = Date.now();
  const [summary] = await books.query<Summary>(
    `SELECT COUNT(*) AS print_count, COUNT(*) FILTER (WHERE status = 1) AS settled_count, COUNT(*) FILTER (WHERE ${isOvertime}) AS overtime_count,
      COUNT(*) FILTER (WHERE status = 3) AS void_count, COALESCE(SUM(amount), 0) AS print_amount, COALESCE(SUM(amount) FILTER (WHERE ${isOvertime}), 0) AS overtime_amount
    FROM label_print_log WHERE print_date = ? AND is_mirror = 0`,
    [now, now, day],
  );
  // An aggregate without GROUP BY yields one row even for a day without labels.
  return summary!;
}
