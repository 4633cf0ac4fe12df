import { pause } from '../../../utils/pause';

/** Milliseconds. Nobody types two keys so close, one after another; a scanner always does. */
export const scannerGap = 80;
/** Milliseconds. So soon after a digit no hand presses Enter, and seldom another digit. */
const handGap = 45;
/** Milliseconds. Only a hand rests so long; a scanner that stutters goes on with the same code. */
export const handPause = 300;
/** Milliseconds. So long a scanner can stall in a long code, or before its Enter: nobody goes on with what a scanner has typed. */
const longestStall = 1000;
/** Fingers overlap now and then; so many quick keys, and more of them than others, are a scanner's. */
const fewestKeys = 3;
/** As long as this, a scan counts by itself: whatever stood in the field before, and however long the scanner rests before its Enter. */
export const shortestScan = 8;

const modifiers: ReadonlySet<string> = new Set(['Shift', 'Control', 'Alt', 'Meta', 'AltGraph']);

export const isModifier = (key: string): boolean => modifiers.has(key);

/** Tells a scanner from a hand, by the times at which the keys went down. The keyboard router tells it of every key. */
export class KeyPace {
  /** When the last key went down; a busy page learns of it later. */
  last = -Infinity;
  /** Whether the last key is the one before it once more. */
  isSameKey = false;
  /** Whether a hand has rested before the last key: what was typed until then is another text. */
  isAfterPause = true;
  /** Between the last key and the one before it. */
  private gap = Infinity;
  private lastKey = '';
  /** Since the last pause, or the last key that types nothing. */
  private quickKeys = 0;
  private slowKeys = 0;

  /** `isInFigure`: a hand that has typed a figure often scans at once, so a code begins anew there after its keys. */
  press({ key, repeat, timeStamp }: Pick<KeyboardEvent, 'key' | 'repeat' | 'timeStamp'>, isInFigure = false): void {
    if (repeat || isModifier(key)) return;
    // A scanner that only stalls in its code has typed faster before.
    const isOfHand = this.gap >= handGap && !this.isScan;
    this.gap = timeStamp - this.last;
    const followsHand = isInFigure && isOfHand && !this.isQuick;
    this.isAfterPause = followsHand || this.gap > (this.isScan && this.quickKeys + this.slowKeys + 1 >= shortestScan ? longestStall : handPause);
    if (this.isAfterPause || this.lastKey.length > 1) this.quickKeys = this.slowKeys = 0;
    else if (this.isQuick) this.quickKeys += 1;
    else this.slowKeys += 1;
    this.last = timeStamp;
    this.isSameKey = key === this.lastKey;
    this.lastKey = key;
  }

  /** Whether the last key came so shortly after another that both can belong to a scan. */
  get isQuick(): boolean {
    return this.gap < scannerGap;
  }

  /** Whether a scanner has typed since then. */
  get isScan(): boolean {
    return this.quickKeys >= fewestKeys && this.quickKeys > this.slowKeys;
  }

  /** Whether the last key belongs to its code: an Enter then only ends it, and confirms nothing. */
  get isScanning(): boolean {
    return this.isScan && (this.gap < handGap || this.quickKeys + this.slowKeys >= shortestScan);
  }

  /** Waits until nobody is typing: what opens before the Enter of a code or a price would get that Enter. */
  async pause(): Promise<void> {
    const left = (): number => this.last + (this.lastKey.length === 1 ? longestStall : scannerGap) - performance.now();
    // An Enter cuts it short.
    while (left() > 0) await pause(Math.min(left(), scannerGap));
  }
}
