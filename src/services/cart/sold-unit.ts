import type { Product } from '../../models/product';
import { isWeightUnit } from '../../utils/weight-units';
import { isWeighedProduct } from './add-product';

/** Goods sold by weight under a unit such as 件 are sold by the kilogram. Behind a number, 500g would be read as a part of it. */
export function weightUnitOf({ unit }: Pick<Product, 'unit'>): string {
  const own = unit?.trim() ?? '';
  return own.toLowerCase() === '500g' ? '斤' : isWeightUnit(own) ? own : 'kg';
}

/** What its price is for, and what a quantity of it counts. `piece`: for counted goods without a unit of their own. */
export const soldUnit = (product: Product, piece = '个'): string => (isWeighedProduct(product) ? weightUnitOf(product) : product.unit || piece);

/** The same as an order keeps it: counted goods can have none. */
export const storedUnit = (product: Pick<Product, 'isWeighed' | 'unit'>): string | null => (isWeighedProduct(product) ? weightUnitOf(product) : product.unit);
