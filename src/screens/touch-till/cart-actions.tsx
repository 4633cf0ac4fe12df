/*
 * Draws the two buttons that act on the whole cart. Whether the sale is empty decides what the
 * first one does, its icon and label, the right it asks for, and whether held sales are counted at
 * all.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import { SaleService } from '../../services/cart/sale-service';
import { SaleStore } from '../../services/cart/sale-store';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import styles from './cart-panel.module.css';
import { HistoryIcon, PauseIcon, TrashIcon } from './icons';
import { clearCart, holdCart, recallCart } from './held-sales';

/** Hold or take back, and clear. */
export const CartActions = observer(function CartActions() {
  const { isEmpty } = shared(SaleService);
  const permissions = shared(PermissionService);
  // The right follows the action the button has at the moment. It goes into data-allowed, which
  // marks the button but does not disable it.
  const allowed = isEmpty ? permissions.canRecallOrder : permissions.canHoldOrder;
  const held = useHeldCount(isEmpty);
  return (
    <div className={styles.actions}>
      <button type="button" data-allowed={allowed} onClick={() => void (isEmpty ? recallCart() : holdCart())}>
        {isEmpty ? <HistoryIcon size={20} /> : <PauseIcon size={20} />}
        {S(isEmpty ? 'cashier.recall_order' : 'cashier.pending_order')}
        {isEmpty && held > 0 && <i>{held}</i>}
      </button>
      <button type="button" data-allowed onClick={() => void clearCart()}>
        <TrashIcon size={20} />
        {S('cashier.clear_cart')}
      </button>
    </div>
  );
});

/** How many sales can be taken back, as long as somebody could want one. */
function useHeldCount(isWanted: boolean): number {
  const [count, setCount] = useState(0);
  useEffect(() => {
    // With lines in the cart nothing is read or watched. The old count stays in the state, but the
    // badge is drawn only for an empty cart.
    if (!isWanted) return undefined;
    // A failed count is swallowed and leaves the last number standing.
    const read = (): void => void shared(SaleStore).countHeld('touch').then(setCount, () => undefined);
    read();
    // Each change of open_sales counts again. What `watch` returns becomes the cleanup of the
    // effect, so the watching ends when the cart gets a line or the buttons go away.
    return database().watch(['open_sales'], read);
  }, [isWanted]);
  return count;
}
