import { Listeners } from '../../utils/listeners';

/** A product as label-printing scales are told of it. */
export interface ScaleProduct {
  id: number;
  product_name: string;
  plu_code: string;
  retail_price: number;
  unit: string | null;
  unit_name: string | null;
  category_id: number | null;
  barcode: string | null;
  is_weighed: number;
  product_type?: string;
}

export type ProductEvent =
  /** Scales that know the product by its number print the wrong label until they are told. */
  | { kind: 'plu'; product: ScaleProduct }
  | { kind: 'deleted'; products: readonly { id: number; barcode: string | null }[] };

/** Tells other devices and services what was done to products on this till. */
export class ProductEvents extends Listeners<ProductEvent> {}
