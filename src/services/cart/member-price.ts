import type { CartItem } from '../../models/cart-item';
import type { Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { tillRules } from './till-rules';

/** Nothing but a member's terms lowers a unit price that neither the cashier nor an activity has made. */
export function isMemberPrice({ till, member }: Pick<Sale, 'till' | 'member'>, line: CartItem): boolean {
  if (!member || !tillRules[till].memberPrices || line.isGift || line.isPriceModified || line.isPromotionLocked || line.promotionName) return false;
  return Money.yuanToCents(line.price) - Money.yuanToCents(line.flavorExtra) < Money.yuanToCents(line.product.price);
}
