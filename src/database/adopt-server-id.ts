import { debugLog } from '../utils/debug-logger';
import type { DatabaseConnection, Transaction } from './connection';
import { type Executor, places, type Row } from './executor';
import { mapReferences, numberedTables, referencesTo, type Renumber } from './references';
import { rememberNumber } from './renumbered';

/** Where the numbers of records begin that were made here: far above what a server counts to, and still 32-bit numbers. */
export const localFrom = 1_000_000_000;

/**
 * Has a file count its new records from there on, until the server numbers them: whatever reaches the server
 * under such a number cannot meet a stranger.
 */
export async function numberLocalRecordsApart(connection: DatabaseConnection): Promise<void> {
  const tables = numberedTables();
  const counting = await connection.query<{ name: string }>(`SELECT name FROM sqlite_sequence WHERE seq >= ${localFrom} AND name IN (${places(tables)})`, tables);
  const apart = new Set(counting.map(({ name }) => name));
  const others = tables.filter((table) => !apart.has(table));
  if (!others.length) return;
  await connection.transaction('local numbers', async (txn) => {
    const early = await txn.query<{ table_name: string; record_id: number }>(
      `SELECT DISTINCT table_name, record_id FROM sync_queue WHERE operation = 'INSERT' AND record_id BETWEEN 1 AND ${localFrom} AND table_name IN (${places(others)})`,
      others,
    );
    for (const { table_name: table, record_id: id } of early) await moveAside(txn, table, id);
    await txn.batch(
      others.flatMap((table) => [
        { sql: 'DELETE FROM sqlite_sequence WHERE name = ?', args: [table] },
        { sql: `INSERT INTO sqlite_sequence (name, seq) SELECT ?, MAX(COALESCE(MAX(id), 0), ${localFrom}) FROM ${table}`, args: [table] },
      ]),
    );
  });
}

/**
 * Gives a record the number that the server knows it by, in its own table, wherever another record names it
 * and in the changes that still wait. Call it inside the transaction that learned of the number. Whoever still holds
 * the old one finds the record by `currentId`.
 */
export async function adoptServerId(txn: Transaction, table: string, localId: number, serverId: number): Promise<void> {
  if (localId === serverId) return;
  await moveAside(txn, table, serverId);
  const [copy] = await txn.query(`SELECT * FROM ${table} WHERE id = ?`, [serverId]);
  // What was deleted makes room, with all that was still to be said of it: the server has revived it as the new record.
  if (copy?.is_absent || copy?.is_deleted) {
    await txn.delete(table, 'id = ?', [serverId]);
    await txn.delete('sync_queue', 'table_name = ? AND record_id = ?', [table, serverId]);
  } else if (copy) await joinCopy(txn, table, localId, copy);
  await renumber(txn, table, localId, serverId);
  await rememberNumber(txn, table, localId, serverId);
}

/**
 * Makes room for a record of the server: one that was made here, and has its number, moves. Tables that an earlier
 * build has made can go on counting from the server's numbers.
 */
export async function moveAside(txn: Transaction, table: string, id: number): Promise<void> {
  const [waiting] = await txn.query("SELECT id FROM sync_queue WHERE table_name = ? AND record_id = ? AND operation = 'INSERT' LIMIT 1", [table, id]);
  if (!waiting) return;
  const [free] = await txn.query<{ id: number }>(`SELECT MAX(COALESCE(MAX(id), 0), ${localFrom}) + 1 AS id FROM ${table}`);
  await renumber(txn, table, id, free!.id);
}

/** The server's copy has come down already: it takes in what was changed here and not sent yet, and the two are one. The stock is counted here. */
async function joinCopy(txn: Executor, table: string, localId: number, { id, ...copy }: Row): Promise<void> {
  const [local] = await txn.query(`SELECT * FROM ${table} WHERE id = ?`, [localId]);
  if (!local) return;
  const waiting = await txn.query<{ name: string }>(
    `SELECT DISTINCT field.key AS name FROM sync_queue change, json_each(CASE WHEN json_valid(change.data) THEN change.data ELSE '{}' END) field
     WHERE change.table_name = ? AND change.record_id = ?`,
    [table, localId],
  );
  const names = new Set(['current_stock', ...waiting.map(({ name }) => name)]);
  const unsent = [...names].filter((name) => name in copy).map((name) => [name, local[name]!] as const);
  await txn.delete(table, 'id = ?', [localId]);
  if (unsent.length) await txn.update(table, Object.fromEntries(unsent), 'id = ?', [id!]);
}

/** Gives a record another number, with all that names it. Where one of them cannot follow, the others do. */
async function renumber(txn: Transaction, table: string, from: number, to: number): Promise<void> {
  const names = referencesTo(table);
  const [own, ...others] = await txn.attempt([
    { sql: `UPDATE ${table} SET id = ? WHERE id = ?`, args: [to, from] },
    { sql: 'UPDATE sync_queue SET record_id = ? WHERE table_name = ? AND record_id = ?', args: [to, table, from] },
    ...names.filter(({ isJson }) => !isJson).map(({ table: owner, column }) => ({ sql: `UPDATE OR REPLACE ${owner} SET ${column} = ? WHERE ${column} = ?`, args: [to, from] })),
  ]);
  if ('error' in own!) throw Object.assign(new Error(own.error.message), own.error);
  for (const result of others) if ('error' in result) debugLog(`⚠️ 编号更新失败: ${table} ${from} → ${to}: ${result.error.message}`);

  const replace: Renumber = (named, id) => (named === table && id === from ? to : id);
  for (const { table: owner, column } of names.filter(({ isJson }) => isJson)) {
    const rows = await txn.query<{ row: number; json: string }>(`SELECT rowid AS "row", ${column} AS json FROM ${owner} WHERE instr(${column}, ?) > 0`, [String(from)]);
    await txn.batch(rows.map(({ row, json }) => ({ sql: `UPDATE ${owner} SET ${column} = ? WHERE rowid = ?`, args: [mapReferences(owner, { [column]: json }, replace)[column]!, row] })));
  }
  const changes = await txn.query<{ id: number; owner: string; data: string }>('SELECT id, table_name AS owner, data FROM sync_queue WHERE instr(data, ?) > 0 AND json_valid(data)', [String(from)]);
  await txn.batch(
    changes.map(({ id, owner, data }) => {
      const json = JSON.stringify(mapReferences(owner, JSON.parse(data) as object, replace));
      return { sql: 'UPDATE sync_queue SET data = ?, data_json = ? WHERE id = ?', args: [json, json, id] };
    }),
  );
}
