import { type QueuedTable, type SyncOperation, syncPriorityForTable, syncTaskStatus } from '../models/sync-task';
import { objectOf, parseJson } from '../utils/json';
import { epochSeconds } from '../utils/local-time';
import { uniqueNumber } from '../utils/unique-number';
import { type Executor, insertRows, places, type Row, type Statement, updateStatement, type Values } from './executor';

export type ChangeData = Readonly<Record<string, unknown>>;

export interface QueuedChange {
  tableName: QueuedTable;
  recordId: number;
  operation: SyncOperation;
  data: ChangeData;
  merchantId: string;
  /** That of the table when absent. */
  priority?: number;
  /** The record was made in the same transaction: no other change of it can wait. */
  isNew?: boolean;
}

export interface QueueOptions {
  merchantId?: string | number;
  priority?: number;
  /** The transaction that stores the record itself. */
  executor?: Executor;
  isNew?: boolean;
}

/**
 * Queues a local change for the server, in the transaction that stores the change itself. A change that
 * still waits takes the new one in. Answers the id of the row that now holds it, or of the row that it made needless.
 */
export async function queueChange(executor: Executor, change: QueuedChange): Promise<number> {
  const waiting = change.isNew ? null : await latestWaiting(executor, change);
  const merged = waiting && mergeChanges(waiting, change);
  if (!merged) return insertChange(executor, change);
  await storeMerged(executor, waiting.id, merged);
  return waiting.id;
}

/** As `queueChange`, for one kind of change of records of one table, each of them once: in two messages, however many there are. */
export async function queueChanges(executor: Executor, changes: readonly QueuedChange[]): Promise<void> {
  const [first] = changes;
  if (!first) return;
  const ids = changes.map(({ recordId }) => recordId);
  const rows = await executor.query(
    `SELECT * FROM sync_queue WHERE id IN (SELECT MAX(id) FROM sync_queue WHERE table_name = ? AND record_id IN (${places(ids)}) AND (merchant_id = ? OR merchant_id IS NULL) ${passingOver(first)} GROUP BY record_id)`,
    [first.tableName, ...ids, first.merchantId],
  );
  const waiting = new Map(rows.map((row) => [row.record_id, waitingChange(row)]));
  const added: Values[] = [];
  const joined: Statement[] = [];
  for (const change of changes) {
    const before = waiting.get(change.recordId);
    const merged = before && mergeChanges(before, change);
    if (merged) joined.push(mergedStatement(before.id, merged));
    else added.push(queueRow(change));
  }
  if (added.length) joined.push(insertRows('sync_queue', added));
  await executor.batch(joined);
}

/**
 * To be called when the server has refused a change. What came while it was on its way had to wait beside it,
 * and joins it now.
 */
export async function joinLaterChange(txn: Executor, id: number): Promise<void> {
  const [refused] = await txn.query(`SELECT * FROM sync_queue WHERE id = ? AND record_id != 0 AND ${movesNoStock}`, [id]);
  if (!refused) return;
  const waiting = waitingChange(refused);
  const later = (await txn.query('SELECT * FROM sync_queue WHERE table_name = ? AND record_id = ? AND id > ? ORDER BY id', [refused.table_name!, refused.record_id!, id])).map(waitingChange);
  const next = later.find((change) => !change || !movesStock(change.data));
  const canPass = next?.operation === 'UPDATE' || next === later[0];
  const merged = waiting && next && canPass && !next.unanswered && mergeChanges(waiting, next);
  if (!merged) return;
  await txn.delete('sync_queue', 'id = ?', [next.id]);
  await storeMerged(txn, id, merged);
}

export interface WaitingChange {
  id: number;
  operation: SyncOperation;
  data: ChangeData;
  /** It is on its way, or was sent and no answer came: the server may have it already. */
  unanswered: boolean;
}

type Merged = Pick<QueuedChange, 'operation' | 'data'> | 'cancelled';

/**
 * What becomes of a waiting change when its record changes again: both in one row, no row at all, or null
 * where the new change has to travel on its own.
 */
export function mergeChanges(waiting: WaitingChange, next: Pick<QueuedChange, 'operation' | 'data'>): Merged | null {
  if (waiting.unanswered || movesStock(waiting.data) || movesStock(next.data)) return null;
  const operation = mergedOperations[waiting.operation][next.operation];
  if (operation === 'separate') return null;
  if (operation === 'cancelled') return operation;
  const data = { ...waiting.data, ...next.data };
  // However often its barcode has changed since, the server knows a product by the first one.
  if ('locate_barcode' in waiting.data) data.locate_barcode = waiting.data.locate_barcode;
  return { operation, data };
}

