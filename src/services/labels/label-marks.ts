import { S } from '../../l10n/localization-service';
import type { LabelElement, LabelTemplateModel } from '../../models/label-template-model';
import type { LabelElementConfig, SavedLabelTemplate } from '../../models/saved-label-template';
import { isWeightUnit } from '../../utils/weight-units';
import { QRCodeGenerator } from '../../utils/qr-code-generator';
import { barWidths } from './bar-widths';
import type { LabelFields } from './label-data';

/** A quarter turn is one of these, clockwise. */
export type Turn = 0 | 90 | 180 | 270;

/** In dots from the label's top left corner. */
export interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** What is drawn inside an element's box, and turned with it about its centre. */
interface Turned {
  readonly turn: Turn;
  readonly box: Box;
}

/** What a label is made of, in dots, the first at the bottom. */
export type LabelMark =
  /** Filled: bars, squares, lines and edges, all turned already. */
  | ({ readonly kind: 'area'; readonly isWhite?: true } & Box)
  /** One line, from the box's left edge on, or in its middle. Where it is longer than its room, its letters are narrower, or it loses its end. */
  | ({ readonly kind: 'text'; readonly text: string; readonly top: number; readonly size: number; readonly bold: boolean; readonly isDigits?: true; readonly room?: number; readonly losesEnd?: boolean } & Turned)
  | ({ readonly kind: 'picture'; readonly path: string } & Turned);

/** Dots of a label printer in so many millimetres. */
export const toDots = (millimetres: number): number => Math.sign(millimetres) * Math.round((Math.abs(millimetres) * 203) / 25.4);

/** A stored template as it is printed; the till's fields are filled in by then. */
export const layoutOf = ({ width, height, elements }: SavedLabelTemplate): LabelTemplateModel => ({ width, height, gap: 2, elements: elements.map(elementOf) });

function elementOf(element: LabelElementConfig): LabelElement {
  const { type, x, y, width, height, rotation, fontSize, bold, showText, imagePath } = element;
  return { type, x, y, width, height, rotation, fontSize, bold, showText, imagePath, ...textOf(element) };
}

/** What is printed of a stored element, with a place for its field. */
function textOf({ type, prefix, suffix, fieldName, staticText }: LabelElementConfig): Pick<LabelElement, 'text'> {
  const field = fieldName ? `{{${fieldName}}}` : '';
  if (type === 'text') return { text: (prefix ?? '') + (field || (staticText ?? '')) + (suffix ?? '') };
  return type === 'barcode' || type === 'qrcode' ? { text: field } : {};
}

/** A text with its fields; one that the label lacks is empty. */
export function fillIn(text: string, fields: LabelFields): string {
  const value = (_: string, name: string): string => fields[name] ?? '';
  return text.replace(/\{\{(\w+)\}\}/g, value).replace(/\{(\w+)\}/g, value);
}

/** What a weight is called on a label that was written for pieces. */
const inRightWords = (text: string, { unit }: LabelFields): string => (isWeightUnit(unit ?? '') ? text.replaceAll('数量：', '重量：') : text);

const runsFromRight = (text: string): boolean => /\p{Script=Arabic}/u.test(text);

/** A name that runs from right to left must not turn round the price beside it. */
const inOwnDirection = (fields: LabelFields): LabelFields =>
  Object.fromEntries(Object.entries(fields).map(([name, text]) => [name, runsFromRight(text) ? `\u2068${text}\u2069` : text]));

/** Everything on a label. Throws, in words for the cashier, where a code can't hold its text. */
export function labelMarks({ width, height, elements }: LabelTemplateModel, fields: LabelFields): LabelMark[] {
  const label = { width: toDots(width), height: toDots(height) };
  const [across, down] = [label.width / width, label.height / height];
  const written = inOwnDirection(fields);
  return elements.flatMap((element) => {
    const box = { x: element.x * across, y: element.y * down, width: element.width * across, height: element.height * down };
    const text = inRightWords(element.text ?? '', fields);
    return marksOf(element, box, fillIn(text, element.type === 'text' ? written : fields), label, across);
  });
}

/** Whether a line tells an amount: without its last digits it would tell another one. */
const tellsAmount = ({ text = '' }: LabelElement): boolean => /¥|\{(price|subtotal|memberPrice|memberSubtotal|wholesalePrice|quantity|weight)\}/.test(text);

type Size = Pick<Box, 'width' | 'height'>;

/** From an element's upper left corner to the edges of its label, along its lines and downwards, as it is turned. */
function reachOf({ turn, box: { x, y, width, height } }: Turned, label: Size): Size {
  const [middle, centre] = [x + width / 2, y + height / 2];
  return {
    0: { width: label.width - x, height: label.height - y },
    90: { width: label.height - centre + width / 2, height: middle + height / 2 },
    180: { width: middle + width / 2, height: centre + height / 2 },
    270: { width: centre + width / 2, height: label.width - middle + height / 2 },
  }[turn];
}

