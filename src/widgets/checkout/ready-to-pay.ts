import type { SaleService } from '../../services/cart/sale-service';
import { lookUpsOf } from '../cart/look-ups';
import { memberOnTheWay } from '../members/choose-member';

let wishes = 0;

/**
 * Waits until money can be taken at once: what was scanned is in the cart, and whoever was chosen is on it. False where
 * nobody came, the cart has gone, or it is to be paid otherwise by now: only the latest wish counts.
 */
export async function readyToPay(service: SaleService): Promise<boolean> {
  const wish = ++wishes;
  return (await memberOnTheWay(service)) !== false && (await lookUpsOf(service).whenReady()) && wish === wishes;
}
