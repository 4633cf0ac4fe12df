import { type Executor, places, type Values } from '../../database/executor';
import { localDateText } from '../../utils/local-time';
import { parseTraceNo } from './trace-number';

const table = 'label_print_log';

/** What became of a label. */
export const labelStatus = { printed: 0, settled: 1, overtime: 2, voided: 3, backOnShelf: 4, unknown: 9 } as const;

/** What staff found out about goods that nobody paid in time. */
export const decisions = { loss: 1, falseAlarm: 2, recovered: 3, backOnShelf: 4 } as const;
export type Decision = (typeof decisions)[keyof typeof decisions];

/** How often the other tills are told of each change: a datagram can get lost. */
export const tellings = 3;

export interface LabelRow {
  trace_no: string;
  barcode13: string;
  plu: string | null;
  product_id: number | null;
  product_name: string | null;
  weight: number | null;
  amount: number | null;
  device_seq: number;
  print_date: string;
  print_time: number;
  operator_id: string | null;
  operator_name: string | null;
  status: number;
  settle_time: number | null;
  settle_device: number | null;
  scan_count: number;
  upload_status: number;
  handle_status: number;
  handle_by: string | null;
  overtime_deadline: number | null;
  is_mirror: number;
  src_alias: string | null;
  src_device_code: string | null;
  to_tell: number;
}

export type PrintedLabel = Pick<
  LabelRow,
  'trace_no' | 'barcode13' | 'plu' | 'product_id' | 'product_name' | 'weight' | 'amount' | 'device_seq' | 'print_date' | 'print_time' | 'operator_id' | 'operator_name' | 'overtime_deadline' | 'src_alias' | 'src_device_code'
>;

const day = 24 * 60 * 60 * 1000;

/** A number names the day of the month only: whatever is older than this is another label. */
const recursAfter = 27 * day;
const keptFor = 7 * day;

/** Stores a label, this till's own or another's. One that is known stays as it is, but for what was not known when somebody paid for it. */
export async function storePrinted(txn: Executor, label: PrintedLabel, more: Values = {}): Promise<void> {
  await txn.delete(table, 'trace_no = ? AND print_time < ?', [label.trace_no, label.print_time - recursAfter]);
  const known = await findLabel(txn, label.trace_no);
  if (!known) await txn.insert(table, { ...label, ...more });
  else if (!known.print_date) await txn.update(table, { ...label, ...more, ...paidBefore(known, label) }, 'trace_no = ?', [label.trace_no]);
}

/** Whoever printed it had not told yet. The server hears only of what is odd all the same, or that it was told too much. */
function paidBefore({ settle_time, scan_count, upload_status }: LabelRow, { print_date }: PrintedLabel): Values {
  const isOdd = scan_count > 1 || print_date !== localDateText(new Date(settle_time!));
  return { status: labelStatus.settled, upload_status: isOdd || upload_status === 2 ? 1 : 0, to_tell: tellings };
}

const findLabel = async (txn: Executor, traceNo: string): Promise<LabelRow | null> => (await txn.query<LabelRow>(`SELECT * FROM ${table} WHERE trace_no = ?`, [traceNo]))[0] ?? null;

export type SettleResultType = 'ok' | 'notLossCode' | 'unknownLabel' | 'duplicate' | 'voidedLabel' | 'staleLabel' | 'error';

export interface SettleResult {
  type: SettleResultType;
  /** What is odd about it, for the log: no cashier is told. */
  message: string;
}

/** Somebody has paid here for the goods that bear this label. */
export async function settle(txn: Executor, code: string, station: number | null): Promise<SettleResult> {
  const trace = parseTraceNo(code);
  if (!trace) return { type: 'notLossCode', message: '' };
  const now = Date.now();
  const label = await findLabel(txn, code);
  if (!label) {
    const { barcode13, deviceSeq: device_seq } = trace;
    const settled = { status: labelStatus.unknown, settle_time: now, settle_device: station, scan_count: 1, upload_status: 1, to_tell: tellings };
    await txn.insert(table, { trace_no: code, barcode13, device_seq, print_date: '', print_time: now, ...settled });
    return { type: 'unknownLabel', message: '本机无此标签记录，状态待对账' };
  }
  const write = (values: Values): Promise<number> => txn.update(table, { ...values, scan_count: label.scan_count + 1, to_tell: tellings }, 'trace_no = ?', [code]);
  if (label.status === labelStatus.settled) {
    await write({ upload_status: 1 });
    return { type: 'duplicate', message: `标签重复结算（第 ${label.scan_count + 1} 次）${label.settle_time ? `，首次结算于 ${monthAndDay(label.settle_time)} ${clockOf(label.settle_time)}` : ''}` };
  }
  const settled = { settle_time: now, settle_device: station };
  if (label.status === labelStatus.voided) {
    await write({ ...settled, upload_status: 1 });
    return { type: 'voidedLabel', message: '已作废的标签被结算' };
  }
  const isStale = !!label.print_date && label.print_date !== localDateText();
  await write({ ...settled, status: labelStatus.settled, ...((isStale || wasMissed(label)) && { upload_status: 1 }) });
  return isStale ? { type: 'staleLabel', message: `隔日标签结算，打印于 ${monthAndDay(label.print_time)}` } : { type: 'ok', message: '' };
}

/** The server has heard that they are missing, or is about to, also where staff put them back on the shelf. */
const wasMissed = ({ status }: LabelRow): boolean => status === labelStatus.overtime || status === labelStatus.backOnShelf;

const monthAndDay = (time: number): string => `${new Date(time).getMonth() + 1}月${new Date(time).getDate()}日`;

