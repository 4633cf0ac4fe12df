import { adoptServerId, localFrom } from '../../../database/adopt-server-id';
import type { Transaction } from '../../../database/connection';
import { places, type Row } from '../../../database/executor';
import { endFormerNumbers } from '../../../database/renumbered';
import { debugLog } from '../../../utils/debug-logger';
import { localTimeText } from '../../../utils/local-time';
import { type DataSyncType, typeName } from '../data-sync-type';
import type { SyncRun } from '../sync-run';
import { leaveNewer, type OwnWrites } from './own-writes';
import type { DownloadedType, ServerRow } from './page-reader';
import { endChanges, endRefusedChanges, replaceDeleted } from './refused-changes';
import type { Draft, SaveRule, Slice } from './save-rule';
import { noteLost, possibleTwins } from './unanswered-additions';
import { unsentChanges } from './unsent-changes';
import { columnsOf, writeRows } from './write-rows';

/** So many rows are decided upon and written in one transaction: a cashier's sale never waits long for it. */
const sliceSize = 250;

/** What the till had when the download began. Only of these can a record be missing because the server deleted it. */
export type KnownRecords = ReadonlySet<number>;

export async function knownRecords({ connection, merchantId }: SyncRun, { tableName }: DataSyncType, { key = 'id' }: SaveRule): Promise<KnownRecords> {
  const known = new Set<number>();
  const ofMerchant = '(merchant_id = ? OR CAST(merchant_id AS INTEGER) = ?)';
  const rows = connection.slices<{ id: number }>(`SELECT "${key}" AS id FROM ${tableName} WHERE ${ofMerchant}`, [String(merchantId), merchantId], 5000);
  for await (const slice of rows) for (const { id } of slice) known.add(id);
  return known;
}

/**
 * Brings a downloaded type into its table: writes what differs, keeps what was changed here and is not sent
 * yet, and removes what the server has deleted. Each slice reads the queue and writes in one transaction, so
 * that a change made at the till meanwhile is either seen or comes after.
 */
export async function saveRecords(
  run: SyncRun,
  type: DataSyncType,
  rule: SaveRule,
  { rows, complete }: DownloadedType,
  known: KnownRecords,
  ownWrites: OwnWrites,
  onWritten: (rows: number) => void,
): Promise<void> {
  const { tableName: table } = type;
  const columns = await columnsOf(run.connection, table);
  const listed = new Set(rows.map((row) => idOf(row, rule)));
  const list = rows.filter((row) => idOf(row, rule));
  const onlyHere = await recordsToRecognise(run, table, rule, known, listed);
  let lost = 0;

  for (let start = 0; start < rows.length; start += sliceSize) {
    run.check();
    const slice = rows.slice(start, start + sliceSize);
    const { drafts, sources } = adapt(run, rule, slice, columns, known);
    lost += slice.filter((row) => !rule.single && !idOf(row, rule)).length;
    await ownWrites.transaction(`download ${table}`, async (txn) => {
      const writtenHere = await ownWrites.among(txn, table, [...drafts.keys()]);
      await makeOneRecord(txn, table, rule, drafts, onlyHere);
      leaveNewer(drafts, writtenHere, rule.figures);
      for (const id of await possibleTwins(txn, table, rule, drafts, known)) drafts.delete(id);
      lost += await mergeRecords(txn, table, rule, { drafts, sources, list, merchantId: run.merchantId });
    });
    onWritten(Math.min(start + sliceSize, rows.length));
  }
  if (lost) debugLog(`⚠️ [同步] ${typeName(type)}: ${lost} 条数据无法写入，已跳过`);
  if (lost && lost === rows.length) throw new Error('写入失败');
  // A record that could not be read may be any of those that seem to be absent; where one came twice, the pages overlap, and another came on none.
  if (complete && !listed.has(0) && listed.size === rows.length && !(rule.neverEmpty && !rows.length)) {
    const news = (): Draft[] => [...adapt(run, rule, rows.filter((row) => !known.has(idOf(row, rule))), columns, known).drafts.values()];
    await run.connection.transaction(`lost additions ${table}`, (txn) => noteLost(txn, table, rule, news));
    await removeAbsent(run, table, rule, known, listed, ownWrites);
  }
  await rule.afterwards?.(run, list);
}

