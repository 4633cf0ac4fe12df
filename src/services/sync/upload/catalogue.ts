import type { Executor } from '../../../database/executor';
import { platform } from '../../../platform';
import { ask } from '../server-line';
import type { SyncRun } from '../sync-run';
import { isStockUnclear, roundStock, unsentMovements } from '../unsent-stock';
import { byOperation, changedFields, type ChangeData, type Fields, first, recordExists, type UploadRule, type UploadRules, wholeRecord } from './upload-rule';

const categories: UploadRule = {
  request({ operation, data }) {
    const { id, merchant_id } = data;
    const fields = { name: first(data.category_name, data.name), sort_order: first(data.sort_order, 0), merchant_id };
    if (operation === 'INSERT') return { kind: 'add', action: 'add-category', body: fields };
    if (operation === 'DELETE') return { kind: 'delete', action: 'delete-category', query: { id } };
    return { kind: 'update', action: 'update-category', body: { id, ...fields } };
  },
  existsWords: recordExists,
  errorPrefix: { INSERT: '分类新增失败: ', UPDATE: '分类更新失败: ', DELETE: '分类删除失败: ' },
};

const units: UploadRule = {
  request({ operation, data }) {
    const { id, merchant_id } = data;
    const name = first(data.unit_name, data.name);
    if (operation === 'INSERT') return { kind: 'add', action: 'add-unit', body: { name, merchant_id } };
    if (operation === 'UPDATE') return { kind: 'update', action: 'update-unit', body: { id, name, merchant_id } };
    return null;
  },
  existsWords: recordExists,
  errorPrefix: { INSERT: '单位新增失败: ', UPDATE: '单位更新失败: ' },
};

const same = (...keys: string[]): Fields => Object.fromEntries(keys.map((key) => [key, {}]));

const productFields: Fields = {
  ...same('id', 'merchant_id'),
  name: { from: ['product_name', 'name'] },
  ...same('barcode', 'locate_barcode', 'plu_code', 'category_name'),
  retail_price: { from: ['retail_price', 'price'] },
  cost_price: { from: ['purchase_price', 'cost_price'] },
  ...same('wholesale_price', 'member_price'),
  initial_stock: { from: ['current_stock', 'stock'], otherwise: 0 },
  unit: { otherwise: '件' },
  unit_name: { from: ['unit'], otherwise: '件' },
  product_image: { from: ['product_image', 'image'] },
  ...same('status', 'product_type', 'mnemonic_code', 'small_package_barcode', 'small_package_name', 'small_package_price'),
  ...same('packaging_quantity', 'large_package_name', 'large_package_quantity', 'large_package_barcode', 'master_product_barcode'),
  ...same('extra_barcodes', 'production_date', 'shelf_life', 'enable_expiry_alert', 'alert_days', 'supplier_name', 'origin'),
  ...same('specifications', 'safety_stock'),
  enable_points: { from: ['allow_points', 'enable_points'] },
  is_discount: { from: ['allow_discount', 'is_discount'] },
  ...same('gift_points', 'enable_member_price'),
  allow_oversell: { otherwise: 1 },
  ...same('stock_change_type', 'stock_change_quantity', 'reference_no'),
};

const products: UploadRule = {
  async request({ id: row, operation, data }, run) {
    if (operation === 'DELETE') return { kind: 'delete', action: 'delete', body: { id: data.id } };
    const id = Number(data.id);
    const isNew = operation === 'INSERT';
    const [stored] = isNew ? await run.connection.query<ChangeData>('SELECT * FROM products WHERE id = ?', [id]) : [];
    const product: ChangeData = isNew ? { category_id: null, current_stock: 0, ...stored, ...data } : { ...data };
    // Only what is about the stock speaks of it: a new price must not bring an old stock along.
    if ('current_stock' in product || 'stock' in product) {
      const stock = await run.connection.transaction('stock there', (txn) => stockThere(txn, id, row));
      if (stock === 'unclear') return 'held';
      product.current_stock = first(stock, product.current_stock, product.stock);
    }
    if ('category_id' in product && !product.category_name) product.category_name = (await categoryName(run.connection, product.category_id)) ?? '默认分类';
    const image = first(product.product_image, product.image);
    if (image !== null) product.product_image = await imageAddress(run, image);
    if (!isNew) return { kind: 'update', action: 'update', body: changedFields(product, productFields) };
    const { locate_barcode: _, ...record } = wholeRecord(product, productFields);
    return { kind: 'add', action: 'create', body: { ...record, plu_code: record.plu_code ?? '' } };
  },
  existsWords: recordExists,
};

/** The stock that the server has to have once this change is there: what else moved here reaches it by itself. */
async function stockThere(executor: Executor, id: number, row: number): Promise<number | 'unclear' | null> {
  if (await isStockUnclear(executor, id, row)) return 'unclear';
  const [stored] = await executor.query<{ stock: number | null }>('SELECT current_stock AS stock FROM products WHERE id = ?', [id]);
  return stored?.stock == null ? null : roundStock(stored.stock - ((await unsentMovements(executor, [id], row)).get(id) ?? 0));
}

/** A movement of stock reaches the server as an update of its product. */
const stockChanges: UploadRule = {
  request: ({ data }) => ({
    kind: 'update',
    action: 'update',
    body: {
      id: first(data.product_id),
      barcode: first(data.barcode),
      merchant_id: data.merchant_id,
      stock: first(data.stock_after),
      current_stock: first(data.stock_after),
      stock_change_type: first(data.change_type),
      stock_change_quantity: first(data.change_quantity),
      reference_no: first(data.reference_no, ''),
    },
  }),
};

async function categoryName(executor: Executor, id: unknown): Promise<string | null> {
  if (!id || Number(id) === 0) return null;
  const [row] = await executor.query<{ category_name: string | null }>('SELECT category_name FROM product_categories WHERE id = ?', [Number(id)]);
  return row?.category_name || null;
}

/** A picture that lies on the till is sent first, and its product with the address that it got. */
async function imageAddress(run: SyncRun, image: unknown): Promise<unknown> {
  if (typeof image !== 'string' || !image || /^https?:/i.test(image)) return image;
  try {
    if (!(await platform.files.status(image))?.isFile) return image;
    const path = '/api/merchant/upload-image';
    const { verdict, body } = await ask(run, { path, multipart: [{ name: 'file', file: image }], timeouts: { send: 60_000, receive: 60_000 } });
    const url = (body.data as { url?: unknown } | undefined)?.url;
    return verdict === 'accepted' && typeof url === 'string' ? url : image;
  } catch (error) {
    console.log(`⚠️ [同步] 商品图片上传失败: ${String(error)}`);
    return image;
  }
}

export const catalogueRules: UploadRules = {
  product_categories: categories,
  product_units: units,
  products,
  stock_changes: stockChanges,
  product_batches: { request: ({ data }) => ({ kind: 'add', body: data }), errorPrefix: '商品批次同步失败: ' },
  suppliers: {
    request: byOperation({ INSERT: 'create', UPDATE: 'update', DELETE: 'delete' }, { deletion: ({ id }) => ({ id }) }),
    existsWords: recordExists,
  },
};
