import { errorCode, platform } from '../platform';
import { debugLog } from '../utils/debug-logger';
import { DatabaseConnection } from './connection';
import { forgetDamage } from './damaged-files';
import { DatabaseError, withTrouble } from './database-error';
import { type Executor, insertRows } from './executor';
import { completeSchema } from './schema-completion';

/** What has come from the server is to come again, whole; triggers keep the list of further barcodes. */
const leftBehind = new Set(['sync_metadata', 'sync_versions', 'product_extra_barcodes']);

const rowsAtOnce = 500;
/** Where a table's own first page is lost, nothing of it is found however often it is halved. */
const triesAtMost = 300;

const isDamage = (error: unknown): boolean => error instanceof DatabaseError && error.trouble === 'damaged';

/**
 * Puts a new file in the place of a damaged one, with whatever of that can still be read, and under the same numbers: who
 * works with it works on. Both must be closed. Answers the name under which the damaged one is kept.
 */
export async function replaceDamaged(file: string): Promise<string> {
  const successor = `new_${file}`;
  try {
    await platform.sqlite.remove(successor);
    const target = await DatabaseConnection.open(successor);
    try {
      await completeSchema(target);
      await salvage(file, target);
    } finally {
      await target.close();
    }
    const name = await platform.sqlite.setAside(file, successor);
    await forgetDamage(file);
    return name;
  } catch (error) {
    await platform.sqlite.remove(successor).catch(() => undefined);
    throw withTrouble(error, file);
  }
}

/** From a copy: the damaged file may no longer open, or have lost the way to rows that it still has. */
async function salvage(file: string, target: DatabaseConnection): Promise<void> {
  const found = `found_${file}`;
  try {
    await platform.sqlite.copyFound(file, found);
    await copyTables(found, target);
  } finally {
    await platform.sqlite.remove(found);
    await forgetDamage(found);
  }
}

async function copyTables(file: string, target: DatabaseConnection): Promise<void> {
  const source = await DatabaseConnection.open(file);
  try {
    const [from, to] = [await columnsOf(source), await columnsOf(target)];
    await target.execute('PRAGMA foreign_keys = OFF');
    await target.transaction('salvage', async (txn) => {
      for (const [table, columns] of to) {
        const known = new Set(from.get(table));
        const common = columns.filter((column) => known.has(column));
        if (common.length && !leftBehind.has(table)) await copyRows(source, txn, table, common);
      }
      await countOn(source, txn);
    });
  } finally {
    await source.close();
  }
}

function orNothing(error: unknown): null {
  if (!isDamage(error)) throw error;
  return null;
}

async function columnsOf(executor: Executor): Promise<Map<string, string[]>> {
  const rows = await executor.query<{ name: string; columns: string }>(
    `SELECT name, (SELECT json_group_array(lower(name)) FROM pragma_table_info(item.name)) AS columns
     FROM sqlite_schema AS item WHERE type = 'table' AND name NOT LIKE 'sqlite%'`,
  );
  return new Map(rows.map(({ name, columns }) => [name.toLowerCase(), JSON.parse(columns) as string[]]));
}

/** A number that was given before, to a record that is lost or that the server has numbered since, would make a new one pass for that. */
async function countOn(source: Executor, target: Executor): Promise<void> {
  const given =
    // Of a file whose list of tables is damaged, this one, too, can be missing.
    (await source.query<{ name: string; seq: number }>('SELECT name, seq FROM sqlite_sequence').catch((error: unknown) => (errorCode(error) === 'SQLITE_ERROR' ? null : orNothing(error)))) ??
    (await target.query<{ name: string; seq: number }>('SELECT table_name AS name, MAX(old_id) AS seq FROM renumbered_records GROUP BY table_name'));
  await target.batch(
    given.flatMap(({ name, seq }) => [
      { sql: 'UPDATE sqlite_sequence SET seq = MAX(seq, ?) WHERE name = ?', args: [seq, name] },
      { sql: 'INSERT INTO sqlite_sequence (name, seq) SELECT ?, ? WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = ?)', args: [name, seq, name] },
    ]),
  );
}

/** From its beginning to what can't be read, and from its end; what lies between is halved until little is left of it. */
async function copyRows(source: Executor, target: Executor, table: string, columns: readonly string[]): Promise<void> {
  const names = columns.map((column) => `"${column}"`).join(', ');
  let copied = 0;
  /** Answers the last row before the damage; null where there is none. */
  const walk = async (direction: 'ASC' | 'DESC', after: number, before: number): Promise<number | null> => {
    let [first, last] = [after, before];
    for (let count = rowsAtOnce; ; ) {
      const rows = await source
        .query(`SELECT rowid AS "its place", ${names} FROM ${table} WHERE rowid > ? AND rowid < ? ORDER BY rowid ${direction} LIMIT ${count}`, [first, last])
        .catch(orNothing);
      if (!rows && count === 1) return direction === 'ASC' ? first : last;
      if (!rows) {
        count = 1;
        continue;
      }
      if (!rows.length) return null;
      const reached = Number(rows.at(-1)!['its place']);
      // A page that has got to a wrong place can lead in a circle.
      if (reached <= first || reached >= last) return direction === 'ASC' ? first : last;
      if (direction === 'ASC') first = reached;
      else last = reached;
      copied += rows.length;
      for (const row of rows) delete row['its place'];
      const { sql, args } = insertRows(table, rows);
      await target.execute(sql.replace('INSERT', 'INSERT OR IGNORE'), args);
    }
  };
  const gaps: [after: number, before: number][] = [[Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER]];
  let isDamaged = false;
  for (let tries = 0; gaps.length && tries < triesAtMost; tries++) {
    const [after, before] = gaps.shift()!;
    const low = await walk('ASC', after, before);
    const high = low === null ? null : await walk('DESC', low, before);
    if (low === null || high === null) continue;
    isDamaged = true;
    const middle = Math.floor((low + high) / 2);
    if (high - low > 2) gaps.push([low, middle + 1], [middle, high]);
  }
  if (isDamaged) debugLog(`⚠️ 数据文件已损坏，${table} 只读出 ${copied} 条`);
}
