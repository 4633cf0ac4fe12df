import { Listeners } from '../../utils/listeners';

export type ProductEvent =
  /** What label scales and shelf labels say of these products has changed, wherever that was done. */
  | { kind: 'shown'; ids: readonly number[] }
  | { kind: 'deleted'; products: readonly { id: number; barcode: string | null }[] };

/** Tells other devices and services what has become of products. */
export class ProductEvents extends Listeners<ProductEvent> {}
