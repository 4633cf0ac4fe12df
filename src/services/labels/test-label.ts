import type { LabelElement, LabelTemplateModel } from '../../models/label-template-model';
import type { PrinterConfigModel } from '../../models/printer-config-model';
import { shared } from '../../utils/registry';
import { GBKEncoderService } from '../printing/gbk-encoder-service';
import { writtenLabel } from './label-jobs';
import { languageOf } from './printer-languages';

const element = (y: number, height: number, values: Pick<LabelElement, 'type' | 'text'> & Partial<LabelElement>): LabelElement => ({ x: 2, y, width: 36, height, rotation: 0, ...values });

const layout: LabelTemplateModel = {
  width: 40,
  height: 30,
  gap: 2,
  elements: [
    element(2, 8, { type: 'text', text: '测试商品', fontSize: 20, bold: true }),
    element(10, 6, { type: 'text', text: '¥99.00', fontSize: 17 }),
    element(16, 6.25, { type: 'barcode', text: '6901234567892', showText: true }),
  ],
};

/** One label that shows whether a printer is reached, and understood. */
export const generateTestLabelFromConfig = async (printer: PrinterConfigModel): Promise<Uint8Array> =>
  languageOf(printer) === 'escpos' && !printer.labelBrandId ? textsAlone(layout) : writtenLabel(printer, layout, {}, printer.rotation);

/** A printer for slips that is used for labels: it has no places on the paper, only lines. */
function textsAlone({ elements }: LabelTemplateModel): Uint8Array {
  const lines = elements.flatMap(({ type, text = '' }) => (type === 'text' ? [...shared(GBKEncoderService).encode(text), 0x0a] : []));
  return Uint8Array.of(0x1b, 0x40, ...lines, 0x1b, 0x64, 3);
}
