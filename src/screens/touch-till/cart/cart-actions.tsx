/*
 * Renders the two buttons that act on the cart as a whole. The first changes its job with isEmpty:
 * a filled cart is put on hold, an empty one offers to take a held sale back. Its icon, label,
 * right, badge and handler read that same flag, so they switch together when the observed service
 * changes. The second button clears the sale in both states. The tap shield gets the flag as well,
 * because the switch happens right under the finger.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { SaleService } from '../../../services/cart/sale-service';
import { PermissionService } from '../../../services/session/permission-service';
import { Responsive } from '../../../theme/responsive';
import { shared } from '../../../utils/registry';
import { PauseIcon } from '../../../widgets/cart/cart-icons';
import { holdCart, recallCart } from '../../../widgets/cart/held-sales';
import { clearSale } from '../../../widgets/cart/hold-sale';
import { useHeldCount } from '../../../widgets/cart/use-held-count';
import { TapShield } from '../../../widgets/kit/tap-shield';
import { HistoryIcon, TrashIcon } from '../../../widgets/shell/icons';
import { LastTapShield } from '../../../widgets/shell/layers/last-tap';
import styles from './cart-panel.module.css';

/** Hold or take back, and clear. */
export const CartActions = observer(function CartActions() {
  const service = shared(SaleService);
  const { isEmpty } = service;
  const permissions = shared(PermissionService);
  // This only marks the button through data-allowed. A tap calls holdCart or recallCart whatever
  // the value is, so it must not be relied on to stop the action.
  const allowed = isEmpty ? permissions.canRecallOrder : permissions.canHoldOrder;
  const held = useHeldCount('touch', isEmpty);
  return (
    <div className={styles.actions}>
      <button type="button" data-allowed={allowed} onClick={() => void (isEmpty ? recallCart(service) : holdCart(service))}>
        {isEmpty ? <HistoryIcon size={20} /> : <PauseIcon size={20} />}
        {S(isEmpty ? 'cashier.recall_order' : 'cashier.pending_order')}
        {isEmpty && held > 0 && <i>{held}</i>}
      </button>
      <button type="button" data-allowed onClick={() => void clearSale(service)}>
        <TrashIcon size={20} />
        {S(Responsive.arrangement === 'phone' ? 'common.clear' : 'cashier.clear_cart')}
      </button>
      {/* The second of two taps was meant for what the button did before. */}
      <TapShield of={isEmpty} />
      {isEmpty && <LastTapShield of within={1000} />}
    </div>
  );
});
