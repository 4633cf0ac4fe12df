import { currentId, database } from '../../database/database-helper';
import { type Executor, places, type Row } from '../../database/executor';
import { Sale, type Till } from '../../models/sale';
import { debugLog } from '../../utils/debug-logger';
import { objectOf, parseJson } from '../../utils/json';
import { localTimeText } from '../../utils/local-time';

/** "current" is at the till, "held" waits for its customer, "aside" for its money. */
export type SaleState = 'current' | 'held' | 'aside';

export interface HeldSale {
  sale: Sale;
  /** Local time. */
  heldAt: string;
}

/** The sales that are no order yet, in the merchant's own file. */
export class SaleStore {
  async save(sale: Sale, state: SaleState, executor: Executor = database()): Promise<void> {
    const now = localTimeText();
    await executor.execute(
      `INSERT INTO open_sales (id, till, state, sale, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT (id) DO UPDATE SET state = excluded.state, sale = excluded.sale, updated_at = excluded.updated_at`,
      [sale.id, sale.till, state, JSON.stringify(Sale.toJson(sale)), now, now],
    );
  }

  /** Answers whether it was there: of two who end the same sale, only one may go on. */
  async remove(id: string, executor: Executor = database()): Promise<boolean> {
    return (await executor.delete('open_sales', 'id = ?', [id])) > 0;
  }

  /** What stands at the till waits for its money from now on; false where it no longer stands there. */
  async setAside(id: string): Promise<boolean> {
    return (await database().update('open_sales', { state: 'aside', updated_at: localTimeText() }, "id = ? AND state = 'current'", [id])) > 0;
  }

  /** Those that wait for their money. */
  async aside(): Promise<string[]> {
    return (await database().query<{ id: string }>("SELECT id FROM open_sales WHERE state = 'aside'")).map(({ id }) => id);
  }

  /** What was set aside for its money; false where it was not. */
  async holdAgain(id: string): Promise<boolean> {
    return (await database().update('open_sales', { state: 'held', updated_at: localTimeText() }, "id = ? AND state = 'aside'", [id])) > 0;
  }

  async removeAll(ids: readonly string[]): Promise<void> {
    await database().delete('open_sales', `id IN (${places(ids)})`, ids);
  }

  /** Only while it is at the till: what is held or set aside is somebody's. */
  async forget(id: string): Promise<void> {
    await database().delete('open_sales', "id = ? AND state = 'current'", [id]);
  }

  async find(id: string, executor: Executor = database()): Promise<Sale | null> {
    const [row] = await executor.query('SELECT * FROM open_sales WHERE id = ?', [id]);
    return row ? readSale(row) : null;
  }

  /** The sale that was at the till when it stopped. */
  async current(till: Till): Promise<Sale | null> {
    const rows = await database().query("SELECT * FROM open_sales WHERE till = ? AND state = 'current' ORDER BY updated_at DESC LIMIT 1", [till]);
    return rows[0] ? readSale(rows[0]) : null;
  }

  /** The coupons of sales that wait for their money: each will be used by its own. */
  async promisedCoupons(): Promise<ReadonlySet<number>> {
    const read = "CASE WHEN json_valid(sale) THEN json_extract(sale, '$.coupon.id') END";
    const rows = await database().query<{ id: number }>(`SELECT ${read} AS id FROM open_sales WHERE state <> 'current' AND ${read} IS NOT NULL`);
    return new Set(rows.map(({ id }) => currentId('coupons', id)));
  }

  async countHeld(till: Till): Promise<number> {
    const [row] = await database().query<{ count: number }>("SELECT COUNT(*) AS count FROM open_sales WHERE till = ? AND state = 'held'", [till]);
    return row!.count;
  }

  /** In the order in which they were held. */
  async held(till: Till): Promise<HeldSale[]> {
    const rows = await database().query("SELECT * FROM open_sales WHERE till = ? AND state = 'held' ORDER BY updated_at", [till]);
    return rows.flatMap((row) => {
      const sale = readSale(row);
      return sale ? [{ sale, heldAt: String(row.updated_at) }] : [];
    });
  }
}

/** One that cannot be read stays in the table: its money may be needed. */
function readSale(row: Row): Sale | null {
  const map = objectOf(parseJson(String(row.sale)));
  if (map) return Sale.fromJson(String(row.id), row.till as Till, map);
  debugLog(`⚠️ [恢复] 购物车恢复失败: ${String(row.id)}`);
  return null;
}
