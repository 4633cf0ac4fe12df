import { database } from '../../database/database-helper';
import { type Executor, places, type Row, type Statement, updateStatement } from '../../database/executor';
import type { OrderItem } from '../../models/order';
import { debugLog } from '../../utils/debug-logger';
import { epochSeconds } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { inOtherUnit, type SoldIn } from '../../utils/weight-units';
import { ProductBatchService } from '../products/shelf/product-batch-service';
import { holderId } from '../products/shelf/stock-holder';
import { roundStock } from '../sync/unsent-stock';

/** Packages that contain packages: beyond this nobody packs. */
const levelsAtMost = 5;

export interface StockedProduct extends SoldIn {
  id: number;
  barcode: string | null;
  name: string;
  stock: number;
  /** Units of the small package in one of these. */
  packagingQuantity: number;
  isSecondCode: boolean;
  /** In whose stock they lie. */
  holderId: number;
  /** Yuan for one, as far as it is known. */
  cost: number | null;
}

/** What the upload of the order does not tell the server: packages that were opened, and what moved under second codes. */
export interface StockMovement {
  productId: number;
  barcode: string;
  productName: string;
  changeType: 'auto_unpack' | 'auto_unpack_in' | 'sale_multi_code' | 'refund_multi_code' | 'gift_claim' | 'times_card' | 'purchase';
  change: number;
  stockAfter: number;
}

const columns = `id, barcode, product_name, current_stock, COALESCE(NULLIF(unit_name, ''), unit) AS unit, unit_type, is_weighed, packaging_quantity, master_product_barcode, ${holderId} AS holder_id, cost_price, purchase_price`;

const read = (row: Row): StockedProduct => ({
  id: Number(row.id),
  barcode: row.barcode === null ? null : String(row.barcode),
  name: String(row.product_name ?? ''),
  stock: Number(row.current_stock ?? 0),
  unit: row.unit === null ? null : String(row.unit),
  isWeighed: row.unit_type === 'weight' || row.is_weighed === 1,
  packagingQuantity: Number(row.packaging_quantity ?? 0),
  isSecondCode: Boolean(row.master_product_barcode),
  holderId: Number(row.holder_id),
  cost: Number(row.cost_price) > 0 ? Number(row.cost_price) : row.purchase_price === null ? null : Number(row.purchase_price),
});

/**
 * Takes the goods of a sale from the stock: those of a second code from their main product, missing pieces from opened
 * packages, and all of them from their batches, by expiry. A sale is never refused for lack of stock; it may go below zero.
 */
export async function sellStock(txn: Executor, shelves: Shelves, items: readonly OrderItem[]): Promise<StockMovement[]> {
  for (const { productId, productName, quantity } of items) {
    const product = shelves.byId.get(productId);
    if (!product) {
      debugLog(`⚠️ 商品不存在, 跳过库存冲减: ${productName}`);
    } else if (product.isSecondCode) {
      shelves.moveAlone(product, -quantity, 'sale_multi_code');
    } else {
      if (!product.isWeighed) await shelves.unpackFor(product, quantity);
      shelves.move(product, -quantity);
    }
  }
  const batches = shared(ProductBatchService);
  const [open] = await Promise.all([batches.openBatches([...shelves.taken.keys()], txn), txn.batch(shelves.changes())]);
  await batches.consume(shelves.taken, txn, open);
  return shelves.movements;
}

/**
 * Puts the goods of a refund back into the stock: those of a second code into that of their main product. Packages
 * that were opened for the sale stay open.
 */
export async function returnStock(txn: Executor, merchantId: number, items: readonly Pick<OrderItem, 'productId' | 'productName' | 'quantity'>[]): Promise<StockMovement[]> {
  const shelves = await Shelves.load(txn, merchantId, items.map(({ productId }) => productId));
  for (const { productId, productName, quantity } of items) {
    const product = shelves.byId.get(productId);
    if (!product) debugLog(`⚠️ 商品不存在, 跳过库存增加: ${productName}`);
    else if (product.isSecondCode) shelves.moveAlone(product, quantity, 'refund_multi_code');
    else shelves.move(product, quantity);
  }
  await txn.batch(shelves.changes());
  return shelves.movements;
}

/**
 * Each movement counts by itself: none is joined with another change of its product. It says nothing of the product's names,
 * or it would bring back those that the office has changed since.
 */
