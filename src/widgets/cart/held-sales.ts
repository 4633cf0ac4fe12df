/*
 * Guards holding and recalling a sale: each ends early where there is nothing to do, and otherwise
 * leaves the work to `hold-sale`.
 */
import { S } from '../../l10n/localization-service';
import type { SaleService } from '../../services/cart/sale-service';
import { type HeldSale, SaleStore } from '../../services/cart/sale-store';
import { shared } from '../../utils/registry';
import { speakToTrader } from '../wholesale/voice';
import { HeldSalesDialog, type HeldSalesDialogProps } from './dialogs/held-sales-dialog';
import { forgetHeld, holdSale, recallSale } from './hold-sale';
import { tillMessages } from './till-messages';
import { ask } from '../shell/layers/navigator';

export async function holdCart(service: SaleService): Promise<void> {
  // Without the right to hold, even an empty cart goes on to `holdSale` instead of being reported
  // as empty.
  if (service.isEmpty && service.isAllowed('hold')) return tillMessages.error(S('cashier.cart_empty'));
  await holdSale(service);
}

export async function recallCart(service: SaleService): Promise<void> {
  if (!service.isAllowed('recall')) return tillMessages.noPermission('rights.recall');
  const held = await shared(SaleStore).held(service.sale.till);
  if (!held.length) return;
  const forget = async (gone: readonly HeldSale[]): Promise<HeldSale[]> => {
    const kept = await forgetHeld(gone);
    // Says nothing while some of them are kept; `held` is the list as it was when the dialog
    // opened.
    if (!kept.length) speakToTrader(service, gone.length === held.length ? '已清空所有挂单' : '已删除挂单');
    return kept;
  };
  const chosen = await ask<HeldSalesDialogProps, HeldSale>(HeldSalesDialog, { held, onDelete: forget });
  // Closed without a choice, the cart stays as it is.
  if (chosen) await recallSale(service, chosen.sale);
}
