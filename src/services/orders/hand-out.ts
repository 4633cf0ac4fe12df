import { currentId, database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import { debugLog } from '../../utils/debug-logger';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { AuthService } from '../session/auth-service';
import { roundStock } from '../sync/unsent-stock';
import { queueMovements, Shelves, type StockMovement } from './sell-stock';

interface HandedOut {
  productId: number;
  quantity: number;
  /** What the server counts it as. */
  changeType: StockMovement['changeType'];
  /** In words, for the list of movements. */
  reason: string;
  /** Of the document that it belongs to. */
  referenceNo: string;
}

/**
 * Takes goods from the stock that no sale speaks of, within the transaction of whatever hands them out. A further barcode
 * takes from its main product; the stock may fall below zero.
 */
export async function handOut(txn: Executor, { productId, quantity, changeType, reason, referenceNo }: HandedOut): Promise<void> {
  const merchantId = database().currentMerchantIdInt ?? 0;
  const id = currentId('products', productId);
  const shelves = await Shelves.load(txn, merchantId, [id]);
  const product = shelves.byId.get(id);
  if (!product) return debugLog(`⚠️ 商品不存在: ${id}`);
  shelves.moveAlone(product, -quantity, changeType);
  await txn.batch(shelves.changes());
  await queueMovements(txn, merchantId, referenceNo, shelves.movements);
  const { operatorNumber, currentEmployeeName } = shared(AuthService);
  for (const { productId: moved, barcode, productName, change, stockAfter } of shelves.movements) {
    const stock = { quantity_change: change, stock_before: roundStock(stockAfter - change), stock_after: stockAfter };
    const who = { operator_id: operatorNumber, operator_name: currentEmployeeName };
    await txn.insert('stock_records', { merchant_id: merchantId, product_id: moved, product_name: productName, barcode, record_type: 'out', ...stock, reason, reference_no: referenceNo, ...who, created_at: localTimeText() });
  }
}
