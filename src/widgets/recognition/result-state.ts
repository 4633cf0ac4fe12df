import { makeAutoObservable, reaction } from 'mobx';
import { Placement } from '../../services/recognition/placement';
import { type RecognisedProduct, recognisedProducts } from '../../services/recognition/recognised-product';
import { setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { KeyPace } from '../shell/keys/key-pace';
import { GoodsSearch } from './goods-search';

const [fewest, most] = [1, 6];

/** What may lie on the scale, and the search for what it is instead. */
export class ResultState {
  readonly search = new GoodsSearch();
  /** Whether what was searched for stands in the place of the candidates. */
  isSearching = false;
  /** Whether a keyboard types into the search; else its keys are the till's. */
  isTyping = false;
  /** What stood in the search before a scanner began to type. */
  private beforeScan = '';

  constructor() {
    makeAutoObservable<this, 'beforeScan'>(this, { search: false, beforeScan: false }, { deep: false, autoBind: true });
  }

  /** For as long as goods lie there. */
  attach(): () => void {
    return reaction(() => shared(Placement).results, this.showCandidates);
  }

  get candidates(): RecognisedProduct[] {
    return recognisedProducts(shared(Placement).results).slice(0, Math.min(most, Math.max(fewest, setting('ai_max_results'))));
  }

  write(text: string): void {
    shared(Placement).takeNothing();
    this.search.write(text);
    this.isSearching = text !== '';
  }

  lookAgain(): void {
    this.showCandidates();
    void shared(Placement).lookAgain();
  }

  typeHere(): void {
    this.isTyping = true;
  }

  /** A key of a keyboard. Codes are sold as ever, wherever they were scanned into. */
  press({ key, ctrlKey, altKey, metaKey }: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'altKey' | 'metaKey'>, sellCode: (code: string) => void): boolean {
    if (!this.isTyping || ctrlKey || altKey || metaKey) return false;
    const { text } = this.search;
    const { isQuick, isScanning } = shared(KeyPace);
    if (!isQuick) this.beforeScan = text;
    if (key === 'Enter' && isScanning) {
      this.write(this.beforeScan);
      sellCode(text.slice(this.beforeScan.length));
    } else if (key === 'Escape') this.isTyping = false;
    else if (key === 'Backspace') this.write(text.slice(0, -1));
    else if (key.length === 1) this.write(text + key);
    else return key === 'Enter';
    return true;
  }

  private showCandidates(): void {
    this.isSearching = false;
  }
}
