/*
 * Lists the held sales and closes with the one that is tapped. It keeps its own list of those
 * left, which shrinks as sales are deleted one by one or all together. Both ways go through
 * `remove`, which locks the list while onDelete runs, takes away what is really gone and closes
 * the dialog without an answer once nothing is left.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { CartItem } from '../../../models/cart-item';
import type { HeldSale } from '../../../services/cart/sale-store';
import { Money } from '../../../utils/money';
import { TouchButton } from '../../kit/touch-button';
import { confirm } from '../../shell/layers/confirm';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { LastTapShield } from '../../shell/layers/last-tap';
import { CloseIcon } from '../../shell/icons';
import type { DialogProps } from '../../shell/layers/navigator';
import styles from './held-sales-dialog.module.css';

export interface HeldSalesDialogProps {
  held: readonly HeldSale[];
  /** Forgets some of them for good. Answers those that stay. */
  onDelete: (sales: readonly HeldSale[]) => Promise<readonly HeldSale[]>;
}

/**
 * Each line is cut to whole pieces before adding: quantities of 2 and 0.75 count as 2.
 */
const whole = (lines: readonly CartItem[]): number => lines.reduce((sum, { quantity }) => sum + Math.trunc(quantity), 0);
/**
 * Adds in cents, so that no fractions of floating-point yuan pile up. Gifts count as nothing,
 * whatever their subtotal says.
 */
const cents = (lines: readonly CartItem[]): number => lines.reduce((sum, { subtotal, isGift }) => sum + (isGift ? 0 : Money.yuanToCents(subtotal)), 0);

/** The sales that wait for their customers; answers the one to go on with. */
export const HeldSalesDialog = observer(function HeldSalesDialog({ held, onDelete, close }: HeldSalesDialogProps & DialogProps<HeldSale>) {
  // Starts as `held` and is then kept here; a later change of the prop is not taken over.
  const [left, setLeft] = useState(held);
  // What was paid for a sale may take a while to go back: nobody goes on with it meanwhile.
  const [isRemoving, setRemoving] = useState(false);
  const remove = async (gone: readonly HeldSale[]) => {
    setRemoving(true);
    // The lock is lifted even when onDelete fails. The error then goes on to the caller, and the
    // list stays as it was.
    const kept = await onDelete(gone).finally(() => setRemoving(false));
    // Of A, B and C, deleting A and B with B answered as kept leaves B and C. Sales are compared
    // as objects, so onDelete must answer the very ones it was given.
    const others = left.filter((sale) => !gone.includes(sale) || kept.includes(sale));
    setLeft(others);
    if (!others.length) close();
  };
  // Only clearing everything asks first; the cross beside a single sale deletes without a
  // question.
  const clearAll = async () => {
    const question = { title: S('cashier.confirm_clear'), content: S('cashier.confirm_clear_all', { count: left.length }), yes: S('common.ok'), danger: true };
    if (await confirm(question)) await remove(left);
  };
  const actions = (
    <>
      <TouchButton kind="danger" disabled={isRemoving} onClick={clearAll}>
        {S('cashier.clear_all')}
      </TouchButton>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
    </>
  );
  return (
    <DialogFrame title={`${S('cashier.pending_orders_list')} · ${S('cashier.total_orders', { count: left.length })}`} width={620} actions={actions} onClose={() => close()}>
      <LastTapShield of={String(left.length)} />
      <ol className={styles.list} inert={isRemoving}>
        {left.map((sale, index) => {
          const { lines } = sale.sale;
          // The first two products are named, and the count that follows when there are more is
          // that of all lines, not of the rest.
          const first = lines.slice(0, 2).map(({ product, quantity }) => `${product.name} x${Math.trunc(quantity)}`);
          return (
            <li key={sale.sale.id}>
              <button type="button" className={styles.sale} onClick={() => close(sale)}>
                <i>{index + 1}</i>
                <span>
                  <b>{S('cashier.pending_order_number', { number: index + 1 })}</b> {sale.heldAt.slice(11, 16)} · {S('cashier.pending_item_count', { count: whole(lines) })}
                  <small>
                    {first.join(', ')}
                    {lines.length > 2 && S('cashier.pending_more_items', { count: lines.length })}
                  </small>
                </span>
                <strong>
                  <small>{S('cashier.pending_total')}</small>¥{Money.display(cents(lines))}
                </strong>
              </button>
              <button type="button" className={styles.remove} title={S('cashier.pending_delete')} onClick={() => void remove([sale])}>
                <CloseIcon size={24} />
              </button>
            </li>
          );
        })}
      </ol>
    </DialogFrame>
  );
});
