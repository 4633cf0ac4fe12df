import { localFrom } from '../../database/adopt-server-id';
import { type Executor, places } from '../../database/executor';
import { type DataSyncTypeName, dataSyncTypes } from '../sync/data-sync-type';
import { leaveNewer, type LeftOut, type OwnWrites } from '../sync/download/own-writes';
import type { ServerRow } from '../sync/download/page-reader';
import { saveRuleFor } from '../sync/download/rules';
import type { Draft, SaveRule } from '../sync/download/save-rule';
import { adapt, makeOneRecord, mergeRecords, ownRecord, type Recognisable } from '../sync/download/save-run';
import { possibleTwins } from '../sync/download/unanswered-additions';
import { columnsOf } from '../sync/download/write-rows';
import type { SyncRun } from '../sync/sync-run';

interface Manner {
  /** What names only one record at the server: one that is known here under another number gets the new one. */
  uniqueBy?: string;
  rule?: SaveRule;
  /** Where they have waited: what was written here meanwhile, and when each of them was told. */
  since?: { writes: OwnWrites; toldAt: (id: number) => number };
}

/**
 * Stores single records as a download does: the fields that came, and nothing over what was changed here and is not sent
 * yet. They are taken when their turn has come, so that what has been deleted meanwhile is not among them. Answers what
 * of them was left out, because it is newer here or only part of a record that isn't here yet.
 */
export async function storePushed(run: SyncRun, name: DataSyncTypeName, take: () => readonly ServerRow[], { uniqueBy, rule = saveRuleFor(name), since }: Manner = {}): Promise<LeftOut> {
  const { tableName: table } = dataSyncTypes.find((type) => type.name === name)!;
  const columns = await columnsOf(run.connection, table);
  let outdated: LeftOut = { whole: [], figures: [] };
  await (since?.writes ?? run.connection).transaction(`push ${table}`, async (txn) => {
    run.check();
    const { drafts, sources } = adapt(run, rule, take(), columns, new Set());
    if (since) outdated = leaveNewer(drafts, await since.writes.among(txn, table, [...drafts.keys()]), rule.figures, since.toldAt);
    if (!drafts.size) return;
    const ids = [...drafts.keys()];
    const present = new Set((await txn.query<{ id: number }>(`SELECT id FROM ${table} WHERE id IN (${places(ids)})`, ids)).map(({ id }) => id));
    await makeOneRecord(txn, table, rule, drafts, await knownOtherwise(txn, table, rule, drafts, present, uniqueBy));
    for (const id of await possibleTwins(txn, table, rule, drafts, present)) drafts.delete(id);
    const pieces = await unknownPieces(txn, table, rule, drafts);
    for (const id of pieces) drafts.delete(id);
    outdated.whole.push(...pieces);
    await mergeRecords(txn, table, rule, { drafts, sources, merchantId: run.merchantId });
  });
  return outdated;
}

/** Stored, they would pass for the whole record: one without a name, or sold for nothing. */
async function unknownPieces(txn: Executor, table: string, { name }: SaveRule, drafts: ReadonlyMap<number, Draft>): Promise<number[]> {
  const nameless = name ? [...drafts].filter(([, draft]) => !draft[name]).map(([id]) => id) : [];
  if (!nameless.length) return [];
  const here = new Set((await txn.query<{ id: number }>(`SELECT id FROM ${table} WHERE id IN (${places(nameless)})`, nameless)).map(({ id }) => id));
  return nameless.filter((id) => !here.has(id));
}

/** Records of this till that are among these, under a number of its own or one that the server no longer uses. */
async function knownOtherwise(txn: Executor, table: string, rule: SaveRule, drafts: ReadonlyMap<number, Draft>, present: ReadonlySet<number>, uniqueBy?: string): Promise<Recognisable> {
  const { sameBy = [], isAlive = () => true } = rule;
  const found: Recognisable = new Map();
  for (const column of sameBy) {
    const pushed = new Map([...drafts].filter(([, draft]) => draft[column]).map(([id, draft]) => [String(draft[column]), id]));
    if (!pushed.size) continue;
    const others = `SELECT * FROM ${table} WHERE "${column}" IN (SELECT value FROM json_each(?)) AND id NOT IN (SELECT value FROM json_each(?))`;
    const rows = await txn.query(others, [JSON.stringify([...pushed.keys()]), JSON.stringify([...drafts.keys()])]);
    for (const row of rows.filter(isAlive)) {
      const [id, value] = [Number(row.id), String(row[column])];
      const isRenumbered = column === uniqueBy && !present.has(pushed.get(value)!);
      if (id >= localFrom || isRenumbered) found.set(`${column}=${value}`, ownRecord(row, rule));
    }
  }
  return found;
}
