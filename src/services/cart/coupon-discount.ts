import type { MemberCoupon } from '../../models/member-coupon';
import { Money } from '../../utils/money';

type Coupon = Pick<MemberCoupon, 'type' | 'discountValue' | 'minAmount' | 'maxDiscount'>;

/** What a coupon takes off an amount, both in cents; nothing below its minimum. */
export function couponCents(coupon: Coupon, cents: number): number {
  const { minAmount, maxDiscount } = coupon;
  if (cents < Money.yuanToCents(minAmount ?? 0)) return 0;
  const most = maxDiscount ? Money.yuanToCents(maxDiscount) : cents;
  return Math.max(0, Math.min(valueOf(coupon, cents), most, cents));
}

/** Other kinds give goods or delivery, and take no money off. */
function valueOf({ type, discountValue }: Coupon, cents: number): number {
  if (type === 'cash') return Money.yuanToCents(discountValue ?? 0);
  return type === 'discount' ? Money.discountCents(cents, 1 - partPaid(discountValue)) : 0;
}

/** The part of the price that is paid. The back-end names it in percent, a till as a fraction. */
function partPaid(discountValue: number | null): number {
  const value = discountValue || 1;
  return value > 1 ? value / 100 : value;
}
