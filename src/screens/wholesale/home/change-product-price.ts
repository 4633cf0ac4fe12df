/*
 * Asks for a new price of a product and hands it to changeForGood, provided the user may edit
 * products.
 */
import type { Product } from '../../../models/product';
import type { SaleService } from '../../../services/cart/sale-service';
import { listPriceOf } from '../../../services/cart/till-rules';
import { ProductPriceModifyDialog } from '../../../widgets/cart/dialogs/product-price-modify-dialog';
import { changeForGood } from '../../../widgets/cart/edit-line';
import { mayEditProducts } from '../../../widgets/cart/sell-product';
import { ask } from '../../../widgets/shell/layers/navigator';

/** What traders pay for a product from now on; others go on paying the retail price. */
export async function changeProductPrice(service: SaleService, product: Product): Promise<void> {
  if (!mayEditProducts()) return;
  // The list price at this sale's till serves both as the current price and as the suggestion.
  const now = listPriceOf(service.sale.till, product);
  const price = await ask(ProductPriceModifyDialog, { name: product.name, price: now, suggested: now });
  // Only undefined counts as no answer. A plain truth test would also drop a price of 0.
  if (price !== undefined) await changeForGood(service, { product }, price);
}
