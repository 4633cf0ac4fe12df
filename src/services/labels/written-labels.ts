import type { LabelElement, LabelElementType, LabelTemplateModel } from '../../models/label-template-model';
import type { LabelCommandSet } from '../../models/label-printer-brand';
import { realText } from '../../utils/real-text';
import { shared } from '../../utils/registry';
import { GBKEncoderService } from '../printing/gbk-encoder-service';
import { barWidths, isEan13 } from './bar-widths';
import type { LabelFields } from './label-data';
import { fillIn } from './label-marks';

/** An element as a printer is told of it, in its dots. */
interface Told {
  readonly left: number;
  readonly top: number;
  readonly wide: number;
  readonly high: number;
  readonly text: string;
  readonly size: number;
  readonly bold: boolean;
  readonly showText: boolean;
  /** From its left side to the label's right one. */
  readonly room: number;
}

/** The line that has an element printed; null where it would not come out so. */
type Line = (element: Told) => string | null;

interface Language {
  readonly lineEnd: string;
  readonly head: (label: LabelTemplateModel, isUpsideDown: boolean) => readonly string[];
  /** What there are commands for. */
  readonly lines: Partial<Record<LabelElementType, Line>>;
  readonly foot: readonly string[];
  readonly letters: (text: string) => boolean;
}

const toDots = (millimetres: number): number => Math.round(millimetres * 8);
const within = (least: number, value: number, most: number): number => Math.max(least, Math.min(Math.round(value), most));

/** What lies beyond these differs from printer to printer: a yen sign can come out as any letter. */
const isAscii = (text: string): boolean => /^[ -~]*$/.test(text);

/** The width of a bar code's thinnest bar; null where the code would run off the label, or can't hold the text. */
function thinnestBar({ text, wide, room }: Told, usualModules = 100): number | null {
  const bar = within(2, wide / (usualModules * 1.5), 4);
  const modules = barWidths(text).reduce((sum, width) => sum + width, 0);
  return isAscii(text) && bar * modules <= room ? bar : null;
}

const tspl: Language = {
  lineEnd: '\r\n',
  head: ({ width, height, gap }, isUpsideDown) => [`SIZE ${realText(width)} mm, ${realText(height)} mm`, `GAP ${gap} mm, 0 mm`, `DIRECTION ${Number(isUpsideDown)}`, 'DENSITY 8', 'SPEED 4', 'CLS'],
  lines: {
    text({ left, top, size, bold, text }) {
      const font = size <= 16 ? 16 : size <= 24 ? 24 : 32;
      const times = size <= 14 ? 1 : (size <= 24 ? 1 : size <= 48 ? 2 : 3) + Number(bold);
      return `TEXT ${left},${top},"TSS${font}.BF2",0,${times},${times},${quoted(text)}`;
    },
    barcode(element) {
      const [kind, modules] = isEan13(element.text) ? ['EAN13', 95] : ['128', 100];
      const bar = thinnestBar(element, modules);
      return bar === null ? null : `BARCODE ${element.left},${element.top},"${kind}",${element.high || 50},${Number(element.showText)},0,${bar},${2 * bar},${quoted(element.text)}`;
    },
    qrcode: ({ left, top, wide, high, text }) => `QRCODE ${left},${top},L,${within(2, Math.min(wide, high) / 29, 10)},A,0,${quoted(text)}`,
    line: ({ left, top, wide, high }) => (high > wide ? `BAR ${left},${top},2,${high}` : `BAR ${left},${top},${wide},2`),
    rectangle: ({ left, top, wide, high }) => `BOX ${left},${top},${left + wide},${top + high},2`,
  },
  foot: ['PRINT 1'],
  letters: (text) => shared(GBKEncoderService).knows(text),
};

const quoted = (text: string): string => `"${text.replaceAll('"', '\\["]')}"`;

const zpl: Language = {
  lineEnd: '\n',
  head: ({ width, height }) => ['^XA', '^MD16', '^PR4', `^PW${toDots(width)}`, `^LL${toDots(height)}`],
  lines: {
    text({ left, top, size, text }) {
      const dots = Math.round((size * 8) / 3);
      return `^FO${left},${top}^A0N,${dots},${dots}${field(text)}`;
    },
    barcode({ left, top, wide, high, room, showText, text }) {
      const bar = within(1, wide / 95, 10);
      // It has a sign for each letter, digits too.
      const modules = 11 * (text.length + 2) + 13;
      return bar * modules <= room ? `^FO${left},${top}^BY${bar}^BCN,${high || 50},${showText ? 'Y' : 'N'}${field(text.replaceAll('>', '>0'))}` : null;
    },
    qrcode: ({ left, top, wide, high, text }) => `^FO${left},${top}^BQN,2,${within(2, Math.min(wide, high) / 29, 10)}${field(text, 'QA,')}`,
    line: ({ left, top, wide, high }) => `^FO${left},${top}^GB${high > wide ? `2,${high}` : `${wide},2`},2^FS`,
    rectangle: ({ left, top, wide, high }) => `^FO${left},${top}^GB${wide},${high},2^FS`,
  },
  foot: ['^PQ1', '^XZ'],
  letters: isAscii,
};

