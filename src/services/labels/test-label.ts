import { LabelPrinterBrand } from '../../models/label-printer-brand';
import type { PrinterConfigModel } from '../../models/printer-config-model';
import { TsplCommands } from '../printing/test-print-data';

const code = '6901234567890';
const ascii = (lines: readonly string[]): Uint8Array => new TextEncoder().encode(lines.map((line) => `${line}\r\n`).join(''));

/** One label that shows whether a printer is reached, in the language of its make. */
export function generateTestLabelFromConfig({ labelBrandId, commandSet }: Pick<PrinterConfigModel, 'labelBrandId' | 'commandSet'>): Uint8Array {
  if (labelBrandId === 'niimbot') return frame();
  const language = LabelPrinterBrand.getBrandById(labelBrandId)?.commandSet ?? commandSet;
  if (language === 'zpl') return ascii(['^XA', '^PW320', '^LL240', '^FO16,16^A0N,48,48^FDTEST 99.00^FS', `^FO16,100^BY2^BCN,60,Y^FD${code}^FS`, '^PQ1', '^XZ']);
  if (language === 'cpcl') return ascii(['! 0 200 200 240 1', 'TEXT 4 0 16 16 TEST 99.00', `BARCODE 128 1 1 50 16 90 ${code}`, 'PRINT']);
  return TsplCommands.buildLabelData();
}

/** This make takes nothing but pictures: a frame of 40 × 30 mm with a bar across. */
function frame(): Uint8Array {
  const [bytesWide, high] = [40, 240];
  const picture = new Uint8Array(bytesWide * high);
  for (let y = 0; y < high; y++) {
    const isLine = y < 8 || y >= high - 8 || (y >= 112 && y < 128);
    if (isLine) picture.fill(0xff, y * bytesWide, (y + 1) * bytesWide);
    else picture[y * bytesWide] = picture[(y + 1) * bytesWide - 1] = 0xff;
  }
  return Uint8Array.from([0x1b, 0x40, 0x1d, 0x76, 0x30, 0x00, bytesWide, 0x00, high, 0x00, ...picture, 0x0a]);
}
