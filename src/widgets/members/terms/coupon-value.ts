import { S } from '../../../l10n/localization-service';
import type { CouponTemplate } from '../../../models/coupon-template';
import { Money } from '../../../utils/money';

/** "¥20", or "8.0折" for one that takes a share off: 0.8 here, 80 where the back-end made it. */
export const couponValue = ({ couponType, discountValue }: CouponTemplate): string =>
  couponType === 'cash' ? `¥${Money.short(discountValue)}` : S('dialogs.discount.quick_discount_format', { v: (discountValue > 1 ? discountValue / 10 : discountValue * 10).toFixed(1) });
