import { S } from '../../l10n/localization-service';
import { isOpen } from '../../services/payments/open-payments';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';
import { CheckoutDialog, type CheckoutDialogProps } from '../../widgets/checkout/checkout-dialog';
import { watchPayment } from '../../widgets/checkout/watch-payment';
import { ask } from '../../widgets/shell/navigator';
import type { KeyboardTillState } from './keyboard-till-state';

let isOpening = false;

/** Takes the money for what is in the cart, once all that was scanned is in it. */
export async function openCheckout(state: KeyboardTillState, opening: Omit<CheckoutDialogProps, 'service'> = {}): Promise<void> {
  const { service } = state;
  if (isOpening || (service.isEmpty && !state.lookUps.isRunning())) return;
  if (!shared(PermissionService).hasPosPermission('cashier', 'process_sale')) return tillMessages.noPermission('处理销售');
  isOpening = true;
  try {
    await state.lookUps.whenReady();
    if (service.isEmpty) return;
    const { lastOrder } = service;
    const open = service.payments.find(isOpen);
    if (open) await watchPayment(service, open);
    else await ask(CheckoutDialog, { service, ...opening }, { dismissible: false });
    if (service.lastOrder === lastOrder) return;
    state.renewOrderNo();
    tillMessages.center(S('keyboard.settled'), 'green');
  } finally {
    isOpening = false;
  }
}