export const clockOf = (time: number): string => [new Date(time).getHours(), new Date(time).getMinutes()].map((part) => String(part).padStart(2, '0')).join(':');

/** Somebody has paid at another till; what is known changes nothing. Answers whether an alarm was false. */
export async function settleElsewhere(txn: Executor, traceNo: string, station: number | null, time: number): Promise<boolean> {
  const label = await findLabel(txn, traceNo);
  if (!label || label.status === labelStatus.settled || label.settle_time === time) return false;
  const settled = { settle_time: time, settle_device: station, scan_count: label.scan_count + 1 };
  const isVoided = label.status === labelStatus.voided;
  await txn.update(table, { ...settled, ...(!isVoided && { status: labelStatus.settled }), ...((isVoided || wasMissed(label)) && { upload_status: 1 }) }, 'trace_no = ?', [traceNo]);
  return wasMissed(label);
}

export const voidElsewhere = (txn: Executor, traceNo: string): Promise<number> => txn.update(table, { status: labelStatus.voided }, 'trace_no = ? AND status = ?', [traceNo, labelStatus.printed]);

/** Whose labels this till judges. */
export type OvertimeScope = 'all' | 'ownOnly' | 'none';

/** Marks what nobody has paid in time; answers how many that are. What ran out of time before `since` was judged elsewhere. */
export async function markOvertime(txn: Executor, scope: OvertimeScope, since = 0): Promise<number> {
  if (scope === 'none') return 0;
  const whose = scope === 'ownOnly' ? ' AND is_mirror = 0' : '';
  return txn.update(table, { status: labelStatus.overtime, upload_status: 1 }, `status = ? AND overtime_deadline BETWEEN ? AND ?${whose}`, [labelStatus.printed, since, Date.now()]);
}

/** Alarms of this till's own labels stay, and whatever the server has not heard of. */
export const deleteOld = (txn: Executor): Promise<number> => txn.delete(table, '(status IN (0, 1) OR is_mirror = 1) AND upload_status <> 1 AND print_time < ?', [Date.now() - keptFor]);

export const readOvertime = (txn: Executor, onlyUnhandled: boolean): Promise<LabelRow[]> =>
  txn.query<LabelRow>(`SELECT * FROM ${table} WHERE status = ?${onlyUnhandled ? ' AND handle_status = 0' : ''} ORDER BY print_time DESC LIMIT 200`, [labelStatus.overtime]);

/** Unless it was paid for meanwhile. */
export async function decide(txn: Executor, traceNo: string, decision: Decision, by: string): Promise<void> {
  const handled = { handle_status: decision, handle_by: by, handle_time: Date.now(), handle_note: null, upload_status: 1 };
  await txn.update(table, { ...handled, ...(decision === decisions.backOnShelf && { status: labelStatus.backOnShelf }) }, 'trace_no = ? AND status = ?', [traceNo, labelStatus.overtime]);
}

/** The labels that the till itself printed for these lines, of each as many as were sold of it. */
export async function labelsOfLines(txn: Executor, lines: readonly { id: string; pieces: number }[]): Promise<string[]> {
  const ids = lines.map(({ id }) => id);
  const printed = await txn.query<{ trace_no: string; sale_line: string }>(`SELECT trace_no, sale_line FROM ${table} WHERE sale_line IN (${places(ids)}) AND status IN (0, 2) ORDER BY print_time`, ids);
  return lines.flatMap(({ id, pieces }) => printed.filter(({ sale_line }) => sale_line === id).slice(0, pieces)).map(({ trace_no }) => trace_no);
}

/** What the other tills have not been told often enough; `isNew`: not at all. */
export const readUntold = (txn: Executor, isNew: boolean): Promise<LabelRow[]> => txn.query<LabelRow>(`SELECT * FROM ${table} WHERE to_tell ${isNew ? '=' : 'BETWEEN 1 AND'} ? ORDER BY print_time`, [tellings]);

/** Unless it has changed meanwhile, and must be told anew. */
export async function markTold(txn: Executor, rows: readonly LabelRow[], isHeard: boolean): Promise<void> {
  await txn.batch(
    rows.map(({ trace_no, to_tell, scan_count }) => ({
      sql: `UPDATE ${table} SET to_tell = ? WHERE trace_no = ? AND to_tell = ? AND scan_count = ?`,
      args: [to_tell > 1 || isHeard ? to_tell - 1 : -1, trace_no, to_tell, scan_count],
    })),
  );
}

/** By how much the clocks of two tills may differ. */
const clocks = 10 * 60 * 1000;

/** The last time of which another till has told this one anything; null for never. */
export async function lastHeard(txn: Executor, station: number | null): Promise<number | null> {
  const sql = `SELECT MAX(MAX(is_mirror * print_time, (settle_device IS NOT ?) * COALESCE(settle_time, 0))) AS time FROM ${table}`;
  return (await txn.query<{ time: number | null }>(sql, [station]))[0]?.time || null;
}

/** Whatever a till may not know that was away; `since` then, if it says so: which of its labels were paid for, and which may still be missed. */
export function tellAgain(txn: Executor, since: number | null): Promise<number> {
  const isMissed = '(settle_time > ? AND print_time < ?) OR (status = ? AND is_mirror = 0 AND overtime_deadline > ?)';
  const missed = since === null ? [null, null] : [since - clocks, since + clocks];
  return txn.update(table, { to_tell: tellings }, `to_tell <> 0 OR ${isMissed}`, [...missed, labelStatus.printed, Date.now()]);
}
