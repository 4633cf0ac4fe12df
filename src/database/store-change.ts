import type { QueuedTable } from '../models/sync-task';
import { currentId, database } from './database-helper';
import { type Executor, insertRows, places, type Row, stored, updateStatement, type Values } from './executor';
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
    await queue(id, asStored(columns));
    return { ...(columns as Row), id };
  }
  const id = Number(known);
  const [before = null] = await txn.query<StoredRecord>(`SELECT * FROM ${table} WHERE id = ?`, [id]);
  const changes = changesOf(before, columns);
  if (operation === 'DELETE' && !Object.keys(columns).length) await txn.delete(table, 'id = ?', [id]);
  else if (!before || saysNothing(changes)) return before;
  else await txn.update(table, changes, 'id = ?', [id]);
  await queue(id, changes);
  return before && { ...before, ...changes };
}

/**
 * The same change of many records, as `storeChange` stores that of one: in a few messages, however many there are. A
 * deletion reaches the server for each of the numbers. Answers the records that there were, as they are now.
 */
export async function storeChanges(txn: Executor, table: QueuedTable, operation: 'UPDATE' | 'DELETE', givenIds: readonly number[], given: Values = {}, more: (record: StoredRecord) => ChangeData = () => ({})): Promise<StoredRecord[]> {
  const ids = [...new Set(givenIds.map((id) => currentId(table, id)))];
  const columns = mapReferences(table, given, currentId);
  const records = await txn.query<StoredRecord>(`SELECT * FROM ${table} WHERE id IN (${places(ids)})`, ids);
  if (operation === 'DELETE') {
    await txn.delete(table, `id IN (${places(ids)})`, ids);
    await database().addAllToSyncQueue(txn, ids.map((id) => ({ tableName: table, recordId: id, operation, data: { id } })));
    return records;
  }
  const changed = records.map((record) => ({ record, changes: changesOf(record, columns) })).filter(({ changes }) => !saysNothing(changes));
  if (!changed.length) return records;
  const changedIds = changed.map(({ record }) => record.id);
  await txn.update(table, columns, `id IN (${places(changedIds)})`, changedIds);
  await database().addAllToSyncQueue(txn, changed.map(({ record, changes }) => ({ tableName: table, recordId: record.id, operation, data: { id: record.id, ...changes, ...more(record) } })));
  return records.map((record) => ({ ...record, ...changesOf(record, columns) }));
}

/** Different changes of many records, each as `storeChange` stores it: in a few messages, however many there are. */
export async function storeEach(txn: Executor, table: QueuedTable, given: readonly (Values & { id: number })[]): Promise<void> {
  if (!given.length) return;
  const records = given.map((record) => mapReferences(table, record, currentId));
  const columns = [...new Set(records.flatMap(Object.keys))];
  const rows = await txn.query<StoredRecord>(`SELECT ${columns.join(', ')} FROM ${table} WHERE id IN (${places(records)})`, records.map(({ id }) => id));
  const before = new Map(rows.map((row) => [row.id, row]));
  const changed = records.map(({ id, ...values }) => ({ id, changes: before.has(id) ? changesOf(before.get(id)!, values) : {} })).filter(({ changes }) => !saysNothing(changes));
  await txn.batch(changed.map(({ id, changes }) => updateStatement(table, changes, 'id = ?', [id])));
  await database().addAllToSyncQueue(txn, changed.map(({ id, changes }) => ({ tableName: table, recordId: id, operation: 'UPDATE', data: { id, ...changes } })));
}

/** Many new records in the same way; answers their ids. `more`: what the server is told of each besides. */
export async function storeNew(txn: Executor, table: QueuedTable, given: readonly Values[], more: (index: number) => ChangeData = () => ({})): Promise<number[]> {
  if (!given.length) return [];
  const records = given.map((record) => mapReferences(table, record, currentId));
  const { sql, args } = insertRows(table, records);
  const ids = (await txn.query<{ id: number }>(`${sql} RETURNING id`, args)).map(({ id }) => id).sort((one, other) => one - other);
  await database().addAllToSyncQueue(txn, records.map((record, index) => ({ tableName: table, recordId: ids[index]!, operation: 'INSERT', data: { id: ids[index]!, ...asStored(record), ...more(index) } })));
  return ids;
}

/** The server is told truth values as the table holds them. */
const asStored = (columns: Values): Values => Object.fromEntries(Object.entries(columns).map(([column, value]) => [column, typeof value === 'boolean' ? Number(value) : value]));

function changesOf(before: Row | null, columns: Values): Row {
  const changes: Row = {};
  for (const [column, value] of Object.entries(columns)) if (stored(value) !== before?.[column]) changes[column] = stored(value);
  return changes;
}

const saysNothing = (changes: Row): boolean => Object.keys(changes).every((column) => column === 'updated_at');
