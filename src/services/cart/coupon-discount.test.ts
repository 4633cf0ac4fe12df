import { expect, test } from 'vitest';
import { MemberCoupon } from '../../models/member-coupon';
import { couponCents } from './coupon-discount';

test.each([
  ['cash', { discount_value: 10 }, 5860, 1000],
  ['cash', { discount_value: 80 }, 5000, 5000],
  ['cash', { discount_value: 10, min_amount: 50 }, 4999, 0],
  // A percentage that is paid, or, from a till, a fraction.
  ['discount', { discount_value: 88 }, 1234, 148],
  ['discount', { discount_value: 0.8 }, 10_000, 2000],
  ['discount', { discount_value: 1 }, 10_000, 0],
  ['discount', { discount_value: 50, max_discount: 20 }, 10_000, 2000],
  ['discount', {}, 10_000, 0],
  // Goods and delivery are given, no money.
  ['gift', { discount_value: 10 }, 5000, 0],
  ['shipping', { discount_value: 6 }, 5000, 0],
])('a %s coupon %o takes its part of %i cents', (type, values, cents, off) => {
  expect(couponCents(MemberCoupon.fromJson({ type, ...values }), cents)).toBe(off);
});
