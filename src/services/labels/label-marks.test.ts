/*
 * Checks the marks that a label's elements become. For codes, the marks are painted into a one-bit
 * bitmap and given to a barcode reader, so bars, squares and turns are judged by what can be read
 * back. Texts, room at the edge and lines are compared as marks, without painting. The cases share
 * a label of 60 mm, which is 480 dots, or 8 dots to the millimetre.
 */
import { expect, test } from 'vitest';
import { readCodes } from '../../../test/read-codes';
import type { LabelElement } from '../../models/label-template-model';
import { LabelTemplatePreset } from '../../models/label-template-preset';
import { SavedLabelTemplate } from '../../models/saved-label-template';
import { type LabelMark, labelMarks, layoutOf, toDots } from './label-marks';
import type { Dots } from './printer-languages';

const label = { width: 60, height: 60, gap: 2 };

const element = (values: Partial<LabelElement>): LabelElement => ({ type: 'text', x: 5, y: 20, width: 50, height: 15, rotation: 0, ...values });

/** Bars, squares and lines need no font. */
function paint(marks: readonly LabelMark[]): Dots {
  const [width, height] = [toDots(label.width), toDots(label.height)];
  const rowLength = Math.ceil(width / 8);
  const bytes = new Uint8Array(rowLength * height);
  for (const mark of marks) {
    if (mark.kind !== 'area') continue;
    for (let y = mark.y; y < mark.y + mark.height; y++) {
      // The leftmost dot of a byte is its highest bit: x = 10 sets 0x20 in byte 1.
      for (let x = mark.x; x < mark.x + mark.width; x++) bytes[y * rowLength + (x >> 3)]! |= 0x80 >> (x & 7);
    }
  }
  return { width, height, bytes };
}

test.each([
  ['barcode', '6901234567892', 'EAN13'],
  ['barcode', '2200123012340', 'EAN13'],
  // Its last digit is wrong: as an EAN-13 no reader would take it.
  ['barcode', '6901234567890', 'Code128'],
  ['barcode', '2001', 'Code128'],
  ['barcode', '12345', 'Code128'],
  ['barcode', '7', 'Code128'],
  ['barcode', 'Ab-12 ~', 'Code128'],
  ['qrcode', '2200123012340012300001', 'QRCode'],
  ['qrcode', 'https://shop.example/Aa?b=1', 'QRCode'],
  ['qrcode', '红富士苹果 ئالما é', 'QRCode'],
] as const)('a %s of %s is read back, however it is turned', async (type, text, kind) => {
  // 25.3 mm are 202.4 dots, which no number of squares divides into whole dots, so this also tries
  // squares of uneven size.
  const size = type === 'qrcode' ? { x: 15, y: 15, width: 25.3, height: 25.3 } : {};
  for (const rotation of [0, 90, 180, 270]) {
    const marks = labelMarks({ ...label, elements: [element({ type, text: '{{code}}', rotation, ...size })] }, { code: text });
    // The rotation stands on both sides so that a failure shows which one it was.
    expect([rotation, await readCodes(paint(marks))]).toEqual([rotation, [`${kind} ${text}`]]);
  }
});

test('every sign of a bar code has its own bars', async () => {
  const all = Array.from({ length: 95 }, (_, place) => String.fromCharCode(32 + place));
  const pairs = Array.from({ length: 100 }, (_, pair) => String(pair).padStart(2, '0'));
  // 19 letters or 20 pairs keep each code within its box of 400 dots: 20 pairs make 22 signs of 11
  // modules and a stop of 13, 255 in all, at one dot each.
  for (const text of [...chunks(all, 19), ...chunks(pairs, 20)]) {
    const marks = labelMarks({ ...label, elements: [element({ type: 'barcode', text: '{{code}}' })] }, { code: text });
    expect(await readCodes(paint(marks))).toEqual([`Code128 ${text}`]);
  }
});

const chunks = (list: readonly string[], length: number): string[] => Array.from({ length: Math.ceil(list.length / length) }, (_, place) => list.slice(place * length, (place + 1) * length).join(''));

test('a code that can hold no more is not printed', () => {
  expect(() => labelMarks({ ...label, elements: [element({ type: 'qrcode', text: 'x'.repeat(300) })] }, {})).toThrow();
  // The missing field leaves an empty text, which has no bars; without bars the digits are dropped
  // too, despite showText.
  expect(labelMarks({ ...label, elements: [element({ type: 'barcode', text: '{{barcode}}', showText: true })] }, {})).toEqual([]);
});

// A weight unit turns 数量 into 重量, an unknown field becomes empty, and {{价格}} stays because \w
// matches no Chinese letters.
test.each([
  ['单价：{{price}}元/{unit}', '单价：12.50元/kg'],
  ['数量：{{weight}}{{nothing}}', '重量：0.526'],
  ['{{name}} ¥{{price}}', '\u2068ئالما\u2069 ¥12.50'],
  ['{{价格}}', '{{价格}}'],
  ['第一行\n第二行', '第一行'],
])('%j becomes %j', (text, printed) => {
  const marks = labelMarks({ ...label, elements: [element({ text })] }, { price: '12.50', unit: 'kg', weight: '0.526', name: 'ئالما' });
  expect(marks).toMatchObject([{ kind: 'text', text: printed }]);
});

test('prices and the digits of bars end on every built-in label, and on turned ones', () => {
  const fields = { barcode: '2200123128503', price: '128.50', subtotal: '1285.00', quantity: '12.345' };
  for (const preset of LabelTemplatePreset.getAllPresets()) {
    const [width, height] = [toDots(preset.width), toDots(preset.height)];
    for (const mark of labelMarks(layoutOf(SavedLabelTemplate.fromPreset(preset)), fields)) {
      if (mark.kind !== 'text') continue;
      // Bars give up at most half of their height to the digits, so an element placed too low
      // would still fail here.
      if (mark.isDigits) expect(mark.top + mark.size, preset.id).toBeLessThanOrEqual(height);
      if (mark.text.includes('¥')) expect(mark.box.x + mark.room!, preset.id).toBeLessThan(width);
    }
  }
  // In millimetres, of which one stays free.
  const roomAt = (rotation: number): unknown => labelMarks({ ...label, elements: [element({ text: '¥{{price}}', x: 20, y: 40, width: 20, height: 10, rotation })] }, fields)[0];
  // The box is 20 to 40 mm across and 40 to 50 down, its centre at (30, 45). Turned by 90, the
  // line starts at 45 - 10 = 35 and runs down to 60: 25 mm, less the free one, is 24. The
  // precision of -1 allows almost 5 dots of difference.
  for (const [rotation, room] of [[0, 39], [90, 24], [180, 39], [270, 54]] as const) expect(roomAt(rotation)).toMatchObject({ room: expect.closeTo(room * 8, -1) });
});

test('a line follows its longer side, and turns with its element', () => {
  const drawn = (values: Partial<LabelElement>): unknown => labelMarks({ ...label, elements: [element({ type: 'line', x: 10, y: 10, ...values })] }, {});
  // The middle of the box from 80 to 96 is 88; half the line's own width less is 87.5, which
  // rounds to 88. The lying box below has its centre at the same place, (88, 160), so a quarter
  // turn gives the same line.
  const upright = [{ kind: 'area', x: 88, y: 80, width: 1, height: 160 }];
  expect(drawn({ width: 2, height: 20 })).toEqual(upright);
  expect(drawn({ x: 1, y: 19, width: 20, height: 2, rotation: 90 })).toEqual(upright);
});
