import { integer, type JsonRecord, real, text } from './read-json';
import { field, RecordFields, type RecordOf } from './record-fields';

/** A coupon that a member holds. Amounts are in yuan. */
const list = {
  id: field(integer),
  memberId: field(integer),
  /** The kind of coupon that it is one of. */
  couponId: field(integer),
  /** Its own code. */
  name: field(text, { otherwise: '' }),
  type: field(text, { otherwise: 'discount' }),
  discountValue: field(real),
  minAmount: field(real),
  /** The most that it takes off. */
  maxDiscount: field(real),
  expiryDate: field(text),
  /** 1 = not yet used, 0 = used. */
  status: field(integer, { otherwise: 1 }),
  usedAt: field(text),
  createdAt: field(text),
};

const fields = new RecordFields(list);

export interface MemberCoupon extends RecordOf<typeof list> {}

export const MemberCoupon = {
  fromJson: (map: JsonRecord): MemberCoupon => fields.fromJson(map),
  toJson: (coupon: MemberCoupon): Record<string, unknown> => fields.toJson(coupon),
};
