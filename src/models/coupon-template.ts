import { epochSeconds } from '../utils/local-time';
import { dateTime, given, integer, type JsonRecord, real, text } from './read-json';

/** A kind of coupon that a shop gives out. Amounts are in yuan. */
export interface CouponTemplate {
  id: number | null;
  merchantId: number;
  templateName: string;
  couponType: string;
  discountValue: number;
  minAmount: number;
  /** The most that one takes off. */
  maxDiscount: number | null;
  validDays: number;
  usageLimitPerUser: number;
  totalQuantity: number;
  issuedQuantity: number;
  usedQuantity: number;
  applicableProducts: string | null;
  memberLevels: string | null;
  issueRules: string | null;
  usageRules: string | null;
  /** 1 = given out, 0 = deleted, anything else = only listed. */
  status: number;
  /** Epoch seconds. */
  createdAt: number | null;
  updatedAt: number | null;
}

const seconds = (value: unknown): number | null => {
  const time = dateTime(value);
  return time && epochSeconds(time);
};

export const CouponTemplate = {
  fromJson: (map: JsonRecord): CouponTemplate => ({
    id: integer(map.id),
    merchantId: integer(map.merchant_id) ?? 0,
    templateName: text(map.template_name) ?? '',
    couponType: text(map.coupon_type) ?? '',
    discountValue: real(map.discount_value) ?? 0,
    minAmount: real(map.min_amount) ?? 0,
    maxDiscount: real(map.max_discount),
    validDays: integer(map.valid_days) ?? 30,
    usageLimitPerUser: integer(map.usage_limit_per_user) ?? 1,
    totalQuantity: integer(map.total_quantity) ?? 0,
    issuedQuantity: integer(map.issued_quantity) ?? 0,
    usedQuantity: integer(map.used_quantity) ?? 0,
    applicableProducts: text(map.applicable_products),
    memberLevels: text(map.member_levels),
    issueRules: text(map.issue_rules),
    usageRules: text(map.usage_rules),
    status: integer(map.status) ?? 1,
    createdAt: seconds(map.created_at),
    updatedAt: seconds(map.updated_at),
  }),

  toJson: (template: CouponTemplate): Record<string, string | number | null> => ({
    ...given({ id: template.id }),
    merchant_id: template.merchantId,
    template_name: template.templateName,
    coupon_type: template.couponType,
    discount_value: template.discountValue,
    min_amount: template.minAmount,
    max_discount: template.maxDiscount,
    valid_days: template.validDays,
    usage_limit_per_user: template.usageLimitPerUser,
    total_quantity: template.totalQuantity,
    issued_quantity: template.issuedQuantity,
    used_quantity: template.usedQuantity,
    applicable_products: template.applicableProducts,
    member_levels: template.memberLevels,
    issue_rules: template.issueRules,
    usage_rules: template.usageRules,
    status: template.status,
    ...given({ created_at: template.createdAt, updated_at: template.updatedAt }),
  }),
};
