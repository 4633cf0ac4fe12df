/*
 * Stores records as JSON in one SQLite table, keyed by shop, kind and id. The constructor opens
 * the database and prepares the statements that keep and remove run, while load hands every record
 * back. transaction joins several such calls into one change.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Row } from './records';

interface StoredRow {
  shop: string;
  kind: string;
  json: string;
}

/** Keeps the records in a file, so that the shop survives a restart: each change is there before it is answered. */
export class Storage {
  private readonly database: Database.Database;
  private readonly put: Database.Statement;
  private readonly drop: Database.Statement;

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true });
    this.database = new Database(join(folder, 'demo-shop.db'));
    this.database.pragma('journal_mode = WAL');
    this.database.exec('CREATE TABLE IF NOT EXISTS records (shop TEXT, kind TEXT, id INTEGER, json TEXT, PRIMARY KEY (shop, kind, id)) WITHOUT ROWID');
    // Prepared only after the table exists, since SQLite checks a statement against the schema. A
    // second row with the same key takes the place of the first.
    this.put = this.database.prepare('REPLACE INTO records VALUES (?, ?, ?, ?)');
    this.drop = this.database.prepare('DELETE FROM records WHERE shop = ? AND kind = ? AND id = ?');
  }

  *load(): Iterable<{ shop: string; kind: string; row: Row }> {
    // all() fetches every row before the first is yielded, so the caller may write while it walks
    // through them.
    for (const { shop, kind, json } of this.database.prepare<[], StoredRow>('SELECT shop, kind, json FROM records').all()) {
      yield { shop, kind, row: JSON.parse(json) as Row };
    }
  }

  keep(shop: string, kind: string, row: Row): void {
    this.put.run(shop, kind, row.id, JSON.stringify(row));
  }

  remove(shop: string, kind: string, id: number): void {
    this.drop.run(shop, kind, id);
  }

  transaction<T>(work: () => T): T {
    // An error thrown by work rolls its changes back. work must be synchronous: whatever follows
    // an await would fall outside the transaction.
    return this.database.transaction(work)();
  }

  close(): void {
    this.database.close();
  }
}
