/*
 * Turns a label template into TSPL commands, encoded as GBK. The marks in the texts are filled in
 * first; then the label is accepted or refused as a whole, and only after that does each element
 * become a line between a fixed head and PRINT 1. Lengths come in millimetres and leave as dots, 8
 * to the millimetre.
 */
import type { LabelElement, LabelTemplateModel } from '../../models/label-template-model';
import { realText } from '../../utils/real-text';
import { shared } from '../../utils/registry';
import { GBKEncoderService } from '../printing/gbk-encoder-service';
import { isEan13 } from './bar-widths';
import type { LabelFields } from './label-data';
import { fillIn } from './label-marks';

const toDots = (millimetres: number): number => Math.round(millimetres * 8);

/** A label in commands, for the printer to write itself. Null where it holds what the printer can't write, or not so. */
export function tsplJob({ width, height, gap, elements }: LabelTemplateModel, fields: LabelFields, isUpsideDown: boolean): Uint8Array | null {
  const encoder = shared(GBKEncoderService);
  const texts = elements.map(({ text = '' }) => withoutCommands(fillIn(text, fields)));
  // Asks about the filled-in texts, as a product's name can bring letters that the template itself
  // has not. A turned element is refused because the lines below have rotation 0 written into
  // them.
  if (elements.some(({ type, rotation }) => type === 'image' || rotation) || !texts.every((text) => encoder.knows(text))) return null;
  const head = [`SIZE ${realText(width)} mm, ${realText(height)} mm`, `GAP ${gap} mm, 0 mm`, `DIRECTION ${Number(isUpsideDown)}`, 'DENSITY 8', 'SPEED 4', 'CLS'];
  // An element with an empty text yields '', which `|| []` drops, so no blank line is sent.
  const lines = [...head, ...elements.flatMap((element, place) => lineOf(element, texts[place]!) || []), 'PRINT 1'];
  return Uint8Array.from(encoder.encode(lines.map((line) => `${line}\r\n`).join('')));
}

/** What ends a line would begin a command. */
const withoutCommands = (text: string): string => text.replace(/\p{Cc}/gu, ' ');

const quoted = (text: string): string => `"${text.replaceAll('"', '\\["]')}"`;

function lineOf({ type, x, y, width, height, ...element }: LabelElement, text: string): string | null {
  const [left, top, wide, high] = [toDots(x), toDots(y), toDots(width), toDots(height)];
  switch (type) {
    case 'text':
      return text && `TEXT ${left},${top},${fontOf(element)},${quoted(text)}`;
    case 'barcode': {
      const [kind, modules] = isEan13(text) ? ['EAN13', 95] : ['128', 100];
      // A 36 mm wide EAN-13 has 288 dots: 288 / (95 × 1.5) is about 2.02, so 2 dots a bar. The
      // lower bound wins over the width: a narrower element still gets 2.
      const narrow = within(2, wide / (modules * 1.5), 4);
      return text && `BARCODE ${left},${top},"${kind}",${high || 50},${Number(element.showText ?? false)},0,${narrow},${2 * narrow},${quoted(text)}`;
    }
    case 'qrcode':
      return text && `QRCODE ${left},${top},L,${within(2, Math.min(wide, high) / 29, 10)},A,0,${quoted(text)}`;
    case 'line':
      return high > wide ? `BAR ${left},${top},2,${high}` : `BAR ${left},${top},${wide},2`;
    case 'rectangle':
      return `BOX ${left},${top},${toDots(x + width)},${toDots(y + height)},2`;
    case 'image':
      return null;
  }
}

const within = (least: number, value: number, most: number): number => Math.max(least, Math.min(Math.round(value), most));

/** The printer's font that comes nearest, and how often it is enlarged. */
function fontOf({ fontSize, bold }: Pick<LabelElement, 'fontSize' | 'bold'>): string {
  const size = fontSize ?? 12;
  const font = size <= 16 ? 16 : size <= 24 ? 24 : 32;
  // Bold is shown by one more enlargement: size 20 takes TSS24 once, or twice when bold. Up to
  // size 14 bold changes nothing.
  const times = size <= 14 ? 1 : (size <= 24 ? 1 : size <= 48 ? 2 : 3) + Number(bold ?? false);
  return `"TSS${font}.BF2",0,${times},${times}`;
}
