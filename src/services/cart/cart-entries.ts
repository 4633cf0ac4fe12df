import type { Product } from '../../models/product';
import type { Till } from '../../models/sale';
import { Listeners } from '../../utils/listeners';

/** What was just put into a cart: the line may have been there before. */
export interface CartEntry {
  till: Till;
  product: Product;
  /** Pieces, or the weight in the product's own unit. */
  quantity: number;
  /** The number on the label of this very piece. */
  traceNo: string | null;
}

/** Tells whoever speaks, shows or watches what is sold. */
export class CartEntries extends Listeners<CartEntry> {}
