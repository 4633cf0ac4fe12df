import { S } from '../../l10n/localization-service';
import { getOrders } from '../../services/orders/order-queries';
import { OperationLogService } from '../../services/logs/operation-log-service';
import { ESCPOSReceiptPrinter } from '../../services/printing/escpos-receipt-printer';
import { toggleReceipts } from '../../services/printing/after-sale';
import { PrinterConfigService } from '../../services/printing/printer-config-service';
import { PermissionService } from '../../services/session/permission-service';
import { SyncManager } from '../../services/sync/sync-manager';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';
import { OrderQueryDialog } from '../../widgets/keyboard-till/order-query-dialog';
import { printAgain } from '../../widgets/keyboard-till/print-again';
import { ask } from '../../widgets/shell/layers/navigator';
import type { KeyboardTillState } from './keyboard-till-state';

/** Opens the drawer at either pin of the printer's socket. */
const drawerPulses = Uint8Array.of(27, 112, 0, 50, 250, 27, 112, 1, 50, 250);

export async function reprintLastOrder(): Promise<void> {
  if (!shared(PermissionService).canPrintOrder) return tillMessages.noPermission('打印订单');
  const [order] = await getOrders({ page: 1, pageSize: 1 });
  if (order) await printAgain(order);
  else tillMessages.center(S('keyboard.nothing_to_reprint'), 'red');
}

export const queryOrders = (): Promise<void> => ask(OrderQueryDialog, {}, { dismissible: false });

export async function openCashBox(): Promise<void> {
  const [printer] = shared(PrinterConfigService).getPrintersByType('receipt');
  if (!printer) return tillMessages.center(S('keyboard.no_printer'), 'red');
  if (!(await shared(ESCPOSReceiptPrinter).testCashDrawer(printer, drawerPulses))) return tillMessages.center(S('keyboard.drawer_failed'), 'red');
  void shared(OperationLogService).logOpenDrawer();
  tillMessages.center(S('keyboard.drawer_opened'), 'green');
}

export async function switchReceipts(state: KeyboardTillState): Promise<void> {
  state.printsReceipts = await toggleReceipts();
  tillMessages.center(S(state.printsReceipts ? 'keyboard.receipt_on' : 'keyboard.receipt_off'), 'green');
}

export function syncData(): void {
  void shared(SyncManager).syncAll();
  tillMessages.center(S('keyboard.sync_started'), 'green');
}
