import type { Product } from '../../../models/product';
import { ProductSearchIndex } from './product-search-index';
import type { GroupOf } from './search-texts';

const indexes = new WeakMap<readonly Product[], ProductSearchIndex>();

/** Gives a list the index with which it will be searched. */
export const indexProducts = (products: readonly Product[], index: ProductSearchIndex): void => void indexes.set(products, index);

/**
 * The products whose barcode, name, mnemonic code or PLU holds the typed text, the likeliest first. A list is
 * searched again as it was the first time: it must be replaced, never changed.
 */
export function searchAndRankProducts(products: readonly Product[], query: string, groupOf: GroupOf): Product[] {
  const text = query.trim().toLowerCase();
  return text ? indexOf(products).search(text, groupOf) : [];
}

/** The same products, in no order. */
export const forEachMatch = (products: readonly Product[], query: string, take: (product: Product) => void): void => indexOf(products).forEachMatch(query.trim().toLowerCase(), take);

function indexOf(products: readonly Product[]): ProductSearchIndex {
  let index = indexes.get(products);
  if (!index) indexProducts(products, (index = new ProductSearchIndex(products)));
  return index;
}
