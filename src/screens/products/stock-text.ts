import type { Product } from '../../models/product';
import { isWeightUnit } from '../../utils/weight-units';

const isWeighed = ({ isWeighed, productType }: Product): boolean => isWeighed === 1 || productType === 'weight';

/** What lies on the shelf: weights to two decimals, all else in whole pieces. */
export const stockText = (product: Product): string => String((isWeighed(product) ? Number(product.stock.toFixed(2)) : Math.trunc(product.stock)) || 0);

/** A quantity that has moved; weights show one decimal at least. */
export function movedText(amount: number, product: Product): string {
  if (isWeighed(product) || isWeightUnit(product.unit ?? '')) return amount.toFixed(2).replace(/0$/, '');
  return Number.isInteger(amount) ? String(amount) : amount.toFixed(1);
}
