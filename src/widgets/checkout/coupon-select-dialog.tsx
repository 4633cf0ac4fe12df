/*
 * Lets the cashier pick one coupon for the order, or none. The list starts with what the till
 * knows and is replaced by the server's once that promise resolves, so a coupon can become
 * unusable while the dialog is open. One check decides whether a coupon can be pressed, which
 * heading it stands under and what reason it shows. The result goes back through close: a coupon,
 * null for none, or no value when the cashier cancels.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { MemberCoupon } from '../../models/member-coupon';
import { dateTime } from '../../models/read-json';
import { couponCents } from '../../services/cart/coupon-discount';
import { Money } from '../../utils/money';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame } from '../shell/layers/dialog-frame';
import type { DialogProps } from '../shell/layers/navigator';
import styles from './coupon-select-dialog.module.css';

const typeNames: Readonly<Record<string, TextKey>> = {
  cash: 'dialogs.coupon.cash_coupon',
  discount: 'dialogs.coupon.discount_coupon',
  gift: 'dialogs.coupon.gift_coupon',
  shipping: 'dialogs.coupon.shipping_coupon',
};

/** Why a coupon cannot be used for an order of so many cents; null where it can. */
function unusable({ status, minAmount, expiryDate }: MemberCoupon, cents: number): string | null {
  // The first reason that applies wins, so a used coupon says so even if its date has passed too.
  if (status === 0) return S('dialogs.coupon.used');
  if (status !== 1) return S('dialogs.coupon.expired');
  // An order that just reaches the minimum qualifies: with a minimum of 50 yuan, 5000 cents pass
  // and 4999 do not.
  if (minAmount !== null && cents < Money.yuanToCents(minAmount)) return S('dialogs.coupon.below_minimum', { amount: Money.short(minAmount) });
  // Without a time of day it lasts to the end of its day, here as in the list of the member's coupons.
  const end = dateTime(expiryDate?.length === 10 ? `${expiryDate}T23:59:59` : expiryDate);
  // A coupon whose date is missing or gives no time never runs out here; its status alone decides
  // then.
  return end && end.getTime() < Date.now() ? S('dialogs.coupon.expired') : null;
}

/** What the coupon is worth, as its badge says it. A till writes 0.85 for what the back-end calls 85. */
export function couponValue({ type, discountValue }: MemberCoupon): string {
  const value = discountValue ?? 0;
  if (type === 'cash') return `¥${Money.short(value)}`;
  // Values above 1 are read as percent, so 85 gives 85. Others are multiplied by ten and rounded
  // to one decimal: 0.85 gives 8.5, and Number drops the needless zero, so 0.8 gives 8 and not
  // 8.0.
  if (type === 'discount') return value > 1 ? S('dialogs.coupon.percent', { value: value.toFixed(0) }) : S('dialogs.coupon.tenths', { value: Number((value * 10).toFixed(1)) });
  return S(type === 'gift' ? 'dialogs.coupon.gift' : 'dialogs.coupon.other');
}

interface CouponSelectDialogProps {
  /** As this till knows them. */
  coupons: readonly MemberCoupon[];
  /** As the server does: one that another till has taken meanwhile is used. */
  current: Promise<readonly MemberCoupon[]>;
  /** Cents, before any coupon. */
  orderAmount: number;
  selectedCoupon: MemberCoupon | null;
}

/** Answers the chosen coupon, or null for none. */
export const CouponSelectDialog = observer(function CouponSelectDialog({ coupons: known, current, orderAmount, selectedCoupon, close }: CouponSelectDialogProps & DialogProps<MemberCoupon | null>) {
  const [coupons, setCoupons] = useState(known);
  // Holds what was last pressed, even if it proves to be taken; the code below works with chosen,
  // which leaves out a taken one.
  const [marked, setChosen] = useState(selectedCoupon);
  useEffect(() => void current.then(setCoupons), [current]);
  // A coupon that is missing from the list does not count as taken; only an entry with the same id
  // and a status other than 1 does.
  const isTaken = (list: readonly MemberCoupon[]): boolean => list.some(({ id, status }) => id === marked?.id && status !== 1);
  const chosen = isTaken(coupons) ? null : marked;
  const confirm = async (): Promise<void> => {
    // Choosing none needs no answer from the server. With a coupon, this waits for the server's
    // list and keeps the dialog open if the coupon turns out to be taken, so that the cashier can
    // choose again.
    if (!chosen || !isTaken(await current)) close(chosen);
  };
  const usable = coupons.filter((coupon) => !unusable(coupon, orderAmount));
  const others = coupons.filter((coupon) => unusable(coupon, orderAmount));
  const item = (coupon: MemberCoupon) => {
    const reason = unusable(coupon, orderAmount);
    // In cents, and shown only for a usable coupon that takes something off; otherwise the reason
    // or nothing stands in its place.
    const off = couponCents(coupon, orderAmount);
    return (
      <button type="button" key={coupon.id} className={styles.coupon} disabled={reason !== null} aria-pressed={chosen?.id === coupon.id} onClick={() => setChosen(coupon)}>
        <span className={styles.badge} data-type={coupon.type}>
          <b>{couponValue(coupon)}</b>
          <small>{S(typeNames[coupon.type] ?? 'dialogs.coupon.coupon')}</small>
        </span>
        <span className={styles.name}>
          <b>{coupon.name}</b>
          {!!coupon.minAmount && <small>{S('dialogs.coupon.from_amount', { amount: Money.short(coupon.minAmount) })}</small>}
          {coupon.expiryDate && <small>{S('dialogs.coupon.lasts_until', { date: coupon.expiryDate.slice(0, 16).replace('T', ' ') })}</small>}
        </span>
        {reason ? <i>{reason}</i> : off > 0 && <em>-¥{Money.display(off)}</em>}
      </button>
    );
  };
  // Cancel closes without a value, which CouponSection tells apart from null: the former leaves
  // the sale's coupon alone, the latter removes it.
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={confirm}>
        {chosen ? <>{S('dialogs.coupon.use_coupon')} <bdi dir="ltr">(-¥{Money.display(couponCents(chosen, orderAmount))})</bdi></> : S('common.confirm')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={`${S('dialogs.coupon.select_coupon')} · ${S('dialogs.coupon.order_amount', { amount: Money.display(orderAmount) })}`} width={560} height={600} actions={actions} onConfirm={() => void confirm()} onClose={() => close()}>
      {!coupons.length && <p>{S('dialogs.coupon.no_available')}</p>}
      {coupons.length > 0 && (
        <div className={styles.list}>
          <button type="button" className={styles.coupon} aria-pressed={chosen === null} onClick={() => setChosen(null)}>
            {S('dialogs.coupon.dont_use')}
          </button>
          {usable.length > 0 && <h3>{S('dialogs.coupon.usable', { count: usable.length })}</h3>}
          {usable.map(item)}
          {others.length > 0 && <h3>{S('dialogs.coupon.unusable', { count: others.length })}</h3>}
          {others.map(item)}
        </div>
      )}
    </DialogFrame>
  );
});
