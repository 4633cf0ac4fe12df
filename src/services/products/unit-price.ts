import type { Product } from '../../models/product';
import { Money } from '../../utils/money';

/** What a member's level takes off the retail price. */
export interface MemberTerms {
  /** A fraction: 0.9 takes a tenth off. Null where the level gives no discount. */
  discountRate: number | null;
  /** Whether the level has member prices. */
  memberPrices: boolean;
}

/**
 * What one unit of a product costs, in yuan; without terms it is the retail price. A level's discount goes before a member
 * price, and a rate of 0 is none. An option that makes the goods cheaper does so before any discount; what one costs extra is
 * not in here.
 */
export function unitPrice({ price, memberPrice, allowDiscount }: Product, terms: MemberTerms | null, option = 0): number {
  const withOption = (yuan: number): number => Math.max(0, yuan + Math.min(0, option));
  if (!terms || (allowDiscount !== null && allowDiscount !== 1)) return withOption(price);
  const { discountRate, memberPrices } = terms;
  if (discountRate !== null && discountRate > 0 && discountRate < 1) return Money.centsToYuan(Money.discountCents(Money.yuanToCents(withOption(price)), discountRate));
  return withOption(memberPrices && memberPrice !== null && memberPrice > 0 && memberPrice < price ? memberPrice : price);
}