const mergedOperations: Record<SyncOperation, Record<SyncOperation, SyncOperation | 'cancelled' | 'separate'>> = {
  INSERT: { INSERT: 'INSERT', UPDATE: 'INSERT', UPDATE_STATUS: 'INSERT', DELETE: 'cancelled' },
  UPDATE: { INSERT: 'INSERT', UPDATE: 'UPDATE', UPDATE_STATUS: 'separate', DELETE: 'DELETE' },
  UPDATE_STATUS: { INSERT: 'separate', UPDATE: 'separate', UPDATE_STATUS: 'UPDATE_STATUS', DELETE: 'DELETE' },
  DELETE: { INSERT: 'UPDATE', UPDATE: 'UPDATE', UPDATE_STATUS: 'separate', DELETE: 'DELETE' },
};

/** A movement counts by itself: in one row with another change, one of the two would be lost. */
export const movesStock = (data: ChangeData): boolean => 'change_quantity' in data || data.stock_change_quantity != null;

/** The same of a row, the other way round: movements of a product neither wait for its other changes nor hold them up. */
export const movesNoStock = `instr(data, '"stock_change_quantity"') = 0`;

/** Of two prices the later one has to arrive last, also where goods were sold in between: an update joins the one before the movements. */
const passingOver = ({ operation }: QueuedChange): string => (operation === 'UPDATE' ? `AND ${movesNoStock}` : '');

async function latestWaiting(executor: Executor, change: QueuedChange): Promise<WaitingChange | null> {
  const { tableName, recordId, merchantId } = change;
  if (recordId === 0) return null;
  const [row] = await executor.query(
    `SELECT * FROM sync_queue WHERE table_name = ? AND record_id = ? AND (merchant_id = ? OR merchant_id IS NULL) ${passingOver(change)} ORDER BY id DESC LIMIT 1`,
    [tableName, recordId, merchantId],
  );
  return row ? waitingChange(row) : null;
}

/** Null for a row that cannot be read: nothing is merged into it. */
function waitingChange(row: Row): WaitingChange | null {
  const data = objectOf(parseJson(String(row.data ?? row.data_json ?? '{}')));
  const operation = String(row.operation ?? row.sync_type ?? 'INSERT').toUpperCase();
  return data && operation in mergedOperations ? { id: Number(row.id), operation: operation as SyncOperation, data, unanswered: row.last_attempt_at != null } : null;
}

/** A change that was refused, or failed for good, is worth a new attempt once it has changed. */
function mergedStatement(id: number, merged: Merged): Statement {
  if (merged === 'cancelled') return { sql: 'DELETE FROM sync_queue WHERE id = ?', args: [id] };
  const { pending } = syncTaskStatus;
  const values = { ...twins(merged), status: pending.value, sync_status: pending.text, retry_count: 0, error_message: null, last_error: null, updated_at: null };
  return updateStatement('sync_queue', values, 'id = ?', [id]);
}

const storeMerged = async (executor: Executor, id: number, merged: Merged): Promise<void> => void (await executor.batch([mergedStatement(id, merged)]));

const insertChange = (executor: Executor, change: QueuedChange): Promise<number> => executor.insert('sync_queue', queueRow(change));

function queueRow({ tableName, recordId, operation, data, merchantId, priority }: QueuedChange): Values {
  const { pending } = syncTaskStatus;
  return {
    merchant_id: merchantId,
    table_name: tableName,
    record_id: recordId,
    ...twins({ operation, data: numbered(tableName, data) }),
    priority: priority ?? syncPriorityForTable(tableName),
    status: pending.value,
    sync_status: pending.text,
    retry_count: 0,
    max_retry: 3,
    created_at: epochSeconds(),
  };
}

/** Readers of this table look at one column of each pair or at the other. */
function twins({ operation, data }: Pick<QueuedChange, 'operation' | 'data'>): Row {
  const json = JSON.stringify(data);
  return { operation, sync_type: operation, data: json, data_json: json };
}

const ownNumbers: Readonly<Record<string, { name: string; prefix: string }>> = {
  member_recharge_records: { name: 'recharge_no', prefix: 'RC' },
  recharge_records: { name: 'recharge_no', prefix: 'RC' },
  refunds: { name: 'refund_no', prefix: 'RF' },
};

/** Money moves once for each number, however often it is sent: whatever has none yet gets its own here. */
function numbered(table: string, data: ChangeData): ChangeData {
  const own = ownNumbers[table];
  return !own || data[own.name] ? data : { ...data, [own.name]: uniqueNumber(own.prefix) };
}
