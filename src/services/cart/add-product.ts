import { CartItem } from '../../models/cart-item';
import { Product } from '../../models/product';
import type { Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { fromKilograms } from '../../utils/weight-units';
import { PackageStockCalculator } from '../products/shelf/package-stock-calculator';
import { ProductService } from '../products/product-service';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { type CartEntry, CartEntries } from './cart-entries';
import { addPiece, addWeighed, type PieceOrigin } from './cart-lines';
import type { SaleAction } from './sale-actions';
import type { SaleService } from './sale-service';
import type { ScaleLabel } from './scanned-code';
import { tillRules } from './till-rules';

/** A packet of 500g is sold by the piece. */
const weightUnits = new Set(['kg', 'g', '千克', '公斤', '斤', '克', '两']);

export const isWeighedProduct = ({ isWeighed, unit }: Pick<Product, 'isWeighed' | 'unit'>): boolean => isWeighed === 1 || weightUnits.has(unit?.toLowerCase() ?? '');

/** Whether enough is there of goods that must not be oversold, larger packages included. An error never stops a sale. */
export async function mayBeSold(given: Product): Promise<boolean> {
  const product = shared(ProductCatalogue).holderOf(given);
  if (product.allowOversell === null || product.allowOversell === 1 || product.stock > 0) return true;
  try {
    return (await new PackageStockCalculator().effectiveSellableStock(product.barcode, findPackageParent, product.stock)) > 0;
  } catch (error) {
    console.log(`⚠️ 库存门卫查询上级包装失败，放行: ${String(error)}`);
    return true;
  }
}

async function findPackageParent(barcode: string): Promise<{ barcode: string; stock: number; packagingQuantity: number | null } | null> {
  const parent = await shared(ProductService).getLargeProductBySmallBarcode(barcode);
  return parent?.barcode ? { barcode: parent.barcode, stock: parent.stock, packagingQuantity: parent.packagingQuantity } : null;
}

export function sellPiece(service: SaleService, product: Product, origin: PieceOrigin = {}): void {
  put(service, { product, quantity: 1, traceNo: origin.traceNo }, (lines) => addPiece(lines, product, origin));
}

export function sellWeight(service: SaleService, product: Product, kilograms: number, traceNo: string | null = null): void {
  const quantity = fromKilograms(kilograms, product.unit);
  put(service, { product, quantity, traceNo }, (lines) => addWeighed(lines, product, quantity, traceNo));
}

/** How much is in a pack by the label of a scale, which names its weight or an amount; null where only the label knows what these goods cost. */
export function quantityOnLabel({ product, isWeight, value }: ScaleLabel): number | null {
  if (isWeight) return fromKilograms(value / 1000, product.unit);
  const price = Money.yuanToCents(product.price);
  // What costs no whole number of pieces was marked down.
  if (price <= 0 || (!isWeighedProduct(product) && value % price !== 0)) return null;
  // Not rounded: it must come to just those cents again.
  return value / price;
}

/** The label of a scale brings the weight, or the amount that the customer has read on it. */
export function sellLabel(service: SaleService, label: ScaleLabel): void {
  const { product, value, traceNo } = label;
  const quantity = quantityOnLabel(label);
  if (quantity === null) return put(service, { product, quantity: 1, traceNo }, (lines) => [...lines, pricedByLabel(product, value, traceNo)]);
  put(service, { product, quantity, traceNo }, (lines) => addWeighed(lines, product, quantity, traceNo));
}

function pricedByLabel(product: Product, cents: number, traceNo: string | null): CartItem {
  const price = Money.centsToYuan(cents);
  return CartItem.create({ product, quantity: 1, price, subtotal: price, isWeighed: true, isPriceModified: true, traceNo });
}

/** Goods that are in no catalogue. */
export interface TemporaryItem {
  name: string;
  /** Yuan for one unit. */
  price: number;
  quantity: number;
  /** Null for pieces. */
  unit: string | null;
}

/** They take no discount, belong to no product, and are always a line of their own. */
export function sellTemporary(service: SaleService, { name, price, quantity, unit }: TemporaryItem): void {
  const allowPoints = tillRules[service.sale.till].pointsForTemporary ? 1 : 0;
  const product = Product.create({ id: 0, name, price, barcode: '', categoryId: 0, status: 1, unit, isWeighed: unit ? 1 : 0, allowDiscount: 0, allowPoints });
  const line = CartItem.create({ product, quantity, price, subtotal: CartItem.subtotalOf(price, quantity, 1) });
  put(service, { product, quantity }, (lines) => [...lines, line], 'addTemporaryProduct');
}

/** Whoever listens to what comes into a cart hears of it. */
function put(service: SaleService, { traceNo = null, ...goods }: Pick<CartEntry, 'product' | 'quantity'> & Partial<CartEntry>, add: (lines: Sale['lines']) => Sale['lines'], action: SaleAction = 'addProduct'): void {
  service.change(action, (sale) => ({ ...sale, lines: add(sale.lines) }));
  shared(CartEntries).tell({ till: service.sale.till, ...goods, traceNo });
}