function marksOf(element: LabelElement, box: Box, text: string, label: Size, dotsInMillimetre: number): LabelMark[] {
  const turned = { turn: turnOf(element.rotation), box };
  const reach = reachOf(turned, label);
  const areas = (list: readonly Box[]): LabelMark[] => list.map((area) => ({ kind: 'area', ...turnArea(area, turned) }));
  switch (element.type) {
    case 'text': {
      const [line = ''] = text.split(/[\r\n]/);
      const size = ((element.fontSize ?? 12) * dotsInMillimetre) / 2.835;
      const isAmount = tellsAmount(element);
      // Beyond the label's edge others lose their end, and these would lose their beginning.
      const room = isAmount || runsFromRight(line) ? { room: Math.max(1, reach.width - dotsInMillimetre), losesEnd: !isAmount } : {};
      return line ? [{ kind: 'text', text: line, top: box.y, size, bold: element.bold ?? false, ...room, ...turned }] : [];
    }
    case 'barcode': {
      if (!element.showText) return areas(barsIn(box, text));
      const size = digitSize(box, text);
      // The bars are shorter where their digits would leave the label.
      const height = Math.min(box.height, Math.max(box.height / 2, reach.height - size - 2 * digitDistance));
      const bars = areas(barsIn({ ...box, height }, text));
      return bars.length ? [...bars, { kind: 'text', text, isDigits: true, top: box.y + height + digitDistance, size, bold: false, ...turned }] : bars;
    }
    case 'qrcode': {
      const ground: LabelMark[] = element.isOnWhite ? [{ kind: 'area', isWhite: true, ...turnArea(widened(box, dotsInMillimetre), turned) }] : [];
      return text ? [...ground, ...areas(squaresIn(box, text))] : [];
    }
    case 'image':
      return element.imagePath ? [{ kind: 'picture', path: element.imagePath, ...turned }] : [];
    case 'line':
      return areas([lineIn(box)]);
    case 'rectangle':
      return areas(edgesOf(box));
  }
}

export const turnOf = (degrees: number): Turn => ((((Math.round(degrees / 90) % 4) + 4) % 4) * 90) as Turn;

/** Whole dots, so that bars keep their widths however they lie. */
function turnArea({ x, y, width, height }: Box, { turn, box }: Turned): Box {
  const [middle, centre] = [box.x + box.width / 2, box.y + box.height / 2];
  const [right, below] = [x + width, y + height];
  const placed = {
    0: [x, y],
    90: [middle + centre - below, centre - middle + x],
    180: [2 * middle - right, 2 * centre - below],
    270: [middle - centre + y, centre + middle - right],
  }[turn];
  const isUpright = turn % 180 === 0;
  return { x: Math.round(placed[0]!), y: Math.round(placed[1]!), width: isUpright ? width : height, height: isUpright ? height : width };
}

/** In the middle of the box; bars are never thinner than a dot, so a narrow box can be too narrow for them. */
function barsIn(box: Box, code: string): Box[] {
  const widths = barWidths(code);
  const modules = widths.reduce((sum, width) => sum + width, 0);
  const dots = Math.max(1, Math.floor(box.width / modules));
  let x = Math.floor(box.x + Math.floor((box.width - modules * dots) / 2));
  return widths.flatMap((width, place) => {
    const bar = { x, y: Math.floor(box.y), width: width * dots, height: Math.floor(box.height) };
    x += bar.width;
    return place % 2 ? [] : [bar];
  });
}

/** Every letter of the font for digits is so wide, for its size. */
const digitWidth = 0.6;
/** Dots between the bars and their digits. */
const digitDistance = 2;

/** As large as fits below the bars. */
const digitSize = ({ width, height }: Box, text: string): number => Math.min((width * 0.9) / (text.length * digitWidth), height * 0.3);

function squaresIn(box: Box, text: string): Box[] {
  const rows = QRCodeGenerator.generate(text);
  if (!rows) throw new Error(S('label_printing.code_too_long'));
  const edges = (from: number): number[] => Array.from({ length: rows.length + 1 }, (_, place) => Math.round(from + (place * box.width) / rows.length));
  const [left, top] = [edges(box.x), edges(box.y)];
  return rows.flatMap((row, y) => runsOf(row).map(([from, to]) => ({ x: left[from]!, y: top[y]!, width: left[to]! - left[from]!, height: top[y + 1]! - top[y]! })));
}

/** Dark squares beside each other are one area. */
function runsOf(row: readonly boolean[]): [from: number, to: number][] {
  const runs: [number, number][] = [];
  row.forEach((isDark, place) => {
    const last = runs.at(-1);
    if (isDark && last?.[1] === place) last[1]++;
    else if (isDark) runs.push([place, place + 1]);
  });
  return runs;
}

const widened = ({ x, y, width, height }: Box, by: number): Box => ({ x: Math.floor(x - by), y: Math.floor(y - by), width: Math.ceil(width + 2 * by), height: Math.ceil(height + 2 * by) });

/** Along the middle of its longer side. */
const lineIn = ({ x, y, width, height }: Box): Box =>
  height > width ? { x: x + width / 2 - 0.5, y, width: 1, height: Math.round(height) } : { x, y: y + height / 2 - 0.5, width: Math.round(width), height: 1 };

function edgesOf(box: Box): Box[] {
  const [left, top] = [Math.round(box.x), Math.round(box.y)];
  const [width, height] = [Math.max(1, Math.round(box.x + box.width) - left), Math.max(1, Math.round(box.y + box.height) - top)];
  return [
    { x: left, y: top, width, height: 1 },
    { x: left, y: top + height - 1, width, height: 1 },
    { x: left, y: top, width: 1, height },
    { x: left + width - 1, y: top, width: 1, height },
  ];
}
