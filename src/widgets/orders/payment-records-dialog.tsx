/*
 * Loads the payments of an order and shows them in a dialog with its price, its reductions and its
 * change. `showPaymentRecords` fetches before it opens, so the dialog gets finished data and has
 * no loading state. The figures come from three places: `priceOf` for the price before reductions
 * and the saving, `paidOrOwed` for what was paid or is still due, and `reductionsOf` for the
 * single reductions. The dialog changes nothing and closes without a result.
 */
import type { ComponentType } from 'react';
import { S } from '../../l10n/localization-service';
import type { Order } from '../../models/order';
import { priceOf } from '../../services/orders/order-price';
import { OrderService } from '../../services/orders/order-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { lookOf } from '../payments/payment-look';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { EditIcon, type IconProps, ReceiptIcon, SwapIcon, UserIcon } from '../shell/icons';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { paidOrOwed } from './order-facts';
import { Figure, PriceChange } from './order-figures';
import { GiftIcon, PriceTagIcon, TicketIcon, TrendIcon } from './order-icons';
import { methodName, MethodSign } from './order-look';
import { type Reduction, reductionsOf, type TakenPayment, takenPayments } from './payment-records';
import styles from './payment-records-dialog.module.css';

/** How an order was paid, payment by payment, and what was taken off it. */
export async function showPaymentRecords(order: Order): Promise<void> {
  // An order without an id asks for 0. If no rows come back, `takenPayments` makes one payment
  // from the order's own method and paid amount. If reading fails, the error goes to the caller
  // and no dialog opens.
  const payments = takenPayments(order, await shared(OrderService).getPaymentRecords(order.id ?? 0));
  await ask(PaymentRecordsDialog, { order, payments });
}

/**
 * Saving, reductions and change appear only where there are any. The payments need no such check,
 * because `takenPayments` returns at least one.
 */
function PaymentRecordsDialog({ order, payments, close }: { order: Order; payments: readonly TakenPayment[] } & DialogProps<void>) {
  const price = priceOf(order);
  // Decides label, amount and colour together. A pending credit order of 80 with 20.50 refunded
  // shows 59.50 in the danger colour under the label for owed money; an order that is not owed
  // shows its final amount under the label passed here.
  const due = paidOrOwed(order, 'order_management.actual_amount');
  // Needs the discounts that `priceOf` found. A kind occurs at most once in the result, which is
  // why it can serve as the key of its row.
  const reductions = reductionsOf(order, price);
  return (
    <DialogFrame title={S('order_management.payment_record_title')} icon={<ReceiptIcon size={26} />} width={560} actions={<TouchButton onClick={() => close()}>{S('order_management.close')}</TouchButton>}>
      <div className={styles.summary}>
        <Figure label={S('order_management.order_no_label')}>{order.orderNo}</Figure>
        <Figure label={<>{S('order_management.original_price_label')} <PriceChange by={order.priceAdjustment} /></>}>¥{Money.format(price.full)}</Figure>
        {price.saved > 0 && (
          <Figure label={S('order_management.discount_amount')} color="var(--danger)">
            -¥{Money.format(price.saved)}
          </Figure>
        )}
        <Figure label={S('order_management.receivable_amount')}>¥{Money.format(order.finalAmount)}</Figure>
        <Figure label={due.label} color={due.isOwed ? 'var(--danger)' : 'var(--success)'}>
          <span className={styles.paid}>{due.amount}</span>
        </Figure>
      </div>
      <h3 className={styles.heading}>
        {S('order_management.payment_detail')}
        <small>{S('order_facts.payment_count', { count: payments.length })}</small>
      </h3>
      <ol className={styles.rows}>
        {payments.map(({ id, method, amount, time }, index) => (
          <li key={id}>
            <i>{index + 1}</i>
            <MethodSign method={method} size={26} />
            <span>
              {methodName(method)}
              {time && <small>{time}</small>}
            </span>
            <b>¥{Money.format(amount)}</b>
          </li>
        ))}
      </ol>
      {reductions.length > 0 && (
        <>
          <h3 className={styles.heading}>{S('order_management.discount_detail')}</h3>
          <ul className={styles.rows} data-kind="discounts">
            {reductions.map((reduction) => (
              <ReductionRow key={reduction.kind} {...reduction} />
            ))}
          </ul>
        </>
      )}
      {order.changeAmount > 0 && (
        <p className={styles.change}>
          <SwapIcon size={22} />
          {S('order_management.change')}
          <b>¥{Money.format(order.changeAmount)}</b>
        </p>
      )}
    </DialogFrame>
  );
}

/**
 * The type demands an entry for each kind of reduction, so a new kind does not compile until it
 * has a sign here, and `ReductionRow` can do without a fallback.
 */
const signs: Readonly<Record<Reduction['kind'], { color: string; Icon: ComponentType<IconProps> }>> = {
  rounding: { color: '#F59E0B', Icon: TrendIcon },
  manual: { color: '#8B5CF6', Icon: EditIcon },
  activity: { color: '#EC4899', Icon: GiftIcon },
  member: { color: '#06B6D4', Icon: UserIcon },
  points: { color: '#EC4899', Icon: lookOf('points').Icon },
  coupon: { color: '#EF4444', Icon: TicketIcon },
  price: { color: '#EF4444', Icon: PriceTagIcon },
  total: { color: '#EF4444', Icon: PriceTagIcon },
};

/**
 * The sign in front comes from `isRise`, not from `amount`: an order lowered by 2 arrives with the
 * amount 2 and gets its minus here. A rise gets a plus and turns green, whatever colour its kind
 * has.
 */
function ReductionRow({ kind, name, amount, note, isRise }: Reduction) {
  const { color, Icon } = signs[kind];
  // For points the note is a bare number, so 500 is put behind its translated text, from which
  // hyphens are removed lest one stand before the number. Other kinds show their note as it is,
  // and an empty one leaves the small line out.
  const details = kind === 'points' ? `${S('order_management.points_used').replaceAll('-', '')} ${note}` : note;
  return (
    <li>
      <span className={styles.sign} style={{ color: isRise ? '#22C55E' : color }}>
        <Icon size={22} />
      </span>
      <span>
        {S(name)}
        {details && <small>{details}</small>}
      </span>
      <b style={{ color: isRise ? 'var(--success)' : 'var(--danger)' }}>
        {isRise ? '+' : '-'}¥{Money.format(amount)}
      </b>
    </li>
  );
}
