import { database } from '../../../database/database-helper';
import { places } from '../../../database/executor';
import { epochSeconds } from '../../../utils/local-time';
import { type DataSyncType, downloadedTypes } from '../data-sync-type';
import type { SyncRun } from '../sync-run';

/** To be called when a download begins: nothing of it counts as fetched until it has come again. */
export const expectAll = ({ connection }: SyncRun, types: readonly DataSyncType[]): Promise<unknown> =>
  connection.execute(`UPDATE sync_metadata SET last_sync_time = 0 WHERE table_name IN (${places(types)})`, types.map(({ tableName }) => tableName));

export async function noteFetched({ connection }: SyncRun, { tableName }: DataSyncType): Promise<void> {
  const now = epochSeconds();
  await connection.execute(
    `INSERT INTO sync_metadata (table_name, last_sync_time, sync_type, created_at, updated_at) VALUES (?, ?, 'full', ?, ?)
     ON CONFLICT(table_name) DO UPDATE SET last_sync_time = excluded.last_sync_time, sync_type = 'incremental', updated_at = excluded.updated_at`,
    [tableName, now, now, now],
  );
}

/** Whether the last download brought this one. */
export const hasFetched = async (table: string): Promise<boolean> => (await database().query('SELECT 1 FROM sync_metadata WHERE table_name = ? AND last_sync_time > 0', [table])).length > 0;

/** Whether the last download brought everything. Nobody is troubled where that can't be read. */
export async function hasCompleteData(): Promise<boolean> {
  const fetched = await database().query<{ name: string }>('SELECT table_name AS name FROM sync_metadata WHERE last_sync_time > 0').catch(() => null);
  const names = new Set(fetched?.map(({ name }) => name));
  return !fetched || downloadedTypes.every(({ tableName }) => names.has(tableName));
}
