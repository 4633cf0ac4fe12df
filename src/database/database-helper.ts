import { shared } from '../utils/registry';
import { DatabaseConnection } from './connection';
import type { Bindable, Conflict, Executor, Row, Statement, Values, Written } from './executor';

/** The till's one connection to its business data: a file for each merchant, and one before a merchant is known. */
export class DatabaseHelper implements Executor {
  currentMerchantIdStr: string | null = null;
  currentMerchantIdInt: number | null = null;
  private connection: DatabaseConnection | null = null;
  private opening: Promise<DatabaseConnection> | null = null;

  /** The open connection; several callers at once share one opening. */
  async database(): Promise<DatabaseConnection> {
    if (this.connection?.isOpen) return this.connection;
    this.opening ??= DatabaseConnection.open('norvextamsu.db').finally(() => (this.opening = null));
    return (this.connection = await this.opening);
  }

  async query<R extends object = Row>(sql: string, args?: readonly Bindable[]): Promise<R[]> {
    return (await this.database()).query<R>(sql, args);
  }

  async execute(sql: string, args?: readonly Bindable[]): Promise<Written> {
    return (await this.database()).execute(sql, args);
  }

  async batch(statements: readonly Statement[]): Promise<Written[]> {
    return (await this.database()).batch(statements);
  }

  async insert(table: string, values: Values, conflict?: Conflict): Promise<number> {
    return (await this.database()).insert(table, values, conflict);
  }

  async update(table: string, values: Values, where: string, args?: readonly Bindable[]): Promise<number> {
    return (await this.database()).update(table, values, where, args);
  }

  async delete(table: string, where: string, args?: readonly Bindable[]): Promise<number> {
    return (await this.database()).delete(table, where, args);
  }

  /** See `DatabaseConnection.transaction`: whatever is called inside takes the executor that `work` is given. */
  async transaction<T>(name: string, work: (txn: Executor) => Promise<T>): Promise<T> {
    return (await this.database()).transaction(name, work);
  }
}

export const database = (): DatabaseHelper => shared(DatabaseHelper);
