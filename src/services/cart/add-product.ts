import { CartItem } from '../../models/cart-item';
import type { Product } from '../../models/product';
import type { Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { fromKilograms } from '../../utils/weight-units';
import { PackageStockCalculator } from '../products/shelf/package-stock-calculator';
import { ProductService } from '../products/product-service';
import { addPiece, addWeighed } from './cart-lines';
import type { SaleService } from './sale-service';
import type { ScaleLabel } from './scanned-code';

/** A packet of 500g is sold by the piece. */
const weightUnits = new Set(['kg', 'g', '千克', '公斤', '斤', '克', '两']);

export const isWeighedProduct = ({ isWeighed, unit }: Product): boolean => isWeighed === 1 || weightUnits.has(unit?.toLowerCase() ?? '');

/** Whether enough is there of goods that must not be oversold, larger packages included. An error never stops a sale. */
export async function mayBeSold(product: Product): Promise<boolean> {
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

export function sellPiece(service: SaleService, product: Product, { scanned = false } = {}): void {
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product, { scanned }) }));
}

export function sellWeight(service: SaleService, product: Product, kilograms: number): void {
  service.change('addProduct', (sale) => ({ ...sale, lines: addWeighed(sale.lines, product, fromKilograms(kilograms, product.unit)) }));
}

/** The label of a scale brings the weight, or the amount that the customer has read on it. */
export function sellLabel(service: SaleService, { product, isWeight, value }: ScaleLabel): void {
  const price = Money.yuanToCents(product.price);
  // Not rounded: it must come to just those cents again.
  const quantity = isWeight ? fromKilograms(value / 1000, product.unit) : value / price;
  const add = (lines: Sale['lines']): Sale['lines'] => (isWeight || price > 0 ? addWeighed(lines, product, quantity) : [...lines, pricedByLabel(product, value)]);
  service.change('addProduct', (sale) => ({ ...sale, lines: add(sale.lines) }));
}

/** Only the scale knows what these goods cost. */
function pricedByLabel(product: Product, cents: number): CartItem {
  const price = Money.centsToYuan(cents);
  return CartItem.create({ product, quantity: 1, price, subtotal: price, isWeighed: true, isPriceModified: true });
}
