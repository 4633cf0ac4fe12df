/** How SQLite lays out the pages of its tables. */

/** That of every database made here. */
export const pageSize = 4096;

export type Read = (number: number) => Buffer;

const [branch, leaf] = [5, 13];
/** A longer record goes on elsewhere. */
const longestHere = pageSize - 35;
const longest = 1_000_000;

/** The first page begins with the head of the database. */
export const startOf = (number: number): number => (number === 1 ? 100 : 0);

export const isBranch = (page: Buffer, number: number): boolean => page[startOf(number)] === branch;
export const isLeaf = (page: Buffer, number: number): boolean => page[startOf(number)] === leaf;

/** Where each record of a page begins, or each way to a page below. */
export function cellsOf(page: Buffer, start: number): number[] {
  const list = start + (page[start] === branch ? 12 : 8);
  const count = Math.min(page.readUInt16BE(start + 3), (pageSize - list) >> 1);
  return Array.from({ length: count }, (_, index) => page.readUInt16BE(list + index * 2)).filter((at) => at <= pageSize - 4);
}

export function childrenOf(page: Buffer, number: number): number[] {
  const start = startOf(number);
  return [...cellsOf(page, start).map((at) => page.readUInt32BE(at)), page.readUInt32BE(start + 8)];
}

/** A page that leads to these; null where they are none, or too many for one. */
export function branchPage(numbers: readonly number[], read: Read): Buffer | null {
  const below = numbers.flatMap((number) => {
    const last = lastRow(number, read);
    return last === null ? [] : [{ number, last }];
  }).toSorted((one, other) => one.last - other.last);
  const end = below.pop();
  if (!end) return null;
  const page = Buffer.alloc(pageSize);
  page[0] = branch;
  page.writeUInt16BE(below.length, 3);
  page.writeUInt32BE(end.number, 8);
  let at = pageSize;
  for (const [index, { number, last }] of below.entries()) {
    const key = written(last);
    at -= 4 + key.length;
    if (at < 12 + below.length * 2) return null;
    page.writeUInt32BE(number, at);
    page.set(key, at + 4);
    page.writeUInt16BE(at, 12 + index * 2);
  }
  page.writeUInt16BE(at, 5);
  return page;
}

function lastRow(number: number, read: Read): number | null {
  let page = read(number);
  for (let depth = 0; page[0] === branch && depth < 10; depth++) page = read(page.readUInt32BE(8));
  const cell = page[0] === leaf ? cellsOf(page, 0).at(-1) : undefined;
  return cell === undefined ? null : numberAt(page, numberAt(page, cell)[1])[0];
}

export function wholeRecord(page: Buffer, at: number, size: number, read: Read): Buffer {
  if (size <= longestHere) return page.subarray(at, at + size);
  if (size > longest) throw new RangeError('too long');
  const least = Math.floor(((pageSize - 12) * 32) / 255) - 23;
  const wanted = least + ((size - least) % (pageSize - 4));
  const here = wanted <= longestHere ? wanted : least;
  const parts = [page.subarray(at, at + here)];
  for (let left = size - here, next = page.readUInt32BE(at + here); left > 0 && next; left -= pageSize - 4) {
    const further = read(next);
    parts.push(further.subarray(4, 4 + left));
    next = further.readUInt32BE(0);
  }
  return Buffer.concat(parts);
}

/** Numbers take as few bytes as they need, seven bits in each; these are never long. */
export function numberAt(bytes: Buffer, at: number): [value: number, next: number] {
  let value = 0;
  for (let next = at; next < at + 9; ) {
    const byte = bytes[next++] ?? 0;
    value = value * 128 + (byte & 127);
    if (byte < 128) return [value, next];
  }
  throw new RangeError('too long');
}

function written(value: number): number[] {
  const bytes = [value % 128];
  for (let rest = Math.floor(value / 128); rest; rest = Math.floor(rest / 128)) bytes.unshift((rest % 128) | 128);
  return bytes;
}
