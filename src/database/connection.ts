import { platform } from '../platform';
import type { SqlFailure, SqlResult, SqlValue } from '../platform/sqlite';
import { debugLog } from '../utils/debug-logger';
import { shared } from '../utils/registry';
import { DatabaseClosedError, troubleOf, withTrouble } from './database-error';
import { RenumberedRecords } from './renumbered';
import { TableWatch, writtenTable } from './table-watch';
import { type Bindable, bind, type Conflict, type Executor, insertStatement, type Row, type Statement, updateStatement, type Values, type Written } from './executor';

type Send = (statements: readonly Statement[]) => Promise<SqlResult[]>;

/** How long a statement waits for a transaction to end before it gives up. */
const patience = 10_000;

class StatementRunner implements Executor {
  constructor(private readonly send: Send) {}

  async query<R extends object = Row>(sql: string, args?: readonly Bindable[]): Promise<R[]> {
    const [result] = await this.send([{ sql, args }]);
    return rowsOf<R>(result!.columns, result!.rows);
  }

  async execute(sql: string, args?: readonly Bindable[]): Promise<Written> {
    const [written] = await this.send([{ sql, args }]);
    return written!;
  }

  batch(statements: readonly Statement[]): Promise<Written[]> {
    return statements.length ? this.send(statements) : Promise.resolve([]);
  }

  async insert(table: string, values: Values, conflict?: Conflict): Promise<number> {
    const [written] = await this.send([insertStatement(table, values, conflict)]);
    return written!.lastInsertRowId;
  }

  async update(table: string, values: Values, where: string, args?: readonly Bindable[]): Promise<number> {
    const [written] = await this.send([updateStatement(table, values, where, args)]);
    return written!.changes;
  }

  async delete(table: string, where: string, args?: readonly Bindable[]): Promise<number> {
    const { changes } = await this.execute(`DELETE FROM ${table} WHERE ${where}`, args);
    return changes;
  }
}

/** What a transaction runs its statements on. */
export interface Transaction extends Executor {
  /** Runs every statement whatever became of the others; for schema work, where a refusal is an answer. */
  attempt(statements: readonly Statement[]): Promise<(SqlResult | SqlFailure)[]>;
  /** Has `step` follow in the moment in which everything is stored; never where it is not. */
  afterCommit(step: (connection: DatabaseConnection) => void): void;
}

class TransactionRunner extends StatementRunner implements Transaction {
  readonly steps: ((connection: DatabaseConnection) => void)[] = [];

  constructor(send: Send, readonly attempt: Transaction['attempt']) {
    super(send);
  }

  afterCommit(step: (connection: DatabaseConnection) => void): void {
    this.steps.push(step);
  }
}

/**
 * One open database file. A transaction holds it: until the transaction has ended, every statement that is
 * not the transaction's own waits, and then they go on in the order in which they came.
 */
export class DatabaseConnection extends StatementRunner {
  /** The records that go by another number than they did. */
  readonly renumbered = new RenumberedRecords();
  private open = true;
  /** What the running transaction has written so far. */
  private written = new Set<string>();
  /** The transaction that holds the connection, by the name it was given. */
  private holder: string | null = null;
  private readonly waiting = new Set<() => void>();

  constructor(
    private readonly handle: number,
    readonly file: string,
    readonly userVersion: number,
  ) {
    super((statements) => this.whenFree(() => this.run(statements)));
  }

  static async open(file: string): Promise<DatabaseConnection> {
    try {
      const { connection, userVersion } = await platform.sqlite.open(file);
      return new DatabaseConnection(connection, file, userVersion);
    } catch (error) {
      throw withTrouble(error, file);
    }
  }

  get isOpen(): boolean {
    return this.open;
  }

  /** What `work` writes through its executor is stored together, or not at all when it throws. */
  async transaction<T>(name: string, work: (txn: Transaction) => Promise<T>): Promise<T> {
    await this.take(name);
    let ended = false;
    const mustRun = (): void => {
      if (ended) throw new Error(`the transaction "${name}" has ended`);
    };
    const txn = new TransactionRunner(
      async (statements) => {
        mustRun();
        return this.run(statements);
      },
      async (statements) => {
        mustRun();
        return this.attempt(statements);
      },
    );
    try {
      await txn.execute('BEGIN IMMEDIATE');
      try {
        const result = await work(txn);
        await txn.execute('COMMIT');
        for (const step of txn.steps) step(this);
        this.tellWritten();
        return result;
      } catch (error) {
        await txn.execute('ROLLBACK').catch(() => undefined);
        throw error;
      }
    } finally {
      ended = true;
      this.written.clear();
      this.release();
    }
  }

