import { makeAutoObservable } from 'mobx';
import { type KeyPress, latinKey } from '../../services/shortcuts/key-names';
import { KeyPace, shortestScan } from '../shell/keys/key-pace';

export type TypedKey = KeyPress & Pick<KeyboardEvent, 'ctrlKey' | 'altKey' | 'metaKey'>;

/**
 * What scanners type and what is typed by hand, key by key. There is no text field behind it that could lose its
 * focus, or an input method that could swallow a letter.
 */
export class ScanInput {
  /** What the search field shows. */
  text = '';
  /** Typed since a hand has rested last, as scanners mean it, and how fast; and what stood there before. */
  private burst = '';
  private before = '';
  private pace = new KeyPace();

  constructor(
    private readonly now: () => number = () => performance.now(),
    /** Whether what a hand types is meant for a checkout that is about to open: scans count on, and nothing else stays here. */
    private readonly readsScansOnly: () => boolean = () => false,
  ) {
    makeAutoObservable<this, 'burst' | 'before' | 'pace' | 'now' | 'readsScansOnly'>(this, { burst: false, before: false, pace: false, now: false, readsScansOnly: false }, { autoBind: true });
  }

  /** Takes a character or a backspace; false for every other key. */
  type(event: TypedKey): boolean {
    const { key, ctrlKey, altKey, metaKey } = event;
    if (ctrlKey || altKey || metaKey) return false;
    if (key === 'Backspace') {
      this.write(this.text.slice(0, -1));
      return true;
    }
    const latin = latinKey(event);
    if (latin.length !== 1 || (key === ' ' && !this.text)) return false;
    this.pace.press({ key: latin, repeat: false, timeStamp: this.now() });
    if (this.pace.isAfterPause) {
      this.burst = '';
      this.before = this.text;
    }
    this.burst += latin;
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
    const { burst, pace: { isScan } } = this;
    if (isScan) this.text = this.before;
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

  /** Clears what a hand has typed. A code that a scanner is typing stays whole: by its first keys nobody can tell it from a hand's. */
  clearTyped(): void {
    this.before = '';
    this.text = this.pace.isScan ? this.burst : '';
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
