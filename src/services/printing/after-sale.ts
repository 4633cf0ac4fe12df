import { S } from '../../l10n/localization-service';
import type { Order } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import type { Sale } from '../../models/sale';
import { shared } from '../../utils/registry';
import { tell } from '../shell/notices';
import { saveSettings, setting } from '../shell/stored-settings';
import { ESCPOSReceiptPrinter } from './escpos-receipt-printer';
import { PrinterConfigService } from './printer-config-service';

type Buyer = Pick<Sale, 'member' | 'level'>;

/** The receipt of an order, now or once more. What keeps it from being printed is told; nobody has to wait for it. */
export async function printReceipt(order: Order, { member, level }: Buyer = { member: null, level: null }): Promise<void> {
  const result = await shared(ESCPOSReceiptPrinter).printOrder(order, {
    memberBalance: order.memberBalanceAfter ?? member?.balance,
    memberPoints: order.memberPointsAfter ?? member?.points,
    memberPointsEarned: order.pointsEarned,
    memberLevel: level?.levelName,
  });
  if (result.state === 'noPrinter') tell(S('printing.no_printer'), { kind: 'warning', topic: 'printer' });
  if (result.state === 'failed') tell(S('printing.failed', { reason: result.reason }), { kind: 'warning', topic: 'printer' });
}

export const printsReceipts = (): boolean => setting('receipt_print_enabled');

/** Answers whether receipts are printed from now on. */
export async function toggleReceipts(): Promise<boolean> {
  await saveSettings({ receipt_print_enabled: !printsReceipts() });
  return printsReceipts();
}

/** Where the cashier has not switched receipts off. A shop that has no printer, or uses none, is not reminded of it with every sale. */
export async function printSaleReceipt(order: Order, buyer: Buyer): Promise<void> {
  const printer = shared(PrinterConfigService).getDefaultConfig();
  if (printsReceipts() && printer && printer.connectionMode !== 'disabled') await printReceipt(order, buyer);
}

/** Cash goes into the drawer, where the shop has one at its receipt printer. */
export async function openDrawerForCash(payments: readonly PaymentRecord[]): Promise<void> {
  const [printer] = shared(PrinterConfigService).getPrintersByType('receipt');
  if (!printer?.openCashDrawer || !payments.some(({ method }) => method === 'cash')) return;
  await shared(ESCPOSReceiptPrinter).openCashDrawer();
}
