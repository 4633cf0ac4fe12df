import { localFrom } from '../../database/adopt-server-id';
import { currentId } from '../../database/database-helper';
import type { Executor, Values } from '../../database/executor';
import { storeChange, storeEach, type StoredRecord } from '../../database/store-change';
import type { ChangeData } from '../../database/sync-queue-writer';
import { localTimeText } from '../../utils/local-time';

/** Whether a product was first stored on this till. */
export const madeHere = `(id >= ${localFrom} OR id IN (SELECT new_id FROM renumbered_records WHERE table_name = 'products'))`;

/** Where a product names another by its barcode: that of which it is a further code, and the packages one level below and above. */
export const links = ['master_product_barcode', 'small_package_barcode', 'large_package_barcode'] as const;

/**
 * Writes columns of a product, here and at the server. Whatever names it by its barcode follows a new one: it would
 * otherwise sell without moving the stock. `named` is how the server is told which product is meant, by the barcode that
 * it knows. Answers the whole record; null when there is none.
 */
export async function changeProduct(txn: Executor, givenId: number, columns: Values, named: (barcode: string) => ChangeData = () => ({})): Promise<StoredRecord | null> {
  const id = currentId('products', givenId);
  const [before] = await txn.query<{ barcode: string | null }>('SELECT barcode FROM products WHERE id = ?', [id]);
  const barcode = before?.barcode;
  const isRenamed = columns.barcode !== undefined && columns.barcode !== barcode;
  // The server's own number is enough: other goods can have the barcode by now, and would get what is meant for these.
  const known = barcode && (isRenamed || id >= localFrom) ? named(barcode) : {};
  const product = await storeChange(txn, 'products', 'UPDATE', { id, updated_at: localTimeText(), ...columns }, known);
  // Where another product has the old barcode as well, only what was made here can have meant this one.
  if (product && barcode && product.barcode !== barcode) await followBarcodes(txn, new Map([[barcode, product.barcode as string | null]]), madeHere);
  return product;
}

/**
 * Has whatever names products by their barcodes follow to the new ones, which are given by the old. An old one that another
 * product has as well means that by now: there only those follow that fulfil `evenIfHeld`.
 */
export async function followBarcodes(txn: Executor, barcodes: ReadonlyMap<string, string | null>, evenIfHeld = 'FALSE'): Promise<void> {
  if (!barcodes.size) return;
  const old = JSON.stringify([...barcodes.keys()]);
  const held = await txn.query<{ barcode: string }>('SELECT barcode FROM products WHERE barcode IN (SELECT value FROM json_each(?)) AND status = 1', [old]);
  const isHeld = new Set(held.map(({ barcode }) => barcode));
  const linked = await txn.query<StoredRecord & { follows: 0 | 1 }>(
    `WITH old AS (SELECT value FROM json_each(?)) SELECT id, ${links.join(', ')}, ${evenIfHeld} AS follows FROM products WHERE is_absent = 0 AND (${links.map((link) => `${link} IN old`).join(' OR ')})`,
    [old],
  );
  const updated_at = localTimeText();
  const follow = ({ id, follows, ...product }: StoredRecord): Values & { id: number } => {
    const named = links.map((link) => [link, String(product[link])] as const).filter(([, code]) => barcodes.has(code) && (follows || !isHeld.has(code)));
    return { id, ...Object.fromEntries(named.map(([link, code]) => [link, barcodes.get(code) ?? null])), updated_at };
  };
  await storeEach(txn, 'products', linked.map(follow));
}
