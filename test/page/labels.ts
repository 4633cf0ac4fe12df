/*
 * Makes the bytes of labels and receipts with the till's own services, without a printer. Labels
 * go through printOn, which saves a printer and a template and then puts a catcher in the place of
 * the shared receipt printer, so that the job ends up in an array. Receipts need none of this,
 * since checkoutReceipt gives its bytes directly.
 */
import { Order, OrderItem } from '../../src/models/order';
import { PrinterConfigModel } from '../../src/models/printer-config-model';
import { Product } from '../../src/models/product';
import { ReceiptTemplateFactory } from '../../src/models/receipt-template-factory';
import { packFields } from '../../src/services/labels/label-data';
import { LabelPrintHelper } from '../../src/services/labels/label-print-helper';
import { labelSoldGoods } from '../../src/services/labels/label-sold-goods';
import { LabelTemplateService } from '../../src/services/labels/label-template-service';
import { checkoutReceipt } from '../../src/services/printing/checkout-receipt';
import { ESCPOSReceiptPrinter } from '../../src/services/printing/escpos-receipt-printer';
import { PrinterConfigService } from '../../src/services/printing/printer-config-service';
import { saveSettings } from '../../src/services/shell/stored-settings';
import { registerShared, shared } from '../../src/utils/registry';

const apples = Product.create({ name: '红富士苹果', price: 9.8, unit: 'kg', isWeighed: 1, pluCode: '123' });

/** Labels 1.25 kg of apples on such a printer. Answers the bytes that it gets, and how long they took. */
export async function labelApples(settings: Partial<PrinterConfigModel>, rotation = 0, name = apples.name): Promise<{ job: number[]; time: number }> {
  await saveSettings({ auto_print_label: true });
  // A copy with the other name, so that the shared apples stay as they are for the next label.
  return printOn(settings, rotation, () => labelSoldGoods({ ...apples, name }, 1.25));
}

/** The same label with a number of its own. */
export const labelTraced = async (traceNo: string): Promise<number[]> =>
  (await printOn({}, 0, () => shared(LabelPrintHelper).printProductLabel({ ...packFields({ product: apples, quantity: 1.25 }, '')!, traceNo }))).job;

/** The receipt of a sale on paper of 58 mm. */
export function receiptOf(goods: readonly string[], memberName: string): number[] {
  const items = goods.map((productName) => OrderItem.create({ productId: 1, productName, price: 12.8, quantity: 1.5, subtotal: 19.2, unit: 'kg' }));
  // The totals are fixed and fit two goods: 1.5 × 12.8 is 19.2, and twice that is 38.4.
  const order = Order.create({ orderNo: '202603011405091234', totalAmount: 38.4, finalAmount: 38.4, paidAmount: 38.4, paymentMethod: 'cash', status: 'paid', memberId: 5, memberName, items });
  const usual = ReceiptTemplateFactory.createDefaultTemplateA();
  // Switches the member's name on in a copy, two levels deep, so that the default template itself
  // isn't changed.
  const template = { ...usual, memberName: { ...usual.memberName, enabled: true } };
  return [...checkoutReceipt({ order, cashierName: null, printer: { paperWidth: 58, blankLines: 0 } as PrinterConfigModel, template, shopName: null })];
}

async function printOn(settings: Partial<PrinterConfigModel>, rotation: number, print: () => Promise<unknown>): Promise<{ job: number[]; time: number }> {
  // The caller's settings come last and win over these defaults.
  const printer = PrinterConfigModel.create({ id: '1', name: '标签', type: 'label', connectionMode: 'network', paperWidth: 40, blankLines: 0, autoCut: false, openCashDrawer: false, copies: 1, ...settings });
  await shared(PrinterConfigService).savePrinter(printer);
  const templates = shared(LabelTemplateService);
  await templates.initialize();
  // Changes the default product label, and it stays changed: each call sets the rotation anew, 0
  // included.
  templates.change({ ...templates.getDefaultTemplate('productLabel')!, rotation });

  // What is answered if nothing is sent. With several jobs, the last one stands.
  let answer = { job: [] as number[], time: 0 };
  const start = performance.now();
  const sendRaw = async (_: unknown, bytes: Uint8Array): Promise<boolean> => {
    // The time is read before the bytes are copied, so the copying isn't counted.
    answer = { time: performance.now() - start, job: [...bytes] };
    return true;
  };
  // Has to be registered before print() runs, so that the job finds the catcher. It stays in the
  // registry afterwards, until the next call puts its own there.
  registerShared(ESCPOSReceiptPrinter, { sendRaw } as unknown as ESCPOSReceiptPrinter);
  await print();
  return answer;
}
