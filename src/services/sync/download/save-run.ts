import { type Bindable, type Executor, insertStatement, type Row, type Statement, type Values } from '../../../database/executor';
import { adoptServerId, moveAside } from '../../../database/adopt-server-id';
import { debugLog } from '../../../utils/debug-logger';
import { localTimeText } from '../../../utils/local-time';
import { type DataSyncType, typeName } from '../data-sync-type';
import type { SyncRun } from '../sync-run';
import type { DownloadedType, ServerRow } from './page-reader';
import type { Draft, SaveRule, Slice, Unsent } from './save-rule';

/** So many rows are decided upon and written in one transaction: a cashier's sale never waits long for it. */
const sliceSize = 250;

const ofMerchant = '(merchant_id = ? OR CAST(merchant_id AS INTEGER) = ?)';

/** What the till had when the download began. Only of these can a record be missing because the server deleted it. */
export type KnownRecords = ReadonlySet<number>;

export async function knownRecords(run: SyncRun, { tableName }: DataSyncType, { key = 'id' }: SaveRule): Promise<KnownRecords> {
  const known = new Set<number>();
  const rows = run.connection.slices<{ id: number }>(`SELECT "${key}" AS id FROM ${tableName} WHERE ${ofMerchant}`, merchantArgs(run), 5000);
  for await (const slice of rows) for (const { id } of slice) known.add(id);
  return known;
}

/**
 * Brings a downloaded type into its table: writes what differs, keeps what was changed here and is not sent
 * yet, and removes what the server has deleted. Each slice reads the queue and writes in one transaction, so
 * that a change made at the till meanwhile is either seen or comes after.
 */
export async function saveRecords(run: SyncRun, type: DataSyncType, rule: SaveRule, { rows, complete }: DownloadedType, known: KnownRecords): Promise<void> {
  const columns = await columnsOf(run.connection, type.tableName);
  const key = rule.key ?? 'id';
  const listed = new Set(rows.map((row) => numberOf(row[key] ?? row[camelCase(key)])));
  const onlyHere = await recordsToRecognise(run, type, rule, known, listed);

  for (let start = 0; start < rows.length; start += sliceSize) {
    run.check();
    const { drafts, sources } = adapt(run, type, rule, rows.slice(start, start + sliceSize), columns);
    await run.connection.transaction(`download ${type.tableName}`, async (txn) => {
      if (key === 'id') await makeOneRecord(txn, type, rule, drafts, onlyHere);
      const unsent = await unsentChanges(txn, type.tableName, [...drafts.keys()]);
      for (const [id, { fields, deleted }] of unsent) {
        if (deleted || rule.protects === 'record') drafts.delete(id);
        else for (const field of fields) if (field !== key) delete drafts.get(id)?.[field];
      }
      for (const id of (await rule.alsoUnsent?.(txn, [...drafts.keys()])) ?? []) drafts.delete(id);
      if (!drafts.size) return;
      await rule.merge?.({ drafts, sources, unsent, merchantId: run.merchantId }, txn);
      await write(txn, type, key, [...drafts.values()]);
    });
  }
  if (complete && !rule.single && !(rule.neverEmpty && !rows.length)) await removeAbsent(run, type, rule, known, listed);
  await rule.afterwards?.(run, rows);
}

type Adapted = Pick<Slice, 'drafts' | 'sources'>;

/** The server's rows in the form of the table: its column names, only its columns, nested values as JSON. */
function adapt(run: SyncRun, type: DataSyncType, { key = 'id', fields, single }: SaveRule, rows: readonly ServerRow[], columns: ReadonlySet<string>): Adapted {
  const drafts = new Map<number, Draft>();
  const sources = new Map<number, ServerRow>();
  let damaged = 0;
  for (const row of rows) {
    try {
      const copy: Draft = { ...row, merchant_id: run.merchantId };
      fields?.(copy);
      const draft: Draft = {};
      for (const [name, value] of Object.entries(copy)) {
        const column = snakeCase(name);
        if (columns.has(column) && value !== undefined) draft[column] = typeof value === 'object' && value !== null ? JSON.stringify(value) : value;
      }
      if (single) draft[key] ??= 1;
      const id = numberOf(draft[key]);
      if (!id) throw new Error('no number');
      drafts.set(id, draft);
      sources.set(id, row);
    } catch {
      damaged++;
    }
  }
  if (damaged) debugLog(`⚠️ [同步] ${typeName(type)}: ${damaged} 条数据无法识别，已跳过`);
  return { drafts, sources };
}

