/*
 * Checks the labels that printers write themselves, in TSPL, ZPL, CPCL and EPL. Whole jobs are
 * compared byte for byte as text and then read back by the demo printer, so that the texts and the
 * bar code are seen to come out as well. Single elements are tried after that, for their escaping
 * and rounding, and at last the labels for which `writtenJob` has to answer null.
 */
import { expect, test } from 'vitest';
import { readLabel } from '../../../demo/devices/label-printer';
import { readCodes } from '../../../test/read-codes';
import type { LabelElement } from '../../models/label-template-model';
import { PrinterConfigModel } from '../../models/printer-config-model';
import { generateTestLabelFromConfig } from './test-label';
import { writtenJob } from './written-labels';

const printer = PrinterConfigModel.create({ id: '1', name: '标签', type: 'label', connectionMode: 'network', paperWidth: 40, blankLines: 0, autoCut: false, openCashDrawer: false, copies: 1 });
const read = (job: Uint8Array | null): string => new TextDecoder('gbk').decode(job!);

test('the test label is written by the printer itself, where it knows Chinese', async () => {
  expect(read(await generateTestLabelFromConfig({ ...printer, labelBrandId: 'tsc', rotation: 180 })).split('\r\n')).toEqual([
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
  // Without a label brand the ESC/POS printer gets the texts alone, each ended by a line feed; the
  // bar code of the layout is left out.
  expect(read(await generateTestLabelFromConfig({ ...printer, commandSet: 'escpos' }))).toBe('\x1b@测试商品\n￥99.00\n\x1bd\x03');
});

const element = (values: Partial<LabelElement>): LabelElement => ({ type: 'text', x: 2, y: 2, width: 0, height: 0, rotation: 0, ...values });
/**
 * Width and height stay 0 here, so the bar codes fall back on their least bar width and a height
 * of 50 dots.
 */
const label = { width: 40, height: 30, gap: 2, elements: [element({ text: 'Tea', fontSize: 24, bold: true }), element({ y: 10, text: '99.00', fontSize: 20 }), element({ type: 'barcode', y: 16, text: '6901234567892', showText: true })] };

// Each language has its own measure for letters: size 24 is 24 × 8 / 3 = 64 dots in ZPL, font 6
// enlarged 24 / 4 = 6 times in CPCL, and font 4 in EPL. The gap of 2 mm appears in EPL alone, as
// 16 dots.
test.each([
  ['zpl', '^XA\n^MD16\n^PR4\n^PW320\n^LL240\n^FO16,16^A0N,64,64^FDTea^FS\n^FO16,80^A0N,53,53^FD99.00^FS\n^FO16,128^BY1^BCN,50,Y^FD6901234567892^FS\n^PQ1\n^XZ\n'],
  ['cpcl', '! 0 200 200 240 1\r\nTEXT 6 6 16 16 Tea\r\nTEXT 6 5 16 80 99.00\r\nBARCODE 128 2 1 50 16 128 6901234567892\r\nPRINT\r\n'],
  ['epl', 'N\nq320\nQ240,16\nA16,16,0,4,1,1,N,"Tea"\nA16,80,0,3,1,1,N,"99.00"\nB16,128,0,1,2,4,50,B,"6901234567892"\nP1\n'],
] as const)('a label in %s', async (language, job) => {
  const bytes = writtenJob(language, label, {})!;
  expect(read(bytes)).toBe(job);
  const printed = readLabel(bytes);
  expect(printed.texts).toMatchObject([{ text: 'Tea', x: 16, y: 16 }, { text: '99.00', x: 16, y: 80 }]);
  expect((await readCodes(printed)).map((code) => code.split(' ')[1])).toEqual(['6901234567892']);
});

const job = (language: 'tspl' | 'zpl' | 'cpcl' | 'epl', values: Partial<LabelElement>, name = ''): Uint8Array | null =>
  writtenJob(language, { width: 40, height: 30, gap: 2, elements: [element({ y: 2.5, width: 36, height: 8, text: '{{name}}', ...values })] }, { name });

// ZPL sends signs by number only where the text has a ^ or ~; then the underscore must go that way
// too, as it introduces the numbers. The QR code's `a_` has neither and stays as it is. In CPCL,
// 30 / 4 rounds to 8 and is held at 7.
test.each([
  ['tspl', { fontSize: 30, bold: true }, '5" 大\r\nPRINT 9', 'TEXT 16,20,"TSS32.BF2",0,3,3,"5\\["] 大  PRINT 9"'],
  ['tspl', { type: 'barcode' }, '2001', 'BARCODE 16,20,"128",64,0,0,2,4,"2001"'],
  ['tspl', { type: 'qrcode', width: 20, height: 30 }, 'a', 'QRCODE 16,20,L,6,A,0,"a"'],
  ['tspl', { type: 'line', width: 1, text: '' }, '', 'BAR 16,20,2,64'],
  ['tspl', { type: 'rectangle', text: '' }, '', 'BOX 16,20,304,84,2'],
  ['zpl', { fontSize: 9 }, 'a_b^XZ\n~JR', '^FO16,20^A0N,24,24^FH^FDa_5Fb_5EXZ _7EJR^FS'],
  ['zpl', { type: 'qrcode', width: 20 }, 'a_', '^FO16,20^BQN,2,2^FDQA,a_^FS'],
  ['zpl', { type: 'line', width: 1, text: '' }, '', '^FO16,20^GB2,64,2^FS'],
  ['zpl', { type: 'rectangle', text: '' }, '', '^FO16,20^GB288,64,2^FS'],
  ['cpcl', { fontSize: 30 }, 'a\r\nPRINT', 'TEXT 7 7 16 20 a  PRINT'],
  ['epl', { fontSize: 30 }, '5" \\', 'A16,20,0,5,2,2,N,"5\\" \\\\"'],
] as const)('in %s, %j with %j', (language, values, name, line) => {
  // Line ends differ between the languages, so both kinds split. A line break surviving from the
  // name would cut the expected line in two and fail the case.
  expect(read(job(language, values, name)).split(/\r?\n/)).toContain(line);
});

// The ZPL bar code wants 288 / 95, so 3 dots a bar. Its 13 digits take 11 × 15 + 13 = 178 modules,
// which makes 534 dots where 304 are left. CPCL has no command here for QR codes, EPL none for
// lines, and ESC/POS is not among the languages at all.
test('what the printer has no letters, no command or no room for is left to a picture', () => {
  const left = [
    job('tspl', {}, 'ئالما'),
    job('tspl', { rotation: 90 }, 'a'),
    job('tspl', { type: 'image', imagePath: 'logo.png' }),
    job('zpl', {}, '¥9'),
    // Bars as wide as the element wants them would end beyond the label.
    job('zpl', { type: 'barcode' }, '6901234567892'),
    job('cpcl', { type: 'qrcode' }, 'a'),
    job('epl', { type: 'line' }),
    writtenJob('escpos', label, {}),
  ];
  expect(left.filter((one) => one !== null)).toEqual([]);
});
