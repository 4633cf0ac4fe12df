import { S } from '../../l10n/localization-service';
import type { Order } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import type { Sale } from '../../models/sale';
import { shared } from '../../utils/registry';
import { tell } from '../shell/notices';
import { saveSettings, setting } from '../shell/stored-settings';
import { ESCPOSReceiptPrinter, type PrintResult } from './escpos-receipt-printer';
import type { HandoverSlip } from './handover-slip';
import { PrinterConfigService } from './printer-config-service';
import type { RechargeReceipt } from './recharge-receipt';
import type { RefundReceipt } from './refund-receipt';

type Buyer = Pick<Sale, 'member' | 'level'>;

/** The receipt of an order, now or once more. What keeps it from being printed is told; nobody has to wait for it. */
export async function printReceipt(order: Order, { member, level }: Buyer): Promise<void> {
  const printing = shared(ESCPOSReceiptPrinter).printOrder(order, {
    memberBalance: order.memberBalanceAfter ?? member?.balance,
    memberPoints: order.memberPointsAfter ?? member?.points,
    memberPointsEarned: order.pointsEarned,
    memberLevel: level?.levelName,
  });
  tellTrouble(await printing);
}

function tellTrouble(result: PrintResult): void {
  if (result.state === 'noPrinter') tell(S('printing.no_printer'), { kind: 'warning', topic: 'printer' });
  if (result.state === 'failed') tell(S('printing.failed', { reason: result.reason }), { kind: 'warning', topic: 'printer' });
}

/** A shop that has no printer, or uses none, is not reminded of it with every slip. */
const usesPrinter = (): boolean => (shared(PrinterConfigService).getDefaultConfig()?.connectionMode ?? 'disabled') !== 'disabled';

/** The slip that follows a refund. */
export async function printRefundSlip(refund: RefundReceipt): Promise<void> {
  if (usesPrinter()) tellTrouble(await shared(ESCPOSReceiptPrinter).printRefund(refund));
}

/** The slip that follows a recharge. */
export async function printRechargeSlip(recharge: RechargeReceipt): Promise<void> {
  if (usesPrinter()) tellTrouble(await shared(ESCPOSReceiptPrinter).printRecharge(recharge));
}

/** The slip of what a member takes home without paying for it now. A shop without a printer for it prints none. */
export async function printHandoverSlip(handover: HandoverSlip): Promise<void> {
  const result = await shared(ESCPOSReceiptPrinter).printHandover(handover);
  if (result.state === 'failed') tellTrouble(result);
}

export const printsReceipts = (): boolean => setting('receipt_print_enabled');

/** Answers whether receipts are printed from now on. */
export async function toggleReceipts(): Promise<boolean> {
  await saveSettings({ receipt_print_enabled: !printsReceipts() });
  return printsReceipts();
}

/** Where the cashier has not switched receipts off. */
export async function printSaleReceipt(order: Order, buyer: Buyer): Promise<void> {
  if (printsReceipts() && usesPrinter()) await printReceipt(order, buyer);
}

/** Cash goes into the drawer, where the shop has one at its receipt printer. */
export async function openDrawerForCash(payments: readonly PaymentRecord[]): Promise<void> {
  const [printer] = shared(PrinterConfigService).getPrintersByType('receipt');
  if (!printer?.openCashDrawer || !payments.some(({ method }) => method === 'cash')) return;
  await shared(ESCPOSReceiptPrinter).openCashDrawer();
}
