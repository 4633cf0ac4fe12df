import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { OpenedDatabase, SqlFailure, SqlitePlatform, SqlResult, SqlStatement, SqlValue } from '../src/platform/sqlite';
import { Turns } from '../src/utils/turns';
import { keepNames, patiently } from './files';
import { findTables } from './found-tables';
import { HostError } from './host-error';

interface Connection {
  database: Database.Database;
  prepared: Map<string, Database.Statement>;
  /** Why SQLite itself gave up the transaction, as it does on a full disk, while the page has not rolled it back. */
  abandoned: unknown;
}

interface Cursor {
  /** A connection of its own, so that the rows stay as they were while the till writes on. */
  database: Database.Database;
  rows: IterableIterator<string>;
}

const preparedAtMost = 200;
/** What belongs to a database: the file itself, and what SQLite keeps beside it. */
const companions = ['', '-wal', '-shm', '-journal'];
/** A successor that has been chosen, named after what is to become of its forerunner. */
const chosen = /^((.+\.db)\.\d+\.damaged)\.successor$/;
/**
 * What reaches files outside of the till's folder, wherever it stands in a statement: values are bound, so none of the
 * till's own holds these words. Extensions and the writing of the schema itself are off in SQLite already.
 */
const leadsOut = /\battach\b|\bvacuum\b.*\binto\b|_store_directory/is;

export class SqliteHost implements SqlitePlatform {
  private readonly connections = new Map<number, Connection>();
  private readonly cursors = new Map<number, Cursor>();
  private readonly successions = new Turns();
  /** Never that of an earlier machine: what still runs when that has ended must not meet another file. */
  private lastNumber = Date.now();

  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true });
  }

  async open(file: string): Promise<OpenedDatabase> {
    await this.finishSuccession();
    const database = new Database(this.path(file), { timeout: 5000 });
    try {
      database.pragma('journal_mode = WAL');
      database.pragma('synchronous = FULL');
      database.pragma('cache_size = -16000');
      const userVersion = database.pragma('user_version', { simple: true }) as number;
      const connection = ++this.lastNumber;
      this.connections.set(connection, { database, prepared: new Map(), abandoned: null });
      return { connection, userVersion };
    } catch (error) {
      database.close();
      throw error;
    }
  }

  async close(connection: number): Promise<void> {
    const open = this.connections.get(connection);
    if (!open) return;
    this.connections.delete(connection);
    open.database.close();
  }

  async run(connection: number, statements: readonly SqlStatement[]): Promise<SqlResult[]> {
    const open = this.connection(connection);
    return statements.map((statement) => execute(open, statement));
  }

  async attempt(connection: number, statements: readonly SqlStatement[]): Promise<(SqlResult | SqlFailure)[]> {
    const open = this.connection(connection);
    return statements.map((statement) => {
      try {
        return execute(open, statement);
      } catch (error) {
        const { code = '', message } = error as Error & { code?: string };
        return { error: { code, message } };
      }
    });
  }

  async openCursor(connection: number, { sql, args = [] }: SqlStatement): Promise<{ cursor: number; columns: string[] }> {
    const { name } = this.connection(connection).database;
    const database = new Database(name, { readonly: true, timeout: 5000 });
    try {
      const columns = prepare(database, sql).columns().map((column) => column.name);
      const places = columns.map((_, index) => `column${index}`).join(', ');
      const rows = database.prepare(`WITH answer (${places}) AS (${sql}) SELECT json_array(${places}) FROM answer`).pluck();
      const cursor = ++this.lastNumber;
      this.cursors.set(cursor, { database, rows: rows.iterate(...args.map(bound)) as IterableIterator<string> });
      return { cursor, columns };
    } catch (error) {
      database.close();
      throw error;
    }
  }

  async fetch(cursor: number, count: number): Promise<string> {
    const open = this.cursors.get(cursor);
    if (!open) throw new HostError('DATABASE_CLOSED', 'the rows can no longer be read');
    const rows: string[] = [];
    while (rows.length < count) {
      const next = open.rows.next();
      if (next.done) break;
      rows.push(next.value);
    }
    return `[${rows.join(',')}]`;
  }

  async closeCursor(cursor: number): Promise<void> {
    const open = this.cursors.get(cursor);
    if (!open) return;
    this.cursors.delete(cursor);
    open.rows.return?.();
    open.database.close();
  }

  async list(): Promise<{ file: string; size: number }[]> {
    await this.finishSuccession();
    return readdirSync(this.folder)
      .filter((file) => file.endsWith('.db'))
      .map((file) => ({ file, size: statSync(join(this.folder, file)).size }));
  }

  async size(file: string): Promise<number> {
    await this.finishSuccession();
    const path = this.path(file);
    return existsSync(path) ? statSync(path).size : 0;
  }

  async remove(file: string): Promise<void> {
    const path = this.closedPath(file);
    for (const companion of companions) await patiently(() => rmSync(path + companion, { force: true }));
  }

  async copyFound(file: string, copy: string): Promise<void> {
    const target = this.closedPath(copy);
    await this.remove(copy);
    findTables(this.closedPath(file), target);
  }

  async setAside(file: string, successor: string): Promise<string> {
    const path = this.closedPath(file);
    const next = this.closedPath(successor);
    // Whoever still reads rows would hold the file in its place, on Windows.
    for (const [cursor, { database }] of this.cursors) if (database.name === path) await this.closeCursor(cursor);
    if (existsSync(`${next}-wal`)) throw new HostError('DATABASE_OPEN', `${successor} is not whole yet`);
    const name = `${file}.${new Date().toISOString().replace(/\D/g, '').slice(0, 14)}.damaged`;
    await patiently(() => renameSync(next, join(this.folder, `${name}.successor`)));
    await keepNames(this.folder);
    await this.finishSuccession();
    return name;
  }

  /** Once a successor is chosen, it takes the place of its forerunner, however often the power fails on the way. */
  private finishSuccession(): Promise<void> {
    return this.successions.take(async () => {
      for (const successor of readdirSync(this.folder)) {
        const [, name, file] = chosen.exec(successor) ?? [];
        if (!name || !file) continue;
        const path = this.closedPath(file);
        for (const companion of companions) if (existsSync(path + companion)) await patiently(() => renameSync(path + companion, join(this.folder, name + companion)));
        await patiently(() => renameSync(join(this.folder, successor), path));
        await keepNames(this.folder);
      }
    });
  }

  /** The page has gone: what it had begun and not committed is rolled back. */
  async closeAll(): Promise<void> {
    for (const cursor of this.cursors.keys()) await this.closeCursor(cursor);
    for (const connection of this.connections.keys()) await this.close(connection);
  }

  private connection(number: number): Connection {
    const open = this.connections.get(number);
    if (!open) throw new HostError('DATABASE_CLOSED', 'the database connection has been closed');
    return open;
  }

  private closedPath(file: string): string {
    const path = this.path(file);
    if ([...this.connections.values()].some(({ database }) => database.name === path)) throw new HostError('DATABASE_OPEN', `${file} is open`);
    return path;
  }

  private path(file: string): string {
    if (!/^[A-Za-z0-9_-][A-Za-z0-9._-]*\.db$/.test(file)) throw new HostError('BAD_NAME', `not a database file name: ${file}`);
    return join(this.folder, file);
  }
}

