/*
 * Shows the item count, the saving and the amount due on one large button that opens the checkout.
 * Beside it a second button goes straight to cash, if the setting is on and the cashier may sell.
 * Everything comes from the shared sale service, so the figures follow the cart.
 */
import { observer } from 'mobx-react-lite';
import type { CSSProperties } from 'react';
import { S } from '../../../l10n/localization-service';
import { SaleService } from '../../../services/cart/sale-service';
import { PermissionService } from '../../../services/session/permission-service';
import { setting } from '../../../services/shell/stored-settings';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { lookUpsOf } from '../../../widgets/cart/look-ups';
import styles from './checkout-section.module.css';
import { openCheckout } from '../open-checkout';

/** What is due, to be tapped. */
export const CheckoutSection = observer(function CheckoutSection() {
  const { sale, totals, isEmpty } = shared(SaleService);
  // Without this right the large button stays clickable and only changes its mark and its caption;
  // the cash button is not drawn at all.
  const allowed = shared(PermissionService).hasPosPermission('cashier', 'process_sale');
  // Whole pieces are counted, and anything below 1 counts as one item. Quantities of 0.35, 2.7 and
  // 3 give 1 + 2 + 3 = 6.
  const count = sale.lines.reduce((sum, { quantity }) => sum + (quantity < 1 ? 1 : Math.trunc(quantity)), 0);
  // Kept as text because its length is needed too: one is added for the currency sign, so an
  // amount of five characters passes 6 to the style sheet.
  const due = Money.display(totals.due);
  return (
    <div className={styles.section}>
      <button type="button" className={styles.panel} data-allowed={allowed} onClick={() => void openCheckout()}>
        <span className={styles.counts}>
          <span>{S('cashier.total_items', { count })}</span>
          <span>{S('cashier.discount_amount', { amount: Money.display(totals.saved) })}</span>
        </span>
        <span className={styles.due} style={{ '--characters': due.length + 1 } as CSSProperties}>
          ¥{due} <small>{S(allowed ? 'cashier.checkout' : 'cashier.no_right')}</small>
        </span>
      </button>
      {allowed && setting('quick_cash_pay_enabled') && (
        <button type="button" className={styles.cash} disabled={isEmpty && !lookUpsOf(shared(SaleService)).isRunning} onClick={() => void openCheckout({ inCash: true })}>
          {S('cashier.quick_cash')}
        </button>
      )}
    </div>
  );
});
