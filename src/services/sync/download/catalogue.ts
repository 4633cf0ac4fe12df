import type { Executor } from '../../../database/executor';
import type { Draft, SaveRule, SaveRules, Slice } from './save-rule';

const missing = (value: unknown): boolean => value === undefined || value === null || value === '';

/** A category that the server sends with status 0 is in use all the same. */
function categoryFields(row: Draft): void {
  const status = typeof row.status === 'string' ? Math.trunc(Number(row.status)) : row.status;
  row.status = status || 1;
}

function unitFields(row: Draft): void {
  row.unit_name ??= row.name;
  row.status ??= 1;
  row.sort_order ??= 0;
}

function productFields(row: Draft): void {
  if ('enable_points' in row && !('allow_points' in row)) row.allow_points = row.enable_points;
  const unit = String(missing(row.unit) ? (missing(row.unit_name) ? '件' : row.unit_name) : row.unit);
  Object.assign(row, { unit, unit_name: unit });
  delete row.unit_id;
  const stock = Number(row.current_stock ?? row.stock ?? 0);
  row.current_stock = Number.isFinite(stock) ? stock : 0;
  delete row.stock;
  // The address is enough: a picture is fetched when it is first shown.
  const image = [row.product_image, row.image, row.image_url].find((address) => !missing(address));
  for (const name of ['product_image', 'image', 'image_url']) delete row[name];
  if (typeof image === 'string' && /^https?:\/\//.test(image)) Object.assign(row, { product_image: image, cloud_image_url: image });
}

/** The server knows nothing yet of these movements: its figure is put right by each of them once. */
async function addUnsentMovements({ drafts }: Slice, txn: Executor): Promise<void> {
  const ids = [...drafts.keys()];
  const places = ids.map(() => '?').join(', ');
  const moved = await txn.query<{ id: number; quantity: number }>(
    `WITH unsent AS (
       SELECT id, order_no FROM orders WHERE payment_status = 'paid' AND (sync_status IS NULL OR sync_status != 1)
     ), movements AS (
       SELECT CAST(json_extract(data, '$.product_id') AS INTEGER) AS id, json_extract(data, '$.change_quantity') AS quantity
       FROM sync_queue WHERE table_name = 'stock_changes' AND json_valid(data)
         AND COALESCE(json_extract(data, '$.reference_no'), '') NOT IN (SELECT order_no FROM unsent WHERE order_no IS NOT NULL)
       UNION ALL
       SELECT CAST(json_extract(data, '$.id') AS INTEGER), json_extract(data, '$.stock_change_quantity')
       FROM sync_queue WHERE table_name = 'products' AND json_valid(data) AND json_extract(data, '$.stock_change_quantity') IS NOT NULL
       UNION ALL
       SELECT item.product_id, -item.quantity FROM unsent JOIN order_items item ON item.order_id = unsent.id
     )
     SELECT id, SUM(quantity) AS quantity FROM movements WHERE id IN (${places}) GROUP BY id`,
    ids,
  );
  for (const { id, quantity } of moved) {
    const draft = drafts.get(id);
    if (draft && 'current_stock' in draft) draft.current_stock = Math.round((Number(draft.current_stock) + quantity) * 1e6) / 1e6;
  }
}

/** A batch belongs to the product with its barcode, whatever number that product has here. */
async function findProducts({ drafts, sources, merchantId }: Slice, txn: Executor): Promise<void> {
  const barcodes = [...sources.values()].map(({ barcode }) => barcode).filter((barcode) => !missing(barcode)).map(String);
  if (!barcodes.length) return;
  const products = await txn.query<{ id: number; barcode: string }>(
    `SELECT id, barcode FROM products WHERE barcode IN (${barcodes.map(() => '?').join(', ')}) AND (merchant_id = ? OR CAST(merchant_id AS INTEGER) = ?)`,
    [...barcodes, String(merchantId), merchantId],
  );
  const byBarcode = new Map(products.map(({ id, barcode }) => [String(barcode), id]));
  for (const [id, draft] of drafts) {
    const product = byBarcode.get(String(sources.get(id)?.barcode));
    if (product) draft.product_id = product;
  }
}

const products: SaveRule = { fields: productFields, sameBy: ['barcode'], merge: addUnsentMovements, absent: 'off-sale', neverEmpty: true };

export const catalogueRules: SaveRules = {
  productCategories: { fields: categoryFields, sameBy: ['category_name'] },
  products,
  productUnits: { fields: unitFields, sameBy: ['unit_name'] },
  suppliers: { sameBy: ['supplier_name'] },
  productBatches: { merge: findProducts },
};
