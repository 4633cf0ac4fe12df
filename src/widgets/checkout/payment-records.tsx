/*
 * Lists the payments booked on the sale so far and lets the cashier give each one back. Removal
 * asks for confirmation, releases the payment, refreshes the card's figures and then reports what
 * became of it. The report depends on how the release ended and on the method, since balance,
 * points and cash go back in different ways.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { paymentName } from '../../models/payment-methods';
import type { PendingPayment } from '../../models/payment-record';
import type { SaleService } from '../../services/cart/sale-service';
import { showFigures } from '../../services/checkout/card-figures';
import { releasePayments } from '../../services/checkout/release-payments';
import { OpenPayments } from '../../services/payments/open-payments';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { IconButton } from '../kit/icon-button';
import { Row } from '../kit/keypad-dialog';
import { tillMessages } from '../cart/till-messages';
import { lookOf } from '../payments/payment-look';
import { confirm } from '../shell/layers/confirm';
import { CloseIcon } from '../shell/icons';
import styles from './checkout-parts.module.css';

/** What was paid so far, each to be given back. */
export const PaymentRecords = observer(function PaymentRecords({ service }: { service: SaleService }) {
  const { payments, totals } = service;
  return (
    <div className={styles.payments}>
      <h3>
        {S('checkout.payment_records')}
        <span>
          {S('checkout.total_paid')}: <bdi dir="ltr">¥{Money.display(totals.paid)}</bdi>
        </span>
      </h3>
      {!payments.length && <p>{S('checkout.no_payment_records')}</p>}
      {payments.map((payment) => {
        const { color, Icon } = lookOf(payment.method);
        return (
          <div key={payment.payOrderNo} className={styles.payment}>
            <span style={{ color }}>
              <Icon size={22} />
            </span>
            {paymentName(payment.method)}
            <b>¥{payment.amount.toFixed(2)}</b>
            <IconButton aria-label={S('common.delete')} disabled={service.isPaying} onClick={() => void remove(service, payment)}>
              <CloseIcon size={22} />
            </IconButton>
          </div>
        );
      })}
    </div>
  );
});

/**
 * Gives one payment back. Releasing comes first and the messages last, because only the release
 * shows whether the payment was kept.
 */
async function remove(service: SaleService, payment: PendingPayment): Promise<void> {
  const { method, amount, pointsUsed } = payment;
  const content = (
    <>
      <Row label={S('checkout.payment_method')}>{paymentName(method)}</Row>
      <Row label={S('checkout.payment_amount')}>¥{amount.toFixed(2)}</Row>
      <p>{S('checkout.remove_payment_note')}</p>
    </>
  );
  if (!(await confirm({ title: S('checkout.remove_payment'), content, yes: S('common.confirm_delete'), danger: true }))) return;
  const { cash, kept } = await releasePayments(service, [payment]);
  // The card can pay with them again.
  await showFigures(service);
  // The record may be gone from the open payments by now. The status is then undefined, and the
  // message falls back to the general text, as it does for a record without a message.
  const { status, message = S('checkout.payment_booked') } = shared(OpenPayments).find(payment.payOrderNo) ?? {};
  // A kept payment was not given back. This is tested before the status, so that no success can be
  // reported for it.
  if (kept.length) {
    const what = S(method === 'balance' ? 'checkout.balance_not_returned' : method === 'points' ? 'checkout.points_not_returned' : 'checkout.not_refunded');
    return tillMessages.error(`${what}: ${message}`);
  }
  // No answer says that it is back.
  if (status === 'returning') return tillMessages.center(S('payments.going_back'), 'orange');
  // Only reached when nothing was kept and nothing is still on its way back. For other methods a
  // message appears only if there is cash to hand over, counted in cents.
  if (method === 'balance') tillMessages.success(S('checkout.balance_returned', { amount: amount.toFixed(2) }));
  else if (method === 'points') tillMessages.success(S('checkout.points_returned', { points: (pointsUsed ?? 0).toFixed(0) }));
  else if (cash > 0) tillMessages.success(S('cashier.hand_back_cash', { amount: Money.display(cash) }));
}
