/*
 * Checks the TSPL commands of a label as text, decoded from GBK and split at CRLF. The first test
 * goes the whole way from a printer's settings through the layout of the test label. The others
 * hand single elements to `tsplJob` and look at the line that comes out, or at null where the
 * label is refused.
 */
import { expect, test } from 'vitest';
import type { LabelElement } from '../../models/label-template-model';
import { PrinterConfigModel } from '../../models/printer-config-model';
import { generateTestLabelFromConfig } from './test-label';
import { tsplJob } from './tspl-job';

const printer = PrinterConfigModel.create({ id: '1', name: '标签', type: 'label', connectionMode: 'network', paperWidth: 40, blankLines: 0, autoCut: false, openCashDrawer: false, copies: 1 });
const linesOf = (job: Uint8Array | null): string[] => new TextDecoder('gbk').decode(job!).split('\r\n');

test('the test label is written by the printer itself, where it knows Chinese', async () => {
  expect(linesOf(await generateTestLabelFromConfig({ ...printer, labelBrandId: 'tsc', rotation: 180 }))).toEqual([
    'SIZE 40.0 mm, 30.0 mm',
    'GAP 2 mm, 0 mm',
    'DIRECTION 1',
    'DENSITY 8',
    'SPEED 4',
    'CLS',
    'TEXT 16,16,"TSS24.BF2",0,2,2,"测试商品"',
    'TEXT 16,80,"TSS24.BF2",0,1,1,"￥99.00"',
    'BARCODE 16,128,"EAN13",50,1,0,2,4,"6901234567892"',
    'PRINT 1',
    '',
  ]);
});

const job = (values: Partial<LabelElement>, name = ''): Uint8Array | null => tsplJob({ width: 40, height: 30, gap: 2, elements: [{ type: 'text', x: 2, y: 2.5, width: 36, height: 8, rotation: 0, text: '{{name}}', ...values }] }, { name }, false);

// The element starts at 2 mm and 2.5 mm, at 8 dots each, hence 16,20. The box ends at (2 + 36) × 8
// = 304 and (2.5 + 8) × 8 = 84.
test.each([
  [{ fontSize: 30, bold: true }, '5" 大\r\nPRINT 9', 'TEXT 16,20,"TSS32.BF2",0,3,3,"5\\["] 大  PRINT 9"'],
  [{ type: 'barcode' }, '2001', 'BARCODE 16,20,"128",64,0,0,2,4,"2001"'],
  [{ type: 'qrcode', width: 20, height: 30 }, 'a', 'QRCODE 16,20,L,6,A,0,"a"'],
  [{ type: 'line', width: 1, text: '' }, '', 'BAR 16,20,2,64'],
  [{ type: 'rectangle', text: '' }, '', 'BOX 16,20,304,84,2'],
] as const)('%j with %j', (values, name, line) => {
  // Cuts off the six lines of the head, SIZE to CLS.
  expect(linesOf(job(values, name)).slice(6)).toEqual([line, 'PRINT 1', '']);
});

test('what the printer has no letters or no command for is left to a picture', () => {
  expect([job({}, 'ئالما'), job({ rotation: 90 }, 'a'), job({ type: 'image', imagePath: 'logo.png' })]).toEqual([null, null, null]);
});
