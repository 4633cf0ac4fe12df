import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { SaleService } from '../../../services/cart/sale-service';
import { isOpen } from '../../../services/payments/open-payments';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import styles from './cart-panel.module.css';
import { openCheckout } from '../open-checkout';

/** What was taken for the cart so far, or is still on its way: after a restart too. */
export const PaidRow = observer(function PaidRow() {
  const service = shared(SaleService);
  const open = service.payments.find(isOpen);
  if (!service.payments.length) return null;
  return (
    <button type="button" className={styles.paid} data-open={!!open} onClick={() => void openCheckout()}>
      <span>{open ? S('checkout.waiting_password') : S('checkout.total_paid')}</span>
      <b>¥{open ? open.amount.toFixed(2) : Money.display(service.totals.paid)}</b>
    </button>
  );
});
