import { type Executor, places } from '../../../database/executor';
import { objectOf, parseJson } from '../../../utils/json';

/** What waits in the queue for one record. */
export interface Unsent {
  /** Every field that a waiting change speaks of. */
  fields: ReadonlySet<string>;
  isDeleted: boolean;
}

/** By the record's number. A change that failed for good waits as well. */
export async function unsentChanges(txn: Executor, table: string, ids: readonly number[]): Promise<ReadonlyMap<number, Unsent>> {
  const rows = await txn.query<{ id: number; operation: string | null; data: string | null }>(
    `SELECT record_id AS id, COALESCE(operation, sync_type) AS operation, COALESCE(data, data_json) AS data FROM sync_queue
     WHERE table_name = ? AND record_id IN (${places(ids)}) ORDER BY sync_queue.id`,
    [table, ...ids],
  );
  const unsent = new Map<number, Unsent>();
  for (const { id, operation, data } of rows) {
    const fields = [...(unsent.get(id)?.fields ?? []), ...Object.keys(objectOf(parseJson(data ?? '{}')) ?? {})];
    unsent.set(id, { fields: new Set(fields), isDeleted: operation === 'DELETE' });
  }
  return unsent;
}
