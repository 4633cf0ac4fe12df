/*
 * Picks at most one tag for a line by testing the reasons in a set order, so the first that fits
 * hides those after it: gift, promotion, discount, reduced price, member price.
 */
import type { CartItem } from '../../models/cart-item';
import { S } from '../../l10n/localization-service';

export interface LineTag {
  text: string;
  color: string;
}

/** Why a line does not cost what stands on the shelf. */
export function tagOf({ isGift, discount, promotionName, isPriceModified, price, product }: CartItem, isForMember: boolean): LineTag | null {
  const { memberPrice } = product;
  const isLowered = price < product.price;
  const member = { text: S('keyboard.tag.member'), color: 'var(--member-price)' };
  if (isGift) return { text: S('keyboard.tag.gift'), color: '#f44336' };
  if (promotionName && !isPriceModified) return { text: promotionName, color: '#ff9800' };
  if (discount < 1) return member;
  // With a shelf price of 10 and a member price of 8, a line at 9 gets this tag too: neither
  // isForMember nor isPriceModified is asked here.
  if (memberPrice && memberPrice < product.price && isLowered) return { text: S('keyboard.tag.reduced'), color: '#4caf50' };
  return isForMember && isLowered && !isPriceModified ? member : null;
}
