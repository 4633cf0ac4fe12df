/**
 * Reads and writes the little of DER that the signers need. Reading opens one sequence and lists
 * its elements, leaving nested ones unopened; writing wraps finished parts, so a structure is
 * built from the inside out.
 */
export interface DerElement {
  tag: number;
  content: Uint8Array<ArrayBuffer>;
  /** Where the next element begins. */
  end: number;
}

export const derTag = { integer: 0x02, octets: 0x04, sequence: 0x30 };

/** The element that begins at a place; keys and signatures are shorter than 64 kB. */
function readDer(bytes: Uint8Array<ArrayBuffer>, at = 0): DerElement {
  // A missing length byte becomes 0xff, which the check below refuses. After 82 come two length
  // bytes: 01 00 gives 1 × 256 + 0 = 256.
  const first = bytes[at + 1] ?? 0xff;
  const lengthBytes = first < 0x80 ? 0 : first - 0x80;
  if (lengthBytes > 2) throw new Error('不支持的长度编码');
  const start = at + 2 + lengthBytes;
  const length = lengthBytes ? bytes.subarray(at + 2, start).reduce((value, byte) => value * 256 + byte, 0) : first;
  // subarray clamps silently, so a truncated element would otherwise come back short.
  if (start + length > bytes.length) throw new Error('DER数据不完整');
  return { tag: bytes[at]!, content: bytes.subarray(start, start + length), end: start + length };
}

/** What a sequence at the beginning holds. */
export function readSequence(bytes: Uint8Array<ArrayBuffer>): DerElement[] {
  const { tag, content } = readDer(bytes);
  if (tag !== derTag.sequence) throw new Error('不是DER序列');
  const elements: DerElement[] = [];
  for (let at = 0; at < content.length; at = elements.at(-1)!.end) elements.push(readDer(content, at));
  return elements;
}

export function writeDer(tag: number, ...parts: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const length = parts.reduce((sum, part) => sum + part.length, 0);
  // 200 bytes are announced as 81 c8, 300 as 82 01 2c.
  const lengthBytes = length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Uint8Array.from([tag, ...lengthBytes, ...parts.flatMap((part) => [...part])]);
}
