import type { Product } from '../../../models/product';

/** Gives a product its group; lower ones come first. The answers are kept for as long as the same function is given. */
export type GroupOf = (product: Product) => number;

/** How well a product matches: one of its texts is the query, begins with it, or holds it. */
const equal = 0;
const begins = 1;
const holds = 2;
const missed = 3;

const textsOf = ({ barcode, name, mnemonic, pluCode }: Product): string[] => [barcode, name, mnemonic, pluCode].flatMap((text) => (text ? [text.toLowerCase()] : []));

/** Which characters a text holds, as bits; several characters may share one. Names are written in Latin or not. */
const latinBit = (code: number): number => (code > 127 ? 0 : code < 97 ? 1 << code % 10 : 1 << (10 + (code % 22)));
const otherBit = (code: number): number => (code > 127 ? 1 << code % 32 : 0);
const lengthBit = (length: number): number => 1 << Math.min(length, 31);

export class Query {
  readonly codes: Uint16Array;
  readonly latin: number;
  readonly other: number;

  /** `ranks`: how well each matches is wanted too; else the first place that does will do. */
  constructor(
    readonly text: string,
    readonly ranks = true,
  ) {
    this.codes = Uint16Array.from({ length: text.length }, (_, index) => text.charCodeAt(index));
    this.latin = this.codes.reduce((bits, code) => bits | latinBit(code), 0);
    this.other = this.codes.reduce((bits, code) => bits | otherBit(code), 0);
  }
}

/**
 * The lower-cased texts of some products, one after another with a zero behind each. Plain numbers in a row are read
 * many times as fast as the strings of records that lie all over the memory.
 */
export class SearchTexts {
  private readonly codes: Uint16Array;
  private readonly starts: Uint32Array;
  private readonly latin: Int32Array;
  private readonly other: Int32Array;
  private readonly lengths: Int32Array;
  /** The places that the last query found, and how well they match: a longer one can only find some of them. */
  readonly hits: Uint16Array;
  readonly ranks: Uint8Array;
  hitCount = 0;
  private query: string | null = null;
  /** The group of each place, once somebody asked; NaN before. */
  private readonly groups: Float64Array;
  private groupOf: GroupOf | null = null;

  constructor(products: readonly Product[]) {
    const texts = products.map(textsOf);
    const count = products.length;
    this.codes = new Uint16Array(texts.reduce((total, list) => list.reduce((sum, { length }) => sum + length + 1, total), 1));
    this.starts = new Uint32Array(count + 1);
    this.latin = new Int32Array(count);
    this.other = new Int32Array(count);
    this.lengths = new Int32Array(count);
    this.hits = new Uint16Array(count);
    this.ranks = new Uint8Array(count);
    this.groups = new Float64Array(count);
    let end = 1;
    for (let place = 0; place < count; place++) {
      this.starts[place] = end;
      for (const text of texts[place]!) {
        for (let index = 0; index < text.length; index++) {
          const code = text.charCodeAt(index);
          this.codes[end++] = code;
          this.latin[place]! |= latinBit(code);
          this.other[place]! |= otherBit(code);
        }
        this.lengths[place]! |= lengthBit(text.length);
        end++;
      }
    }
    this.starts[count] = end;
  }

  search(query: Query): void {
    const { text, latin, other } = query;
    const { hits, ranks } = this;
    const narrows = this.query !== null && text.includes(this.query);
    const count = narrows ? this.hitCount : hits.length;
    const length = lengthBit(text.length);
    let found = 0;
    for (let index = 0; index < count; index++) {
      const place = narrows ? hits[index]! : index;
      if ((this.latin[place]! & latin) !== latin || (this.other[place]! & other) !== other) continue;
      const rank = this.rank(place, query, (this.lengths[place]! & length) !== 0);
      if (rank === missed) continue;
      ranks[found] = rank;
      hits[found++] = place;
    }
    this.hitCount = found;
    this.query = text;
  }

  groupAt(place: number, product: Product, groupOf: GroupOf): number {
    if (this.groupOf !== groupOf) {
      this.groupOf = groupOf;
      this.groups.fill(Number.NaN);
    }
    const known = this.groups[place]!;
    return Number.isNaN(known) ? (this.groups[place] = groupOf(product)) : known;
  }

  forgetGroup(place: number): void {
    this.groups[place] = Number.NaN;
  }

  private rank(place: number, { codes: query, ranks }: Query, maybeEqual: boolean): number {
    const { codes } = this;
    const { length } = query;
    const first = query[0];
    const last = this.starts[place + 1]! - length;
    let best = missed;
    for (let start = this.starts[place]!; start < last; start++) {
      if (codes[start] !== first) continue;
      let same = 1;
      while (same < length && codes[start + same] === query[same]) same++;
      if (same < length) continue;
      if (!ranks) return holds;
      if (codes[start - 1] !== 0) {
        if (best === missed) best = holds;
      } else {
        if (!maybeEqual) return begins;
        if (codes[start + length] === 0) return equal;
        best = begins;
      }
    }
    return best;
  }
}
