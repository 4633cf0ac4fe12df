import type { Product } from '../../../models/product';
import { quantityOnLabel } from '../../../services/cart/add-product';
import { codeSources, fetchGoods } from '../../../services/cart/code-sources';
import { readGoods } from '../../../services/cart/scanned-code';

/** The goods that the label of a pack names, and how much of them is in it, in their own unit; null for other codes. */
export async function readPack(code: string): Promise<{ product: Product; quantity: number } | null> {
  await fetchGoods(code);
  const found = readGoods(code, codeSources('touch'));
  if (found.kind === 'label') return { product: found.label.product, quantity: quantityOnLabel(found.label) ?? 1 };
  return found.kind === 'product' ? { product: found.product, quantity: 1 } : null;
}
