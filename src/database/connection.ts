import { platform } from '../platform';
import type { SqlFailure, SqlResult, SqlValue } from '../platform/sqlite';
import { type Bindable, bind, type Conflict, type Executor, insertStatement, type Row, type Statement, updateStatement, type Values, type Written } from './executor';

type Send = (statements: readonly Statement[]) => Promise<SqlResult[]>;

/** How long a statement waits for a transaction to end before it gives up. */
const patience = 10_000;

class StatementRunner implements Executor {
  constructor(private readonly send: Send) {}

  async query<R extends object = Row>(sql: string, args?: readonly Bindable[]): Promise<R[]> {
    const [result] = await this.send([{ sql, args }]);
    return result!.rows.map((row) => rowOf(result!.columns, row) as R);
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

/**
 * One open database file. A transaction holds it: until the transaction has ended, every statement that is
 * not the transaction's own waits.
 */
export class DatabaseConnection extends StatementRunner {
  private open = true;
  private tail: Promise<unknown> = Promise.resolve();
  /** The transaction that holds the connection, by the name it was given. */
  private holder: string | null = null;

  constructor(
    private readonly handle: number,
    readonly file: string,
    readonly userVersion: number,
  ) {
    super((statements) => this.whenFree(() => this.run(statements)));
  }

  static async open(file: string): Promise<DatabaseConnection> {
    const { connection, userVersion } = await platform.sqlite.open(file);
    return new DatabaseConnection(connection, file, userVersion);
  }

  get isOpen(): boolean {
    return this.open;
  }

  /** What `work` writes through its executor is stored together, or not at all when it throws. */
  async transaction<T>(name: string, work: (txn: Executor) => Promise<T>): Promise<T> {
    const release = await this.take(name);
    let ended = false;
    const txn = new StatementRunner((statements) => {
      if (ended) throw new Error(`the transaction "${name}" has ended`);
      return this.run(statements);
    });
    try {
      await txn.execute('BEGIN IMMEDIATE');
      try {
        const result = await work(txn);
        await txn.execute('COMMIT');
        return result;
      } catch (error) {
        await txn.execute('ROLLBACK').catch(() => undefined);
        throw error;
      }
    } finally {
      ended = true;
      release();
    }
  }

  /** Runs every statement whatever became of the others; for schema work, where a refusal is an answer. */
  attempt(statements: readonly Statement[]): Promise<(SqlResult | SqlFailure)[]> {
    return this.whenFree(() => platform.sqlite.attempt(this.handle, statements.map(bind)));
  }

  /** Reads a large answer slice by slice, so that neither the page nor the connection is held. */
  async *slices<R extends object = Row>(sql: string, args: readonly Bindable[] = [], size = 500): AsyncGenerator<R[]> {
    const { cursor, columns } = await this.whenFree(() => platform.sqlite.openCursor(this.handle, bind({ sql, args })));
    try {
      for (;;) {
        const rows = await platform.sqlite.fetch(cursor, size);
        if (rows.length) yield rows.map((row) => rowOf(columns, row) as R);
        if (rows.length < size) return;
      }
    } finally {
      await platform.sqlite.closeCursor(cursor);
    }
  }

  /** Waits for a running transaction, then closes; later statements fail. */
  async close(): Promise<void> {
    if (!this.open) return;
    const release = await this.take('close');
    try {
      this.open = false;
      await platform.sqlite.close(this.handle);
    } finally {
      release();
    }
  }

  private async run(statements: readonly Statement[]): Promise<SqlResult[]> {
    if (!this.open) throw new DatabaseClosedError(this.file);
    try {
      return await platform.sqlite.run(this.handle, statements.map(bind));
    } catch (error) {
      const { code } = error as { code?: string };
      if (code === 'HOST_LOST' || code === 'DATABASE_CLOSED') this.open = false;
      throw error;
    }
  }

  /** Plain statements need not wait for one another: the host takes them in order. */
  private async whenFree<T>(work: () => Promise<T>): Promise<T> {
    await this.free();
    if (!this.open) throw new DatabaseClosedError(this.file);
    return work();
  }

  private async take(name: string): Promise<() => void> {
    await this.free();
    this.holder = name;
    let release!: () => void;
    this.tail = new Promise<void>((resolve) => (release = resolve));
    return () => {
      this.holder = null;
      release();
    };
  }

  /** Returns in the same moment in which nothing holds the connection any more. */
  private async free(): Promise<void> {
    if (this.holder === null) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const late = new Promise<never>((_, reject) => {
      const tell = () => reject(new Error(`waited 10 s for the transaction "${this.holder}", which holds the database`));
      timer = setTimeout(tell, patience);
    });
    try {
      while (this.holder !== null) await Promise.race([this.tail, late]);
    } finally {
      clearTimeout(timer);
    }
  }
}

export class DatabaseClosedError extends Error {
  override readonly name = 'DatabaseClosedError';
  readonly code = 'DATABASE_CLOSED';
  constructor(file: string) {
    super(`the database ${file} has been closed`);
  }
}

function rowOf(columns: readonly string[], values: readonly SqlValue[]): Row {
  const row: Row = {};
  for (let index = 0; index < columns.length; index++) row[columns[index]!] = values[index]!;
  return row;
}
