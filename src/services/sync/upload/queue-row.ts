import { localFrom } from '../../../database/adopt-server-id';
import type { Executor, Row } from '../../../database/executor';
import { isNumberedByServer, namedRecords } from '../../../database/references';
import { joinLaterChange, movesNoStock } from '../../../database/sync-queue-writer';
import { S } from '../../../l10n/localization-service';
import { type SyncOperation, syncTaskStatus } from '../../../models/sync-task';
import { parseJson } from '../../../utils/json';
import { epochSeconds } from '../../../utils/local-time';
import { tableLabel } from '../data-sync-type';
import type { SyncRun } from '../sync-run';
import type { ChangeData } from './upload-rule';

/** After so many failures a row rests until the failed rows are taken up again. */
export const failuresAtMost = 5;

/**
 * Of a row, whether the server still failed at its change a day after that was made, and it rests: nobody waits for it. Its
 * age alone says nothing, as a till that was off, or had a bad line, has yet to try.
 */
export const isGivenUp = `(status = ${syncTaskStatus.failed.value} AND updated_at >= created_at + 86400) IS TRUE`;

export interface WaitingRow {
  id: number;
  table: string;
  operation: string;
  failures: number;
  /** 1 where it was sent and no answer came. */
  isUnanswered: 0 | 1;
}

/** The changes of this merchant that wait, the most urgent first and each record's own in their order. */
export function waitingRows({ connection, merchantId: id }: SyncRun): Promise<WaitingRow[]> {
  const record = "COALESCE(CASE WHEN json_valid(data) THEN json_extract(data, '$.id') END, record_id)";
  return connection.query<WaitingRow>(
    `SELECT id, table_name AS "table", COALESCE(operation, sync_type) AS operation, COALESCE(retry_count, 0) AS failures, last_attempt_at IS NOT NULL AS isUnanswered FROM sync_queue
     WHERE (status = 0 OR sync_status = 'pending') AND (merchant_id IN (?, ?, ?) OR merchant_id IS NULL OR merchant_id = 0)
     ORDER BY MIN(priority) OVER (PARTITION BY table_name, ${record}), id`,
    [id, String(id), String(id).padStart(6, '0')],
  );
}

/**
 * Takes a row up to be sent. From here on it stays as it is, because the server may have it whatever becomes of the
 * answer; the time of its first attempt tells a repetition from a new sending. Null while something has to be settled
 * first: an earlier change of the same record that has no answer yet, or the adding of a record that this one names.
 */
export async function takeUp(run: SyncRun, id: number): Promise<{ row: Row; isRepetition: boolean; missing: readonly MissingRecord[] } | null> {
  const now = new Date().toISOString();
  const [row] = await run.connection.query(
    `UPDATE sync_queue SET last_attempt_at = COALESCE(last_attempt_at, ?) WHERE id = ? AND NOT EXISTS (
       SELECT 1 FROM sync_queue earlier WHERE earlier.table_name = sync_queue.table_name AND earlier.record_id = sync_queue.record_id AND earlier.record_id != 0
         AND earlier.id < sync_queue.id AND earlier.last_attempt_at IS NOT NULL AND ${movesNoStock}
     ) RETURNING *`,
    [now, id],
  );
  if (!row) return hold(run, id, '等待上一次修改的结果');
  const isRepetition = row.last_attempt_at !== now;
  const missing = await missingRecords(run, row);
  const awaited = missing.find((record) => !goesWithout(row, record, isRepetition));
  if (!awaited) return { row, isRepetition, missing };
  if (!isRepetition) await putBack(run, id);
  return hold(run, id, S('sync.waits_for', { table: tableLabel(awaited.table) }) + (awaited.reason ? `: ${awaited.reason}` : ''));
}

/** The change waits for the next run; whoever looks at the queue sees why. */
export async function hold({ connection }: SyncRun, id: number, reason: string): Promise<null> {
  await connection.update('sync_queue', { error_message: reason }, 'id = ?', [id]);
  return null;
}

interface MissingRecord {
  table: string;
  id: number;
  /** Whether the server has refused it until it rested: as it stands, it will never be there. */
  isRefused: 0 | 1;
  isGivenUp: 0 | 1;
  /** Whether that is still so: it was tried in vain in this run too. */
  isGivenUpStill: 0 | 1;
  reason: string | null;
}

/**
 * Of the records that a change names, those whose adding is still queued, however that stands: the server knows nothing of
 * them yet, or knows them by a number that the till has still to learn.
 */
