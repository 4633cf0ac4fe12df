import { PrinterConfigModel } from '../../src/models/printer-config-model';
import { Product } from '../../src/models/product';
import { labelSoldGoods } from '../../src/services/labels/label-sold-goods';
import { LabelTemplateService } from '../../src/services/labels/label-template-service';
import { ESCPOSReceiptPrinter } from '../../src/services/printing/escpos-receipt-printer';
import { PrinterConfigService } from '../../src/services/printing/printer-config-service';
import { saveSettings } from '../../src/services/shell/stored-settings';
import { registerShared, shared } from '../../src/utils/registry';

/** Labels 1.25 kg of apples, numbered 123 and sold for 9.80, on such a printer. Answers the bytes that it gets, and how long they took. */
export async function labelApples(settings: Partial<PrinterConfigModel>, rotation = 0): Promise<{ job: number[]; time: number }> {
  const printer = PrinterConfigModel.create({ id: '1', name: '标签', type: 'label', connectionMode: 'network', paperWidth: 40, blankLines: 0, autoCut: false, openCashDrawer: false, copies: 1, ...settings });
  await shared(PrinterConfigService).savePrinter(printer);
  await saveSettings({ auto_print_label: true });
  const templates = shared(LabelTemplateService);
  await templates.initialize();
  templates.change({ ...templates.getDefaultTemplate('productLabel')!, rotation });

  let answer = { job: [] as number[], time: 0 };
  const start = performance.now();
  const sendRaw = async (_: unknown, bytes: Uint8Array): Promise<boolean> => {
    answer = { time: performance.now() - start, job: [...bytes] };
    return true;
  };
  registerShared(ESCPOSReceiptPrinter, { sendRaw } as unknown as ESCPOSReceiptPrinter);
  await labelSoldGoods(Product.create({ name: '红富士苹果', price: 9.8, unit: 'kg', isWeighed: 1, pluCode: '123' }), 1.25);
  return answer;
}
