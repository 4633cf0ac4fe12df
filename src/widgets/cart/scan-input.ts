import { makeAutoObservable } from 'mobx';
import { handPause } from '../shell/keys/key-pace';

/** Milliseconds between two keys of a scanner that does not stutter; nobody types so fast for long. */
const scannerGap = 50;
/** So many quick keys, and more of them than others, are a scanner's. */
const fewestQuickKeys = 3;
/** As long as this, a scan counts by itself, whatever stood in the field before. */
const shortestScan = 8;

/**
 * What scanners type and what is typed by hand, key by key. There is no text field behind it that could lose its
 * focus, or an input method that could swallow a letter.
 */
export class ScanInput {
  /** What the search field shows. */
  text = '';
  /** Typed since a hand has rested last. */
  private burst = '';
  private quickKeys = 0;
  private lastKeyAt = 0;

  constructor(private readonly now: () => number = () => performance.now()) {
    makeAutoObservable<this, 'burst' | 'quickKeys' | 'lastKeyAt' | 'now'>(this, { burst: false, quickKeys: false, lastKeyAt: false, now: false }, { autoBind: true });
  }

  /** Takes a character or a backspace; false for every other key. */
  type({ key, ctrlKey, altKey, metaKey }: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'altKey' | 'metaKey'>): boolean {
    if (ctrlKey || altKey || metaKey) return false;
    if (key === 'Backspace') {
      this.write(this.text.slice(0, -1));
      return true;
    }
    if (key.length !== 1 || (key === ' ' && !this.text)) return false;
    const now = this.now();
    const gap = now - this.lastKeyAt;
    if (gap > handPause) this.endBurst();
    else if (gap <= scannerGap) this.quickKeys += 1;
    this.burst += key;
    this.text += key;
    this.lastKeyAt = now;
    return true;
  }

  /** The code that Enter has ended, and an empty field for the next. */
  take(): string {
    const scanned = this.takeScan().trim();
    const code = scanned.length >= shortestScan ? scanned : (this.text + scanned).trim();
    this.clear();
    return code;
  }

  /** Only what a scanner has typed, which leaves the field; empty where a hand did. */
  takeScan(): string {
    const { burst, quickKeys, text } = this;
    const isScanned = quickKeys >= fewestQuickKeys && quickKeys * 2 >= burst.length;
    if (isScanned) this.text = text.slice(0, -burst.length);
    this.endBurst();
    return isScanned ? burst : '';
  }

  /** What stands there from now on, whoever wrote it. */
  write(text: string): void {
    this.text = text;
    this.endBurst();
  }

  clear(): void {
    this.write('');
  }

  private endBurst(): void {
    this.burst = '';
    this.quickKeys = 0;
  }
}
