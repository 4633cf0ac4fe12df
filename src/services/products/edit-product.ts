/*
 * Changes prices, stock and package relations of products and deletes them, on the till and for
 * the server. Edits run through changeProduct inside a database transaction, deletions through the
 * stored changes of removeProducts. The callers above these turn a missing product into false, 0
 * or an unsuccessful answer, while removeProducts itself lets errors through. Log entries and
 * events follow only once the transaction is over.
 */
import { currentId, database } from '../../database/database-helper';
import { type Executor, places, type Values } from '../../database/executor';
import { storeChange, storeChanges, type StoredRecord } from '../../database/store-change';
import type { ChangeData } from '../../database/sync-queue-writer';
import { debugLog } from '../../utils/debug-logger';
import { epochSeconds } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { OperationLogService } from '../logs/operation-log-service';
import { attempt } from './attempt';
import { changeProduct } from './change-product';
import { ProductEvents } from './product-events';
import { getProductByBarcode } from './product-lookups';

/**
 * Without success there is no data, and message says why. cost_price is the column purchase_price
 * under another name.
 */
export interface PriceAnswer {
  success: boolean;
  message: string;
  data?: {
    product_id: number;
    product_name: string;
    retail_price: number;
    member_price: number | null;
    wholesale_price: number | null;
    cost_price: number | null;
  };
}

/**
 * Read before the change and handed back with the new retail price.
 */
interface PriceRow {
  product_name: string;
  member_price: number | null;
  wholesale_price: number | null;
  purchase_price: number | null;
}

/** A new retail price for a product that is on sale. */
export async function updatePrice(givenId: number, price: number): Promise<PriceAnswer> {
  // Stands around the whole transaction, so that an error while reading, changing or committing
  // becomes an answer and does not reach the caller.
  try {
    return await database().transaction('retail price', async (txn) => {
      // The row may go by another number than the one the caller holds. All that follows uses the
      // current one, so product_id in the answer can differ from givenId.
      const productId = currentId('products', givenId);
      const [row] = await txn.query<PriceRow>('SELECT product_name, member_price, wholesale_price, purchase_price FROM products WHERE id = ? AND status = 1', [productId]);
      // Returning ends the transaction without a change; a product with status 0 is answered like
      // one that does not exist.
      if (!row) return { success: false, message: '商品不存在或已下架' };
      await changeProduct(txn, productId, { retail_price: price, updated_at: epochSeconds() });
      const { purchase_price: cost_price, product_name, member_price, wholesale_price } = row;
      return { success: true, message: '价格更新成功', data: { product_id: productId, product_name, retail_price: price, member_price, wholesale_price, cost_price } };
    });
  } catch (error) {
    debugLog(`❌ 价格更新失败: ${String(error)}`);
    return { success: false, message: `价格更新失败: ${String(error)}` };
  }
}

/**
 * Unlike updatePrice it does not ask whether the product is on sale, and false stands for a
 * missing product as well as for a failure.
 */
export const updateProductPrice = (productId: number, price: number): Promise<boolean> =>
  attempt('更新商品价格失败', false, async () => (await change(productId, { retail_price: price })) !== null);

/** The id counts where no product has the barcode. */
export async function updateProductPriceByBarcode(barcode: string, price: number, fallbackProductId: number | null = null): Promise<boolean> {
  // An empty barcode is not looked up, since it names no product.
  const product = barcode ? await getProductByBarcode(barcode) : null;
  // The product found by barcode wins even where the caller's id says otherwise: barcode of
  // product 5 with fallback 9 changes 5.
  const id = product?.id ?? fallbackProductId;
  if (id !== null) return updateProductPrice(id, price);
  debugLog(`❌ [updateProductPriceByBarcode] ${barcode ? `商品条码 ${barcode} 不存在` : 'barcode 和 fallbackProductId 均为空'}`);
  return false;
}

/**
 * The number replaces the stock; it is not added to it.
 */
export const updateProductStock = (productId: number, stock: number): Promise<boolean> =>
  attempt('更新商品库存失败', false, async () => (await change(productId, { current_stock: stock })) !== null);

