import { makeObservable, observableRef } from 'mobx';
import type { QueuedTable, SyncOperation } from '../models/sync-task';
import { errorCode, platform } from '../platform';
import { debugLog } from '../utils/debug-logger';
import { shared } from '../utils/registry';
import { Turns } from '../utils/turns';
import { DatabaseConnection, type Transaction } from './connection';
import { repairData } from './data-repairs';
import { DatabaseError } from './database-error';
import type { Bindable, Conflict, Executor, Row, Statement, Values, Written } from './executor';
import { mapReferences } from './references';
import { completeSchema, ensureColumns } from './schema-completion';
import { type ChangeData, queueChange, queueChanges, type QueuedChange, type QueueOptions } from './sync-queue-writer';
import { TableWatch } from './table-watch';

/** The preference that names whose file was open last. */
export const lastMerchantKey = 'last_login_merchant_id';

/** The till's one connection to its business data: a file for each merchant, and one before a merchant is known. */
export class DatabaseHelper implements Executor {
  private merchant = merchantOf(null);
  private connection: DatabaseConnection | null = null;
  private opening: Promise<DatabaseConnection> | null = null;
  /** Openings, moves and closings come one after another. */
  private readonly turns = new Turns();
  private syncNotifier: (() => void) | null = null;
  private notifying: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    // Whoever shows what belongs to one merchant follows it.
    makeObservable<this, 'merchant'>(this, { merchant: observableRef });
  }

  get currentMerchantIdStr(): string | null {
    return this.merchant.id;
  }

  /** The same id as a number; null when it is not one. */
  get currentMerchantIdInt(): number | null {
    return this.merchant.number;
  }

  /** Whether the file of the current merchant is open. */
  get isInitialized(): boolean {
    return !!this.connection?.isOpen && this.connection.file === this.merchant.file;
  }

  /** The open connection; several callers at once share one opening. */
  async database(): Promise<DatabaseConnection> {
    if (this.connection?.isOpen) return this.connection;
    this.opening ??= this.turns.take(() => this.reopen()).finally(() => (this.opening = null));
    return this.opening;
  }

  async initialize(): Promise<void> {
    await this.database();
  }

  /** Names the merchant; an open connection stays on its file until `switchToMerchant`. */
  setMerchantId(merchantId: number | string | null): void {
    this.merchant = merchantOf(merchantId);
  }

  /**
   * Moves to a merchant's file once a running transaction has ended. When that file cannot be opened,
   * everything stays with the merchant that was open.
   */
  async switchToMerchant(merchantId: number | string): Promise<void> {
    const merchant = merchantOf(merchantId);
    await this.turns.take(() => this.moveTo(merchant));
    console.log(`✅ DatabaseHelper: 已切换到商户 ${merchant.id} 的数据库: ${merchant.file}`);
    if (platform.preferences.getString(lastMerchantKey) === String(merchantId)) return;
    await platform.preferences.setString(lastMerchantKey, String(merchantId)).catch((error: unknown) => debugLog(`⚠️ 保存商户ID失败: ${String(error)}`));
  }

  /** At a start, before the session is restored: goes on with the merchant who was open last, if there was one. */
  async openLastMerchant(): Promise<void> {
    const merchantId = platform.preferences.getString(lastMerchantKey) ?? platform.preferences.getInt(lastMerchantKey);
    if (merchantId) await this.returnToMerchant(merchantId);
  }

  /** Moves to a merchant who has worked on this till before; makes no file for anybody else. */
  async returnToMerchant(merchantId: number | string): Promise<void> {
    const { file } = merchantOf(merchantId);
    if (!(await platform.sqlite.size(file))) throw new DatabaseError('missing', file);
    await this.switchToMerchant(merchantId);
  }

  /** Closes the file. Until `meanwhile` has ended nobody opens it again; afterwards the next access does. */
  close(meanwhile?: () => Promise<void>): Promise<void> {
    return this.turns.take(async () => {
      await this.connection?.close();
      this.connection = null;
      await meanwhile?.();
    });
  }

  /** Finds the rows of the current merchant, whether their id was stored as text or as a number. */
  getMerchantIdWhereClause({ tableAlias = '' } = {}): string {
    const column = tableAlias ? `${tableAlias}.merchant_id` : 'merchant_id';
    return `(${column} = ? OR CAST(${column} AS INTEGER) = ?)`;
  }

  getMerchantIdWhereArgs(): [string | null, number | null] {
    return [this.currentMerchantIdStr, this.currentMerchantIdInt];
  }

  /** The size of the current merchant's file in bytes; 0 when there is none yet. */
  getDatabaseSize(): Promise<number> {
    return platform.sqlite.size(this.merchant.file);
  }

  ensureOrderSnapshotColumns(executor: Executor = this): Promise<void> {
    return ensureColumns(executor, 'orders', {
      member_balance_after: 'REAL DEFAULT NULL',
      member_points_after: 'REAL DEFAULT NULL',
      daily_serial: 'INTEGER DEFAULT NULL',
    });
  }

  ensureProductRelationColumns(executor: Executor = this): Promise<void> {
    return ensureColumns(executor, 'products', {
      small_package_barcode: 'TEXT DEFAULT NULL',
      small_package_name: 'TEXT DEFAULT NULL',
      small_package_price: 'REAL DEFAULT NULL',
      packaging_quantity: 'REAL DEFAULT NULL',
      large_package_name: 'TEXT DEFAULT NULL',
      large_package_barcode: 'TEXT DEFAULT NULL',
      large_package_quantity: 'REAL DEFAULT NULL',
      master_product_barcode: 'TEXT DEFAULT NULL',
      extra_barcodes: 'TEXT DEFAULT NULL',
    });
  }

  query<R extends object = Row>(sql: string, args?: readonly Bindable[]): Promise<R[]> {
    return this.run((connection) => connection.query<R>(sql, args));
  }

  rawQuery(sql: string, args?: readonly Bindable[]): Promise<Row[]> {
    return this.query(sql, args);
  }

  execute(sql: string, args?: readonly Bindable[]): Promise<Written> {
    return this.run((connection) => connection.execute(sql, args));
  }

  batch(statements: readonly Statement[]): Promise<Written[]> {
    return this.run((connection) => connection.batch(statements));
  }

  insert(table: string, values: Values, conflict?: Conflict): Promise<number> {
    return this.run((connection) => connection.insert(table, values, conflict));
  }

  update(table: string, values: Values, where: string, args?: readonly Bindable[]): Promise<number> {
    return this.run((connection) => connection.update(table, values, where, args));
  }

  delete(table: string, where: string, args?: readonly Bindable[]): Promise<number> {
    return this.run((connection) => connection.delete(table, where, args));
  }

  /** See `DatabaseConnection.transaction`: whatever is called inside takes the executor that `work` is given. */
  transaction<T>(name: string, work: (txn: Transaction) => Promise<T>): Promise<T> {
    let begun = false;
    const begin = (txn: Transaction): Promise<T> => {
      begun = true;
      return work(txn);
    };
    return this.run((connection) => connection.transaction(name, begin), () => !begun);
  }

  /**
   * The file may be closed for a moment, to be cleared or mended, before the work has begun: then it is done on the new
   * connection, unless another merchant's file has taken its place.
   */
  private async run<T>(work: (connection: DatabaseConnection) => Promise<T>, untouched = () => true): Promise<T> {
    const connection = await this.database();
    try {
      return await work(connection);
    } catch (error) {
      if (errorCode(error) !== 'DATABASE_CLOSED' || !untouched()) throw error;
      const next = await this.database();
      if (next.file !== connection.file) throw error;
      return work(next);
    }
  }

  /**
   * Queues a change of the current merchant for the server; answers the id of its row. Given the transaction
   * that stores the record, both are stored or neither; without one a failure is answered with -1.
   */
  async addToSyncQueue(tableName: QueuedTable, recordId: number, operation: SyncOperation, data: ChangeData, options: QueueOptions = {}): Promise<number> {
    const { merchantId = this.currentMerchantIdStr, priority, executor, isNew } = options;
    if (merchantId === null) return -1;
    const renumber = (table: string, id: number): number => this.currentId(table, id);
    const queue = (txn: Executor): Promise<number> =>
      queueChange(txn, { tableName, recordId: renumber(tableName, recordId), operation, data: mapReferences(tableName, data, renumber), merchantId: String(merchantId), priority, isNew });
    try {
      return executor ? await queue(executor) : await this.transaction(`queue ${tableName}`, queue);
    } catch (error) {
      if (executor) throw error;
      debugLog(`❌ 添加到同步队列失败: ${String(error)}`);
      return -1;
    } finally {
      this.notifySoon();
    }
  }

  /** The same for many records of one table, by the numbers that they go by now, in the transaction that stores them. */
  async addAllToSyncQueue(executor: Executor, changes: readonly Omit<QueuedChange, 'merchantId'>[]): Promise<void> {
    const merchantId = this.currentMerchantIdStr;
    if (merchantId === null) return;
    await queueChanges(executor, changes.map((change) => ({ ...change, merchantId })));
    this.notifySoon();
  }

  /** A little later, so that the transaction that queued the change has ended. */
  private notifySoon(): void {
    clearTimeout(this.notifying);
    this.notifying = setTimeout(() => this.syncNotifier?.(), 100);
  }

  dispose(): void {
    clearTimeout(this.notifying);
    this.syncNotifier = null;
  }

  /** Names the one who sends what is queued; an earlier one is replaced. */
  setSyncNotifier(notifier: (() => void) | null): void {
    this.syncNotifier = notifier;
  }

  /**
   * Has `changed` called whenever one of these tables has been written, or another merchant's file was opened. Answers how
   * to end it. It is called at once and often: it only notes that something has to be read anew.
   */
  watch(tables: readonly string[], changed: () => void): () => void {
    return shared(TableWatch).watch(tables, changed);
  }

  /**
   * The number that a record goes by now. What is made here is numbered anew once the server has it: whoever holds a record
   * for longer than a moment asks by this, in the same transaction where one writes.
   */
  currentId(table: string, id: number): number {
    return this.connection?.renumbered.currentId(table, id) ?? id;
  }

  private async reopen(): Promise<DatabaseConnection> {
    if (this.connection?.isOpen) return this.connection;
    const { file } = this.merchant;
    this.connection = await openDatabase(file);
    return this.connection;
  }

  private async moveTo(merchant: Merchant): Promise<void> {
    const previous = this.connection;
    if (previous?.isOpen && previous.file === merchant.file) {
      this.merchant = merchant;
      return;
    }
    const next = await openDatabase(merchant.file);
    const arrive = (): void => {
      this.connection = next;
      this.merchant = merchant;
      shared(TableWatch).tellAll();
    };
    try {
      await (previous ? previous.close(arrive) : arrive());
    } catch (error) {
      await next.close();
      throw error;
    }
  }
}

