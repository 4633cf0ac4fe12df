import type { Product } from '../../models/product';
import { shared } from '../../utils/registry';
import { ProductCatalogue } from '../products/search/product-catalogue';
import type { AiRecognitionResult } from './recogniser';

/** Goods without a barcode go by their id, and no id begins with a zero; they may have got a barcode since. Null for what is no longer sold. */
export function recognisedProduct({ sku }: Pick<AiRecognitionResult, 'sku'>): Product | null {
  const { findById, findByBarcode } = shared(ProductCatalogue);
  const numbered = /^[1-9]\d*$/.test(sku) ? findById(Number(sku)) : null;
  return numbered && !numbered.barcode?.trim() ? numbered : (findByBarcode(sku) ?? numbered);
}

export interface RecognisedProduct extends Pick<AiRecognitionResult, 'sku' | 'score'> {
  /** As the catalogue knows it now: a price may have changed since the goods were recognised. */
  product: Product;
}

/** The candidates that are on sale, in their order. Goods that were taught before and after they had a barcode come once. */
export function recognisedProducts(candidates: readonly AiRecognitionResult[]): RecognisedProduct[] {
  const found = new Map<Product, RecognisedProduct>();
  for (const { sku, score } of candidates) {
    const product = recognisedProduct({ sku });
    if (product && !found.has(product)) found.set(product, { sku, score, product });
  }
  return [...found.values()];
}