/**
 * Writes what the server says of some records, as far as the till knows nothing newer: what was changed here and is not
 * sent yet stays. Answers how many of them the table refused.
 */
export async function mergeRecords(txn: Transaction, table: string, rule: SaveRule, slice: Slice): Promise<number> {
  const { drafts } = slice;
  const { key = 'id', record, protects, defaults } = rule;
  await endFormerNumbers(txn, table, [...drafts.keys()]);
  for (const [id, { fields, isDeleted }] of await unsentChanges(txn, table, [...drafts.keys()])) {
    if (isDeleted || protects === 'record') drafts.delete(id);
    else for (const field of fields) for (const column of [field, ...(record?.columnsOf(field) ?? [])]) if (column !== key) delete drafts.get(id)?.[column];
  }
  for (const id of (await rule.alsoUnsent?.(txn, [...drafts.keys()])) ?? []) drafts.delete(id);
  if (!drafts.size) return 0;
  const followUp = await rule.merge?.(slice, txn);
  const refused = await writeRows(txn, table, key, [...drafts.values()], defaults);
  if (followUp) await followUp();
  return refused;
}

/** The server's rows in the form of the table: its column names, only its columns, nested values as JSON. */
export function adapt(run: SyncRun, rule: SaveRule, rows: readonly ServerRow[], columns: ReadonlySet<string>, known: KnownRecords): Pick<Slice, 'drafts' | 'sources'> {
  const { key = 'id', fields, record, single, defaults = {}, absentMark } = rule;
  const drafts = new Map<number, Draft>();
  const sources = new Map<number, ServerRow>();
  const [own] = known;
  for (const row of rows) {
    const id = single ? (own ?? (idOf(row, rule) || 1)) : idOf(row, rule);
    if (!id) continue;
    const copy: Draft = { ...row, merchant_id: run.merchantId };
    fields?.(copy);
    record?.nameColumns(copy);
    const draft: Draft = {};
    for (const name in copy) {
      const column = snakeCase(name);
      const value = copy[name] === null ? (defaults[column] ?? null) : copy[name];
      if (columns.has(column) && value !== undefined) draft[column] = typeof value === 'object' && value !== null ? JSON.stringify(value) : value;
    }
    draft[key] = id;
    if (absentMark) draft[absentMark] = 0;
    drafts.set(id, draft);
    sources.set(id, row);
  }
  return { drafts, sources };
}

interface OwnRecord {
  id: number;
  name: unknown;
  /** The first of the columns by which it can be recognised. */
  code: unknown;
}

/** Records of this till, by what they can be recognised by: "barcode=6901". */
export type Recognisable = Map<string, OwnRecord>;

export const ownRecord = (row: Row, { name = 'id', sameBy = [] }: SaveRule): OwnRecord => ({ id: Number(row.id), name: row[name], code: row[sameBy[0]!] });

/** Records that the server does not list by their number: made on this till, or known under another one. */
async function recordsToRecognise(run: SyncRun, table: string, rule: SaveRule, known: KnownRecords, listed: ReadonlySet<number>): Promise<Recognisable> {
  const { sameBy = [], isAlive = () => true } = rule;
  const found: Recognisable = new Map();
  const strangers = sameBy.length ? [...known].filter((id) => !listed.has(id)) : [];
  for (let start = 0; start < strangers.length; start += 500) {
    const ids = strangers.slice(start, start + 500);
    const rows = await run.connection.query(`SELECT * FROM ${table} WHERE id IN (${places(ids)})`, ids);
    for (const row of rows.filter(isAlive)) for (const column of sameBy) if (row[column]) found.set(`${column}=${String(row[column])}`, ownRecord(row, rule));
  }
  return found;
}

