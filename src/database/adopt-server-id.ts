import type { DatabaseConnection } from './connection';
import { type Executor, places, type Row } from './executor';

/**
 * The tables whose records the server numbers, each with the columns, in whatever table, that name one of them.
 * Queued changes use the same names.
 */
const references: Readonly<Record<string, readonly string[]>> = {
  products: ['product_id', 'master_product_id', 'parent_product_id', 'applicable_products'],
  product_categories: ['category_id', 'parent_id'],
  product_units: ['unit_id'],
  product_batches: [],
  suppliers: ['supplier_id'],
  members: ['member_id'],
  member_levels: ['level_id'],
  member_recharge_config: ['recharge_config_id'],
  member_times_card_config: ['times_card_id', 'card_config_id'],
  member_times_cards: ['member_times_card_id', 'card_id'],
  coupon_templates: ['template_id'],
  coupons: ['coupon_id'],
  wholesalers: ['wholesaler_id', 'customer_id'],
  balance_details: [],
  member_gift_claim_records: [],
  member_transactions: [],
  times_card_consumption: [],
};

/** Where the numbers of records begin that were made here: far above what a server counts to, and still 32-bit numbers. */
export const localFrom = 1_000_000_000;

export const isNumberedByServer = (table: string): boolean => table in references;

/**
 * Has a file count its new records from there on, until the server numbers them: whatever reaches the server
 * under such a number cannot meet a stranger.
 */
export async function numberLocalRecordsApart(connection: DatabaseConnection): Promise<void> {
  const tables = Object.keys(references);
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
 * and in the changes that still wait. Call it inside the transaction that learned of the number.
 */
export async function adoptServerId(txn: Executor, table: string, localId: number, serverId: number): Promise<void> {
  if (localId === serverId) return;
  await moveAside(txn, table, serverId);
  const [copy] = await txn.query(`SELECT * FROM ${table} WHERE id = ?`, [serverId]);
  if (copy) await joinCopy(txn, table, localId, copy);
  await renumber(txn, table, localId, serverId);
}

/**
 * Makes room for a record of the server: one that was made here, and has its number, moves. Tables that an earlier
 * build has made can go on counting from the server's numbers.
 */
export async function moveAside(txn: Executor, table: string, id: number): Promise<void> {
  const [waiting] = await txn.query("SELECT id FROM sync_queue WHERE table_name = ? AND record_id = ? AND operation = 'INSERT' LIMIT 1", [table, id]);
  if (!waiting) return;
  const [free] = await txn.query<{ id: number }>(`SELECT MAX(COALESCE(MAX(id), 0), ${localFrom}) + 1 AS id FROM ${table}`);
  await renumber(txn, table, id, free!.id);
}

/** The server's copy has come down already: it takes in what was changed here and not sent yet, and the two are one. */
async function joinCopy(txn: Executor, table: string, localId: number, { id, ...copy }: Row): Promise<void> {
  const [local] = await txn.query(`SELECT * FROM ${table} WHERE id = ?`, [localId]);
  if (!local) return;
  const waiting = await txn.query<{ name: string }>(
    `SELECT DISTINCT field.key AS name FROM sync_queue change, json_each(CASE WHEN json_valid(change.data) THEN change.data ELSE '{}' END) field
     WHERE change.table_name = ? AND change.record_id = ?`,
    [table, localId],
  );
  const unsent = waiting.filter(({ name }) => name in copy).map(({ name }) => [name, local[name]!] as const);
  await txn.delete(table, 'id = ?', [localId]);
  if (unsent.length) await txn.update(table, Object.fromEntries(unsent), 'id = ?', [id!]);
}

async function renumber(txn: Executor, table: string, from: number, to: number): Promise<void> {
  const names = references[table] ?? [];
  const columns = await txn.query<{ owner: string; column: string }>(
    `SELECT owner.name AS owner, info.name AS column FROM sqlite_master owner JOIN pragma_table_info(owner.name) info
     WHERE owner.type = 'table' AND info.name IN (${places(names)})`,
    names,
  );
  await txn.batch([
    { sql: `UPDATE ${table} SET id = ? WHERE id = ?`, args: [to, from] },
    ...columns.map(({ owner, column }) => ({ sql: `UPDATE "${owner}" SET "${column}" = ? WHERE "${column}" = ?`, args: [to, from] })),
    { sql: 'UPDATE sync_queue SET record_id = ? WHERE table_name = ? AND record_id = ?', args: [to, table, from] },
  ]);
  await renameInQueue(txn, table, names, from, to);
}

async function renameInQueue(txn: Executor, table: string, names: readonly string[], from: number, to: number): Promise<void> {
  const rows = await txn.query<{ id: number; owner: string; data: string }>(
    'SELECT id, table_name AS owner, data FROM sync_queue WHERE instr(data, ?) > 0 AND json_valid(data)',
    [String(from)],
  );
  const changes = rows.flatMap(({ id, owner, data }) => {
    const json = renamed(data, new Set(owner === table ? ['id', ...names] : names), from, to);
    return json === data ? [] : [{ sql: 'UPDATE sync_queue SET data = ?, data_json = ? WHERE id = ?', args: [json, json, id] }];
  });
  await txn.batch(changes);
}

/** Follows the names of a reference into lists, records and JSON that was packed as text. */
function renamed(json: string, names: ReadonlySet<string>, from: number, to: number): string {
  const rename = (value: unknown, isReference: boolean): unknown => {
    if (isReference && value === from) return to;
    if (isReference && value === String(from)) return String(to);
    if (typeof value === 'string') return /^[[{]/.test(value) && value.includes(String(from)) ? packed(value, isReference) : value;
    if (Array.isArray(value)) return value.map((item) => rename(item, isReference));
    if (typeof value !== 'object' || value === null) return value;
    return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, rename(item, names.has(name) || (isReference && name === 'id'))]));
  };
  const packed = (text: string, isReference: boolean): string => {
    try {
      return JSON.stringify(rename(JSON.parse(text), isReference));
    } catch {
      return text;
    }
  };
  return packed(json, false);
}
