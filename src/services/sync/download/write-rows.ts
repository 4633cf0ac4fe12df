/*
 * Writes drafts to a table in bulk through SQLite's JSON functions. `writeRows` asks which numbers
 * are present, groups the drafts into updates and inserts with identical columns, and sends each
 * group as one statement with one JSON argument. A group that breaks a constraint is repeated row
 * by row, so that only the offending records are left out and counted.
 */
import { type Executor, places, type Statement } from '../../../database/executor';
import type { Draft } from './save-rule';

export async function columnsOf(executor: Executor, table: string): Promise<ReadonlySet<string>> {
  const rows = await executor.query<{ name: string }>('SELECT name FROM pragma_table_info(?)', [table]);
  return new Set(rows.map(({ name }) => name));
}

/**
 * Writes records by their number: the columns that came, and only where one of them differs; new ones with what else
 * they need. Answers how many the table refused, which costs the others nothing.
 */
export async function writeRows(txn: Executor, table: string, key: string, drafts: readonly Draft[], defaults: Draft = {}): Promise<number> {
  const ids = drafts.map((draft) => Number(draft[key]));
  const present = new Set((await txn.query<{ id: number }>(`SELECT "${key}" AS id FROM ${table} WHERE "${key}" IN (${places(ids)})`, ids)).map(({ id }) => id));
  const groups = new Map<string, Draft[]>();
  for (const draft of drafts) {
    const isPresent = present.has(Number(draft[key]));
    const row = isPresent ? draft : { ...defaults, ...draft };
    // Values are later picked by position, so a group must share its columns and their order: for
    // id and name, [7,"Tea"] gives 7 at index 0.
    const kind = JSON.stringify([isPresent, Object.keys(row)]);
    const group = groups.get(kind);
    if (group) group.push(row);
    else groups.set(kind, [row]);
  }
  let refused = 0;
  for (const [kind, group] of groups) {
    const [isPresent, columns] = JSON.parse(kind) as [boolean, string[]];
    const write = (rows: readonly Draft[]): Statement => (isPresent ? updateChanged : insertAll)(table, key, columns, JSON.stringify(rows.map((row) => Object.values(row))));
    // A constraint error undoes the whole statement but leaves the transaction open. A group of 40
    // with one bad row thus takes 41 statements and adds 1 to `refused`.
    if (await isTaken(txn, write(group))) continue;
    for (const row of group) if (!(await isTaken(txn, write([row])))) refused++;
  }
  return refused;
}

async function isTaken(txn: Executor, statement: Statement): Promise<boolean> {
  try {
    await txn.execute(statement.sql, statement.args);
    return true;
  } catch (error) {
    // Any other error is passed on, so that a failing database is not counted as a refused record.
    if (!String((error as { code?: unknown }).code).startsWith('SQLITE_CONSTRAINT')) throw error;
    return false;
  }
}

/** A slice travels as one text that SQLite takes apart: a tenth of the work of binding each value. */
const valuesOf = (columns: readonly string[]): string => columns.map((column, index) => `value ->> ${index} AS "${column}"`).join(', ');

const insertAll = (table: string, _key: string, columns: readonly string[], json: string): Statement => ({
  sql: `INSERT INTO ${table} (${columns.map((column) => `"${column}"`).join(', ')}) SELECT ${valuesOf(columns)} FROM json_each(?)`,
  args: [json],
});

function updateChanged(table: string, key: string, columns: readonly string[], json: string): Statement {
  const others = columns.filter((column) => column !== key);
  // A draft with nothing but its key has no column to set, and an empty SET is not valid SQL.
  if (!others.length) return { sql: 'SELECT 1' };
  const changes = others.map((column) => `"${column}" = fresh."${column}"`).join(', ');
  // IS NOT compares nulls as values: null against 5 differs, null against null does not. With != a
  // null would hide the change.
  const differs = others.map((column) => `${table}."${column}" IS NOT fresh."${column}"`).join(' OR ');
  return {
    sql: `UPDATE ${table} SET ${changes} FROM (SELECT ${valuesOf(columns)} FROM json_each(?)) AS fresh WHERE ${table}."${key}" = fresh."${key}" AND (${differs})`,
    args: [json],
  };
}
