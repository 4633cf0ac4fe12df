import type { LabelMark } from '../labels/label-marks';
import { paintDots, textMeasure } from '../labels/paint-marks';
import type { Dots } from '../labels/printer-languages';
import { gbkByteLength } from './slip-text';

interface LineLook {
  /** Columns of the paper. */
  width: number;
  align: 'left' | 'center' | 'right';
  bold: boolean;
  /** How many columns a sign takes. */
  times: number;
}

/** Dots of a printer's own letters. */
const [columnWidth, letterHeight] = [12, 24];

/** What hangs below a line, and keeps it from the next. */
const lineHeight = 1.3;

/**
 * A line as the printer would write it, had it the letters: what stands apart on it keeps its place, what is too long is
 * broken. Null where nothing can be drawn, as in a program without a page.
 */
export function linePicture(text: string, { width, align, bold, times }: LineLook): Dots | null {
  if (typeof OffscreenCanvas === 'undefined') return null;
  const room = width * columnWidth;
  const wished = letterHeight * times;
  // A word that is wider than the paper is written smaller.
  const widest = Math.max(room, ...text.split(' ').map(textMeasure({ size: wished, bold })));
  const size = (wished * room) / widest;
  const measure = textMeasure({ size, bold });
  const parts = partsOf(text, columnWidth * times);
  const [{ text: only, from } = { text: '', from: 0 }, ...others] = parts;
  const lines = others.length ? [parts] : broken(only, room - from, measure).map((line) => [{ text: line, from, to: room }]);
  const high = Math.ceil(size * lineHeight);
  const marks = lines.flatMap((line, row) =>
    line.map(({ text, from, to }, index): LabelMark => {
      // The first part begins where it did, the others end there.
      const side = line.length === 1 ? align : index ? 'right' : 'left';
      const free = to - from - measure(text);
      const x = Math.max(0, from + { left: 0, center: free / 2, right: free }[side]);
      return { kind: 'text', text: `\u2068${text}\u2069`, top: row * high, size, bold, turn: 0, box: { x, y: row * high, width: room, height: high } };
    }),
  );
  const area = { width: room, height: high * lines.length };
  return paintDots({ marks, pictures: new Map(), ...area, turn: 0, right: 0, down: 0, wide: area.width, high: area.height });
}

interface Part {
  text: string;
  /** Dots. */
  from: number;
  to: number;
}

/** Labels and figures with several blanks between them. */
const partsOf = (text: string, dots: number): Part[] =>
  Array.from(text.matchAll(/\S+(?: \S+)*/g), ({ 0: part, index }) => {
    const from = gbkByteLength(text.slice(0, index));
    return { text: part, from: from * dots, to: (from + gbkByteLength(part)) * dots };
  });

/** Between words. */
function broken(text: string, room: number, measure: (text: string) => number): string[] {
  const lines = [''];
  for (const word of text.split(' ')) {
    const longer = `${lines.at(-1)} ${word}`.trim();
    if (lines.at(-1) && measure(longer) > room) lines.push(word);
    else lines[lines.length - 1] = longer;
  }
  return lines;
}