type Recognisable = Map<string, number>;

/** Records that the server does not list by their number: made on this till, or known under another one. */
async function recordsToRecognise(run: SyncRun, { tableName }: DataSyncType, { sameBy = [] }: SaveRule, known: KnownRecords, listed: ReadonlySet<number>): Promise<Recognisable> {
  const found: Recognisable = new Map();
  const strangers = [...known].filter((id) => !listed.has(id));
  if (!sameBy.length || !strangers.length) return found;
  for (let start = 0; start < strangers.length; start += 500) {
    const ids = strangers.slice(start, start + 500);
    const rows = await run.connection.query(`SELECT id, ${sameBy.join(', ')} FROM ${tableName} WHERE id IN (${places(ids)})`, ids);
    for (const row of rows) for (const column of sameBy) if (row[column]) found.set(`${column}=${String(row[column])}`, Number(row.id));
  }
  return found;
}

/** A record of the server and one of this till that are the same become one, under the server's number. */
async function makeOneRecord(txn: Executor, { tableName }: DataSyncType, { sameBy = [] }: SaveRule, drafts: ReadonlyMap<number, Draft>, onlyHere: Recognisable): Promise<void> {
  const taken = new Set(await madeHere(txn, tableName, [...drafts.keys()]));
  for (const [serverId, draft] of drafts) {
    const column = sameBy.find((name) => draft[name] && onlyHere.has(`${name}=${String(draft[name])}`));
    const localId = column && onlyHere.get(`${column}=${String(draft[column])}`);
    if (localId) {
      for (const [name, id] of onlyHere) if (id === localId) onlyHere.delete(name);
      await adoptServerId(txn, tableName, localId, serverId);
    } else if (taken.has(serverId) && !(await isSameRecord(txn, tableName, sameBy, serverId, draft))) {
      await moveAside(txn, tableName, serverId);
    }
  }
}

/** Numbers under which this till keeps a record of its own that the server has not taken yet. */
async function madeHere(txn: Executor, table: string, ids: readonly number[]): Promise<number[]> {
  const rows = await txn.query<{ id: number }>(
    `SELECT record_id AS id FROM sync_queue WHERE table_name = ? AND operation = 'INSERT' AND record_id IN (${places(ids)})`,
    [table, ...ids],
  );
  return rows.map(({ id }) => id);
}

async function isSameRecord(txn: Executor, table: string, sameBy: readonly string[], id: number, draft: Draft): Promise<boolean> {
  if (!sameBy.length) return false;
  const [row] = await txn.query(`SELECT ${sameBy.join(', ')} FROM ${table} WHERE id = ?`, [id]);
  return !!row && sameBy.some((column) => row[column] && String(row[column]) === String(draft[column]));
}

async function unsentChanges(txn: Executor, table: string, ids: readonly number[]): Promise<Map<number, Unsent>> {
  const rows = await txn.query<{ record_id: number; operation: string | null; data: string | null }>(
    `SELECT record_id, COALESCE(operation, sync_type) AS operation, COALESCE(data, data_json) AS data FROM sync_queue
     WHERE table_name = ? AND record_id IN (${places(ids)})`,
    [table, ...ids],
  );
  const unsent = new Map<number, { fields: Set<string>; deleted: boolean }>();
  for (const { record_id: id, operation, data } of rows) {
    const change = unsent.get(id) ?? { fields: new Set<string>(), deleted: false };
    change.deleted = operation === 'DELETE';
    for (const field of fieldsOf(data)) change.fields.add(field);
    unsent.set(id, change);
  }
  return unsent;
}

function fieldsOf(data: string | null): string[] {
  try {
    return Object.keys(JSON.parse(data ?? '{}') as object);
  } catch {
    return [];
  }
}

