import type { Transaction } from '../../../database/connection';
import { places } from '../../../database/executor';
import { S } from '../../../l10n/localization-service';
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

/** What people call it stands in the first column that is called so. */
const nameOf = (record: JsonObject): string => String(Object.entries(record).find(([column, value]) => /(^|_)name$/.test(column) && value)?.[1] ?? record.id);
