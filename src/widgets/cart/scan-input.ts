import { makeAutoObservable } from 'mobx';
import { KeyPace, shortestScan } from '../shell/keys/key-pace';

/**
 * What scanners type and what is typed by hand, key by key. There is no text field behind it that could lose its
 * focus, or an input method that could swallow a letter.
 */
export class ScanInput {
  /** What the search field shows. */
  text = '';
  /** Typed since a hand has rested last, and how fast. */
  private burst = '';
  private pace = new KeyPace();

  constructor(
    private readonly now: () => number = () => performance.now(),
    /** Whether what a hand types is meant for a checkout that is about to open: scans count on, and nothing else stays here. */
    private readonly readsScansOnly: () => boolean = () => false,
  ) {
    makeAutoObservable<this, 'burst' | 'pace' | 'now' | 'readsScansOnly'>(this, { burst: false, pace: false, now: false, readsScansOnly: false }, { autoBind: true });
  }

  /** Takes a character or a backspace; false for every other key. */
  type({ key, ctrlKey, altKey, metaKey }: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'altKey' | 'metaKey'>): boolean {
    if (ctrlKey || altKey || metaKey) return false;
    if (key === 'Backspace') {
      this.write(this.text.slice(0, -1));
      return true;
    }
    if (key.length !== 1 || (key === ' ' && !this.text)) return false;
    this.pace.press({ key, repeat: false, timeStamp: this.now() });
    this.burst = this.pace.isAfterPause ? key : this.burst + key;
    if (!this.readsScansOnly()) this.text += key;
    return true;
  }

  /** The code that Enter has ended, and an empty field for the next. */
  take(): string {
    const scanned = this.takeScan().trim();
    const code = scanned.length >= shortestScan || this.readsScansOnly() ? scanned : (this.text + scanned).trim();
    this.clear();
    return code;
  }

  /** Only what a scanner has typed, which leaves the field; empty where a hand did. */
  takeScan(): string {
    const { burst, text, pace: { isScan } } = this;
    if (isScan) this.text = text.slice(0, -burst.length);
    this.endBurst();
    return isScan ? burst : '';
  }

  /** What stands there from now on, whoever wrote it. */
  write(text: string): void {
    this.text = text;
    this.endBurst();
  }

  clear(): void {
    this.write('');
  }

  /** Answers how to bring back what stands there now. */
  remember(): () => void {
    const { text } = this;
    return () => this.write(text);
  }

  private endBurst(): void {
    this.burst = '';
    this.pace = new KeyPace();
  }
}
