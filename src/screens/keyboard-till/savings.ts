/*
 * Splits what the customer saves into labelled amounts in cents. Lines that are not gifts fall
 * into three groups that do not overlap: priced by hand, lowered by a promotion, or left for the
 * member. What the totals hold beyond the gifts and the named amounts becomes the last entry, for
 * the order as a whole.
 */
import { CartItem } from '../../models/cart-item';
import type { PromotionResult } from '../../models/promotion-result';
import type { Sale } from '../../models/sale';
import { S } from '../../l10n/localization-service';
import type { Totals } from '../../services/cart/totals';
import { Money } from '../../utils/money';

export interface Saving {
  id: string | number;
  label: string;
  cents: number;
  by: 'member' | 'activity' | 'hand';
}

/** What makes up the customer's saving, goods that were given away apart. The amounts add up to what the till shows. */
export function savingsOf(sale: Sale, { saved }: Pick<Totals, 'saved'>): Saving[] {
  const paid = sale.lines.filter(({ isGift }) => !isGift);
  // A price set by hand outranks a promotion: such a line belongs here even if its promotionName
  // is set.
  const byHand = paid.filter(({ isPriceModified }) => isPriceModified);
  const reduced = paid.filter(({ isPriceModified, promotionName }) => !isPriceModified && promotionName !== null);
  const forMember = paid.filter(({ isPriceModified, promotionName }) => !isPriceModified && promotionName === null);
  // When sale.amount is set, a full reduction is entered with 0 cents, and whatever was saved that
  // way is left to the rest below.
  const activities = sale.promotions.map((promotion): Saving => ({ id: promotion.activityId, label: promotion.activityName || promotion.description, cents: centsOf(promotion, reduced, sale.amount === null), by: 'activity' }));
  const named: Saving[] = [
    ...present({ id: 'member', label: S('keyboard.saving.member'), cents: savedIn(forMember), by: 'member' }),
    ...activities,
    ...present({ id: 'price', label: S('keyboard.saving.price'), cents: savedIn(byHand), by: 'hand' }),
  ];
  const gifts = sale.lines.reduce((sum, line) => sum + (line.isGift ? CartItem.retailCents(line) : 0), 0);
  // With 1380 saved, 500 in gifts and 800 + 80 named, the rest is 0 and the order gets no entry;
  // with 1400 saved it would get one of 20.
  const rest = saved - gifts - totalOf(named);
  return [...named, ...present({ id: 'order', label: S('keyboard.saving.order'), cents: rest, by: 'hand' })];
}

export const totalOf = (savings: readonly Saving[]): number => savings.reduce((sum, { cents }) => sum + cents, 0);

/** An activity of the whole order names its amount; the others lie in the prices of their lines. */
const centsOf = ({ activityType, discountAmount, shares }: PromotionResult, reduced: readonly CartItem[], counts: boolean): number =>
  activityType === 'full_reduction' ? (counts ? Money.yuanToCents(discountAmount) : 0) : shares.length ? savedIn(reduced) : 0;

/**
 * Held at zero for each line, so that one sold above its retail price does not eat up the saving
 * of another. 20.00 sold for 12.00 gives 800.
 */
const savedIn = (lines: readonly CartItem[]): number => lines.reduce((sum, line) => sum + Math.max(0, CartItem.retailCents(line) - Money.yuanToCents(line.subtotal)), 0);

const present = (saving: Saving): Saving[] => (saving.cents > 0 ? [saving] : []);
