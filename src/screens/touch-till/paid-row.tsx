/*
 * A row under the cart shows its payments and leads back to them. An open payment takes precedence
 * over the sum already paid: tapping the row then waits on that payment again, and otherwise opens
 * the checkout. Without payments there is no row.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { PendingPayment } from '../../models/payment-record';
import { SaleService } from '../../services/cart/sale-service';
import { outcomeOf } from '../../services/checkout/pay-sale';
import { isOpen } from '../../services/payments/open-payments';
import { PendingPaymentService } from '../../services/payments/pending-payment-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { conclude } from '../../widgets/checkout/conclude';
import { showPaying } from '../../widgets/payments/show-paying';
import styles from './cart-panel.module.css';
import { openCheckout } from './open-checkout';

/** What was taken for the cart so far, or is still on its way: after a restart too. */
export const PaidRow = observer(function PaidRow() {
  const service = shared(SaleService);
  const open = service.payments.find(isOpen);
  if (!service.payments.length) return null;
  return (
    <button type="button" className={styles.paid} data-open={!!open} onClick={() => void (open ? watch(service, open) : openCheckout())}>
      <span>{open ? S('checkout.waiting_password') : S('checkout.total_paid')}</span>
      <b>￥{open ? open.amount.toFixed(2) : Money.display(service.totals.paid)}</b>
    </button>
  );
});

async function watch(service: SaleService, { payOrderNo, method, amount }: PendingPayment): Promise<void> {
  // A payment without a standing counts as undone, so that conclude gets an outcome in either
  // case.
  const wait = async () => {
    const standing = await shared(PendingPaymentService).waitOn(payOrderNo, 'till');
    return standing ? outcomeOf(service, standing) : ({ state: 'undone' } as const);
  };
  // The wait is handed over as a function, and its outcome passes from showPaying to conclude. A
  // payment's amount is in yuan while the display takes cents, so 12.5 becomes 1250.
  await conclude(service, await showPaying(service, { method, place: 'till', cents: Money.yuanToCents(amount) }, wait));
}
