import type { Executor } from './executor';

/** The columns, in whatever table, that name a record of another table; queued changes use the same names. */
const references: Readonly<Record<string, readonly string[]>> = {
  products: ['product_id', 'gift_product_id', 'master_product_id', 'parent_product_id'],
  product_categories: ['category_id'],
  product_units: ['unit_id'],
  suppliers: ['supplier_id'],
  members: ['member_id'],
  member_levels: ['level_id'],
  member_recharge_config: ['recharge_config_id'],
  member_times_card_config: ['times_card_id', 'card_config_id'],
  coupon_templates: ['template_id'],
  wholesalers: ['wholesaler_id', 'customer_id'],
};

/** Where records stand that had to make room: far above what a server counts to, and still a 32-bit number. */
const asideFrom = 1_000_000_000;

/**
 * Gives a record the number that the server knows it by, in its own table, wherever another record names it
 * and in the changes that still wait. Call it inside the transaction that learned of the number.
 */
export async function adoptServerId(txn: Executor, table: string, localId: number, serverId: number): Promise<void> {
  if (localId === serverId) return;
  const [occupant] = await txn.query(`SELECT id FROM ${table} WHERE id = ?`, [serverId]);
  if (!occupant) return renumber(txn, table, localId, serverId);
  if (await isOnlyLocal(txn, table, serverId)) {
    await renumber(txn, table, serverId, await idAside(txn, table));
    return renumber(txn, table, localId, serverId);
  }
  // The server's copy has come down already: the two are one record.
  await txn.delete(table, 'id = ?', [localId]);
  await repoint(txn, table, localId, serverId);
}

/** Makes room for a record of the server: a stranger that was made here, and has its number by chance, moves. */
export async function moveAside(txn: Executor, table: string, id: number): Promise<void> {
  if (await isOnlyLocal(txn, table, id)) await renumber(txn, table, id, await idAside(txn, table));
}

async function isOnlyLocal(txn: Executor, table: string, id: number): Promise<boolean> {
  const [waiting] = await txn.query("SELECT id FROM sync_queue WHERE table_name = ? AND record_id = ? AND operation = 'INSERT' LIMIT 1", [table, id]);
  return waiting !== undefined;
}

async function idAside(txn: Executor, table: string): Promise<number> {
  const [row] = await txn.query<{ next: number }>(`SELECT MAX(COALESCE(MAX(id), 0), ?) + 1 AS next FROM ${table}`, [asideFrom]);
  return row!.next;
}

async function renumber(txn: Executor, table: string, from: number, to: number): Promise<void> {
  await txn.update(table, { id: to }, 'id = ?', [from]);
  await repoint(txn, table, from, to);
}

async function repoint(txn: Executor, table: string, from: number, to: number): Promise<void> {
  const names = references[table] ?? [];
  const columns = await txn.query<{ owner: string; column: string }>(
    `SELECT owner.name AS owner, info.name AS column FROM sqlite_master owner JOIN pragma_table_info(owner.name) info
     WHERE owner.type = 'table' AND info.name IN (${names.map(() => '?').join(', ')})`,
    names,
  );
  await txn.batch([
    ...columns.map(({ owner, column }) => ({ sql: `UPDATE "${owner}" SET "${column}" = ? WHERE "${column}" = ?`, args: [to, from] })),
    { sql: 'UPDATE sync_queue SET record_id = ? WHERE table_name = ? AND record_id = ?', args: [to, table, from] },
  ]);
  await renameInQueue(txn, table, names, from, to);
}

async function renameInQueue(txn: Executor, table: string, names: readonly string[], from: number, to: number): Promise<void> {
  const spellings = ['id', ...names].flatMap((name) => [`"${name}":${from}`, `"${name}":"${from}"`]);
  const rows = await txn.query<{ id: number; table_name: string; data: string }>(
    `SELECT id, table_name, data FROM sync_queue WHERE ${spellings.map(() => 'instr(data, ?) > 0').join(' OR ')}`,
    spellings,
  );
  const changes = rows.flatMap(({ id, table_name: owner, data }) => {
    const keys = new Set(owner === table ? ['id', ...names] : names);
    const json = JSON.stringify(JSON.parse(data), (key, value: unknown) => {
      if (!keys.has(key)) return value;
      if (value === from) return to;
      return value === String(from) ? String(to) : value;
    });
    return json === data ? [] : [{ sql: 'UPDATE sync_queue SET data = ?, data_json = ? WHERE id = ?', args: [json, json, id] }];
  });
  await txn.batch(changes);
}
