import { makeAutoObservable } from 'mobx';
import type { Member } from '../../models/member';

interface SearchWay {
  /** Milliseconds after the last key. */
  after: number;
  /** Fewer digits find nobody. */
  fewest: number;
  find: (text: string) => Promise<readonly Member[]>;
}

/** What was typed to find a member, and who was found by it. */
export class MemberSearch {
  text = '';
  /** Null until something was looked for. */
  results: readonly Member[] | null = null;
  selected = 0;
  /** What stands in the list belongs to what was typed before. */
  isSearching = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** An answer to anything but the newest question is dropped. */
  private question = 0;

  constructor(private readonly way: SearchWay) {
    makeAutoObservable<this, 'way' | 'timer' | 'question'>(this, { way: false, timer: false, question: false }, { deep: false, autoBind: true });
  }

  type(text: string): void {
    this.text = text;
    this.dispose();
    this.isSearching = this.isEnough(text.trim());
    if (this.isSearching) this.timer = setTimeout(() => void this.searchNow(), this.way.after);
    else this.show(null);
  }

  /** A scanned card takes the place of what was typed. */
  searchFor(code: string): void {
    this.type(code);
    void this.searchNow();
  }

  async searchNow(): Promise<void> {
    const text = this.text.trim();
    if (!this.isEnough(text)) return;
    this.dispose();
    this.isSearching = true;
    const { question } = this;
    const found = await this.way.find(text);
    if (question === this.question) this.show(found);
  }

  select(index: number): void {
    this.selected = index;
  }

  /** What is still looked for is nobody's question any longer. */
  dispose(): void {
    clearTimeout(this.timer);
    this.question += 1;
  }

  /** Most names have two or three characters. */
  private isEnough(text: string): boolean {
    return text.length >= (/^\d*$/.test(text) ? this.way.fewest : Math.min(2, this.way.fewest));
  }

  private show(found: readonly Member[] | null): void {
    this.isSearching = false;
    this.results = found;
    this.selected = 0;
  }
}
