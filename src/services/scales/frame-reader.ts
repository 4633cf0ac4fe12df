import { CR, ETX, LF, ruleOf, STX } from './frame-rules';

const sameKindWithin = 1000;

/** Cuts what a scale sends into frames, and reads the weights. What has no end after so many bytes was no frame. */
export class FrameReader {
  private waiting: number[] = [];
  /** When a frame of each length came last, in the page's milliseconds. */
  private readonly lengths = new Map<number, number>();
  /** The lengths of the last frame, and of the last one that counted. */
  private usual: readonly number[] = [];

  constructor(private readonly protocol: string) {}

  /** The weights, in kilograms, that have come to their end with these bytes. */
  read(bytes: Uint8Array): number[] {
    this.waiting.push(...bytes);
    const weights: number[] = [];
    const rule = ruleOf(this.protocol);
    for (let frame = this.next(); frame; frame = this.next()) {
      const weight = rule(frame);
      if (weight !== null && this.isWhole(frame)) weights.push(weight);
    }
    return weights;
  }

  /** A frame that has lost a byte can read as another weight: 1.250 as 1250. A scale may send two kinds in turn, though. */
  private isWhole({ length }: Uint8Array): boolean {
    const now = performance.now();
    const isWhole = !this.usual.length || this.usual.includes(length) || now - (this.lengths.get(length) ?? -Infinity) < sameKindWithin;
    this.lengths.set(length, now);
    this.usual = isWhole ? [length] : [length, this.usual.at(-1)!];
    return isWhole;
  }

  private next(): Uint8Array | null {
    const byLine = this.protocol === '亮腾';
    if (!byLine) {
      const start = this.waiting.indexOf(STX);
      this.waiting.splice(0, start < 0 ? this.waiting.length : start);
      if (this.waiting.length < 8) return null;
    }
    const end = this.waiting.findIndex((byte, index) => (byLine ? byte === LF : index > 0 && (byte === ETX || byte === CR)));
    if (end >= 0) return new Uint8Array(this.waiting.splice(0, end + 1));
    if (this.waiting.length > (byLine ? 50 : 30)) this.waiting = [];
    return null;
  }
}
