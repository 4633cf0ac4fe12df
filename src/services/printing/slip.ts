import type { PrinterConfigModel } from '../../models/printer-config-model';
import type { FontSize } from '../../models/receipt-template-model';
import { shared } from '../../utils/registry';
import { GBKEncoderService } from './gbk-encoder-service';
import { linePicture } from './line-picture';
import { buildProductRow, formatLine, gbkByteLength } from './slip-text';

const sizes = { large: 0x22, medium: 0x11, tall: 0x01, normal: 0x00 } as const satisfies Record<FontSize | 'tall', number>;
type Size = keyof typeof sizes;

/** The largest first. */
const sizeNames = Object.keys(sizes) as Size[];
/** How many columns a sign takes. */
const widthOf = (size: Size): number => (sizes[size] >> 4) + 1;

const alignments = { left: 0, center: 1, right: 2 } as const;

const escape = 0x1b;
const group = 0x1d;

/** Feeds to the knife and cuts, but for a corner. */
export const cut = [group, 0x56, 0x42, 0x00] as const;

/** Whoever writes a remark must not command the printer, or the drawer behind it. */
const withoutCommands = (text: string): string => text.replace(/(?!\n)\p{Cc}/gu, '');

/** In the printer's code. */
export const written = (text: string): readonly number[] => shared(GBKEncoderService).encode(withoutCommands(text));

/** A paper document as it is written, in the language of receipt printers. */
export class Slip {
  /** Columns. */
  readonly width: number;
  private readonly blankLines: number;
  private readonly content: number[] = [escape, 0x40, 0x1c, 0x26];
  private style: { align: keyof typeof alignments; bold: boolean; size: Size } = { align: 'left', bold: false, size: 'normal' };

  constructor({ paperWidth, blankLines }: Pick<PrinterConfigModel, 'paperWidth' | 'blankLines'>) {
    this.width = paperWidth === 58 ? 32 : 48;
    this.blankLines = blankLines;
  }

  get bytes(): Uint8Array {
    return Uint8Array.from(this.content);
  }

  align(side: keyof typeof alignments): this {
    this.style.align = side;
    return this.raw(escape, 0x61, alignments[side]);
  }

  bold(isOn: boolean): this {
    this.style.bold = isOn;
    return this.raw(escape, 0x45, Number(isOn));
  }

  size(size: Size): this {
    this.style.size = size;
    return this.raw(group, 0x21, sizes[size]);
  }

  line(text = ''): this {
    for (const line of text.split('\n')) if (!this.drawn(line)) this.raw(...written(line)).feed();
    return this;
  }

  /** A line in a size of its own. */
  sized(size: Size, text: string): this {
    return this.size(size).line(text).size('normal');
  }

  /** A title or a sum, in the middle and in bold. */
  heading(size: Size, ...lines: string[]): this {
    this.align('center').bold(true).size(this.fitting(size, Math.max(...lines.map(gbkByteLength))));
    for (const text of lines) this.line(text);
    return this.size('normal').bold(false).feed();
  }

  pair(left: string, right: string): this {
    return this.line(formatLine(left, right, this.width));
  }

  /** In a size of its own, as far as there is room for it. */
  sizedPair(size: Size, left: string, right: string): this {
    const fitting = this.fitting(size, gbkByteLength(`${left} ${right}`));
    return this.sized(fitting, formatLine(left, right, Math.floor(this.width / widthOf(fitting))));
  }

  /** The largest size up to this one in which so many columns stay on one line: a broken amount reads as another. */
  fitting(size: Size, columns: number): Size {
    return sizeNames.slice(sizeNames.indexOf(size)).find((smaller) => columns * widthOf(smaller) <= this.width) ?? 'normal';
  }

  row(left: string, middle: string, right: string): this {
    return this.line(buildProductRow(left, middle, right, this.width));
  }

  rule(sign: '-' | '=' = '-'): this {
    return this.line(sign.repeat(this.width));
  }

  /** As text where the paper is too narrow for the bars, or they have no sign for it. */
  barcode(code: string): this {
    const bars = this.width < 48 ? null : barsOf(code);
    if (!bars) return this.line(code);
    return this.raw(group, 0x48, 2, group, 0x68, 60, group, 0x77, 2, group, 0x6b, ...bars).feed(2);
  }

  feed(lines = 1): this {
    for (let line = 0; line < lines; line++) this.content.push(0x0a);
    return this;
  }

  /** What the shop wants between a document and the knife. */
  feedOut(): this {
    return this.feed(this.blankLines);
  }

  /** What the printer has no letters for, such as a name in Uyghur, goes as a picture. */
  private drawn(line: string): boolean {
    if (shared(GBKEncoderService).knows(line)) return false;
    const { align, bold, size } = this.style;
    const picture = linePicture(withoutCommands(line), { width: this.width, align, bold, times: widthOf(size) });
    if (!picture) return false;
    const { width, height, bytes } = picture;
    this.raw(group, 0x76, 0x30, 0, (width / 8) & 0xff, (width / 8) >> 8, height & 0xff, height >> 8);
    for (const byte of bytes) this.content.push(byte);
    return true;
  }

  private raw(...bytes: number[]): this {
    this.content.push(...bytes);
    return this;
  }
}

/** So many signs fit on wide paper; a printer leaves out bars that do not. */
const longestCode39 = 16;
const longestCode128 = 21;

/** The kind of a barcode, its length and its data. Order numbers are too long for CODE39: in set C of CODE128 two digits take one sign, in set B each letter. */
function barsOf(code: string): number[] | null {
  const letters = new TextEncoder();
  if (/^[\dA-Z $%+./-]+$/.test(code) && code.length <= longestCode39) return [69, code.length, ...letters.encode(code)];
  if (!/^[ -z]+$/.test(code)) return null;
  // Every second part is pairs of digits. Each begins with the name of its set, which takes a sign too.
  const parts = code.split(/((?:\d\d){2,})(?!\d)/).flatMap((part, index) => (part ? [index % 2 ? [0x43, ...part.match(/\d\d/g)!.map(Number)] : [0x42, ...letters.encode(part)]] : []));
  if (parts.flat().length > longestCode128) return null;
  const data = parts.flatMap((part) => [0x7b, ...part]);
  return [73, data.length, ...data];
}