/**
 * All columns that tie a product to another package size. One that is left out here would survive
 * the unbinding.
 */
const noPackages = {
  parent_product_id: null,
  small_package_barcode: null,
  small_package_name: null,
  small_package_price: null,
  packaging_quantity: null,
  large_package_name: null,
  large_package_quantity: null,
  large_package_barcode: null,
};

/** Unbinds a product from its smaller and larger packages. */
export const clearPackageRelation = (productId: number): Promise<boolean> =>
  attempt('清除商品大小包装关系失败', false, async () => (await change(productId, noPackages, (barcode) => ({ locate_barcode: barcode, barcode }))) !== null);

export const deleteProduct = (productId: number): Promise<boolean> =>
  attempt('删除商品失败', false, async () => {
    // An id that the till does not know gives an empty list, so product is undefined.
    const [product] = await removeProducts([productId]);
    if (!product) {
      debugLog(`⚠️ 删除商品失败: 未找到商品 ID=${productId}`);
      return false;
    }
    // Not awaited: the deletion is done by now, and its answer does not wait for the log.
    void shared(OperationLogService).logProductDelete(product.name, product.barcode);
    return true;
  });

/** Answers how many there were to delete. */
export async function deleteProducts(productIds: readonly number[]): Promise<number> {
  if (!productIds.length) return 0;
  return attempt('批量删除商品失败', 0, async () => {
    // Counts the products found, not the ids given: three ids of which one is unknown here give 2,
    // and an id given twice counts once.
    const { length } = await removeProducts(productIds);
    if (length) void shared(OperationLogService).log(`批量删除 ${length} 个商品`, 'product_batch_delete');
    return length;
  });
}

/**
 * Shared by the edits that answer true or false; null means that no row was found. named makes
 * additional data for the queued change out of the barcode, as clearPackageRelation does.
 */
async function change(productId: number, columns: Values, named?: (barcode: string) => ChangeData): Promise<StoredRecord | null> {
  const row = await database().transaction('edit product', (txn) => changeProduct(txn, productId, columns, named));
  if (!row) debugLog(`⚠️ 更新商品失败: 未找到商品 ID=${productId}`);
  return row;
}

/**
 * The state before the deletion, for the log and the listeners. name is empty rather than null,
 * barcode can be null.
 */
interface RemovedProduct {
  id: number;
  name: string;
  barcode: string | null;
}

/** A deletion reaches the server for each of the ids, also where the till has no such product any more. */
export async function removeProducts(givenIds: readonly number[]): Promise<RemovedProduct[]> {
  const removed = await database().transaction('delete products', async (txn) => {
    const productIds = givenIds.map((id) => currentId('products', id));
    const products = await txn.query<RemovedProduct>(`SELECT id, COALESCE(product_name, '') AS name, barcode FROM products WHERE id IN (${places(productIds)})`, productIds);
    // At least one product has to be known here for anything to be stored. After that the deletion
    // goes out for all the ids, since storeChanges gets productIds and not the rows found.
    if (!products.length) return [];
    await forgetUnsentBatches(txn, productIds);
    await storeChanges(txn, 'products', 'DELETE', productIds);
    return products;
  });
  // Told after the transaction, so that listeners who read the database find the products gone.
  if (removed.length) shared(ProductEvents).tell({ kind: 'deleted', products: removed });
  return removed;
}

/** The server would refuse a batch of a product that it no longer has, or never had. */
async function forgetUnsentBatches(txn: Executor, productIds: readonly number[]): Promise<void> {
  // Only batches whose insertion was never attempted. One with a last_attempt_at may have reached
  // the server already and is left alone.
  const batches = await txn.query<{ id: number }>(
    `SELECT batch.id FROM product_batches batch JOIN sync_queue change ON change.table_name = 'product_batches' AND change.record_id = batch.id
     WHERE change.operation = 'INSERT' AND change.last_attempt_at IS NULL AND batch.product_id IN (${places(productIds)})`,
    productIds,
  );
  for (const { id } of batches) await storeChange(txn, 'product_batches', 'DELETE', { id });
}
