import { S } from '../../l10n/localization-service';
import type { LabelTemplateModel } from '../../models/label-template-model';
import type { PrinterConfigModel } from '../../models/printer-config-model';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import { ESCPOSReceiptPrinter } from '../printing/escpos-receipt-printer';
import { PrinterConfigService } from '../printing/printer-config-service';
import type { LabelFields } from './label-data';
import { drawnLabel, writtenLabel } from './label-jobs';
import { layoutOf } from './label-marks';
import { LabelTemplateService } from './label-template-service';
import { withTrace } from './label-trace';
import { feedJob, languageOf } from './printer-languages';

/** What became of a label. `message` is for the cashier. */
export type LabelPrintResult = { readonly success: true } | { readonly success: false; readonly message: string };

const ok: LabelPrintResult = { success: true };
const failed = (message: string): LabelPrintResult => ({ success: false, message });

export interface LabelChoice {
  /** Without one, or where it is gone, the shop's template for product labels. */
  templateId?: string;
  /** Degrees; 0 leaves it to the template. */
  rotation?: number;
}

export interface LayoutChoice extends Pick<LabelChoice, 'rotation'> {
  /** In the printer's own fonts, where it has all that the label needs. */
  isWritten?: boolean;
}

const betweenCopies = 300;

/** So many milliseconds one label of a long row after another may fail: each waits for a printer that is switched off. */
const patience = 30_000;
/** In which the printer cuts and feeds. */
const feeding = 100;

/** Prints the labels of a long row, one after another. Once it has lost its patience the others fail at once. */
export function labelRow(): (print: () => Promise<LabelPrintResult>) => Promise<LabelPrintResult> {
  let lastGood = performance.now();
  return async (print) => {
    if (performance.now() - lastGood > patience) return { success: false, message: S('label_printing.failed') };
    const result = await print();
    if (result.success) lastGood = performance.now();
    await pause(feeding);
    return result;
  };
}

/** The one way to print a label: on the shop's label printer, in its language. Nothing here throws. */
export class LabelPrintHelper {
  private readonly turns = new Turns();

  initialize(): Promise<void> {
    return shared(LabelTemplateService).initialize();
  }

  /** What the first label would have to wait for: templates, fonts, and whoever draws. */
  async prepare(): Promise<void> {
    await this.initialize();
    const [printer, template] = [shared(PrinterConfigService).getLabelPrinterConfig(), shared(LabelTemplateService).getDefaultTemplate('productLabel')];
    if (printer && template) await drawnLabel(printer, layoutOf(template), { productName: '标签', price: '0.00' });
  }

  /** `fields`: see `label-data.ts`. */
  printProductLabel(fields: LabelFields, choice: LabelChoice = {}): Promise<LabelPrintResult> {
    return this.printCopies(1, () => fields, choice);
  }

  /** No other label comes between the copies, and after one that fails there are no more. */
  printCopies(copies: number, fieldsOf: (copy: number) => LabelFields | Promise<LabelFields>, choice: LabelChoice = {}): Promise<LabelPrintResult> {
    return this.inTurn(async () => {
      for (let copy = 1; copy <= copies; copy++) {
        if (copy > 1) await pause(betweenCopies);
        const result = await this.print(await fieldsOf(copy), choice);
        if (!result.success) return result;
      }
      return ok;
    });
  }

  /** A layout that need not be stored. */
  printLayout(layout: LabelTemplateModel, fields: LabelFields, { rotation, isWritten = false }: LayoutChoice = {}): Promise<LabelPrintResult> {
    const bytesOf = isWritten ? writtenLabel : drawnLabel;
    return this.inTurn(() => this.send((printer) => bytesOf(printer, layout, fields, rotation)));
  }

  /** One blank label goes by. */
  feedPaper(): Promise<LabelPrintResult> {
    return this.inTurn(async () => {
      await this.initialize();
      const { width, height } = shared(LabelTemplateService).getDefaultTemplate('productLabel') ?? { width: 40, height: 30 };
      return this.send((printer) => feedJob(languageOf(printer), width, height));
    });
  }

  private async print(fields: LabelFields, { templateId, rotation }: LabelChoice): Promise<LabelPrintResult> {
    await this.initialize();
    const templates = shared(LabelTemplateService);
    const template = (templateId && templates.getTemplateById(templateId)) || templates.getDefaultTemplate('productLabel');
    if (!template) return failed(S('label_printing.no_template'));
    return this.send((printer) => drawnLabel(printer, withTrace(layoutOf(template), fields), fields, rotation || template.rotation));
  }

  private async send(label: (printer: PrinterConfigModel) => Uint8Array | Promise<Uint8Array>): Promise<LabelPrintResult> {
    const printer = shared(PrinterConfigService).getLabelPrinterConfig();
    if (!printer) return failed(S('label_printing.no_printer'));
    if (printer.connectionMode === 'usb' && !(printer.usbVid && printer.usbPid)) return failed(S('label_printing.no_usb_device'));
    return (await shared(ESCPOSReceiptPrinter).sendRaw(printer, await label(printer))) ? ok : failed(S('label_printing.failed'));
  }

  private inTurn(work: () => Promise<LabelPrintResult>): Promise<LabelPrintResult> {
    return this.turns.take(work).catch((error: unknown) => {
      debugLog(`❌ 标签打印异常: ${String(error)}`);
      return failed(S('label_printing.went_wrong', { reason: errorText(error) }));
    });
  }
}
