import type { Till } from '../../models/sale';
import { shared } from '../../utils/registry';
import { tillRules } from '../cart/till-rules';
import { OperationLogService } from '../logs/operation-log-service';
import { ESCPOSReceiptPrinter } from './escpos-receipt-printer';
import { PrinterConfigService } from './printer-config-service';

export type DrawerAnswer = 'opened' | 'noPrinter' | 'failed';

/** Opens the drawer at either pin of the printer's socket. */
const bothPulses = Uint8Array.of(27, 112, 0, 50, 250, 27, 112, 1, 50, 250);

/** Without a sale, for change or at the end of a shift: that stands in the operation log. */
export async function openCashDrawer(till: Till): Promise<DrawerAnswer> {
  const answer = await (tillRules[till].drawer === 'cash' ? openForCash() : openAtReceiptPrinter());
  if (answer === 'opened') void shared(OperationLogService).logOpenDrawer();
  return answer;
}

const openForCash = async (): Promise<DrawerAnswer> => ((await shared(ESCPOSReceiptPrinter).openCashDrawer()) ? 'opened' : 'failed');

async function openAtReceiptPrinter(): Promise<DrawerAnswer> {
  const [printer] = shared(PrinterConfigService).getPrintersByType('receipt');
  if (!printer) return 'noPrinter';
  return (await shared(ESCPOSReceiptPrinter).testCashDrawer(printer, bothPulses)) ? 'opened' : 'failed';
}