async function missingRecords({ connection, beganAt }: SyncRun, { id: row, table_name: owner, data }: Row): Promise<MissingRecord[]> {
  const named = namedRecords(String(owner), parseJson(String(data ?? '{}'))).filter(({ table, id }) => id >= localFrom || !isNumberedByServer(table));
  if (!named.length) return [];
  return connection.query<MissingRecord>(
    `SELECT DISTINCT addition.table_name AS "table", addition.record_id AS id, addition.last_error IS NOT NULL AND addition.last_attempt_at IS NULL AS isRefused, ${isGivenUp} AS isGivenUp,
       ${isGivenUp} AND addition.updated_at >= ? AS isGivenUpStill, addition.error_message AS reason
     FROM json_each(?) named JOIN sync_queue addition ON addition.table_name = named.value ->> 'table' AND addition.record_id = named.value ->> 'id'
     WHERE addition.operation = 'INSERT' AND addition.id != ?`,
    [beganAt, JSON.stringify(named), row!],
  );
}

/**
 * Sales and refunds name their goods by barcode and name too, and their member by phone and card: the takings do not wait
 * for a record that the server does not want. What went without one stays so, or its goods would be added with the stock from
 * before the sale. Goods would lose their supplier or category for good, and wait until that is given up, and was tried once
 * more just before them: a server that is busy for some minutes refuses it too, and one that failed for a day can be well again.
 */
function goesWithout({ table_name: owner }: Row, { table, isRefused, isGivenUp, isGivenUpStill }: MissingRecord, isRepetition: boolean): boolean {
  if (owner === 'products') return isGivenUpStill === 1 && (table === 'suppliers' || table === 'product_categories');
  return (owner === 'orders' || owner === 'refunds') && (table === 'products' || table === 'members') && (isRepetition || isRefused === 1 || isGivenUp === 1);
}

const numbers: Readonly<Record<string, string>> = { product_id: 'products', member_id: 'members', supplier_id: 'suppliers', category_id: 'product_categories' };

/** What is sent of a change that names records which the server does not have: a new record has none, and an older one keeps what it has there. */
export function withoutNumbers(data: ChangeData, operation: SyncOperation, missing: readonly MissingRecord[]): ChangeData {
  if (!missing.length) return data;
  const unknown = new Set(missing.map(({ table, id }) => `${table} ${id}`));
  const none = operation === 'UPDATE' ? undefined : null;
  // The server would make a category of the name alone.
  const isUnknown = (name: string, value: unknown): boolean => unknown.has(`${numbers[name]} ${String(value)}`) || (name === 'category_name' && missing.some(({ table }) => table === 'product_categories'));
  return JSON.parse(JSON.stringify(data, (name, value: unknown) => (isUnknown(name, value) ? none : value))) as ChangeData;
}

/** The change was not sent after all. */
export const putBack = ({ connection }: SyncRun, id: number): Promise<number> => connection.update('sync_queue', { last_attempt_at: null }, 'id = ?', [id]);

/** The server has the change. */
export const settle = (txn: Executor, id: number): Promise<number> => txn.delete('sync_queue', 'id = ?', [id]);

/** The server does not have the change, and has said why. */
export function noteRefusal({ connection }: SyncRun, id: number, reason: string): Promise<void> {
  return connection.transaction('refused change', async (txn) => {
    await noteFailure(txn, id, reason);
    await txn.update('sync_queue', { last_attempt_at: null }, 'id = ?', [id]);
    await joinLaterChange(txn, id);
  });
}

/** The server has answered, if only that it fails. */
export const noteAnswer = ({ connection }: SyncRun, id: number): Promise<number> => connection.update('sync_queue', { updated_at: epochSeconds() }, 'id = ?', [id]);

/**
 * To be called when the server has said no: a change that rests now was refused for good, until it is changed. An addition
 * that an earlier attempt may have brought there is noted at once: the next list shows whether it has.
 */
export const noteLastWord = ({ connection }: SyncRun, id: number): Promise<unknown> =>
  connection.execute('UPDATE sync_queue SET last_error = error_message WHERE id = ? AND (status = ? OR last_attempt_at IS NOT NULL)', [id, syncTaskStatus.failed.value]);

/** Nobody knows whether the server has the change. */
export async function noteFailure(executor: Executor, id: number, reason: string): Promise<void> {
  const { pending, failed } = syncTaskStatus;
  const next = (more: unknown, last: unknown): string => `CASE WHEN COALESCE(retry_count, 0) + 1 >= ${failuresAtMost} THEN '${last}' ELSE '${more}' END`;
  await executor.execute(
    `UPDATE sync_queue SET status = ${next(pending.value, failed.value)}, sync_status = ${next(pending.text, failed.text)},
       retry_count = COALESCE(retry_count, 0) + 1, error_message = ? WHERE id = ?`,
    [reason, id],
  );
}
