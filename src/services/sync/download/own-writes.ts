import type { DatabaseConnection, Transaction } from '../../../database/connection';
import { type Executor, places, type Statement } from '../../../database/executor';
import type { Draft } from './save-rule';
import { columnsOf } from './write-rows';

export interface WatchedTable {
  table: string;
  /** The column that holds the number of its records. */
  key: string;
  /** Columns that move with each sale: whoever writes only those says nothing of the rest. */
  figures?: readonly string[];
}

/** When a record was last written here: its figures alone, or anything else of it. By the machine's clock, in milliseconds. */
interface Written {
  figures: number;
  record: number;
}

const now = "ROUND((julianday('now') - 2440587.5) * 86400000)";

/**
 * Which records the till itself has written while something that the server said of them was on its way. That is older:
 * a coupon that was used meanwhile is used, and a product that was saved is not what it was a minute ago.
 */
export class OwnWrites {
  private constructor(
    readonly connection: DatabaseConnection,
    private readonly notes: string,
    private readonly tables: readonly WatchedTable[],
  ) {}

  /** To be called before anything is asked for. Each `reader` has notes of its own, in which the others' writes are found. */
  static async note(connection: DatabaseConnection, reader: 'download' | 'push', tables: readonly WatchedTable[]): Promise<OwnWrites> {
    const writes = new OwnWrites(connection, `own_writes_${reader}`, tables);
    await writes.end();
    const triggers: Statement[] = [];
    for (const watched of tables) triggers.push(...writes.watch(watched, watched.figures ? await columnsOf(connection, watched.table) : new Set()));
    await connection.batch([{ sql: `CREATE TEMP TABLE ${writes.notes} (number INTEGER PRIMARY KEY, table_name TEXT, id INTEGER, is_figure INTEGER, written_at INTEGER)` }, ...triggers]);
    return writes;
  }

  /** A transaction of the reader: nobody else writes in it, and what it writes is not the till's own. */
  transaction(name: string, work: (txn: Transaction) => Promise<void>): Promise<void> {
    return this.connection.transaction(name, async (txn) => {
      const [last] = await txn.query<{ number: number }>(`SELECT COALESCE(MAX(number), 0) AS number FROM ${this.notes}`);
      await work(txn);
      await txn.execute(`DELETE FROM ${this.notes} WHERE number > ?`, [last!.number]);
    });
  }

  async among(txn: Executor, table: string, ids: readonly number[]): Promise<ReadonlyMap<number, Written>> {
    const rows = await txn.query<Written & { id: number }>(
      `SELECT id, MAX(IIF(is_figure, written_at, 0)) AS figures, MAX(IIF(is_figure, 0, written_at)) AS record FROM ${this.notes}
       WHERE table_name = ? AND id IN (${places(ids)}) GROUP BY id`,
      [table, ...ids],
    );
    return new Map(rows.map(({ id, ...written }) => [id, written]));
  }

  /** What was written before this moment concerns nobody any more. A time far ahead of it is that of a clock which was set back since. */
  async forget(moment: number): Promise<void> {
    await this.connection.execute(`DELETE FROM ${this.notes} WHERE written_at NOT BETWEEN ? AND ?`, [moment, moment + 60_000]);
  }

  async end(): Promise<void> {
    const triggers = this.tables.flatMap(({ table }) => ['insert', 'update', 'figures', 'delete'].map((event) => ({ sql: `DROP TRIGGER IF EXISTS ${this.triggerOf(table, event)}` })));
    await this.connection.batch([...triggers, { sql: `DROP TABLE IF EXISTS temp.${this.notes}` }]);
  }

  private triggerOf(table: string, event: string): string {
    return `temp.${this.notes}_${event}_${table}`;
  }

  private watch({ table, key, figures = [] }: WatchedTable, columns: ReadonlySet<string>): Statement[] {
    const trigger = (name: string, event: string, rows: readonly string[], isFigure = 0): Statement => {
      const notes = rows.map((row) => `INSERT INTO ${this.notes} (table_name, id, is_figure, written_at) VALUES ('${table}', ${row}."${key}", ${isFigure}, ${now});`).join(' ');
      return { sql: `CREATE TRIGGER ${this.triggerOf(table, name)} AFTER ${event} ON main.${table} BEGIN ${notes} END` };
    };
    // A record that only gets its number from the server is no newer for it.
    const others = [...columns].filter((column) => ![key, 'updated_at', ...figures].includes(column)).map((column) => `"${column}"`);
    return [
      trigger('insert', 'INSERT', ['NEW']),
      trigger('update', others.length ? `UPDATE OF ${others.join(', ')}` : 'UPDATE', ['OLD', 'NEW']),
      ...(figures.length ? [trigger('figures', `UPDATE OF ${figures.join(', ')}`, ['NEW'], 1)] : []),
      trigger('delete', 'DELETE', ['OLD']),
    ];
  }
}

/** By their numbers, the records that went whole, and those that lost figures alone. */
export interface LeftOut {
  whole: number[];
  figures: number[];
}

/**
 * Takes out of the server's records what was written here after they were told: their figures where only those have moved,
 * else the whole record.
 */
export function leaveNewer(drafts: Map<number, Draft>, written: ReadonlyMap<number, Written>, figures: readonly string[] = [], toldAt: (id: number) => number = () => 1): LeftOut {
  const left: LeftOut = { whole: [], figures: [] };
  for (const [id, { figures: movedAt, record }] of written) {
    const draft = drafts.get(id);
    if (!draft) continue;
    if (record >= toldAt(id)) {
      drafts.delete(id);
      left.whole.push(id);
    } else if (movedAt >= toldAt(id) && figures.some((column) => column in draft)) {
      for (const column of figures) delete draft[column];
      left.figures.push(id);
    }
  }
  return left;
}
