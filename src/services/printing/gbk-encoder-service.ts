import { debugLog } from '../../utils/debug-logger';

/** "？", for what the code has no character for. */
const unknown = 0xa3bf;

const longestKept = 100;
const mostKept = 1000;

/** Chinese text for printers and label scales: they know GBK only. */
export class GBKEncoderService {
  /** The code of each character, by its UTF-16 unit. */
  private table: Uint16Array | undefined;
  private readonly known = new Map<string, readonly number[]>();

  encode(text: string): readonly number[] {
    if (!text) return [];
    const known = this.known.get(text);
    if (known) return known;
    try {
      const bytes = this.bytesOf(text);
      if (text.length <= longestKept && this.known.size < mostKept) this.known.set(text, bytes);
      return bytes;
    } catch (error) {
      debugLog(`❌ GB2312编码失败: ${String(error)}, text: ${text}`);
      return [...new TextEncoder().encode(text)];
    }
  }

  /** Whether nothing of a text would become "？". */
  knows(text: string): boolean {
    const table = (this.table ??= readTable());
    return Array.from({ length: text.length }, (_, index) => text.charCodeAt(index)).every((unit) => unit < 0x80 || table[unit]);
  }

  private bytesOf(text: string): number[] {
    this.table ??= readTable();
    const bytes: number[] = [];
    for (let index = 0; index < text.length; index++) {
      const unit = text.charCodeAt(index);
      if (unit < 0x80) {
        bytes.push(unit);
        continue;
      }
      const code = this.table[unit] || unknown;
      bytes.push(code >> 8, code & 0xff);
    }
    return bytes;
  }
}

/** The platform can only read GBK: every code of two bytes, each on a line of its own, gives the table for writing. */
function readTable(): Uint16Array {
  const codes = new Uint8Array(126 * 190 * 3);
  let end = 0;
  for (let lead = 0x81; lead <= 0xfe; lead++) {
    for (let trail = 0x40; trail <= 0xfe; trail++) {
      if (trail === 0x7f) continue;
      codes[end++] = lead;
      codes[end++] = trail;
      codes[end++] = 0x0a;
    }
  }
  const table = new Uint16Array(0x10000);
  const characters = new TextDecoder('gbk').decode(codes);
  let place = 0;
  for (let index = 0; index < end; index += 3) {
    const lineEnd = characters.indexOf('\n', place);
    if (lineEnd === place + 1) table[characters.charCodeAt(place)] ||= (codes[index]! << 8) | codes[index + 1]!;
    place = lineEnd + 1;
  }
  // What is no code was read as this sign.
  table[0xfffd] = 0;
  table['¥'.charCodeAt(0)] = table['￥'.charCodeAt(0)]!;
  return table;
}