/**
 * After a transaction that SQLite gave up, each further statement would be stored by itself: until the page has
 * rolled back, none is run.
 */
function execute(open: Connection, statement: SqlStatement): SqlResult {
  if (open.abandoned) {
    if (statement.sql !== 'ROLLBACK') throw open.abandoned;
    open.abandoned = null;
    return { columns: [], rows: [], changes: 0, lastInsertRowId: 0 };
  }
  const began = open.database.inTransaction;
  try {
    return perform(open, statement);
  } catch (error) {
    if (began && !open.database.inTransaction) open.abandoned = error;
    throw error;
  }
}

function perform({ database, prepared }: Connection, { sql, args = [] }: SqlStatement): SqlResult {
  const statement = prepared.get(sql) ?? keep(prepared, prepare(database, sql));
  const values = args.map(bound);
  if (!statement.reader) {
    const { changes, lastInsertRowid } = statement.run(...values);
    return { columns: [], rows: [], changes, lastInsertRowId: Number(lastInsertRowid) };
  }
  const rows = statement.raw(true).all(...values) as SqlValue[][];
  // A change can answer the rows that it wrote.
  return { columns: statement.columns().map((column) => column.name), rows, changes: statement.readonly ? 0 : rows.length, lastInsertRowId: 0 };
}

function prepare(database: Database.Database, sql: string): Database.Statement {
  if (leadsOut.test(sql)) throw new HostError('BAD_STATEMENT', `leads out of the till's folder: ${sql}`);
  return database.prepare(sql);
}

function keep(prepared: Connection['prepared'], statement: Database.Statement): Database.Statement {
  if (prepared.size >= preparedAtMost) prepared.delete(prepared.keys().next().value!);
  prepared.set(statement.source, statement);
  return statement;
}

/** A whole number is bound as an integer: as a real, 12 would be stored in a text column as "12.0". */
function bound(value: SqlValue): SqlValue | bigint {
  return typeof value === 'number' && Number.isSafeInteger(value) ? BigInt(value) : value;
}
