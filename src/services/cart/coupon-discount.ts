import type { MemberCoupon } from '../../models/member-coupon';
import { Money } from '../../utils/money';

/** What a coupon takes off an amount, both in cents; nothing below its minimum. */
export function couponCents({ type, discountValue, minAmount, maxDiscount }: MemberCoupon, cents: number): number {
  if (cents < Money.yuanToCents(minAmount ?? 0)) return 0;
  const off = type === 'discount' ? cents - Math.ceil((cents * (discountValue ?? 100)) / 100) : Money.yuanToCents(discountValue ?? 0);
  const most = maxDiscount ? Money.yuanToCents(maxDiscount) : cents;
  return Math.max(0, Math.min(off, most, cents));
}