/**
 * A record of the server and one of this till that are the same become one, under the server's number. Where it was
 * to be added there, it is there already. Where the server had numbered it before, and calls it otherwise now, another
 * one has its code: what was changed here of the old one is not meant for that.
 */
export async function makeOneRecord(txn: Transaction, table: string, { sameBy = [], name }: SaveRule, drafts: ReadonlyMap<number, Draft>, onlyHere: Recognisable): Promise<void> {
  if (!onlyHere.size) return;
  for (const [serverId, draft] of drafts) {
    const column = sameBy.find((code) => draft[code] && onlyHere.has(`${code}=${String(draft[code])}`));
    if (!column) continue;
    const local = onlyHere.get(`${column}=${String(draft[column])}`)!;
    const wasNumbered = local.id < localFrom;
    const first = draft[sameBy[0]!];
    // A member's card can be given to a newcomer, who has another phone: neither money nor sales of the former one are theirs.
    if (wasNumbered && local.code && first && String(first) !== String(local.code)) continue;
    for (const [code, { id }] of onlyHere) if (id === local.id) onlyHere.delete(code);
    if (wasNumbered && name && draft[name] && String(draft[name]) !== local.name) await endChanges(txn, table, [local.id]);
    await txn.delete('sync_queue', "table_name = ? AND record_id = ? AND operation = 'INSERT'", [table, local.id]);
    if (!wasNumbered) await replaceDeleted(txn, table, local.id, serverId);
    await adoptServerId(txn, table, local.id, serverId);
  }
}

async function removeAbsent(run: SyncRun, table: string, rule: SaveRule, known: KnownRecords, listed: ReadonlySet<number>, ownWrites: OwnWrites): Promise<void> {
  const { key = 'id', absent = 'delete', absentMark, mayGo = () => true, single } = rule;
  if (absent === 'keep' || single) return;
  await run.connection.transaction(`refused changes ${table}`, (txn) => endRefusedChanges(txn, table, listed));
  const missing = [...known].filter((id) => !listed.has(id));
  for (let start = 0; start < missing.length; start += sliceSize) {
    run.check();
    const ids = missing.slice(start, start + sliceSize);
    await ownWrites.transaction(`remove absent ${table}`, async (txn) => {
      const rows = await txn.query<Row>(`SELECT * FROM ${table} WHERE "${key}" IN (${places(ids)})`, ids);
      const unsent = await unsentChanges(txn, table, ids);
      const named = new Set([...(await ownWrites.among(txn, table, ids)).keys(), ...((await rule.alsoUnsent?.(txn, ids)) ?? [])]);
      const gone = rows.filter((row) => !unsent.has(Number(row[key])) && !named.has(Number(row[key])) && mayGo(row)).map((row) => Number(row[key]));
      if (!gone.length) return;
      if (absent === 'delete') await txn.delete(table, `"${key}" IN (${places(gone)})`, gone);
      else await txn.update(table, { status: 0, updated_at: localTimeText() }, `"${key}" IN (${places(gone)}) AND (status IS NULL OR status != 0)`, gone);
      if (absentMark) await txn.update(table, { [absentMark]: 1 }, `"${key}" IN (${places(gone)}) AND ${absentMark} = 0`, gone);
    });
  }
}

const snakeCases = new Map<string, string>();

function snakeCase(name: string): string {
  let snake = snakeCases.get(name);
  if (snake === undefined) snakeCases.set(name, (snake = name.replace(/([a-z])([A-Z])/g, '$1_$2').toLowerCase()));
  return snake;
}

/** 0 for a row that has no number, or is no record. */
function idOf(row: ServerRow | null, { key = 'id', sentAs = key }: SaveRule): number {
  const value = row?.[sentAs] ?? row?.[key];
  const id = typeof value === 'string' ? Number(value) : value;
  return Number.isSafeInteger(id) ? (id as number) : 0;
}
