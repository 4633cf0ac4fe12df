/*
 * Shows what lowers the price of the sale at checkout: the member's coupon, which the cashier can
 * choose or remove, and the shop's activities, which are only displayed. Coupon changes pass the
 * check in order-amount first and are then written to the sale as a new state made from the one
 * before. The activities are added up in cents for the heading and listed one by one below it.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { SaleService } from '../../services/cart/sale-service';
import { activitiesThatCount } from '../../services/checkout/order-of-sale';
import { couponsAtServer } from '../../services/members/terms/coupons-at-server';
import { Money } from '../../utils/money';
import { attemptChange } from '../cart/attempt-change';
import { IconButton } from '../kit/icon-button';
import { TouchButton } from '../kit/touch-button';
import { CloseIcon } from '../shell/icons';
import { ask } from '../shell/layers/navigator';
import { couponValue, CouponSelectDialog } from './coupon-select-dialog';
import styles from './checkout-parts.module.css';
import { mayUseCoupon } from './order-amount';

/** The member's coupons, of which an order takes one. */
export const CouponSection = observer(function CouponSection({ service }: { service: SaleService }) {
  const { sale, totals } = service;
  const coupons = sale.member?.coupons ?? [];
  // Counts by status alone. Minimum amount and expiry date are judged in the dialog, so it may
  // show fewer usable coupons than this number.
  const usable = coupons.filter(({ status }) => status === 1).length;
  const { coupon } = sale;
  const choose = async () => {
    if (!mayUseCoupon(service)) return;
    // Not awaited, so the dialog opens at once with the till's own coupons. A member is certain
    // here: the button is disabled without a usable coupon, and without a member there are none.
    const current = couponsAtServer(sale.member!, coupons);
    // Coupons are measured after the activities: goods of 10000 cents less promotions of 1500 give
    // 8500, which is what a minimum amount is compared with.
    const chosen = await ask(CouponSelectDialog, { coupons, current, orderAmount: totals.goods - totals.promotions, selectedCoupon: coupon });
    // Undefined means cancelled and keeps the present coupon, while null is a choice and takes it
    // off.
    if (chosen !== undefined) attemptChange(() => service.change('coupon', (before) => ({ ...before, coupon: chosen })));
  };
  return (
    <div className={styles.coupons}>
      <h3>
        {S('checkout.coupon')}
        {usable > 0 && <span>{S('checkout.coupons_usable', { count: usable })}</span>}
      </h3>
      {coupon ? (
        <div className={styles.coupon}>
          <b>{couponValue(coupon)}</b>
          <span>
            {coupon.name}
            <em>-¥{Money.display(totals.coupon)}</em>
          </span>
          <IconButton aria-label={S('common.delete')} onClick={() => mayUseCoupon(service) && attemptChange(() => service.change('coupon', (before) => ({ ...before, coupon: null })))}>
            <CloseIcon size={22} />
          </IconButton>
        </div>
      ) : (
        <TouchButton wide disabled={!usable} onClick={choose}>
          {S(usable ? 'checkout.select_coupon' : 'checkout.no_coupon')}
        </TouchButton>
      )}
    </div>
  );
});

/** What the shop's activities take off this sale. */
export const PromotionSection = observer(function PromotionSection({ service }: { service: SaleService }) {
  const promotions = activitiesThatCount(service.sale);
  if (!promotions.length) return null;
  // Each amount is turned into cents before adding, which keeps fractions exact: 0.10 and 0.20
  // yuan become 10 + 20 = 30 cents.
  const total = promotions.reduce((sum, { discountAmount }) => sum + Money.yuanToCents(discountAmount), 0);
  return (
    <div className={styles.promotions}>
      <h3>
        {S('checkout.promotions')}
        <em>-¥{Money.display(total)}</em>
      </h3>
      {promotions.map((result) => (
        <p key={result.activityId + result.description}>
          <span>
            {result.activityName}: <small>{result.description}</small>
          </span>
          <em>-¥{result.discountAmount.toFixed(2)}</em>
        </p>
      ))}
    </div>
  );
});