export async function queueMovements(txn: Executor, merchantId: number, referenceNo: string, movements: readonly StockMovement[]): Promise<void> {
  for (const { productId, changeType, change, stockAfter } of movements) {
    const data = { id: productId, current_stock: stockAfter, stock_change_type: changeType, stock_change_quantity: change, reference_no: referenceNo, merchant_id: merchantId };
    await database().addToSyncQueue('products', productId, 'UPDATE', data, { executor: txn, priority: 2 });
  }
}

/** The products of a sale, a refund or a delivery, as they change step by step. */
export class Shelves {
  readonly movements: StockMovement[] = [];
  /** How much has left each of them. */
  readonly taken = new Map<number, number>();
  private readonly changed = new Set<StockedProduct>();
  private readonly products = new Map<number, StockedProduct>();

  private constructor(
    private readonly txn: Executor,
    private readonly merchantId: number,
  ) {}

  get byId(): ReadonlyMap<number, StockedProduct> {
    return this.products;
  }

  static async load(txn: Executor, merchantId: number, ids: readonly number[]): Promise<Shelves> {
    const shelves = new Shelves(txn, merchantId);
    const products = await shelves.read('id', [...new Set(ids)]);
    await shelves.read('id', products.map(({ holderId }) => holderId).filter((id) => !shelves.products.has(id)));
    for (const product of products) {
      const holder = shelves.holderOf(product);
      // Not to the cent: a gram costs less.
      product.cost ||= holder.cost && holder.cost * inOtherUnit(1, product, holder);
    }
    return shelves;
  }

  /** In whose stock the goods lie. */
  holderOf(product: StockedProduct): StockedProduct {
    return this.products.get(product.holderId) ?? product;
  }

  /** Answers how much came to their holder, in its unit. */
  move(product: StockedProduct, quantity: number): number {
    const holder = this.holderOf(product);
    const change = inOtherUnit(quantity, product, holder);
    holder.stock = roundStock(holder.stock + change);
    this.changed.add(holder);
    if (change < 0) this.taken.set(holder.id, (this.taken.get(holder.id) ?? 0) - change);
    return change;
  }

  /** What no order tells the server of. */
  moveAlone(product: StockedProduct, quantity: number, changeType: StockMovement['changeType']): void {
    const change = this.move(product, quantity);
    const { id, barcode, name, stock } = this.holderOf(product);
    this.movements.push({ productId: id, barcode: barcode ?? '', productName: name, changeType, change, stockAfter: stock });
  }

  /** Opens as many larger packages as are needed, and those that hold them, level by level. */
  async unpackFor(product: StockedProduct, needed: number, seen = new Set<string>(), level = 0): Promise<void> {
    const { barcode } = product;
    if (product.stock >= needed || !barcode || seen.has(barcode) || level >= levelsAtMost) return;
    seen.add(barcode);
    for (const larger of await this.read('small_package_barcode', [barcode])) {
      if (product.stock >= needed) return;
      if (larger.packagingQuantity <= 0) continue;
      const packages = Math.ceil((needed - product.stock) / larger.packagingQuantity);
      await this.unpackFor(larger, packages, seen, level + 1);
      const opened = Math.min(Math.floor(larger.stock), packages);
      if (opened <= 0) continue;
      this.moveAlone(larger, -opened, 'auto_unpack');
      this.moveAlone(product, opened * larger.packagingQuantity, 'auto_unpack_in');
    }
  }

  changes(): Statement[] {
    const updated_at = epochSeconds();
    return [...this.changed].map(({ id, stock }) => updateStatement('products', { current_stock: stock, updated_at }, 'id = ?', [id]));
  }

  /** What was read once stays the same object: each line sees what the lines before it took. */
  private async read(column: 'id' | 'small_package_barcode', values: readonly (number | string)[]): Promise<StockedProduct[]> {
    if (!values.length) return [];
    const rows = await this.txn.query(`SELECT ${columns} FROM products product WHERE ${column} IN (${places(values)}) AND merchant_id = ? ORDER BY status = 1 DESC, id`, [...values, this.merchantId]);
    return rows.map((row) => {
      const product = this.products.get(Number(row.id)) ?? read(row);
      this.products.set(product.id, product);
      return product;
    });
  }
}
