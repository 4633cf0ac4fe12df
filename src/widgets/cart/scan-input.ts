import { makeAutoObservable } from 'mobx';

/** Milliseconds between two keys of a scanner, at the most; nobody types so fast. */
const scannerGap = 50;
/** As long as this, keys without a gap were a scanner's, whatever stood in the field before. */
const shortestScan = 8;

/**
 * What scanners type and what is typed by hand, key by key. There is no text field behind it that could lose its
 * focus, or an input method that could swallow a letter.
 */
export class ScanInput {
  /** What the search field shows. */
  text = '';
  private burst = '';
  private lastKeyAt = 0;

  constructor(private readonly now: () => number = () => performance.now()) {
    makeAutoObservable<this, 'burst' | 'lastKeyAt' | 'now'>(this, { burst: false, lastKeyAt: false, now: false }, { autoBind: true });
  }

  /** Takes a character or a backspace; false for every other key. */
  type({ key, ctrlKey, altKey, metaKey }: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'altKey' | 'metaKey'>): boolean {
    if (ctrlKey || altKey || metaKey) return false;
    if (key === 'Backspace') {
      this.text = this.text.slice(0, -1);
      this.burst = '';
      return true;
    }
    if (key.length !== 1 || (key === ' ' && !this.text)) return false;
    const now = this.now();
    if (now - this.lastKeyAt > scannerGap) this.burst = '';
    this.burst += key;
    this.text += key;
    this.lastKeyAt = now;
    return true;
  }

  /** The code that Enter has ended, and an empty field for the next. */
  take(): string {
    const scanned = this.burst.trim();
    const code = scanned.length >= shortestScan ? scanned : this.text.trim();
    this.clear();
    return code;
  }

  clear(): void {
    this.text = '';
    this.burst = '';
  }
}
