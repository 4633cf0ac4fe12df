import { S } from '../../../l10n/localization-service';
import type { CouponTemplate } from '../../../models/coupon-template';

/** "¥20", or "8.0折" for one that takes a share off. */
export const couponValue = ({ couponType, discountValue }: CouponTemplate): string =>
  couponType === 'cash' ? `¥${Number.isInteger(discountValue) ? discountValue : discountValue.toFixed(2)}` : S('dialogs.discount.quick_discount_format', { v: (discountValue * 10).toFixed(1) });
