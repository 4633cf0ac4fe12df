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
 * What one unit of a product costs, in yuan; without terms it is the retail price. A level's discount goes before
 * a member price. Goods on which no discount is allowed cost a member what `undiscounted` says.
 */
export function unitPrice({ price, memberPrice, allowDiscount }: Product, terms: MemberTerms | null, undiscounted: 'retail' | 'member' = 'retail'): number {
  if (!terms) return price;
  const { discountRate, memberPrices } = terms;
  const discounted = allowDiscount === null || allowDiscount === 1;
  if (!discounted && undiscounted === 'retail') return price;
  if (discounted && discountRate !== null && discountRate < 1) return Money.centsToYuan(Money.discountCents(Money.yuanToCents(price), discountRate));
  return memberPrices && memberPrice !== null && memberPrice > 0 && memberPrice < price ? memberPrice : price;
}
