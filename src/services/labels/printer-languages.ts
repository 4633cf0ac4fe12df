import { type LabelCommandSet, LabelPrinterBrand } from '../../models/label-printer-brand';
import type { PrinterConfigModel } from '../../models/printer-config-model';

/** A picture in one bit for each dot: rows of whole bytes from the top, the highest bit on the left, 1 for black. */
export interface Dots {
  readonly width: number;
  readonly height: number;
  readonly bytes: Uint8Array;
}

/** A label in dots, with its size in millimetres on the roll. */
export interface LabelPicture {
  readonly dots: Dots;
  readonly width: number;
  readonly height: number;
  /** To the next one. */
  readonly gap: number;
  /** Whether the printer turns it over. */
  readonly isUpsideDown: boolean;
}

/** The language of a printer's make, else the one that was set for it. */
export function languageOf({ labelBrandId, commandSet }: Pick<PrinterConfigModel, 'labelBrandId' | 'commandSet'>): LabelCommandSet {
  // This make knows no label language at all.
  if (labelBrandId === 'niimbot') return 'escpos';
  if (labelBrandId) return LabelPrinterBrand.getBrandById(labelBrandId)?.commandSet ?? 'tspl';
  return languages.find((language) => language === commandSet) ?? 'tspl';
}

const ascii = (text: string): Uint8Array => new TextEncoder().encode(text);
const rowLength = ({ width }: Dots): number => Math.ceil(width / 8);
const hexadecimal = (bytes: Uint8Array): string => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('').toUpperCase();
const lightIsOne = (bytes: Uint8Array): Uint8Array => bytes.map((byte) => byte ^ 0xff);

function joined(...parts: readonly (Uint8Array | readonly number[])[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let place = 0;
  for (const part of parts) {
    whole.set(part, place);
    place += part.length;
  }
  return whole;
}

/** The whole job for one label. */
const pictureJobs: Readonly<Record<LabelCommandSet, (picture: LabelPicture) => Uint8Array>> = {
  tspl: ({ dots, width, height, gap, isUpsideDown }) =>
    joined(
      ascii(`SIZE ${Math.round(width)} mm,${Math.round(height)} mm\nGAP ${gap} mm,0\nDIRECTION ${Number(isUpsideDown)}\nCLS\nBITMAP 0,0,${rowLength(dots)},${dots.height},0,`),
      lightIsOne(dots.bytes),
      ascii('\r\nPRINT 1\r\n'),
    ),

  zpl: ({ dots }) =>
    ascii(`^XA\n^PW${dots.width}\n^LL${dots.height}\n^FO0,0^GFA,${dots.bytes.length},${dots.bytes.length},${rowLength(dots)},${hexadecimal(dots.bytes)}^FS\n^PQ1\n^XZ\n`),

  cpcl: ({ dots }) => ascii(`! 0 200 200 ${dots.height} 1\r\nPAGE-WIDTH ${dots.width}\r\nEG ${rowLength(dots)} ${dots.height} 0 0 ${hexadecimal(dots.bytes)}\r\nFORM\r\nPRINT\r\n`),

  epl: ({ dots, gap }) => joined(ascii(`\nN\nq${dots.width}\nQ${dots.height},${gap * 8}\nGW0,0,${rowLength(dots)},${dots.height},`), lightIsOne(dots.bytes), ascii('\nP1\n')),

  escpos: ({ dots }) => {
    const wide = rowLength(dots);
    const { height } = dots;
    // The line spacing of texts would leave a gap; the last command goes on to the next label.
    return joined([0x1b, 0x40, 0x1b, 0x33, 0x00, 0x1d, 0x76, 0x30, 0x00, wide & 0xff, wide >> 8, height & 0xff, height >> 8], dots.bytes, [0x1d, 0x0c]);
  },
};

const languages = Object.keys(pictureJobs) as LabelCommandSet[];

export const pictureJob = (language: LabelCommandSet, picture: LabelPicture): Uint8Array => pictureJobs[language](picture);

const feeds: Readonly<Record<LabelCommandSet, (width: number, height: number) => string>> = {
  tspl: (width, height) => `SIZE ${Math.round(width)} mm,${Math.round(height)} mm\nGAP 2 mm,0\nDIRECTION 0\nCLS\nPRINT 1\n`,
  zpl: () => '^XA\n^PQ1\n^XZ\n',
  cpcl: () => '! 0 200 200 8 1\r\nFORM\r\nPRINT\r\n',
  epl: () => '\nN\nP1\n',
  escpos: () => '\x1d\f',
};

/** Lets one label of this size, in millimetres, go by. */
export const feedJob = (language: LabelCommandSet, width: number, height: number): Uint8Array => ascii(feeds[language](width, height));
