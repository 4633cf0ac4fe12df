import { barWidths } from '../../src/services/labels/bar-widths';
import type { Dots } from '../../src/services/labels/printer-languages';
import { NetworkPrinter } from './printer';

export interface WrittenText {
  text: string;
  x: number;
  y: number;
  /** In dots. */
  size: number;
}

/** A label as it comes off the roll. */
export interface PrintedLabel extends Dots {
  /** What the printer wrote in its own fonts. */
  texts: readonly WrittenText[];
  isUpsideDown: boolean;
}

/** A label printer that understands every language of the trade, as far as labels are sent in it. */
export class DemoLabelPrinter extends NetworkPrinter {
  /** The oldest first. */
  readonly labels: PrintedLabel[] = [];

  protected print(job: Uint8Array): void {
    this.labels.push(readLabel(job));
  }
}

interface Sent {
  /** Bytes in a row, and rows. */
  wide: number;
  high: number;
  /** In hexadecimal digits; else the bytes follow the command. */
  digits?: string;
  isLightOne?: boolean;
}

const littleEndian = (two: string): number => two.charCodeAt(0) + 256 * two.charCodeAt(1);

/** How each language sends a picture that fills the label. */
const pictures: readonly [RegExp, (...parts: string[]) => Sent][] = [
  [/^BITMAP 0,0,(\d+),(\d+),0,/m, (wide, high) => ({ wide: Number(wide), high: Number(high), isLightOne: true })],
  [/^GW0,0,(\d+),(\d+),/m, (wide, high) => ({ wide: Number(wide), high: Number(high), isLightOne: true })],
  [/\^FO0,0\^GFA,\d+,(\d+),(\d+),([\dA-F]+)\^FS/, (all, wide, digits) => ({ wide: Number(wide), high: Number(all) / Number(wide), digits })],
  [/^EG (\d+) (\d+) 0 0 ([\dA-F]+)\r$/m, (wide, high, digits) => ({ wide: Number(wide), high: Number(high), digits })],
  [/v0\0([^]{2})([^]{2})/, (wide, high) => ({ wide: littleEndian(wide!), high: littleEndian(high!) })],
];

export function readLabel(job: Uint8Array): PrintedLabel {
  const commands = Buffer.from(job).toString('latin1');
  const isUpsideDown = /^DIRECTION 1/m.test(commands);
  for (const [form, read] of pictures) {
    const found = form.exec(commands);
    if (!found) continue;
    const { wide, high, digits, isLightOne } = read(...found.slice(1));
    const from = found.index + found[0].length;
    const sent = Uint8Array.from(digits ? Buffer.from(digits, 'hex') : job.subarray(from, from + wide * high));
    return { width: wide * 8, height: high, bytes: isLightOne ? sent.map((byte) => byte ^ 0xff) : sent, texts: [], isUpsideDown };
  }
  return { ...writtenLabel(new TextDecoder('gbk').decode(job)), isUpsideDown };
}

/** The printer's own letters and bars. */
function writtenLabel(commands: string): Omit<PrintedLabel, 'isUpsideDown'> {
  const [, across = 40, down = 30] = /^SIZE ([\d.]+) mm, ?([\d.]+) mm/m.exec(commands) ?? [];
  const [wide, height] = [Number(across), Math.round(Number(down) * 8)];
  const bytes = new Uint8Array(wide * height);
  const texts = [...commands.matchAll(/^TEXT (\d+),(\d+),"TSS(\d+)\.BF2",0,(\d),\d,"(.*)"\r$/gm)].map(([, x, y, font, times, text]) => ({ text: text!, x: Number(x), y: Number(y), size: Number(font) * Number(times) }));
  for (const [, x, y, high, narrow, code] of commands.matchAll(/^BARCODE (\d+),(\d+),"[^"]+",(\d+),\d,0,(\d),\d,"(.*)"\r$/gm)) {
    let place = Number(x);
    barWidths(code!).forEach((width, index) => {
      const end = place + width * Number(narrow);
      for (; place < end; place++) if (index % 2 === 0) for (let row = Number(y); row < Number(y) + Number(high); row++) bytes[row * wide + (place >> 3)]! |= 0x80 >> (place & 7);
    });
  }
  return { width: wide * 8, height, bytes, texts };
}