/** Writes only the columns that came, and a row only when one of them differs. */
async function write(txn: Executor, type: DataSyncType, key: string, drafts: readonly Draft[]): Promise<void> {
  const { tableName: table } = type;
  const ids = drafts.map((draft) => Number(draft[key]));
  const present = new Set((await txn.query<{ id: number }>(`SELECT "${key}" AS id FROM ${table} WHERE "${key}" IN (${places(ids)})`, ids)).map(({ id }) => id));
  const statements = drafts.map((draft, index) => (present.has(ids[index]!) ? updateWhereDifferent(table, key, draft) : insertStatement(table, draft as Values)));
  try {
    await txn.batch([{ sql: 'SAVEPOINT slice' }, ...statements, { sql: 'RELEASE slice' }]);
  } catch {
    // One row that the table refuses must not cost the others.
    await txn.batch([{ sql: 'ROLLBACK TO slice' }, { sql: 'RELEASE slice' }]);
    for (const statement of statements) {
      await txn.batch([statement]).catch((error: unknown) => debugLog(`⚠️ [同步] ${typeName(type)}: 一条数据写入失败: ${String(error)}`));
    }
  }
}

function updateWhereDifferent(table: string, key: string, { [key]: id, ...draft }: Draft): Statement {
  const columns = Object.keys(draft);
  if (!columns.length) return { sql: 'SELECT 1' };
  const values = columns.map((column) => `? AS "${column}"`).join(', ');
  const changes = columns.map((column) => `"${column}" = fresh."${column}"`).join(', ');
  const differs = columns.map((column) => `${table}."${column}" IS NOT fresh."${column}"`).join(' OR ');
  return {
    sql: `UPDATE ${table} SET ${changes} FROM (SELECT ${values}) AS fresh WHERE ${table}."${key}" = ? AND (${differs})`,
    args: [...Object.values(draft), id] as Bindable[],
  };
}

async function removeAbsent(run: SyncRun, { tableName }: DataSyncType, rule: SaveRule, known: KnownRecords, listed: ReadonlySet<number>): Promise<void> {
  const { key = 'id', absent = 'delete', mayGo = () => true } = rule;
  const missing = absent === 'keep' ? [] : [...known].filter((id) => !listed.has(id));
  for (let start = 0; start < missing.length; start += sliceSize) {
    run.check();
    const ids = missing.slice(start, start + sliceSize);
    await run.connection.transaction(`remove absent ${tableName}`, async (txn) => {
      const unsent = await unsentChanges(txn, tableName, ids);
      const rows = await txn.query<Row>(`SELECT * FROM ${tableName} WHERE "${key}" IN (${places(ids)})`, ids);
      const named = new Set(await rule.alsoUnsent?.(txn, ids));
      const gone = rows.filter((row) => !unsent.has(Number(row[key])) && !named.has(Number(row[key])) && mayGo(row)).map((row) => Number(row[key]));
      if (!gone.length) return;
      if (absent === 'delete') await txn.delete(tableName, `"${key}" IN (${places(gone)})`, gone);
      else await txn.update(tableName, { status: 0, updated_at: localTimeText() }, `"${key}" IN (${places(gone)}) AND (status IS NULL OR status != 0)`, gone);
    });
  }
}

export async function columnsOf(executor: Executor, table: string): Promise<ReadonlySet<string>> {
  const rows = await executor.query<{ name: string }>('SELECT name FROM pragma_table_info(?)', [table]);
  return new Set(rows.map(({ name }) => name));
}

const merchantArgs = ({ merchantId }: SyncRun): [string, number] => [String(merchantId), merchantId];

const places = (values: readonly unknown[]): string => values.map(() => '?').join(', ');

const snakeCases = new Map<string, string>();

export function snakeCase(name: string): string {
  let snake = snakeCases.get(name);
  if (snake === undefined) snakeCases.set(name, (snake = name.replace(/([a-z])([A-Z])/g, '$1_$2').toLowerCase()));
  return snake;
}

const camelCase = (name: string): string => name.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase());

function numberOf(value: unknown): number {
  const number = typeof value === 'string' ? Number(value) : value;
  return Number.isSafeInteger(number) ? (number as number) : 0;
}
