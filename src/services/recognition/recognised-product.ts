import type { Product } from '../../models/product';
import { shared } from '../../utils/registry';
import { ProductCatalogue } from '../products/search/product-catalogue';
import type { AiRecognitionResult } from './recogniser';

/** Goods without a barcode go by their id, and no id begins with a zero. Null for what is no longer sold. */
export function recognisedProduct({ sku }: Pick<AiRecognitionResult, 'sku'>): Product | null {
  const catalogue = shared(ProductCatalogue);
  return (/^[1-9]\d*$/.test(sku) && catalogue.findById(Number(sku))) || catalogue.findByBarcode(sku);
}
