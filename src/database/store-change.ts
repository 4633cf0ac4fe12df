import type { QueuedTable } from '../models/sync-task';
import { currentId, database } from './database-helper';
import { type Executor, type Row, stored, type Values } from './executor';
import { mapReferences } from './references';
import type { ChangeData } from './sync-queue-writer';

export type StoredRecord = Row & { id: number };

/**
 * Stores a change of a record and queues it for the server, in the transaction of whoever calls it: both or neither. Of a
 * known record only the columns that differ are written and sent, and nothing where none does; a deletion with columns
 * keeps the record here, marked by them. `more` is what the server is told besides. Answers the whole record, as it is
 * now or as it was when it was deleted; null where there was none.
 */
export function storeChange(txn: Executor, table: QueuedTable, operation: 'INSERT', record: Values, more?: ChangeData): Promise<StoredRecord>;
export function storeChange(txn: Executor, table: QueuedTable, operation: 'UPDATE' | 'DELETE', record: Values & { id: number }, more?: ChangeData): Promise<StoredRecord | null>;
export async function storeChange(txn: Executor, table: QueuedTable, operation: 'INSERT' | 'UPDATE' | 'DELETE', record: Values, more: ChangeData = {}): Promise<StoredRecord | null> {
  const { id: known, ...columns } = mapReferences(table, record, currentId);
  const queue = (id: number, sent: Values): Promise<number> => database().addToSyncQueue(table, id, operation, { id, ...sent, ...more }, { executor: txn, isNew: operation === 'INSERT' });
  if (operation === 'INSERT') {
    const id = await txn.insert(table, columns);
    await queue(id, columns);
    return { ...(columns as Row), id };
  }
  const id = Number(known);
  const [before = null] = await txn.query<StoredRecord>(`SELECT * FROM ${table} WHERE id = ?`, [id]);
  const changes: Row = {};
  for (const [column, value] of Object.entries(columns)) if (stored(value) !== before?.[column]) changes[column] = stored(value);
  if (operation === 'DELETE' && !Object.keys(columns).length) await txn.delete(table, 'id = ?', [id]);
  else if (!before || saysNothing(changes)) return before;
  else await txn.update(table, changes, 'id = ?', [id]);
  await queue(id, changes);
  return before && { ...before, ...changes };
}

const saysNothing = (changes: Row): boolean => Object.keys(changes).every((column) => column === 'updated_at');
