import { currentId, database } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import { queueMovements, Shelves } from '../../orders/sell-stock';
import { roundStock } from '../../sync/unsent-stock';

/** Puts goods that came on the shelf, those of a further barcode on that of their main product. `referenceNo` is theirs alone. Answers the stock before. */
export async function stockIn(productId: number, quantity: number, referenceNo: string): Promise<number> {
  return database().transaction('goods by voice', async (txn) => {
    const merchantId = database().currentMerchantIdInt ?? 0;
    const id = currentId('products', productId);
    const shelves = await Shelves.load(txn, merchantId, [id]);
    const product = shelves.byId.get(id);
    if (product) shelves.moveAlone(product, quantity, 'purchase');
    const [moved] = shelves.movements;
    if (!moved) throw new Error(S('product_management.no_such_product'));
    await txn.batch(shelves.changes());
    await queueMovements(txn, merchantId, referenceNo, shelves.movements);
    return roundStock(moved.stockAfter - moved.change);
  });
}
