/*
 * Carries out the keys that concern past orders, receipts, the cash drawer and the sync rather
 * than a line of the sale. Reprinting and switching receipts ask for their right first and stop
 * with a message when it is lacking.
 */
import { S } from '../../l10n/localization-service';
import { getOrders } from '../../services/orders/order-queries';
import { toggleReceipts } from '../../services/printing/after-sale';
import { openCashDrawer } from '../../services/printing/open-cash-drawer';
import { PermissionService } from '../../services/session/permission-service';
import { SyncManager } from '../../services/sync/sync-manager';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';
import { OrderQueryDialog } from '../../widgets/keyboard-till/order-query-dialog';
import { printAgain } from '../../widgets/keyboard-till/print-again';
import { ask } from '../../widgets/shell/layers/navigator';
import type { KeyboardTillState } from './keyboard-till-state';

export async function reprintLastOrder(): Promise<void> {
  if (!shared(PermissionService).canPrintOrder) return tillMessages.noPermission('rights.print_order');
  // One page of one order is enough. With no orders the list is empty, order is undefined and the
  // red message follows.
  const [order] = await getOrders({ page: 1, pageSize: 1 });
  if (order) await printAgain(order);
  else tillMessages.center(S('keyboard.nothing_to_reprint'), 'red');
}

export const queryOrders = (): Promise<void> => ask(OrderQueryDialog, {}, { dismissible: false });

/**
 * Needs an entry for each answer openCashDrawer can give, or the lookup in openCashBox no longer
 * type-checks.
 */
const drawerTexts = { opened: 'keyboard.drawer_opened', noPrinter: 'keyboard.no_printer', failed: 'keyboard.drawer_failed' } as const;

export async function openCashBox(): Promise<void> {
  const answer = await openCashDrawer('keyboard');
  tillMessages.center(S(drawerTexts[answer]), answer === 'opened' ? 'green' : 'red');
}

export async function switchReceipts(state: KeyboardTillState): Promise<void> {
  if (!shared(PermissionService).hasPosPermission('cashier', 'print_receipt')) return tillMessages.noPermission('rights.print_receipt');
  // The state takes over the toggle's answer instead of flipping its own flag, so the flag and the
  // message both follow what toggleReceipts reports.
  state.printsReceipts = await toggleReceipts();
  tillMessages.center(S(state.printsReceipts ? 'keyboard.receipt_on' : 'keyboard.receipt_off'), 'green');
}

export function syncData(): void {
  // Not awaited: the key is done at once, and the message speaks of the start alone, not of the
  // result.
  void shared(SyncManager).syncAll();
  tillMessages.center(S('keyboard.sync_started'), 'green');
}
