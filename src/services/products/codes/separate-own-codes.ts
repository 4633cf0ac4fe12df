import type { DatabaseConnection } from '../../../database/connection';
import type { Executor, Row } from '../../../database/executor';
import { S } from '../../../l10n/localization-service';
import { debugLog } from '../../../utils/debug-logger';
import { parseJson } from '../../../utils/json';
import { tell } from '../../shell/notices';
import { changeProduct, madeHere } from '../change-product';
import { isOwnBarcode, nextOwnPlu, pluToBarcode } from './own-codes';

/**
 * Two tills without a connection number loose goods alike. Where another's product came first, the one of this till gets
 * a new code, and the cashier hears of it: labels with the old one are the other product's from now on. One that is on its
 * way to the server keeps its code until that is settled.
 */
export async function separateOwnCodes(connection: DatabaseConnection): Promise<void> {
  const later = await connection.query<{ id: number }>(
    `SELECT id FROM products later WHERE barcode BETWEEN '02000' AND '02999'
       AND ${madeHere}
       AND EXISTS (SELECT 1 FROM products earlier WHERE earlier.barcode = later.barcode AND earlier.id < later.id AND earlier.status = 1)
       AND NOT EXISTS (SELECT 1 FROM sync_queue WHERE table_name = 'products' AND record_id = later.id AND operation = 'INSERT' AND last_attempt_at IS NOT NULL)
     ORDER BY id`,
  );
  for (const { id } of later) {
    try {
      const row = await connection.transaction('new code', (txn) => giveNewCode(txn, id));
      if (row) announce(row);
    } catch (error) {
      debugLog(`⚠️ 重复的本地条码无法更换: 商品ID=${id}: ${String(error)}`);
    }
  }
}

async function giveNewCode(txn: Executor, id: number): Promise<Row | null> {
  const [row] = await txn.query('SELECT * FROM products WHERE id = ?', [id]);
  if (!row || !isOwnBarcode(row.barcode)) return null;
  const plu = await nextOwnPlu(txn);
  const codes = { barcode: pluToBarcode(plu), plu_code: String(plu) };
  await txn.update('order_items', codes, 'product_id = ? AND barcode = ?', [id, row.barcode!]);
  await renameInQueue(txn, id, String(row.barcode), codes.barcode);
  const product = await changeProduct(txn, id, codes, (barcode) => ({ locate_barcode: barcode }));
  return { ...product, old_barcode: row.barcode! };
}

/** The server goes by the barcode before it looks at a number: what was sold under the old one would be the other product. */
async function renameInQueue(txn: Executor, id: number, from: string, to: string): Promise<void> {
  const rows = await txn.query<{ id: number; data: string }>('SELECT id, data FROM sync_queue WHERE last_attempt_at IS NULL AND instr(data, ?) > 0 AND instr(data, ?) > 0', [String(id), from]);
  for (const { id: change, data } of rows) {
    const renamed = JSON.stringify(parseJson(data), (_, value: unknown) => {
      const { product_id: product, barcode } = (value ?? {}) as Row;
      return Number(product) === id && barcode === from ? { ...(value as Row), barcode: to } : value;
    });
    if (renamed !== data) await txn.update('sync_queue', { data: renamed, data_json: renamed }, 'id = ?', [change]);
  }
}

function announce(row: Row): void {
  const [name, old, barcode] = [row.product_name, row.old_barcode, row.barcode].map(String) as [string, string, string];
  debugLog(`⚠️ 本地条码 ${old} 已被其他收银机使用，商品「${name}」改为 ${barcode}`);
  tell(S('product.code_changed', { name, old, barcode }), { kind: 'warning', topic: `code ${barcode}`, seconds: 30 });
}
