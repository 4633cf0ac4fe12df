/*
 * Draws the buttons under an order: its payments, its refunds, refunding it and printing its
 * receipt. A button whose right is missing is still drawn and clickable, but its click names the
 * missing right instead of doing the work. Dialogs and the refund are fetched by dynamic import at
 * the click. Refunding also goes through the state, which selects the order before and loads the
 * list again afterwards.
 */
import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Order } from '../../models/order';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import { TouchButton } from '../../widgets/kit/touch-button';
import { HistoryIcon, type IconProps, PrinterIcon, ReceiptIcon, UndoIcon } from '../../widgets/shell/icons';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import styles from './order-detail.module.css';
import type { OrderManagementState } from './order-management-state';
import { reprintReceipt } from './reprint-receipt';

interface Action {
  label: TextKey;
  Icon: ComponentType<IconProps>;
  /**
   * Settles both what the click does and whether the button is marked as refused.
   */
  isAllowed: boolean;
  /** The right, as it is called when it is missing. */
  right: TextKey;
  run: () => unknown;
  /**
   * Gives the button the primary look; left out, it is plain.
   */
  isMain?: boolean;
}

/** What can be done with the order in sight. */
export const DetailActions = observer(function DetailActions({ state, order }: { state: OrderManagementState; order: Order }) {
  // Taken as values during this render, so the buttons below go by the rights as they were when
  // drawn.
  const { canViewOrderDetail, canRefund, canPrintOrder } = shared(PermissionService);
  // Works on the order of this render. If the state has already moved on to another id, the click
  // does nothing, so no refund starts for an order that is about to leave the screen.
  const refund = async () => {
    // Another one was chosen just now, and is still to come in sight.
    if (state.selectedId !== order.id) return;
    // Whatever is sold meanwhile, this one stays in sight.
    void state.select(order.id!);
    // Awaited so that the list is loaded after the refund has ended; were both started together,
    // the list could still show the order as it was before. If this throws, the reload is not
    // reached.
    await (await import('../../widgets/orders/refunds/refund-order')).refundOrder(order.id!);
    await state.loadOrders();
  };
  // Built at each render because the functions hold the present order and state. The order of the
  // entries is that of the buttons.
  const actions: readonly Action[] = [
    { label: 'order_management.payment_records', Icon: ReceiptIcon, isAllowed: canViewOrderDetail, right: 'rights.view_order', run: async () => (await import('../../widgets/orders/payment-records-dialog')).showPaymentRecords(order) },
    { label: 'order_management.refund_records', Icon: HistoryIcon, isAllowed: canViewOrderDetail, right: 'rights.view_order', run: async () => (await import('../../widgets/orders/refunds/refund-records-dialog')).showRefundRecords(order.id!) },
    { label: 'order_management.refund', Icon: UndoIcon, isAllowed: canRefund, right: 'rights.refund', run: refund },
    { label: 'order_management.print_receipt', Icon: PrinterIcon, isAllowed: canPrintOrder, right: 'rights.print_order', run: () => reprintReceipt(order, state), isMain: true },
  ];
  // An allowed button gets undefined for data-refused, which leaves the attribute out. React
  // writes a false on a data attribute as text, and a style that looks only for its presence would
  // match that too.
  return (
    <footer className={styles.actions}>
      {actions.map(({ label, Icon, isAllowed, right, run, isMain }) => (
        <TouchButton
          key={label}
          kind={isMain ? 'primary' : 'plain'}
          icon={<Icon size={22} />}
          data-refused={!isAllowed || undefined}
          onClick={isAllowed ? run : () => MessageBar.show(S('rights.missing', { right: S(right) }), { kind: 'warning', seconds: 2 })}
        >
          {S(label)}
        </TouchButton>
      ))}
    </footer>
  );
});
