import { platform } from '../platform';
import { debugLog } from '../utils/debug-logger';
import { DatabaseConnection } from './connection';
import { forgetDamage } from './damaged-files';
import { DatabaseError } from './database-error';
import { type Executor, insertRows } from './executor';
import { completeSchema } from './schema-completion';

/** What has come from the server is to come again, whole; triggers keep the list of further barcodes. */
const leftBehind = new Set(['sync_metadata', 'sync_versions', 'product_extra_barcodes']);

const rowsAtOnce = 500;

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
    throw error;
  }
}

async function salvage(file: string, target: DatabaseConnection): Promise<void> {
  const source = await DatabaseConnection.open(file).catch(orNothing);
  if (!source) return;
  try {
    const [from, to] = [(await columnsOf(source).catch(orNothing)) ?? new Map<string, string[]>(), await columnsOf(target)];
    await target.execute('PRAGMA foreign_keys = OFF');
    await target.transaction('salvage', async (txn) => {
      for (const [table, columns] of to) {
        const known = new Set(from.get(table));
        const common = columns.filter((column) => known.has(column));
        if (common.length && !leftBehind.has(table)) await copyRows(source, txn, table, common);
      }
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

/** From its beginning to what can't be read, and then from its end. */
async function copyRows(source: Executor, target: Executor, table: string, columns: readonly string[]): Promise<void> {
  const names = columns.map((column) => `"${column}"`).join(', ');
  let copied = 0;
  const walk = async (direction: 'ASC' | 'DESC'): Promise<boolean> => {
    const [beyond, start] = direction === 'ASC' ? ['>', Number.MIN_SAFE_INTEGER] : ['<', Number.MAX_SAFE_INTEGER];
    for (let last = start, count = rowsAtOnce; ; ) {
      const rows = await source
        .query(`SELECT rowid AS "its place", ${names} FROM ${table} WHERE rowid ${beyond} ? ORDER BY rowid ${direction} LIMIT ${count}`, [last])
        .catch(orNothing);
      if (!rows && count === 1) return false;
      if (!rows) {
        count = 1;
        continue;
      }
      if (!rows.length) return true;
      last = Number(rows.at(-1)!['its place']);
      copied += rows.length;
      for (const row of rows) delete row['its place'];
      const { sql, args } = insertRows(table, rows);
      await target.execute(sql.replace('INSERT', 'INSERT OR IGNORE'), args);
    }
  };
  if ((await walk('ASC')) || (await walk('DESC'))) return;
  debugLog(`⚠️ 数据文件已损坏，${table} 只读出 ${copied} 条`);
}
