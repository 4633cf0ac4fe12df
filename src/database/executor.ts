import type { SqlStatement, SqlValue } from '../platform/sqlite';

export type Row = Record<string, SqlValue>;

/** What may be bound to a statement: a flag is stored as 1 or 0, an absent value as null. */
export type Bindable = SqlValue | boolean | undefined;
export type Values = Record<string, Bindable>;

export interface Written {
  changes: number;
  lastInsertRowId: number;
}

export interface Statement {
  sql: string;
  args?: readonly Bindable[];
}

export type Conflict = 'replace' | 'ignore';

/** Runs statements: on the connection as it stands, or inside the transaction that hands it out. */
export interface Executor {
  query<R extends object = Row>(sql: string, args?: readonly Bindable[]): Promise<R[]>;
  execute(sql: string, args?: readonly Bindable[]): Promise<Written>;
  /** Many statements in one message; the first that fails ends it and is thrown. */
  batch(statements: readonly Statement[]): Promise<Written[]>;
  /** Answers the new row's id. */
  insert(table: string, values: Values, conflict?: Conflict): Promise<number>;
  /** Answers how many rows were changed. */
  update(table: string, values: Values, where: string, args?: readonly Bindable[]): Promise<number>;
  delete(table: string, where: string, args?: readonly Bindable[]): Promise<number>;
}

export function insertStatement(table: string, values: Values, conflict?: Conflict): Statement {
  const columns = Object.keys(values);
  const verb = conflict ? `INSERT OR ${conflict.toUpperCase()}` : 'INSERT';
  return { sql: `${verb} INTO ${table} (${columns.map(quoted).join(', ')}) VALUES (${places(columns)})`, args: Object.values(values) };
}

/**
 * Rows that all have the same columns travel as one text that SQLite takes apart: a tenth of the work of binding each
 * value. Columns that hold the same share it.
 */
export function insertRows(table: string, rows: readonly Values[]): Statement {
  const columns = Object.keys(rows[0] ?? {});
  const sources = columns.map((column, index) => columns.slice(0, index).find((other) => rows.every((row) => row[other] === row[column])) ?? column);
  const sent = [...new Set(sources)];
  const values = JSON.stringify(rows.map((row) => sent.map((column) => stored(row[column]))));
  return { sql: `INSERT INTO ${table} (${columns.map(quoted).join(', ')}) SELECT ${sources.map((source) => `value ->> ${sent.indexOf(source)}`).join(', ')} FROM json_each(?)`, args: [values] };
}

export function updateStatement(table: string, values: Values, where: string, args: readonly Bindable[] = []): Statement {
  const assignments = Object.keys(values).map((column) => `${quoted(column)} = ?`).join(', ');
  return { sql: `UPDATE ${table} SET ${assignments} WHERE ${where}`, args: [...Object.values(values), ...args] };
}

/** A place in a statement for each value of a list: `id IN (${places(ids)})`. */
export const places = (values: readonly unknown[]): string => values.map(() => '?').join(', ');

/** Column names can come from a record's keys: quoted, none of them can become anything but a name. */
const quoted = (column: string): string => `"${column.replaceAll('"', '""')}"`;

export const stored = (value: Bindable): SqlValue => (typeof value === 'boolean' ? Number(value) : (value ?? null));

export const bind = ({ sql, args = [] }: Statement): SqlStatement => ({ sql, args: args.map(stored) });
