/*
 * Turns the one-bit dots of a label into a picture and reads its barcodes. The decoder's binary is
 * handed over from disk on import, before any reading starts.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import type { Dots } from '../src/services/labels/printer-languages';

const program = createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm');
prepareZXingModule({ overrides: { wasmBinary: Uint8Array.from(readFileSync(program)).buffer } });

/** What a scanner reads on a printed picture: the kind of each code, and its text. */
export async function readCodes({ width, height, bytes }: Dots): Promise<string[]> {
  const data = new Uint8ClampedArray(width * height * 4).fill(255);
  const rowLength = Math.ceil(width / 8);
  for (let place = 0; place < width * height; place++) {
    const x = place % width;
    // Eight dots share a byte, leftmost in the highest bit, and each row begins on a new byte. For
    // x = 10 that is byte 1 and mask 0x20.
    const isBlack = bytes[Math.floor(place / width) * rowLength + (x >> 3)]! & (0x80 >> (x & 7));
    if (isBlack) data.fill(0, place * 4, place * 4 + 3);
  }
  const codes = await readBarcodes({ data, width, height, colorSpace: 'srgb' } as ImageData, { tryHarder: true });
  return codes.map(({ format, text }) => `${format} ${text}`);
}
