/*
 * Maps the ids of the function buttons to what they do, and guards them with the cashier's rights.
 * runFunction is the way in: it checks the right, looks up the action and waits for it. Most
 * larger dialogs are loaded by import() when first needed, which keeps them out of the till's
 * start. Actions with a plain outcome report it through tillMessages, with the colour telling
 * success from trouble.
 */
import { S } from '../../../l10n/localization-service';
import { SaleService } from '../../../services/cart/sale-service';
import { printsReceipts, toggleReceipts } from '../../../services/printing/after-sale';
import { openCashDrawer } from '../../../services/printing/open-cash-drawer';
import { PermissionService } from '../../../services/session/permission-service';
import { setting } from '../../../services/shell/stored-settings';
import { shared } from '../../../utils/registry';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { openLossPrevention } from '../../../widgets/loss-prevention/tell-of-alarms';
import { ask } from '../../../widgets/shell/layers/navigator';
import { lockTill } from '../../shell/close-program';
import { chooseFlavor } from '../../../widgets/cart/edit-line';
import type { FunctionButton } from './function-buttons';
import { sellTemporaryItem } from '../../../widgets/cart/sell-product';

/**
 * The message follows the state that toggleReceipts answers with, not a guess made before the
 * switch.
 */
async function switchReceipts(): Promise<void> {
  const prints = await toggleReceipts();
  tillMessages.center(S(prints ? 'cashier.receipt_print_enabled' : 'cashier.receipt_print_disabled'), prints ? 'green' : 'orange');
}

async function openDrawer(): Promise<void> {
  // Any answer other than 'opened' is reported as a failure.
  const isOpened = (await openCashDrawer('touch')) === 'opened';
  tillMessages.center(S(isOpened ? 'cashier.cash_drawer_opened' : 'cashier.cash_drawer_failed'), isOpened ? 'green' : 'red');
}

async function fillLabelScales(): Promise<void> {
  // A scale takes a minute for 300 products.
  tillMessages.info(S('settings.barcode_scale_syncing'));
  const { BarcodeScaleService } = await import('../../../services/label-scales/barcode-scale-service');
  const { success, successCount, failCount, message } = await shared(BarcodeScaleService).syncAllEnabledDevices();
  // The colour depends on the success flag alone. Products that failed show up as a number in the
  // text, and a missing message is replaced by a general one.
  if (success) tillMessages.center(S('cashier.sync_complete', { success: successCount, fail: failCount }), 'green');
  else tillMessages.center(message ?? S('cashier.sync_failed'), 'orange');
}

async function openPhotoAssistant(): Promise<void> {
  // Checked before the import, so a till without the setting never loads the dialog.
  if (!setting('ai_comm_scale_enabled')) return tillMessages.center(S('dialogs.tamsu_assistant.needs_scale'), 'orange');
  await ask((await import('../../../widgets/voice/entry/tamsu-assistant-dialog')).TamsuAssistantDialog, {}, { dismissible: false });
}

/** By the ids of the function buttons. */
const actions: Readonly<Record<string, () => unknown>> = {
  '1': openPhotoAssistant,
  '11': async () => ask((await import('../../../widgets/voice/entry/voice-product-dialog')).VoiceProductDialog, {}, { dismissible: false }),
  '3': () => sellTemporaryItem(shared(SaleService)),
  '7': switchReceipts,
  '6': fillLabelScales,
  '5': openDrawer,
  '8': lockTill,
  '12': async () => ask((await import('../../prepack/ai-recognition-scale-dialog')).AiRecognitionScaleDialog, {}, { dismissible: false }),
  '13': async () => ask((await import('../../labels/shelf-label-print-screen')).ShelfLabelPrintScreen, {}, { dismissible: false }),
  '14': async () => ask((await import('../../../widgets/products/shelf/expiry-alert-screen')).ExpiryAlertScreen, {}, { dismissible: false }),
  '16': async () => ask((await import('../../../widgets/cloud-orders/miniprogram-order-verify-dialog')).MiniprogramOrderVerifyDialog, {}, { dismissible: false }),
  '15': async () => (await import('../../../widgets/payments/pending-payments-dialog')).showPendingPayments(),
  '17': async () => ask((await import('../../../widgets/products/shelf/stock-alert-screen')).StockAlertScreen, {}, { dismissible: false }),
  '18': () => chooseFlavor(shared(SaleService)),
  '19': openLossPrevention,
};

/**
 * Button 7 is a switch, so its label tells the present state of receipt printing; the others keep
 * their fixed label.
 */
export const labelOf = ({ id, label }: FunctionButton): string => S(id !== '7' ? label : printsReceipts() ? 'cashier.func_btn.receipt_on' : 'cashier.func_btn.receipt_off');

/**
 * A button without a right is open to everyone. Otherwise its action is looked up among the
 * 'cashier' permissions.
 */
export const mayRun = ({ right }: FunctionButton): boolean => !right || shared(PermissionService).hasPosPermission('cashier', right.action);

/** Does what a function button stands for, or names the right that the cashier lacks. */
export async function runFunction(button: FunctionButton): Promise<void> {
  // An id with no entry in the map does nothing, without an error. The assertion on the right
  // below holds because mayRun is false only for a button that has one.
  if (mayRun(button)) await actions[button.id]?.();
  else tillMessages.noPermission(button.right!.name);
}
