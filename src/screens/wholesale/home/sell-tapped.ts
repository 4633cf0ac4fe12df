/*
 * Sells a product that was tapped: by the piece at once, or by weight when something lies on the
 * scale. Without a weight nothing is sold, and the cashier is told to weigh first.
 */
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { isWeighedProduct, sellPiece, sellWeight } from '../../../services/cart/add-product';
import type { SaleService } from '../../../services/cart/sale-service';
import { Placement } from '../../../services/recognition/placement';
import { TillScale } from '../../../services/scales/till-scale';
import { shared } from '../../../utils/registry';
import { attemptChange } from '../../../widgets/cart/attempt-change';
import { sellLoad } from '../../../widgets/cart/sell-product';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { speak } from '../../../widgets/wholesale/voice';

/** One piece more at the price that was agreed, or what lies on the scale. */
export async function sellTapped(service: SaleService, product: Product): Promise<void> {
  if (!isWeighedProduct(product)) return void attemptChange(() => sellPiece(service, product, { scanned: true }));
  // Zero and negative readings both count as nothing to sell.
  if (shared(TillScale).weight > 0) {
    // The placement learns which product was chosen only after the load was really sold; a sale
    // that did not come about leaves it open.
    if (await sellLoad(service, (kilograms) => attemptChange(() => sellWeight(service, product, kilograms)))) shared(Placement).choose(product);
    return;
  }
  speak('请先称重');
  tillMessages.center(S('wholesale.weigh_first'), 'orange');
}
