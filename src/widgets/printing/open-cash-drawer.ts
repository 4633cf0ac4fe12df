import { S } from '../../l10n/localization-service';
import { ESCPOSReceiptPrinter } from '../../services/printing/escpos-receipt-printer';
import { shared } from '../../utils/registry';
import { tillMessages } from '../cart/till-messages';

/** Without a sale, for change or at the end of a shift. */
export async function openCashDrawer(): Promise<void> {
  if (await shared(ESCPOSReceiptPrinter).openCashDrawer()) tillMessages.center(S('cashier.cash_drawer_opened'), 'green');
  else tillMessages.center(S('cashier.cash_drawer_failed'), 'red');
}
