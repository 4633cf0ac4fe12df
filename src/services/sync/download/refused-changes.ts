import type { Transaction } from '../../../database/connection';
import { database } from '../../../database/database-helper';
import { places } from '../../../database/executor';
import { S } from '../../../l10n/localization-service';
import type { QueuedTable } from '../../../models/sync-task';
import { type JsonObject, objectOf, parseJson } from '../../../utils/json';
import { tell } from '../../shell/notices';
import { tableLabel } from '../data-sync-type';

const refusedForGood = 'last_error IS NOT NULL AND last_attempt_at IS NULL';

/** To be called after a whole list: changes refused for good, of records that are not on it, can never get there. */
export async function endRefusedChanges(txn: Transaction, table: string, listed: ReadonlySet<number>): Promise<void> {
  const refused = await txn.query<{ id: number }>(`SELECT DISTINCT record_id AS id FROM sync_queue WHERE table_name = ? AND operation = 'UPDATE' AND ${refusedForGood}`, [table]);
  const gone = refused.map(({ id }) => id).filter((id) => !listed.has(id));
  if (gone.length) await endChanges(txn, table, gone, refusedForGood);
}

/** Ends what was changed here of records that the server no longer has. The cashier hears of it once. */
export async function endChanges(txn: Transaction, table: string, ids: readonly number[], which = 'TRUE'): Promise<void> {
  const ended = await txn.query<{ id: number; data: string | null }>(
    `DELETE FROM sync_queue WHERE table_name = ? AND operation = 'UPDATE' AND ${which} AND record_id IN (${places(ids)}) RETURNING record_id AS id, data`,
    [table, ...ids],
  );
  if (!ended.length) return;
  const here = new Map((await txn.query<JsonObject>(`SELECT * FROM ${table} WHERE id IN (${places(ids)})`, ids)).map((row) => [row.id, row]));
  // Of a record that is no longer here, the change itself may tell the name.
  const names = [...new Set(ended.map(({ id, data }) => nameOf(here.get(id) ?? { ...objectOf(parseJson(data ?? '')), id })))];
  txn.afterCommit(() => tell(S('sync.record_gone', { table: tableLabel(table), names: names.join('、') }), { kind: 'warning', topic: `gone ${table} ${names[0]!}`, seconds: 30 }));
}

/**
 * To be called before a new record gets the number of one that was deleted here: what the server would not delete is the
 * new one by now. It stays, and has yet to hear all that was made in its place.
 */
export async function replaceDeleted(txn: Transaction, table: string, madeId: number, deletedId: number): Promise<void> {
  const [made] = await txn.query(`SELECT * FROM ${table} WHERE id = ?`, [madeId]);
  if (!made || !(await txn.delete('sync_queue', "table_name = ? AND record_id = ? AND operation = 'DELETE'", [table, deletedId]))) return;
  await database().addToSyncQueue(table as QueuedTable, madeId, 'UPDATE', made, { executor: txn });
}

/** What people call it stands in the first column that is called so. */
const nameOf = (record: JsonObject): string => String(Object.entries(record).find(([column, value]) => /(^|_)name$/.test(column) && value)?.[1] ?? record.id);
