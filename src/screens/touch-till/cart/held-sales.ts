/*
 * Connects the cart to the store of held sales. Holding and clearing pass the current sale to
 * shared helpers, while recalling first reads the sales held under 'touch' and lets the cashier
 * pick one.
 */
import { S } from '../../../l10n/localization-service';
import { SaleService } from '../../../services/cart/sale-service';
import { type HeldSale, SaleStore } from '../../../services/cart/sale-store';
import { PermissionService } from '../../../services/session/permission-service';
import { shared } from '../../../utils/registry';
import { HeldSalesDialog, type HeldSalesDialogProps } from '../../../widgets/cart/dialogs/held-sales-dialog';
import { clearSale, forgetHeld, holdSale, recallSale } from '../../../widgets/cart/hold-sale';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { ask } from '../../../widgets/shell/layers/navigator';

export async function holdCart(): Promise<void> {
  const service = shared(SaleService);
  // The message about an empty cart is for those who may hold. Without that right the call goes on
  // to holdSale even when the cart is empty.
  if (service.isEmpty && shared(PermissionService).canHoldOrder) return tillMessages.error(S('cashier.cart_empty'));
  await holdSale(service);
}

export async function recallCart(): Promise<void> {
  // The right is checked before the store is read, so a cashier without it sees no held sales.
  if (!shared(PermissionService).canRecallOrder) return tillMessages.noPermission('rights.recall');
  const held = await shared(SaleStore).held('touch');
  if (!held.length) return;
  const chosen = await ask<HeldSalesDialogProps, HeldSale>(HeldSalesDialog, { held, onDelete: forgetHeld });
  // Closing the dialog without a choice leaves the current cart untouched.
  if (chosen) await recallSale(shared(SaleService), chosen.sale);
}

export const clearCart = (): Promise<boolean> => clearSale(shared(SaleService));
