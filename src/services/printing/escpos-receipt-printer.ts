import type { Order } from '../../models/order';
import type { PrinterConfigModel } from '../../models/printer-config-model';
import type { JsonRecord } from '../../models/read-json';
import type { ReceiptTemplateModel } from '../../models/receipt-template-model';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { plus } from '../members/money/member-figures';
import { depositOf } from '../members/money/sale-moves';
import { checkoutReceipt, type MemberFigures } from './checkout-receipt';
import { GBKEncoderService } from './gbk-encoder-service';
import { type HandoverSlip, handoverSlip } from './handover-slip';
import { isOfDevice, PrintQueue, printTrouble } from './print-queue';
import { DevicePrinter } from './printer-adapter';
import { PrinterConfigService } from './printer-config-service';
import { ReceiptTemplateService } from './receipt-template-service';
import { type RechargeReceipt, rechargeReceipt } from './recharge-receipt';
import { type RefundReceipt, refundReceipt } from './refund-receipt';
import { shiftReportReceipt } from './shift-report-receipt';
import { shopName } from './shop-name';
import { testSlip } from './test-slip';
import { type VerifyReceipt, verifyReceipt } from './verify-receipt';

/** What became of a document. `reason` is for the cashier. */
export type PrintResult = { state: 'printed' } | { state: 'noPrinter' } | { state: 'failed'; reason: string };

export type Document = (printer: PrinterConfigModel) => Uint8Array | Promise<Uint8Array>;

/** A pulse of 50 ms for the drawer. */
const drawerKick = Uint8Array.of(0x1b, 0x70, 0x00, 0x19, 0xfa);

/** The till's documents on paper. True where all of it was printed; a printer that fails never fails its caller. */
export class ESCPOSReceiptPrinter {
  /** What the first slip would have to wait for: the table of characters, and the machine's own printer where one is used. */
  async prepare(): Promise<void> {
    shared(GBKEncoderService).encode('票');
    const isUsed = shared(PrinterConfigService).getAllPrinters().some(({ connectionMode }) => isOfDevice(connectionMode));
    if (isUsed) await (await shared(DevicePrinter).get()).init();
  }

  /** Without a name, the order's own cashier stands on it. */
  async printCheckoutReceipt(cashierName: string | null, order: Order, figures?: MemberFigures): Promise<boolean> {
    return isPrinted(await this.printOrder(order, { ...figures, cashierName }));
  }

  /** The receipt of a sale, with what kept it from being printed. */
  printOrder(order: Order, { cashierName = null, ...figures }: MemberFigures & { cashierName?: string | null } = {}): Promise<PrintResult> {
    return this.printCopies(async (printer) => {
      await shared(ReceiptTemplateService).initialize();
      const template = shared(ReceiptTemplateService).getCurrentTemplate();
      const { kept, refused } = await depositOf(order);
      // The order counts on the card what it was about to get.
      const memberBalance = figures.memberBalance == null ? null : plus(figures.memberBalance, -refused);
      return checkoutReceipt({ ...figures, memberBalance, order, cashierName: cashierName ?? order.employeeName, printer, template, shopName: order.storeName ? null : await shopName(), deposit: kept });
    });
  }

  async printRefundReceipt(refund: RefundReceipt): Promise<boolean> {
    return isPrinted(await this.printRefund(refund));
  }

  /** With what kept it from being printed. */
  printRefund(refund: RefundReceipt): Promise<PrintResult> {
    return this.printCopies((printer) => refundReceipt(refund, printer));
  }

  async printRechargeReceipt(recharge: RechargeReceipt): Promise<boolean> {
    return isPrinted(await this.printRecharge(recharge));
  }

  /** Likewise. */
  printRecharge(recharge: RechargeReceipt): Promise<PrintResult> {
    return this.printCopies((printer) => rechargeReceipt(recharge, printer));
  }

  async printShiftReport(report: JsonRecord): Promise<boolean> {
    const printer = shared(PrinterConfigService).getDefaultConfig();
    return isPrinted(await this.print(printer, (printer) => shiftReportReceipt(report, printer)));
  }

  /** On the first receipt printer alone: one that is out of use is not stood in for. */
  async printDouyinVerifyReceipt(verification: VerifyReceipt): Promise<boolean> {
    const [printer] = shared(PrinterConfigService).getPrintersByType('receipt');
    return isPrinted(await this.print(printer?.isEnabled ? printer : null, (printer) => verifyReceipt(verification, printer)));
  }

  /** Likewise. The shop's name is the one that its receipts bear. */
  printHandover(handover: HandoverSlip): Promise<PrintResult> {
    const [printer] = shared(PrinterConfigService).getPrintersByType('receipt');
    return this.print(printer?.isEnabled ? printer : null, async (printer) => {
      await shared(ReceiptTemplateService).initialize();
      const own = shared(ReceiptTemplateService).getCurrentTemplate()?.storeName.customValue;
      return handoverSlip(handover, own || (await shopName()), printer);
    });
  }

  /** A slip that goes with goods: one copy, on the printer for receipts. */
  printSlip(document: Document): Promise<PrintResult> {
    return this.print(shared(PrinterConfigService).getDefaultConfig(), document);
  }

  async printTestReceipt(printer: PrinterConfigModel, title: string): Promise<boolean> {
    return isPrinted(await this.print(printer, () => testSlip(title)));
  }

  printTemplateTestReceipt(printer: PrinterConfigModel, { name }: ReceiptTemplateModel): Promise<boolean> {
    return this.printTestReceipt(printer, name);
  }

  /** The bytes as they are: labels, feeds, pulses. */
  async sendRaw(printer: PrinterConfigModel, bytes: Uint8Array): Promise<boolean> {
    return isPrinted(await this.print(printer, () => bytes, { cutAfter: false }));
  }

  /** The caller knows the pulse that opens its drawer. */
  testCashDrawer(printer: PrinterConfigModel, bytes: Uint8Array): Promise<boolean> {
    return this.sendRaw(printer, bytes);
  }

  /** The drawer hangs on the receipt printer; without one, on the printer of the machine itself. */
  async openCashDrawer(): Promise<boolean> {
    const printer = shared(PrinterConfigService).getDefaultConfig();
    if (printer && printer.connectionMode !== 'disabled') return this.sendRaw(printer, drawerKick);
    try {
      await (await shared(DevicePrinter).get()).openCashDrawer();
      return true;
    } catch (error) {
      debugLog(`⚠️ 打开钱箱失败: ${String(error)}`);
      return false;
    }
  }

  /** On the printer for receipts, as often as it is set to. */
  private printCopies(document: Document): Promise<PrintResult> {
    const printer = shared(PrinterConfigService).getDefaultConfig();
    return this.print(printer, document, { copies: printer?.copies });
  }

  /** A copy that fails does not keep the others back. */
  private async print(printer: PrinterConfigModel | null, document: Document, { copies = 1, cutAfter = true } = {}): Promise<PrintResult> {
    if (!printer) return { state: 'noPrinter' };
    try {
      const bytes = await document(printer);
      const sent = await Promise.allSettled(Array.from({ length: copies }, () => shared(PrintQueue).print(printer, bytes, { cutAfter })));
      const failed = sent.find((copy) => copy.status === 'rejected');
      if (failed) throw failed.reason;
      return { state: 'printed' };
    } catch (error) {
      debugLog(`❌ 打印失败 [${printer.name}]: ${String(error)}`);
      return { state: 'failed', reason: printTrouble(error) };
    }
  }
}

const isPrinted = ({ state }: PrintResult): boolean => state === 'printed';
