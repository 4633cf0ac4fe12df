import { database } from '../../../database/database-helper';
import type { Executor } from '../../../database/executor';
import { movesStock } from '../../../database/sync-queue-writer';
import { isAddress, productFields } from '../../../models/product';
import { S } from '../../../l10n/localization-service';
import { supplierFields } from '../../../models/supplier';
import { type SyncOperation, syncTaskStatus } from '../../../models/sync-task';
import { errorCode, platform } from '../../../platform';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { objectOf } from '../../../utils/json';
import { isOwnBarcode } from '../../products/codes/own-codes';
import { tell } from '../../shell/notices';
import { tableLabel } from '../data-sync-type';
import { contentTypeOf } from '../object-storage';
import { askServer } from '../server-line';
import type { SyncRun } from '../sync-run';
import { roundStock, unclearStocks, unsentMovements } from '../unsent-stock';
import { heldByDeleted, withStored } from './listed-there';
import { agreesIn, changedFields, type ChangeData, type Fields, first, recordExists, type UploadRule, type UploadRules, wholeRecord } from './upload-rule';

const categories: UploadRule = {
  async request({ operation, data }, run) {
    const { id, merchant_id } = data;
    const whole = operation === 'UPDATE' ? await withStored(run, 'product_categories', data) : data;
    const fields = { name: first(data.category_name, data.name, whole.category_name), sort_order: first(whole.sort_order, 0), merchant_id };
    if (operation === 'INSERT') return { kind: 'add', action: 'add-category', body: fields };
    if (operation === 'DELETE') return { kind: 'delete', action: 'delete-category', query: { id } };
    return { kind: 'update', action: 'update-category', body: { id, ...fields } };
  },
  existsWords: recordExists,
  errorPrefix: { INSERT: '分类新增失败: ', UPDATE: '分类更新失败: ', DELETE: '分类删除失败: ' },
};

const units: UploadRule = {
  async request({ operation, data }, run) {
    const { id, merchant_id } = data;
    const whole = operation === 'UPDATE' ? await withStored(run, 'product_units', data) : data;
    const name = first(data.unit_name, data.name, whole.unit_name);
    if (operation === 'INSERT') return { kind: 'add', action: 'add-unit', body: { name, merchant_id } };
    if (operation === 'UPDATE') return { kind: 'update', action: 'update-unit', body: { id, name, merchant_id } };
    return { kind: 'delete', method: 'DELETE', path: '/api/merchant/products', action: 'delete-unit', query: { id } };
  },
  existsWords: recordExists,
  errorPrefix: { INSERT: '单位新增失败: ', UPDATE: '单位更新失败: ', DELETE: '单位删除失败: ' },
};

/**
 * What the server takes of a product; the last four tell it which product is meant, and what moved its stock. Some servers
 * skip what is null: goods that gave up their number would keep it there.
 */
const productUpload: Fields = { ...productFields.sent(), plu_code: { as: (code) => code ?? '' }, locate_barcode: {}, stock_change_type: {}, stock_change_quantity: {}, reference_no: {} };

const products: UploadRule = {
  async request({ id: row, operation, data }, run) {
    if (operation === 'DELETE') return { kind: 'delete', action: 'delete', body: { id: data.id } };
    const id = Number(data.id);
    const isNew = operation === 'INSERT';
    const [stored] = isNew ? await run.connection.query<ChangeData>('SELECT * FROM products WHERE id = ?', [id]) : [];
    const product: ChangeData = isNew ? { category_id: null, current_stock: 0, ...stored, ...data } : { ...data };
    // Only what is about the stock speaks of it: a new price must not bring an old stock along.
    if ('current_stock' in product || 'stock' in product) {
      const stock = await run.connection.transaction('stock there', (txn) => stockThere(txn, id, row, !isNew && !movesStock(data)));
      if (stock === 'unclear') return { held: '等待库存变动的结果' };
      product.current_stock = first(stock, product.current_stock, product.stock);
    }
    // The server knows a category by its name, and would make another one of a name that it has not heard yet.
    if ('category_id' in product) {
      if (await isBeingRenamed(run.connection, product.category_id)) return { held: S('sync.waits_for', { table: tableLabel('product_categories') }) };
      product.category_name = first(await categoryName(run.connection, product.category_id), product.category_name || null, '默认分类');
    }
    const picture = pictureOf(product);
    if (isFileOfTill(picture)) {
      delete product.image;
      delete product.product_image;
      if (isOnlyPicture(operation, data)) {
        const sent = await sendPicture(run, id, picture);
        if (sent === null || 'held' in sent) return sent;
        product.product_image = sent.address;
      }
    }
    if (!isNew) return { kind: 'update', action: 'update', body: changedFields(product, productUpload) };
    const { locate_barcode: _, ...record } = wholeRecord(product, productUpload);
    return { kind: 'add', canBeAnother: isOwnBarcode(record.barcode), action: 'create', body: record };
  },
  /** A barcode of no till's own tells them by itself: "there already" settles them. */
  listing: (data) => (data.barcode && !isOwnBarcode(data.barcode) ? null : { search: { action: 'list', search: String(data.barcode || data.product_name) }, isIt: agreesIn(data, 'barcode', 'product_name', 'specifications') }),
  existsWords: recordExists,
  mistaken: heldByDeleted('products', ['barcode'], '条码在后台已被占用，可能属于已删除的商品'),
  /** A picture that lies on the till follows by itself: no price and no sale waits for it. */
  async accepted({ operation, data }, txn) {
    if (operation === 'DELETE' || isOnlyPicture(operation, data) || (operation === 'UPDATE' && pictureOf(data) === null)) return;
    const id = Number(data.id);
    const [stored] = await txn.query<{ picture: string | null }>('SELECT product_image AS picture FROM products WHERE id = ?', [id]);
    if (isFileOfTill(stored?.picture)) await database().addToSyncQueue('products', id, 'UPDATE', { id, product_image: stored.picture }, { executor: txn });
  },
};

