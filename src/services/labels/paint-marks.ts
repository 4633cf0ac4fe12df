import type { LabelMark, Turn } from './label-marks';
import type { Dots } from './printer-languages';

type Surface = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;
type TextMark = Extract<LabelMark, { kind: 'text' }>;
type PictureMark = Extract<LabelMark, { kind: 'picture' }>;

/** By their paths; one that is missing is left out. */
export type Pictures = ReadonlyMap<string, ImageBitmap>;

/** By name, or Chinese could come out in Japanese forms. */
const textFont = '"Noto Sans SC", "Noto Sans CJK SC", "Microsoft YaHei", "PingFang SC", "UKIJ Tuz", "Noto Naskh Arabic", sans-serif';
const digitFont = 'monospace';

/** Where a line of text stands below its top, for its size. */
const baseline = 0.95;

/** Draws marks in the colours of the paper, a dot for each unit of the surface, which is white already. */
export function paintMarks(surface: Surface, marks: readonly LabelMark[], pictures: Pictures): void {
  for (const mark of marks) {
    surface.fillStyle = mark.kind === 'area' && mark.isWhite ? '#fff' : '#000';
    if (mark.kind === 'area') {
      surface.fillRect(mark.x, mark.y, mark.width, mark.height);
      continue;
    }
    const picture = mark.kind === 'picture' ? pictures.get(mark.path) : undefined;
    surface.save();
    turn(surface, mark);
    if (mark.kind === 'text') drawText(surface, mark);
    else if (picture) drawPicture(surface, mark, picture);
    surface.restore();
  }
}

function turn(surface: Surface, { turn, box: { x, y, width, height } }: TextMark | PictureMark): void {
  if (!turn) return;
  const [middle, centre] = [x + width / 2, y + height / 2];
  surface.translate(middle, centre);
  surface.rotate((turn * Math.PI) / 180);
  surface.translate(-middle, -centre);
}

const fontOf = ({ size, bold, isDigits }: Pick<TextMark, 'size' | 'bold' | 'isDigits'>): string => `${bold ? 700 : 400} ${size}px ${isDigits ? digitFont : textFont}`;

/** Measures texts as they will be drawn. */
export function textMeasure(look: Pick<TextMark, 'size' | 'bold'>): (text: string) => number {
  const surface = new OffscreenCanvas(1, 1).getContext('2d')!;
  surface.font = fontOf(look);
  return (text) => surface.measureText(text).width;
}

function drawText(surface: Surface, { text, top, size, bold, isDigits, room, losesEnd, box }: TextMark): void {
  surface.font = fontOf({ size, bold, isDigits });
  surface.direction = 'ltr';
  surface.textAlign = isDigits ? 'center' : 'left';
  surface.textBaseline = 'alphabetic';
  let line = text;
  if (losesEnd) while (surface.measureText(line).width > room!) line = [...line].slice(0, -1).join('');
  surface.fillText(line, isDigits ? box.x + box.width / 2 : box.x, top + size * baseline, room);
}

/** As large as its box allows, and in the middle of it. */
function drawPicture(surface: Surface, { box }: PictureMark, picture: ImageBitmap): void {
  const scale = Math.min(box.width / picture.width, box.height / picture.height);
  const [width, height] = [picture.width * scale, picture.height * scale];
  surface.imageSmoothingEnabled = scale < 1;
  surface.imageSmoothingQuality = 'medium';
  surface.drawImage(picture, box.x + (box.width - width) / 2, box.y + (box.height - height) / 2, width, height);
}

/** A label as it lies on the paper, all lengths in dots. */
export interface Drawing {
  marks: readonly LabelMark[];
  pictures: Pictures;
  /** Of the paper. */
  width: number;
  height: number;
  turn: Turn;
  /** From its left and upper edge; what is turned needs the size of the label, turned, as well. */
  right: number;
  down: number;
  wide: number;
  high: number;
}

/** A drawing as the printer burns it. */
export function paintDots({ marks, pictures, width, height, turn, right, down, wide, high }: Drawing): Dots {
  const surface = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  surface.fillStyle = '#fff';
  surface.fillRect(0, 0, width, height);
  surface.translate(right, down);
  if (turn) surface.transform(...turning[turn](wide, high));
  paintMarks(surface, marks, pictures);
  return toOneBit(surface.getImageData(0, 0, width, height));
}

type Matrix = [number, number, number, number, number, number];

/** Into a picture of this width and height. */
const turning: Readonly<Record<90 | 180 | 270, (width: number, height: number) => Matrix>> = {
  90: (width) => [0, 1, -1, 0, width, 0],
  180: (width, height) => [-1, 0, 0, -1, width, height],
  270: (_, height) => [0, -1, 1, 0, 0, height],
};

const white = 0xffffffff;

/** What is darker than the middle is black. Most dots are white, and need no sum. */
function toOneBit({ width, height, data }: ImageData): Dots {
  const colours = new Uint32Array(data.buffer);
  const rowLength = Math.ceil(width / 8);
  const bytes = new Uint8Array(rowLength * height);
  for (let y = 0, place = 0; y < height; y++) {
    for (let x = 0; x < width; x++, place++) {
      if (colours[place] === white) continue;
      const grey = 0.299 * data[place * 4]! + 0.587 * data[place * 4 + 1]! + 0.114 * data[place * 4 + 2]!;
      if (grey < 127.5) bytes[y * rowLength + (x >> 3)]! |= 0x80 >> (x & 7);
    }
  }
  return { width, height, bytes };
}
