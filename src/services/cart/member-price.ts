import type { CartItem } from '../../models/cart-item';
import type { Sale } from '../../models/sale';
import { Money } from '../../utils/money';

/** Nothing but a member's terms lowers a unit price that neither the cashier nor an activity has made. */
export function isMemberPrice({ member }: Pick<Sale, 'member'>, line: CartItem): boolean {
  if (!member || line.isGift || line.isPriceModified || line.isPromotionLocked || line.promotionName) return false;
  return Money.yuanToCents(line.price) - Money.yuanToCents(line.flavorExtra) < Money.yuanToCents(line.product.price);
}
