import { places } from '../../../database/executor';
import { integer, type JsonRecord, readList } from '../../../models/read-json';
import { type QueuedTable, uploadPaths } from '../../../models/sync-task';
import { errorText } from '../../../utils/error-text';
import { objectOf } from '../../../utils/json';
import { dataSyncTypes, tableLabel } from '../data-sync-type';
import { type DownloadedType, ListRefusedError, readPages, type ServerRow } from '../download/page-reader';
import { saveRuleFor } from '../download/rules';
import { adapt } from '../download/save-run';
import { columnsOf } from '../download/write-rows';
import { saidIn } from '../server-client';
import { askServer } from '../server-line';
import type { SyncRun } from '../sync-run';
import { agreesIn, type ChangeData, type Listing, type UploadRule } from './upload-rule';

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

/**
 * What the office has deleted can still hold its codes, and has the server refuse a new record as one that is there: it is
 * only where the server lists one of these codes. `reason` stands for the server's own.
 */
export const heldByDeleted =
  (table: 'members' | 'products', codes: readonly string[], reason?: string): UploadRule['mistaken'] =>
  async ({ operation, data }, run, answer) => {
    const given = codes.filter((code) => data[code]);
    if (operation !== 'INSERT' || answer.success === true || !given.length) return null;
    try {
      for (const code of given) if ((await listedThere(run, table, { action: 'list', search: String(data[code]) })).some(agreesIn(data, code))) return null;
      return { reason: reason ?? saidIn(answer), canGoAgain: false };
    } catch (error) {
      run.check();
      return { reason: errorText(error), canGoAgain: false };
    }
  };

/** The server lists a record no more that a change speaks of. */
export class RecordGoneError extends Error {}

/**
 * For scripts that write a record whole, and would empty what a change leaves out: the change laid over the record as the
 * server lists it now, and that over what is stored here. `nested` reads what the list holds besides our columns. Throws
 * where the server does not say.
 */
export async function withStored(run: SyncRun, table: QueuedTable, data: ChangeData, nested: (listed: ServerRow) => ChangeData = () => ({})): Promise<ChangeData> {
  const id = Number(data.id);
  const type = dataSyncTypes.find(({ tableName }) => tableName === table)!;
  const { rows, complete } = await readPages(run, type, () => undefined).catch((error: unknown): DownloadedType => {
    if (error instanceof ListRefusedError) return { rows: [], complete: false };
    throw error;
  });
  const rule = saveRuleFor(type.name);
  const { drafts, sources } = adapt(run, rule, rows, await columnsOf(run.connection, table), new Set([id]));
  // The office has stopped or deleted it, and the till's copy would have it run again. Settings are only missing where there are none yet.
  if (complete && !rule.single && !drafts.has(id) && !('status' in data)) throw new RecordGoneError();
  const [stored] = await run.connection.query(`SELECT * FROM ${table} WHERE id = ?`, [id]);
  return { ...stored, ...drafts.get(id), ...nested(sources.get(id) ?? {}), ...data };
}
