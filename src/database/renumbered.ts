import type { Transaction } from './connection';
import { type Executor, places } from './executor';

const keyOf = (table: string, id: number): string => `${table} ${id}`;

/** The old numbers of records with their new ones: whoever took a number before the server gave its own still finds the record. */
export class RenumberedRecords {
  private readonly numbers = new Map<string, number>();

  async load(executor: Executor): Promise<void> {
    for (const { table_name: table, old_id: from, new_id: to } of await executor.query<{ table_name: string; old_id: number; new_id: number }>('SELECT table_name, old_id, new_id FROM renumbered_records')) {
      this.numbers.set(keyOf(table, from), to);
    }
  }

  note(table: string, from: number, to: number): void {
    this.numbers.delete(keyOf(table, to));
    this.numbers.set(keyOf(table, from), to);
  }

  forget(table: string, ids: readonly number[]): void {
    for (const id of ids) this.numbers.delete(keyOf(table, id));
  }

  /** A record can have changed its number more than once. */
  currentId(table: string, id: number): number {
    const next = this.numbers.get(keyOf(table, id));
    return next === undefined ? id : this.currentId(table, next);
  }
}

/** Known to everybody from the moment in which the transaction is stored. */
export async function rememberNumber(txn: Transaction, table: string, from: number, to: number): Promise<void> {
  await txn.delete('renumbered_records', 'table_name = ? AND old_id IN (?, ?)', [table, from, to]);
  await txn.insert('renumbered_records', { table_name: table, old_id: from, new_id: to });
  txn.afterCommit(({ renumbered }) => renumbered.note(table, from, to));
}

/** To be called with numbers under which the server has records: one that was another's before is that no longer. */
export async function endFormerNumbers(txn: Transaction, table: string, ids: readonly number[]): Promise<void> {
  const ended = await txn.delete('renumbered_records', `table_name = ? AND old_id IN (${places(ids)})`, [table, ...ids]);
  if (ended) txn.afterCommit(({ renumbered }) => renumbered.forget(table, ids));
}
