import { debugLog } from '../../utils/debug-logger';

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

type Listener = (event: ProductEvent) => unknown;

/** Tells other devices and services what was done to products on this till. Nobody waits for them. */
export class ProductEvents {
  private readonly listeners = new Set<Listener>();

  /** Answers how to stop listening. */
  listen(listener: Listener): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  tell(event: ProductEvent): void {
    for (const listener of this.listeners) {
      void Promise.resolve(event)
        .then(listener)
        .catch((error: unknown) => debugLog(`⚠️ 商品变更通知失败: ${String(error)}`));
    }
  }
}
