import type { CartItem } from '../../models/cart-item';
import type { PaymentRecord } from '../../models/payment-record';
import type { PromotionResult } from '../../models/promotion-result';
import type { Rounding, Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { sum } from '../../utils/sum';
import { couponCents } from './coupon-discount';
import { listPriceOf, tillRules } from './till-rules';

/** What a sale comes to, in cents: what a customer sees and pays, and what the order says, is here and nowhere else. */
export interface Totals {
  /** The lines as they are charged. */
  goods: number;
  /** Taken off the whole order: by activities, or by the amount that was set by hand. */
  promotions: number;
  coupon: number;
  rounding: number;
  due: number;
  /** All that the customer saves against the till's list prices. */
  saved: number;
  paid: number;
  /** Below zero it is change. */
  left: number;
}

export function totalsOf(sale: Sale, payments: readonly Pick<PaymentRecord, 'amount'>[]): Totals {
  const goods = sum(sale.lines, chargedCents);
  const reduced = sale.amount === null ? goods - wholeOrderCents(sale) : Money.yuanToCents(sale.amount);
  const beforeCoupon = Math.max(0, reduced);
  const coupon = sale.coupon ? Math.min(beforeCoupon, couponCents(sale.coupon, beforeCoupon)) : 0;
  const due = rounded(beforeCoupon - coupon, sale.rounding);
  const paid = sum(payments, ({ amount }) => Money.yuanToCents(amount));
  return {
    goods,
    promotions: goods - beforeCoupon,
    coupon,
    rounding: beforeCoupon - coupon - due,
    due,
    saved: Math.max(0, sum(sale.lines, (line) => savedCents(sale, line)) + goods - due),
    paid,
    left: due - paid,
  };
}

/** Only cash gives change: the payment that has to go back before the sale may cost so few cents. Null where none has to. */
export function overpaidWith<Payment extends Pick<PaymentRecord, 'amount' | 'method'>>(payments: readonly Payment[], due: number): Payment | null {
  const exact = payments.filter(({ method }) => method !== 'cash').toSorted((one, other) => one.amount - other.amount);
  const excess = sum(exact, ({ amount }) => Money.yuanToCents(amount)) - due;
  return excess > 0 ? (exact.find(({ amount }) => Money.yuanToCents(amount) >= excess) ?? exact.at(-1)!) : null;
}

/** Whether an activity is taken off the order. Elsewhere those on single lines lie in those lines' own prices. */
export const isOffOrder = ({ till }: Pick<Sale, 'till'>, { activityType }: PromotionResult): boolean => activityType === 'full_reduction' || tillRules[till].promotions === 'order';

const wholeOrderCents = (sale: Sale): number => sum(sale.promotions, (promotion) => (isOffOrder(sale, promotion) ? Money.yuanToCents(promotion.discountAmount) : 0));

const chargedCents = (line: CartItem): number => (line.isGift ? 0 : Money.yuanToCents(line.subtotal));

/** A raised price saves nothing. */
function savedCents({ till }: Sale, line: CartItem): number {
  const listed = Money.yuanToCents(listPriceOf(till, line.product)) + Money.yuanToCents(line.flavorExtra);
  return Math.max(0, Money.subtotalCents(listed, line.quantity) - chargedCents(line));
}

function rounded(cents: number, { mode, by }: Rounding): number {
  const step = { none: 1, fen: 10, jiao: 100 }[mode];
  const down = cents - (cents % step);
  // A standing choice gives nothing away: goods for 0.85 are not free.
  return down === 0 && by === 'shop' ? cents : down;
}