/** Signs that begin a command are sent by their numbers. */
const field = (text: string, before = ''): string =>
  /[\^~]/.test(text) ? `^FH^FD${before}${text.replace(/[\^~_]/g, (sign) => `_${sign.charCodeAt(0).toString(16).toUpperCase()}`)}^FS` : `^FD${before}${text}^FS`;

const cpcl: Language = {
  lineEnd: '\r\n',
  head: ({ height }) => [`! 0 200 200 ${toDots(height)} 1`],
  lines: {
    text: ({ left, top, size, text }) => `TEXT ${size <= 12 ? 4 : size <= 16 ? 5 : size <= 24 ? 6 : 7} ${within(0, size / 4, 7)} ${left} ${top} ${text}`,
    barcode(element) {
      const bar = thinnestBar(element);
      return bar === null ? null : `BARCODE 128 ${bar} 1 ${element.high || 50} ${element.left} ${element.top} ${element.text}`;
    },
  },
  foot: ['PRINT'],
  letters: isAscii,
};

const epl: Language = {
  lineEnd: '\n',
  head: ({ width, height, gap }) => ['N', `q${toDots(width)}`, `Q${toDots(height)},${gap * 8}`],
  lines: {
    text({ left, top, size, text }) {
      const font = size <= 12 ? 1 : size <= 16 ? 2 : size <= 20 ? 3 : size <= 24 ? 4 : 5;
      const times = size <= 24 ? 1 : size <= 36 ? 2 : 3;
      return `A${left},${top},0,${font},${times},${times},N,${escaped(text)}`;
    },
    barcode(element) {
      const bar = thinnestBar(element);
      return bar === null ? null : `B${element.left},${element.top},0,1,${bar},${2 * bar},${element.high || 50},${element.showText ? 'B' : 'N'},${escaped(element.text)}`;
    },
  },
  foot: ['P1'],
  letters: isAscii,
};

const escaped = (text: string): string => `"${text.replace(/["\\]/g, '\\$&')}"`;

/** The other one knows texts alone, wherever they would stand. */
const languages: Partial<Record<LabelCommandSet, Language>> = { tspl, zpl, cpcl, epl };

/** A label in commands, for the printer to write itself. Null where it holds what the printer can't write, or not so. */
export function writtenJob(name: LabelCommandSet, layout: LabelTemplateModel, fields: LabelFields, isUpsideDown = false): Uint8Array | null {
  const language = languages[name];
  if (!language) return null;
  const lines = layout.elements.map((element) => lineOf(language, element, layout, fields));
  if (lines.includes(null)) return null;
  const job = [...language.head(layout, isUpsideDown), ...lines.filter(Boolean), ...language.foot];
  return Uint8Array.from(shared(GBKEncoderService).encode(job.map((line) => line + language.lineEnd).join('')));
}

/** Empty where there is nothing to print. */
function lineOf({ lines, letters }: Language, { type, x, y, width, height, rotation, ...element }: LabelElement, label: LabelTemplateModel, fields: LabelFields): string | null {
  const text = withoutCommands(fillIn(element.text ?? '', fields));
  if (!text && (type === 'text' || type === 'barcode' || type === 'qrcode')) return '';
  const line = lines[type];
  if (!line || rotation || !letters(text)) return null;
  const [left, top] = [toDots(x), toDots(y)];
  // Edges lie where the sums say, not where rounded sides end.
  const [wide, high] = type === 'rectangle' ? [toDots(x + width) - left, toDots(y + height) - top] : [toDots(width), toDots(height)];
  return line({ left, top, wide, high, text, size: element.fontSize ?? 12, bold: element.bold ?? false, showText: element.showText ?? false, room: toDots(label.width) - left });
}

/** What ends a line would begin a command. */
const withoutCommands = (text: string): string => text.replace(/\p{Cc}/gu, ' ');
