import { pause } from '../../../utils/pause';

/** Milliseconds. Nobody types two keys so close, one after another; a scanner always does. */
export const scannerGap = 80;
/** Fingers overlap now and then; so many quick keys in a row are a scanner's. */
const fewestKeys = 3;

const modifiers: ReadonlySet<string> = new Set(['Shift', 'Control', 'Alt', 'Meta', 'AltGraph']);

export const isModifier = (key: string): boolean => modifiers.has(key);

/** Tells a scanner from a hand, by the times at which the keys went down. The keyboard router tells it of every key. */
export class KeyPace {
  /** When the last key went down; a busy page learns of it later. */
  last = -Infinity;
  /** Whether the last key is the one before it once more. */
  isSameKey = false;
  private lastKey = '';
  private quickKeys = 0;

  press({ key, repeat, timeStamp }: Pick<KeyboardEvent, 'key' | 'repeat' | 'timeStamp'>): void {
    if (repeat || isModifier(key)) return;
    this.quickKeys = timeStamp - this.last < scannerGap ? this.quickKeys + 1 : 0;
    this.last = timeStamp;
    this.isSameKey = key === this.lastKey;
    this.lastKey = key;
  }

  /** Whether the last key came so shortly after another that both can belong to a scan. */
  get isQuick(): boolean {
    return this.quickKeys > 0;
  }

  /** Whether it does belong to one: an Enter then only ends the code, and confirms nothing. */
  get isScanning(): boolean {
    return this.quickKeys >= fewestKeys;
  }

  /** Waits until no scanner is typing. */
  async pause(): Promise<void> {
    for (let left; (left = this.last + scannerGap - performance.now()) > 0; ) await pause(left);
  }
}