const pictureOf = (product: ChangeData): unknown => first(product.product_image, product.image);

const isOnlyPicture = (operation: SyncOperation, { product_image, image, ...rest }: ChangeData): boolean =>
  operation === 'UPDATE' && first(product_image, image) !== null && Object.keys(changedFields(rest, productUpload)).every((name) => name === 'id' || name === 'merchant_id' || name === 'locate_barcode');

/**
 * The stock that the server has to have once this change is there: what else moved here reaches it by itself. Only one that
 * was typed takes the place of what may have moved there.
 */
async function stockThere(executor: Executor, id: number, row: number, isTyped: boolean): Promise<number | 'unclear' | null> {
  if (isTyped && (await unclearStocks(executor, [id], row)).size) return 'unclear';
  const [stored] = await executor.query<{ stock: number | null }>('SELECT current_stock AS stock FROM products WHERE id = ?', [id]);
  return stored?.stock == null ? null : roundStock(stored.stock - ((await unsentMovements(executor, [id], row)).get(id) ?? 0));
}

/** What is done with a batch here, the server is not told. */
const batchFields: Fields = Object.fromEntries(
  'id merchant_id product_id barcode batch_no production_date expiry_date shelf_life quantity remaining_quantity purchase_price supplier_id supplier_name'.split(' ').map((name) => [name, {}]),
);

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

/** As long as the renaming is tried: goods wait for none that has failed for good. */
const isBeingRenamed = async (executor: Executor, id: unknown): Promise<boolean> =>
  (await executor.query("SELECT id FROM sync_queue WHERE table_name = 'product_categories' AND record_id = ? AND operation = 'UPDATE' AND status = ? LIMIT 1", [Number(id), syncTaskStatus.pending.value])).length > 0;

const isFileOfTill = (picture: unknown): picture is string => typeof picture === 'string' && picture !== '' && !isAddress(picture);

/**
 * A picture that lies on the till goes as a file, and its product gets the address: other tills can do nothing with a path
 * of this one. Null where there is no such file, or the server does not want it, which the cashier hears.
 */
async function sendPicture(run: SyncRun, product: number, file: string): Promise<{ address: string } | { held: string } | null> {
  const stored = await platform.files.status(file).catch((error: unknown) => {
    if (errorCode(error) !== 'BAD_PATH') throw error;
    return null;
  });
  if (!stored?.isFile) return null;
  try {
    const { verdict, status, body, message } = await askServer(run, { path: '/api/merchant/upload-image', multipart: [{ name: 'file', file, contentType: contentTypeOf(file) }], timeouts: { send: 60_000, receive: 60_000 } });
    const url = objectOf(body.data)?.url;
    if (verdict === 'accepted' && typeof url === 'string') return { address: url };
    debugLog(`⚠️ [同步] 商品图片上传失败: ${message}`);
    // A gateway that finds it too large, or of a kind that it does not know, will find so again.
    if (verdict !== 'refused' && status !== 413 && status !== 415) return { held: `图片上传失败: ${message}` };
    const [row] = await run.connection.query<{ name: string }>('SELECT product_name AS name FROM products WHERE id = ?', [product]);
    tell(S('sync.picture_refused', { name: row?.name ?? '', reason: message || `HTTP ${status}` }), { kind: 'warning', topic: `picture ${product}`, seconds: 30 });
    return null;
  } catch (error) {
    run.check();
    debugLog(`⚠️ [同步] 商品图片上传失败: ${errorText(error)}`);
    return { held: `图片上传失败: ${errorText(error)}` };
  }
}

const supplierUpload: Fields = { ...supplierFields.sent(), status: { as: (status) => Number(status ?? 1) } };

const suppliers: UploadRule = {
  request({ operation, data }) {
    const { id } = data;
    if (operation === 'DELETE') return { kind: 'delete', action: 'deleteSupplier', body: { id } };
    const body = changedFields(data, supplierUpload);
    return operation === 'UPDATE' ? { kind: 'update', action: 'saveSupplier', body: { id, ...body } } : { kind: 'add', action: 'saveSupplier', body: { status: 1, ...body } };
  },
  listing: (data) => ({ search: { action: 'getSuppliers', keyword: String(data.supplier_name) }, isIt: agreesIn(data, 'supplier_name') }),
  // One of its name can be a deleted one.
  existsWords: [],
};

export const catalogueRules: UploadRules = {
  product_categories: categories,
  product_units: units,
  products,
  stock_changes: stockChanges,
  product_batches: { request: ({ data }) => ({ kind: 'add', body: changedFields(data, batchFields) }), errorPrefix: '商品批次同步失败: ' },
  suppliers,
};
