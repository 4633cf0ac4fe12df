import { correction, generate, mode } from 'lean-qr';

const alphanumeric = /^[0-9A-Z $%*+\-./:]+$/;

/** Every reader takes one kind of bytes without being told which: Latin letters as one each, all others as UTF-8. */
const bytesOf = (text: string): Uint8Array => (/^[\0-\xff]*$/.test(text) ? Uint8Array.from(text, (letter) => letter.charCodeAt(0)) : new TextEncoder().encode(text));

function modeFor(text: string): ReturnType<typeof mode.bytes> {
  if (/^\d+$/.test(text)) return mode.numeric(text);
  return alphanumeric.test(text) ? mode.alphaNumeric(text) : mode.bytes(bytesOf(text));
}

/** Squares across the largest code that a label or a display can show legibly. */
const largestVersion = 10;

export const QRCodeGenerator = {
  /** Its rows from the top, true for each dark square, without a margin. Null where the text is too long for a code. */
  generate(text: string): boolean[][] | null {
    try {
      const code = generate(modeFor(text), { minCorrectionLevel: correction.L, maxCorrectionLevel: correction.L, maxVersion: largestVersion, mask: 0 });
      return Array.from({ length: code.size }, (_, y) => Array.from({ length: code.size }, (_, x) => code.get(x, y)));
    } catch {
      return null;
    }
  },
};
