import { syncPriorityForTable, syncTaskStatus, type SyncOperation, uploadPaths } from '../models/sync-task';
import type { Executor, Row } from './executor';

export type ChangeData = Readonly<Record<string, unknown>>;

export interface QueuedChange {
  tableName: string;
  recordId: number;
  operation: SyncOperation;
  data: ChangeData;
  merchantId: string;
  /** That of the table when absent. */
  priority?: number;
}

export interface QueueOptions {
  merchantId?: string | number;
  priority?: number;
  /** The transaction that stores the record itself. */
  executor?: Executor;
}

/**
 * Queue rows on their way to the server at this moment. Nothing may change them: a change that comes
 * meanwhile gets a row of its own, and no other upload takes them up.
 */
export const rowsBeingSent = new Set<number>();

let notifier: (() => void) | null = null;
let notifying: ReturnType<typeof setTimeout> | undefined;

/** Names the one who sends what is queued; an earlier one is replaced. */
export function setSyncNotifier(next: (() => void) | null): void {
  notifier = next;
}

/** A little later, so that the transaction that queued the change has ended. */
export function notifySoon(): void {
  clearTimeout(notifying);
  notifying = setTimeout(() => notifier?.(), 100);
}

/**
 * Queues a local change for the server, in the transaction that stores the change itself. A change that
 * still waits takes the new one in. Answers the id of the row that now holds it, or of the row that it
 * made needless; -1 for a table that the server does not take.
 */
export async function queueChange(executor: Executor, change: QueuedChange): Promise<number> {
  if (!uploadPaths.has(change.tableName)) return -1;
  const waiting = await latestWaiting(executor, change);
  const merged = waiting && mergeChanges(waiting, change);
  if (!merged) return insertChange(executor, change);
  if (merged === 'cancelled') {
    await executor.delete('sync_queue', 'id = ?', [waiting.id]);
    return waiting.id;
  }
  const json = JSON.stringify(merged.data);
  await executor.update(
    'sync_queue',
    {
      operation: merged.operation,
      sync_type: merged.operation,
      data: json,
      data_json: json,
      status: syncTaskStatus.pending.value,
      sync_status: syncTaskStatus.pending.text,
      retry_count: 0,
      error_message: null,
      last_attempt_at: null,
      updated_at: epochSeconds(),
    },
    'id = ?',
    [waiting.id],
  );
  return waiting.id;
}

export interface WaitingChange {
  id: number;
  operation: SyncOperation;
  data: ChangeData;
  /** It was sent and no answer came: the server may have it already. */
  unanswered: boolean;
}

/**
 * What becomes of a waiting change when its record changes again: both in one row, no row at all, or null
 * where the new change has to travel on its own.
 */
export function mergeChanges(waiting: WaitingChange, next: Pick<QueuedChange, 'operation' | 'data'>): Pick<QueuedChange, 'operation' | 'data'> | 'cancelled' | null {
  if (waiting.unanswered && waiting.operation !== 'UPDATE') return null;
  if (movesStock(waiting.data) && movesStock(next.data)) return null;
  const operation = mergedOperations[waiting.operation][next.operation];
  if (operation === 'separate') return null;
  if (operation === 'cancelled') return operation;
  return { operation, data: { ...waiting.data, ...next.data } };
}

const mergedOperations: Record<SyncOperation, Record<SyncOperation, SyncOperation | 'cancelled' | 'separate'>> = {
  INSERT: { INSERT: 'INSERT', UPDATE: 'INSERT', UPDATE_STATUS: 'INSERT', DELETE: 'cancelled' },
  UPDATE: { INSERT: 'INSERT', UPDATE: 'UPDATE', UPDATE_STATUS: 'separate', DELETE: 'DELETE' },
  UPDATE_STATUS: { INSERT: 'separate', UPDATE: 'separate', UPDATE_STATUS: 'UPDATE_STATUS', DELETE: 'DELETE' },
  DELETE: { INSERT: 'UPDATE', UPDATE: 'UPDATE', UPDATE_STATUS: 'separate', DELETE: 'DELETE' },
};

/** A movement counts by itself: laid over another, one of the two would be lost. */
const movesStock = (data: ChangeData): boolean => 'change_quantity' in data || data.stock_change_quantity != null;

async function latestWaiting(executor: Executor, { tableName, recordId, merchantId }: QueuedChange): Promise<WaitingChange | null> {
  if (recordId === 0) return null;
  const [row] = await executor.query(
    'SELECT * FROM sync_queue WHERE table_name = ? AND record_id = ? AND (merchant_id = ? OR merchant_id IS NULL) ORDER BY id DESC LIMIT 1',
    [tableName, recordId, merchantId],
  );
  if (!row || rowsBeingSent.has(Number(row.id))) return null;
  const data = dataOf(row);
  if (!data) return null;
  const operation = String(row.operation ?? row.sync_type ?? 'INSERT').toUpperCase();
  if (!(operation in mergedOperations)) return null;
  return { id: Number(row.id), operation: operation as SyncOperation, data, unanswered: row.last_attempt_at != null };
}

function dataOf(row: Row): ChangeData | null {
  try {
    const data: unknown = JSON.parse(String(row.data ?? row.data_json ?? '{}'));
    return data && typeof data === 'object' && !Array.isArray(data) ? (data as ChangeData) : null;
  } catch {
    return null;
  }
}

function insertChange(executor: Executor, { tableName, recordId, operation, data, merchantId, priority }: QueuedChange): Promise<number> {
  const json = JSON.stringify(data);
  return executor.insert('sync_queue', {
    merchant_id: merchantId,
    table_name: tableName,
    record_id: recordId,
    operation,
    sync_type: operation,
    data: json,
    data_json: json,
    priority: priority ?? syncPriorityForTable(tableName),
    status: syncTaskStatus.pending.value,
    sync_status: syncTaskStatus.pending.text,
    retry_count: 0,
    max_retry: 3,
    created_at: epochSeconds(),
  });
}

const epochSeconds = (): number => Math.floor(Date.now() / 1000);
