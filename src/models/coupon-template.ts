/*
 * Reads coupon templates from JSON through one field list, which also yields the `CouponTemplate`
 * type. Both timestamps pass through a reader of their own that brings them to epoch seconds.
 */
import { epochSeconds } from '../utils/local-time';
import { dateTime, integer, type JsonRecord, real, text } from './read-json';
import { field, RecordFields, type RecordOf } from './record-fields';

/** A kind of coupon that a shop gives out. Amounts are in yuan. */
const list = {
  id: field(integer),
  merchantId: field(integer, { otherwise: 0 }),
  templateName: field(text, { otherwise: '', edited: true }),
  couponType: field(text, { otherwise: '', edited: true }),
  discountValue: field(real, { otherwise: 0, edited: true }),
  minAmount: field(real, { otherwise: 0, edited: true }),
  /** The most that one takes off. */
  maxDiscount: field(real, { edited: true }),
  validDays: field(integer, { otherwise: 30, edited: true }),
  usageLimitPerUser: field(integer, { otherwise: 1, edited: true }),
  totalQuantity: field(integer, { otherwise: 0, edited: true }),
  issuedQuantity: field(integer, { otherwise: 0 }),
  usedQuantity: field(integer, { otherwise: 0 }),
  applicableProducts: field(text, { edited: true }),
  memberLevels: field(text, { edited: true }),
  issueRules: field(text, { edited: true }),
  usageRules: field(text, { edited: true }),
  /** 1 = given out, 0 = deleted, anything else = only listed. */
  status: field(integer, { otherwise: 1, edited: true }),
  /** Epoch seconds. */
  createdAt: field(seconds),
  updatedAt: field(seconds),
};

/**
 * What `integer` can read goes to `dateTime` as a number, anything else as it came; `??` lets a 0
 * through as a number too. Without a time the result is null. It has to stay a hoisted function
 * declaration: `list` above uses it while the module loads, and a `const` would throw there.
 */
function seconds(value: unknown): number | null {
  const time = dateTime(integer(value) ?? value);
  return time && epochSeconds(time);
}

export const couponTemplateFields = new RecordFields(list);

export interface CouponTemplate extends RecordOf<typeof list> {}

export const CouponTemplate = {
  fromJson: (map: JsonRecord): CouponTemplate => couponTemplateFields.fromJson(map),
};