  /** Reads a large answer slice by slice, so that neither the page nor the connection is held. */
  async *slices<R extends object = Row>(sql: string, args: readonly Bindable[] = [], size = 500): AsyncGenerator<R[]> {
    const { cursor, columns } = await this.whenFree(() => platform.sqlite.openCursor(this.handle, bind({ sql, args }))).catch((error: unknown) => this.fail(error));
    const fetch = (): Promise<string> => {
      const rows = platform.sqlite.fetch(cursor, size);
      rows.catch(() => undefined);
      return rows;
    };
    // The host reads on while the caller works with a slice.
    const coming = [fetch(), fetch()];
    try {
      for (;;) {
        const rows = JSON.parse(await coming.shift()!) as SqlValue[][];
        if (rows.length === size) coming.push(fetch());
        if (rows.length) yield rowsOf<R>(columns, rows);
        if (rows.length < size) return;
      }
    } catch (error) {
      this.fail(error);
    } finally {
      await platform.sqlite.closeCursor(cursor).catch(() => undefined);
    }
  }

  /**
   * Waits for a running transaction, then closes; later statements fail. `closing` runs in the very moment
   * in which nothing holds the connection any more.
   */
  async close(closing?: () => void): Promise<void> {
    await this.take('close');
    try {
      closing?.();
      if (!this.open) return;
      this.open = false;
      await platform.sqlite.close(this.handle);
    } catch (error) {
      debugLog(`⚠️ 关闭数据库时出错（忽略）: ${this.file}: ${String(error)}`);
    } finally {
      this.release();
    }
  }

  private async run(statements: readonly Statement[]): Promise<SqlResult[]> {
    this.mustBeOpen();
    const results = await platform.sqlite.run(this.handle, statements.map(bind)).catch((error: unknown) => {
      // Those before the one that failed are stored.
      if (statements.length > 1) this.noteWritten(statements);
      return this.fail(error);
    });
    this.noteWritten(statements, results);
    return results;
  }

  private async attempt(statements: readonly Statement[]): Promise<(SqlResult | SqlFailure)[]> {
    this.mustBeOpen();
    const results = await platform.sqlite.attempt(this.handle, statements.map(bind)).catch((error: unknown) => this.fail(error));
    this.noteWritten(statements, results);
    for (const result of results) {
      if ('error' in result && troubleOf(result.error.code)) this.fail(Object.assign(new Error(result.error.message), result.error));
    }
    return results;
  }

  private noteWritten(statements: readonly Statement[], results?: readonly (SqlResult | SqlFailure)[]): void {
    statements.forEach(({ sql }, index) => {
      const result = results?.[index];
      const table = (!result || ('changes' in result && result.changes > 0)) && writtenTable(sql);
      if (table) this.written.add(table);
    });
    if (this.holder === null) this.tellWritten();
  }

  private tellWritten(): void {
    const { written } = this;
    this.written = new Set();
    shared(TableWatch).tell(written);
  }

  private fail(error: unknown): never {
    throw withTrouble(error, this.file);
  }

  private mustBeOpen(): void {
    if (!this.open) throw new DatabaseClosedError(this.file);
  }

  private async take(name: string): Promise<void> {
    await this.whenFree(() => (this.holder = name));
  }

  private release(): void {
    this.holder = null;
    for (const start of this.waiting) {
      if (this.holder !== null) return;
      this.waiting.delete(start);
      start();
    }
  }

  /**
   * Starts `work` at once, or in the very moment in which nothing holds the connection any more: nothing can
   * come between. Plain statements need not wait for one another, the host takes them in order.
   */
  private whenFree<T>(work: () => T | Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      let timer: ReturnType<typeof setTimeout> | undefined;
      const start = (): void => {
        clearTimeout(timer);
        try {
          resolve(work());
        } catch (error) {
          reject(error);
        }
      };
      if (this.holder === null) return start();
      timer = setTimeout(() => {
        this.waiting.delete(start);
        reject(new Error(`waited 10 s for the transaction "${this.holder}", which holds the database`));
      }, patience);
      this.waiting.add(start);
    });
  }
}

/** A row is filled into a copy of an empty one: wide rows that grow column by column cost twice as much. */
function rowsOf<R extends object>(columns: readonly string[], rows: readonly SqlValue[][]): R[] {
  const empty: Row = Object.fromEntries(columns.map((column) => [column, null]));
  return rows.map((values) => {
    const row = { ...empty };
    for (let index = 0; index < columns.length; index++) row[columns[index]!] = values[index]!;
    return row as R;
  });
}
