import { CR, ETX, LF, ruleOf, STX } from './frame-rules';

/** Cuts what a scale sends into frames, and reads the weights. What has no end after so many bytes was no frame. */
export class FrameReader {
  private waiting: number[] = [];

  constructor(private readonly protocol: string) {}

  /** The weights, in kilograms, that have come to their end with these bytes. */
  read(bytes: Uint8Array): number[] {
    this.waiting.push(...bytes);
    const weights: number[] = [];
    const rule = ruleOf(this.protocol);
    for (let frame = this.next(); frame; frame = this.next()) {
      const weight = rule(frame);
      if (weight !== null) weights.push(weight);
    }
    return weights;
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
