import { localFrom } from '../../database/adopt-server-id';
import { currentId } from '../../database/database-helper';
import type { Executor, Values } from '../../database/executor';
import { storeChange, type StoredRecord } from '../../database/store-change';
import type { ChangeData } from '../../database/sync-queue-writer';
import { localTimeText } from '../../utils/local-time';

/** Whether a product was first stored on this till. */
export const madeHere = `(id >= ${localFrom} OR id IN (SELECT new_id FROM renumbered_records WHERE table_name = 'products'))`;

/** Where a product names another by its barcode: that of which it is a further code, and the packages one level below and above. */
const links = ['master_product_barcode', 'small_package_barcode', 'large_package_barcode'] as const;

/**
 * Writes columns of a product, here and at the server. Whatever names it by its barcode follows a new one: it would
 * otherwise sell without moving the stock. `named` is how the server is told which product is meant, by the barcode that
 * it knows. Answers the whole record; null when there is none.
 */
export async function changeProduct(txn: Executor, givenId: number, columns: Values, named: (barcode: string) => ChangeData = () => ({})): Promise<StoredRecord | null> {
  const id = currentId('products', givenId);
  const [before] = await txn.query<{ barcode: string | null }>('SELECT barcode FROM products WHERE id = ?', [id]);
  const barcode = before?.barcode;
  const product = await storeChange(txn, 'products', 'UPDATE', { id, updated_at: localTimeText(), ...columns }, barcode ? named(barcode) : {});
  if (product && barcode && product.barcode !== barcode) await renameLinks(txn, barcode, product.barcode as string | null);
  return product;
}

/** Where another product has the old barcode as well, only what was made here can have meant this one. */
async function renameLinks(txn: Executor, from: string, to: string | null): Promise<void> {
  const [holder] = await txn.query('SELECT id FROM products WHERE barcode = ? AND status = 1 LIMIT 1', [from]);
  const linked = await txn.query<StoredRecord>(`SELECT id, ${links.join(', ')} FROM products WHERE ? IN (${links.join(', ')}) ${holder ? `AND ${madeHere}` : ''}`, [from]);
  for (const { id, ...product } of linked) {
    const renamed = Object.fromEntries(links.filter((link) => product[link] === from).map((link) => [link, to]));
    await storeChange(txn, 'products', 'UPDATE', { id, ...renamed, updated_at: localTimeText() });
  }
}
