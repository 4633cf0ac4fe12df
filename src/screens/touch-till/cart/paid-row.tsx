/*
 * Shows money already connected with the cart as a button that leads back to the checkout. It has
 * three states: a payment awaiting confirmation, one still open, or the total paid once none is
 * open.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { SaleService } from '../../../services/cart/sale-service';
import { isOpen } from '../../../services/payments/open-payments';
import { PendingPaymentService } from '../../../services/payments/pending-payment-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import styles from './cart-panel.module.css';
import { openCheckout } from '../open-checkout';

/** What was taken for the cart so far, or is still on its way: after a restart too. */
export const PaidRow = observer(function PaidRow() {
  const service = shared(SaleService);
  // The first open payment decides the label and the amount, even when others are already settled.
  const open = service.payments.find(isOpen);
  if (!service.payments.length) return null;
  const isUnconfirmed = !!open && shared(PendingPaymentService).unconfirmed.has(open.payOrderNo);
  // Unconfirmed is tested first because such a payment is open too. An open amount is in yuan, but
  // totals.paid is in cents, hence the two ways of formatting.
  const label = isUnconfirmed ? 'checkout.waiting_password' : open ? 'payments.please_wait' : 'checkout.total_paid';
  return (
    <button type="button" className={styles.paid} data-open={!!open} onClick={() => void openCheckout()}>
      <span>{S(label)}</span>
      <b>¥{open ? open.amount.toFixed(2) : Money.display(service.totals.paid)}</b>
    </button>
  );
});