export const database = (): DatabaseHelper => shared(DatabaseHelper);

/** See `DatabaseHelper.currentId`. Nobody stays nobody. */
export const currentId = <T extends number | null>(table: string, id: T): T => (id === null ? id : (database().currentId(table, id) as T));

async function openDatabase(file: string): Promise<DatabaseConnection> {
  let connection: DatabaseConnection | undefined;
  try {
    connection = await DatabaseConnection.open(file);
    await completeSchema(connection);
    await repairData(connection);
    await connection.renumbered.load(connection);
    console.log(`✅ 数据库已打开: ${file}`);
    return connection;
  } catch (error) {
    await connection?.close();
    debugLog(`❌ DatabaseHelper: 数据库打开失败: ${file}: ${String(error)}`);
    throw error;
  }
}

interface Merchant {
  id: string | null;
  number: number | null;
  file: string;
}

/** An id comes from outside: nothing in it may lead out of the folder or to another merchant's file. */
function merchantOf(merchantId: number | string | null): Merchant {
  const id = merchantId === null ? null : String(merchantId);
  if (!id) return { id, number: null, file: 'norvextamsu.db' };
  if (!/^[\w.-]+$/.test(id)) throw new DatabaseError('bad_merchant', id);
  const number = /^-?\d+$/.test(id) && Number.isSafeInteger(Number(id)) ? Number(id) : null;
  return { id, number, file: `merchant_${number ?? id}.db` };
}
