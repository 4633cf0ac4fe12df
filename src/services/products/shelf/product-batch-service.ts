import { currentId, database } from '../../../database/database-helper';
import { type Executor, places, type Statement, updateStatement } from '../../../database/executor';
import { storeNew } from '../../../database/store-change';
import { debugLog } from '../../../utils/debug-logger';
import { localDateText, localTimeText } from '../../../utils/local-time';
import { roundStock } from '../../sync/unsent-stock';
import { attempt } from '../attempt';

export interface BatchDetails {
  barcode?: string;
  batchNo?: string;
  inboundId?: number;
  remark?: string;
  supplierId?: number;
  supplierName?: string;
}

export interface NewBatch extends BatchDetails {
  productId: number;
  productionDate: string;
  purchasePrice: number | null;
  quantity: number;
  /** In days. */
  shelfLife: number;
}

export interface OpenBatch {
  id: number;
  product_id: number;
  remaining_quantity: number;
}

/** Deliveries of a product, each with its own dates: sold from in the order in which they expire. */
export class ProductBatchService {
  /** Answers the batch's id; null when it could not be stored. */
  createBatch(productId: number, productionDate: string, purchasePrice: number | null, quantity: number, shelfLife: number, details: BatchDetails = {}): Promise<number | null> {
    if (database().currentMerchantIdStr === null) return Promise.resolve(null);
    return attempt('创建批次失败', null, async () => {
      const [id] = await database().transaction('new batch', (txn) => this.createBatches(txn, [{ productId, productionDate, purchasePrice, quantity, shelfLife, ...details }]));
      return id!;
    });
  }

  /** All of them or none, in the transaction that brings the goods in. */
  createBatches(txn: Executor, batches: readonly NewBatch[]): Promise<number[]> {
    const now = localTimeText();
    const rows = batches.map(({ productId, productionDate, purchasePrice, quantity, shelfLife, ...details }) => ({
      product_id: productId,
      batch_no: details.batchNo ?? this.generateBatchNo(),
      production_date: productionDate,
      expiry_date: expiryDate(productionDate, shelfLife),
      shelf_life: shelfLife,
      quantity,
      remaining_quantity: quantity,
      purchase_price: purchasePrice,
      supplier_id: details.supplierId ?? null,
      supplier_name: details.supplierName ?? null,
      merchant_id: database().currentMerchantIdStr,
      inbound_id: details.inboundId,
      remark: details.remark,
      status: 1,
      is_synced: 0,
      created_at: now,
      updated_at: now,
    }));
    return storeNew(txn, 'product_batches', rows, (index) => ({ barcode: batches[index]!.barcode ?? null }));
  }

  generateBatchNo(): string {
    const now = new Date();
    return `B${localDateText(now).replaceAll('-', '')}${String(now.getTime()).slice(5)}`;
  }

  /** Takes sold goods from the batches; false when they do not cover it, which never stops the sale. */
  consumeBatchStock(productId: number, quantity: number, txn: Executor): Promise<boolean> {
    return attempt('消耗批次库存失败', false, () => this.consume(new Map([[currentId('products', productId), quantity]]), txn));
  }

  /** What is left of these products, in the order in which it is sold. */
  openBatches(products: readonly number[], txn: Executor): Promise<OpenBatch[]> {
    const sql = `SELECT id, product_id, remaining_quantity FROM product_batches
      WHERE merchant_id = ? AND product_id IN (${places(products)}) AND status = 1 AND remaining_quantity > 0 ORDER BY expiry_date, id`;
    return products.length ? txn.query(sql, [database().currentMerchantIdStr, ...products]) : Promise.resolve([]);
  }

  /** The same for all goods of a sale at once, by product. */
  async consume(sold: ReadonlyMap<number, number>, txn: Executor, open?: readonly OpenBatch[]): Promise<boolean> {
    const batches = open ?? (await this.openBatches([...sold.keys()], txn));
    const updated_at = localTimeText();
    const needed = new Map(sold);
    const changes: Statement[] = [];
    for (const { id, product_id: product, remaining_quantity: remaining } of batches) {
      const need = needed.get(product)!;
      if (need <= 0) continue;
      const emptied = remaining < need;
      changes.push(updateStatement('product_batches', emptied ? { remaining_quantity: 0, status: 0, updated_at } : { remaining_quantity: roundStock(remaining - need), updated_at }, 'id = ?', [id]));
      needed.set(product, emptied ? roundStock(need - remaining) : 0);
    }
    if (changes.length) await txn.batch(changes);
    // Most goods have no batches at all: that is nothing to warn of.
    for (const product of new Set(batches.map(({ product_id }) => product_id))) if (needed.get(product)! > 0) debugLog(`⚠️ 批次库存不足，还需 ${needed.get(product)}`);
    return [...needed.values()].every((need) => need <= 0);
  }
}

/** The day on which goods of a production date expire; null where no calendar has it, as when a barcode was typed for the days. */
export function expiryDate(productionDate: string, shelfLife: number): string | null {
  const [year, month, day] = productionDate.slice(0, 10).split('-').map(Number);
  const date = new Date(year!, month! - 1, day! + shelfLife);
  return date.getFullYear() <= 9999 ? localDateText(date) : null;
}
