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

/** How each language has the printer write a text: where it stands, its size in dots, and how often that is enlarged. */
const texts: readonly [RegExp, (size: number) => number][] = [
  [/^TEXT (?<x>\d+),(?<y>\d+),"TSS(?<size>\d+)\.BF2",0,(?<times>\d),\d,"(?<text>.*)"$/gm, (size) => size],
  [/^\^FO(?<x>\d+),(?<y>\d+)\^A0N,(?<size>\d+),\d+\^FD(?<text>.*)\^FS$/gm, (size) => size],
  [/^TEXT (?<size>\d) \d (?<x>\d+) (?<y>\d+) (?<text>.*)$/gm, (font) => 8 * font - 16],
  [/^A(?<x>\d+),(?<y>\d+),0,(?<size>\d),(?<times>\d),\d,N,"(?<text>.*)"$/gm, (font) => 8 + 4 * font],
];

/** And how it draws a bar code. */
const codes: readonly RegExp[] = [
  /^BARCODE (?<x>\d+),(?<y>\d+),"[^"]+",(?<high>\d+),\d,0,(?<bar>\d),\d,"(?<code>.*)"$/gm,
  /^\^FO(?<x>\d+),(?<y>\d+)\^BY(?<bar>\d+)\^BCN,(?<high>\d+),.\^FD(?<code>.*)\^FS$/gm,
  /^BARCODE 128 (?<bar>\d) 1 (?<high>\d+) (?<x>\d+) (?<y>\d+) (?<code>.*)$/gm,
  /^B(?<x>\d+),(?<y>\d+),0,1,(?<bar>\d),\d,(?<high>\d+),.,"(?<code>.*)"$/gm,
];

/** The label's width and height, in millimetres or in dots. */
const sizes: readonly [RegExp, number][] = [
  [/^SIZE (?<wide>[\d.]+) mm, ?(?<high>[\d.]+) mm/m, 8],
  [/^\^PW(?<wide>\d+)\n\^LL(?<high>\d+)/m, 1],
  [/^! 0 200 200 (?<high>\d+) /m, 1],
  [/^q(?<wide>\d+)\nQ(?<high>\d+),/m, 1],
];

type Parts = Readonly<Record<string, string | undefined>>;
const partsOf = (commands: string, forms: readonly RegExp[]): Parts[] => forms.flatMap((form) => [...commands.matchAll(form)].map(({ groups }) => groups ?? {}));

/** The printer's own letters and bars. */
function writtenLabel(job: string): Omit<PrintedLabel, 'isUpsideDown'> {
  const commands = job.replaceAll('\r\n', '\n');
  const [size = {}, unit = 1] = sizes.flatMap(([form, dots]): [Parts, number][] => (form.test(commands) ? [[form.exec(commands)!.groups!, dots]] : []))[0] ?? [];
  const [wide, height] = [Math.ceil((Number(size.wide ?? 320 / unit) * unit) / 8), Math.round(Number(size.high ?? 240 / unit) * unit)];
  const bytes = new Uint8Array(wide * height);
  for (const { x, y, high, bar, code } of partsOf(commands, codes)) {
    let place = Number(x);
    barWidths(code!).forEach((width, index) => {
      const end = place + width * Number(bar);
      for (; place < end; place++) if (index % 2 === 0) for (let row = Number(y); row < Number(y) + Number(high); row++) bytes[row * wide + (place >> 3)]! |= 0x80 >> (place & 7);
    });
  }
  const written = texts.flatMap(([form, dotsOf]) => partsOf(commands, [form]).map(({ x, y, text, size: font, times = 1 }) => ({ text: text!, x: Number(x), y: Number(y), size: dotsOf(Number(font)) * Number(times) })));
  return { width: wide * 8, height, bytes, texts: written };
}
