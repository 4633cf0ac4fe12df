import type { DatabaseConnection, Transaction } from '../../../database/connection';
import { type Executor, places, type Statement } from '../../../database/executor';

/** A table, and the column that holds the number of its records. */
export type WatchedTable = readonly [table: string, key: string];

const events = { INSERT: ['NEW'], UPDATE: ['OLD', 'NEW'], DELETE: ['OLD'] } as const;

const triggerOf = (table: string, event: string): string => `temp.own_${event}_${table}`;

function watch([table, key]: WatchedTable): Statement[] {
  return Object.entries(events).map(([event, rows]) => {
    const notes = rows.map((row) => `INSERT INTO own_writes (table_name, id) VALUES ('${table}', ${row}."${key}");`).join(' ');
    return { sql: `CREATE TRIGGER ${triggerOf(table, event)} AFTER ${event} ON main.${table} BEGIN ${notes} END` };
  });
}

/**
 * Which records the till itself has written while a download was on its way. What the server said of them is older:
 * a coupon that was used meanwhile is used, and a product that was saved is not what it was a minute ago.
 */
export class OwnWrites {
  private constructor(
    private readonly connection: DatabaseConnection,
    private readonly tables: readonly WatchedTable[],
  ) {}

  /** To be called before anything is asked for. */
  static async note(connection: DatabaseConnection, tables: readonly WatchedTable[]): Promise<OwnWrites> {
    const writes = new OwnWrites(connection, tables);
    await writes.end();
    await connection.batch([{ sql: 'CREATE TEMP TABLE own_writes (number INTEGER PRIMARY KEY, table_name TEXT, id INTEGER)' }, ...tables.flatMap(watch)]);
    return writes;
  }

  /** A transaction of the download: nobody else writes in it, and what it writes is not the till's own. */
  transaction(name: string, work: (txn: Transaction) => Promise<void>): Promise<void> {
    return this.connection.transaction(name, async (txn) => {
      const [last] = await txn.query<{ number: number }>('SELECT COALESCE(MAX(number), 0) AS number FROM own_writes');
      await work(txn);
      await txn.execute('DELETE FROM own_writes WHERE number > ?', [last!.number]);
    });
  }

  async among(txn: Executor, table: string, ids: readonly number[]): Promise<number[]> {
    const rows = await txn.query<{ id: number }>(`SELECT DISTINCT id FROM own_writes WHERE table_name = ? AND id IN (${places(ids)})`, [table, ...ids]);
    return rows.map(({ id }) => id);
  }

  async end(): Promise<void> {
    const triggers = this.tables.flatMap(([table]) => Object.keys(events).map((event) => ({ sql: `DROP TRIGGER IF EXISTS ${triggerOf(table, event)}` })));
    await this.connection.batch([...triggers, { sql: 'DROP TABLE IF EXISTS temp.own_writes' }]);
  }
}
