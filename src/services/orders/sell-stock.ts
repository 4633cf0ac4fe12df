import { database } from '../../database/database-helper';
import { type Executor, places, type Row, type Statement, updateStatement } from '../../database/executor';
import type { OrderItem } from '../../models/order';
import { debugLog } from '../../utils/debug-logger';
import { epochSeconds } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { ProductBatchService } from '../products/shelf/product-batch-service';
import { roundStock } from '../sync/unsent-stock';

/** Packages that contain packages: beyond this nobody packs. */
const levelsAtMost = 5;

interface StockedProduct {
  id: number;
  barcode: string | null;
  name: string;
  stock: number;
  isWeighed: boolean;
  /** Units of the small package in one of these. */
  packagingQuantity: number;
  smallPackageBarcode: string | null;
  masterBarcode: string | null;
  /** Yuan for one, as far as it is known. */
  cost: number | null;
}

/** What the upload of the order does not tell the server: stock that moved on products other than those sold. */
export interface StockMovement {
  productId: number;
  barcode: string;
  productName: string;
  changeType: 'auto_unpack' | 'auto_unpack_in' | 'sale_multi_code' | 'refund_multi_code' | 'gift_claim' | 'times_card' | 'purchase';
  change: number;
  stockAfter: number;
}

const columns = 'id, barcode, product_name, current_stock, unit_type, is_weighed, packaging_quantity, small_package_barcode, master_product_barcode, cost_price, purchase_price';

const read = (row: Row): StockedProduct => ({
  id: Number(row.id),
  barcode: row.barcode === null ? null : String(row.barcode),
  name: String(row.product_name ?? ''),
  stock: Number(row.current_stock ?? 0),
  isWeighed: row.unit_type === 'weight' || row.is_weighed === 1,
  packagingQuantity: Number(row.packaging_quantity ?? 0),
  smallPackageBarcode: row.small_package_barcode === null ? null : String(row.small_package_barcode),
  masterBarcode: row.master_product_barcode ? String(row.master_product_barcode) : null,
  cost: Number(row.cost_price) > 0 ? Number(row.cost_price) : row.purchase_price === null ? null : Number(row.purchase_price),
});

/**
 * Takes the goods of a sale from the stock: a further barcode from its main product, missing pieces from opened
 * packages, and batches by their expiry. A sale is never refused for lack of stock; it may go below zero.
 */
export async function sellStock(txn: Executor, shelves: Shelves, items: readonly OrderItem[]): Promise<StockMovement[]> {
  const sold = new Map<number, number>();
  for (const { productId, productName, quantity } of items) {
    const product = shelves.byId.get(productId);
    if (!product) {
      debugLog(`⚠️ 商品不存在, 跳过库存冲减: ${productName}`);
    } else if (product.masterBarcode) {
      await shelves.moveMaster(product.masterBarcode, -quantity, 'sale_multi_code');
    } else {
      if (!product.isWeighed) await shelves.unpackFor(product, quantity);
      shelves.move(product, -quantity);
      sold.set(productId, (sold.get(productId) ?? 0) + quantity);
    }
  }
  const batches = shared(ProductBatchService);
  const [open] = await Promise.all([batches.openBatches([...sold.keys()], txn), txn.batch(shelves.changes())]);
  await batches.consume(sold, txn, open);
  return shelves.movements;
}

/**
 * Puts the goods of a refund back into the stock: those of a further barcode into that of their main product. Packages
 * that were opened for the sale stay open.
 */
export async function returnStock(txn: Executor, merchantId: number, items: readonly Pick<OrderItem, 'productId' | 'productName' | 'quantity'>[]): Promise<StockMovement[]> {
  const shelves = await Shelves.load(txn, merchantId, items.map(({ productId }) => productId));
  for (const { productId, productName, quantity } of items) {
    const product = shelves.byId.get(productId);
    if (!product) debugLog(`⚠️ 商品不存在, 跳过库存增加: ${productName}`);
    else if (product.masterBarcode) await shelves.moveMaster(product.masterBarcode, quantity, 'refund_multi_code');
    else shelves.move(product, quantity);
  }
  await txn.batch(shelves.changes());
  return shelves.movements;
}

/** Each movement counts by itself: none is joined with another change of its product. */
export async function queueMovements(txn: Executor, merchantId: number, referenceNo: string, movements: readonly StockMovement[]): Promise<void> {
  for (const { productId, barcode, productName, changeType, change, stockAfter } of movements) {
    const data = { id: productId, barcode, product_name: productName, current_stock: stockAfter, stock_change_type: changeType, stock_change_quantity: change, reference_no: referenceNo, merchant_id: merchantId };
    await database().addToSyncQueue('products', productId, 'UPDATE', data, { executor: txn, priority: 2 });
  }
}

/** The products of a sale or a refund, as they change step by step. */
export class Shelves {
  readonly movements: StockMovement[] = [];
  private readonly changed = new Set<StockedProduct>();
  private readonly products: Map<number, StockedProduct>;

  private constructor(
    private readonly txn: Executor,
    private readonly merchantId: number,
    products: readonly StockedProduct[],
  ) {
    this.products = new Map(products.map((product) => [product.id, product]));
  }

  get byId(): ReadonlyMap<number, StockedProduct> {
    return this.products;
  }

  static async load(txn: Executor, merchantId: number, ids: readonly number[]): Promise<Shelves> {
    const distinct = [...new Set(ids)];
    const rows = distinct.length ? await txn.query(`SELECT ${columns} FROM products WHERE merchant_id = ? AND id IN (${places(distinct)})`, [merchantId, ...distinct]) : [];
    return new Shelves(txn, merchantId, rows.map(read));
  }

  move(product: StockedProduct, change: number): void {
    product.stock = roundStock(product.stock + change);
    this.changed.add(product);
  }

  /** What no order tells the server of. */
  moveAlone(product: StockedProduct, change: number, changeType: StockMovement['changeType']): void {
    this.move(product, change);
    const { id, barcode, name, stock } = product;
    this.movements.push({ productId: id, barcode: barcode ?? '', productName: name, changeType, change, stockAfter: stock });
  }

  async moveMaster(barcode: string, change: number, changeType: StockMovement['changeType']): Promise<void> {
    const [master] = await this.find('barcode', barcode);
    if (!master) return debugLog(`⚠️ 主商品不存在, 跳过一品多码库存变动: 条码=${barcode}`);
    this.moveAlone(master, change, changeType);
  }

  /** Opens as many larger packages as are needed, and those that hold them, level by level. */
  async unpackFor(product: StockedProduct, needed: number, seen = new Set<string>(), level = 0): Promise<void> {
    const { barcode } = product;
    if (product.stock >= needed || !barcode || seen.has(barcode) || level >= levelsAtMost) return;
    seen.add(barcode);
    for (const larger of await this.find('small_package_barcode', barcode)) {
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

  /** What was read once stays the same object: each line sees what the lines before it took. Goods that are no longer sold can have left their code to others. */
  private async find(column: 'barcode' | 'small_package_barcode', code: string): Promise<StockedProduct[]> {
    const rows = await this.txn.query(`SELECT ${columns} FROM products WHERE ${column} = ? AND merchant_id = ? ORDER BY status = 1 DESC, id`, [code, this.merchantId]);
    return rows.map((row) => {
      const product = this.products.get(Number(row.id)) ?? read(row);
      this.products.set(product.id, product);
      return product;
    });
  }
}
