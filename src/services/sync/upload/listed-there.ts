import { places } from '../../../database/executor';
import { integer, type JsonRecord, readList } from '../../../models/read-json';
import { type QueuedTable, uploadPaths } from '../../../models/sync-task';
import { objectOf } from '../../../utils/json';
import { tableLabel } from '../data-sync-type';
import { askServer } from '../server-line';
import type { SyncRun } from '../sync-run';
import type { Listing } from './upload-rule';

/** What the server lists of a table for a search; nothing where it knows no such search. Throws where it does not say. */
export async function listedThere(run: SyncRun, table: QueuedTable, search: Readonly<Record<string, string>>): Promise<JsonRecord[]> {
  const query = new URLSearchParams({ ...search, page: '1', size: '100', page_size: '100', pageSize: '100' });
  const { verdict, body, message } = await askServer(run, { method: 'GET', path: `${uploadPaths.get(table)!}?${query.toString()}` });
  if (verdict === 'refused') return [];
  if (verdict !== 'accepted') throw new Error(message);
  return readList(Object.values({ data: body.data, ...objectOf(body.data) }).find(Array.isArray), (row) => row, tableLabel(table));
}

/** By which the server lists a record that was sent to it, and that nobody here knows yet: its adding has got there, though no answer came. */
export async function numberThere(run: SyncRun, table: QueuedTable, { search, isIt }: Listing): Promise<number | null> {
  const ids = (await listedThere(run, table, search)).filter(isIt).flatMap(({ id }) => integer(id) ?? []);
  const known = new Set((await run.connection.query<{ id: number }>(`SELECT id FROM ${table} WHERE id IN (${places(ids)})`, ids)).map(({ id }) => id));
  return ids.findLast((id) => !known.has(id)) ?? null;
}
