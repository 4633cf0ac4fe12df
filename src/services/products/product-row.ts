import type { Values } from '../../database/executor';
import { isWeighedType, type Product, productFields } from '../../models/product';

/** The columns that an edit of a product writes. Scales and the server know its type, which therefore is never empty. */
export const productRow = (product: Product): Values => productFields.toRow({ ...product, productType: product.productType ?? (product.isWeighed === 1 ? 'weight' : 'normal') });

/** The type and the switch say the same: where an edit has changed one of them, the other follows. */
export function withOneWeighing(product: Product, before: Product): Product {
  const { productType, isWeighed } = product;
  if (productType !== before.productType && isWeighed === before.isWeighed) return { ...product, isWeighed: isWeighedType(productType) ?? isWeighed };
  if (productType !== before.productType || (isWeighed === 1) === (before.isWeighed === 1)) return product;
  return { ...product, productType: isWeighed === 1 ? 'weight' : 'normal' };
}
