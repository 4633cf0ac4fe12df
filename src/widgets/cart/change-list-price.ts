import type { Product } from '../../models/product';
import * as lines from '../../services/cart/edit-line';
import type { SaleService } from '../../services/cart/sale-service';
import { listPriceOf } from '../../services/cart/till-rules';
import { Money } from '../../utils/money';
import { ask } from '../shell/layers/navigator';
import { attempt, attemptChange } from './attempt-change';
import { ProductPriceModifyDialog } from './dialogs/product-price-modify-dialog';

interface Options {
  /** Whether the price so far stands there to be confirmed or typed over. */
  isProposed?: boolean;
  /** How its screen tells the cashier. */
  changed: (price: string) => void;
  failed: () => void;
}

/** Asks for how much a product sells from now on, to everybody who buys at such a till. */
export async function changeListPrice(service: SaleService, product: Product, { isProposed, changed, failed }: Options): Promise<void> {
  if (!attemptChange(() => service.check('changeProduct'))) return;
  const before = listPriceOf(service.sale.till, product);
  const price = await ask(ProductPriceModifyDialog, { name: product.name, price: before, ...(isProposed && { suggested: before }) });
  if (price === undefined || price === before) return;
  await attempt(async () => {
    const isStored = await lines.changeListPrice(service, product, price);
    if (isStored) changed(Money.format(price));
    else failed();
    return isStored;
  });
}
