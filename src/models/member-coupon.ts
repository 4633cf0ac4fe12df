import { given, integer, type JsonRecord, real, text } from './read-json';

/** A coupon that a member holds. Amounts are in yuan. */
export interface MemberCoupon {
  id: number | null;
  memberId: number | null;
  /** The kind of coupon that it is one of. */
  couponId: number | null;
  /** Its own code. */
  name: string;
  type: string;
  discountValue: number | null;
  minAmount: number | null;
  /** The most that it takes off. */
  maxDiscount: number | null;
  expiryDate: string | null;
  /** 1 = not yet used, 0 = used. */
  status: number;
  usedAt: string | null;
  createdAt: string | null;
}

export const MemberCoupon = {
  fromJson: (map: JsonRecord): MemberCoupon => ({
    id: integer(map.id),
    memberId: integer(map.member_id ?? map.memberId),
    couponId: integer(map.coupon_id ?? map.couponId),
    name: text(map.name) ?? '',
    type: text(map.type) ?? 'discount',
    discountValue: real(map.discount_value ?? map.discountValue),
    minAmount: real(map.min_amount ?? map.minAmount),
    maxDiscount: real(map.max_discount ?? map.maxDiscount),
    expiryDate: text(map.expiry_date ?? map.expiryDate),
    status: integer(map.status) ?? 1,
    usedAt: text(map.used_at ?? map.usedAt),
    createdAt: text(map.created_at ?? map.createdAt),
  }),

  toJson: (coupon: MemberCoupon): Record<string, unknown> => ({
    ...given({ id: coupon.id, member_id: coupon.memberId, coupon_id: coupon.couponId }),
    name: coupon.name,
    type: coupon.type,
    ...given({ discount_value: coupon.discountValue, min_amount: coupon.minAmount, max_discount: coupon.maxDiscount, expiry_date: coupon.expiryDate }),
    status: coupon.status,
    ...given({ used_at: coupon.usedAt, created_at: coupon.createdAt }),
  }),
};
