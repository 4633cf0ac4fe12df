import { makeAutoObservable, reaction } from 'mobx';
import { Placement } from '../../services/recognition/placement';
import { type RecognisedProduct, recognisedProducts } from '../../services/recognition/recognised-product';
import { setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import type { TypedKey } from '../cart/scan-input';
import { KeyPace } from '../shell/keys/key-pace';
import { GoodsSearch } from './goods-search';
import { SearchKeys } from './search-keys';

const [fewest, most] = [1, 6];

/** Goods that nobody knows are searched for by their first letters. */
const beginsSearch = ({ key, ctrlKey, altKey, metaKey }: TypedKey): boolean => /^\p{L}$/u.test(key) && !ctrlKey && !altKey && !metaKey && shared(KeyPace).isAfterPause;

/** What may lie on the scale, and the search for what it is instead. */
export class ResultState {
  readonly search = new GoodsSearch();
  /** Whether what was searched for stands in the place of the candidates. */
  isSearching = false;
  /** Whether a keyboard types into the search; else its keys are the till's. */
  isTyping = false;
  private readonly keys: SearchKeys;

  constructor() {
    makeAutoObservable<this, 'keys'>(this, { search: false, keys: false }, { deep: false, autoBind: true });
    this.keys = new SearchKeys(this.search, this.write);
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

  /** A key of a keyboard. Until somebody searches, digits and scans are the till's. */
  press(event: TypedKey, sellCode: (code: string) => void): boolean {
    if (beginsSearch(event)) this.isTyping = true;
    if (!this.isTyping) return false;
    const takeCode = (code: string): void => {
      // Its first letter began no search.
      this.isTyping = this.search.text !== '';
      sellCode(code);
    };
    if (event.key !== 'Escape') return this.keys.press(event, takeCode);
    this.isTyping = false;
    return true;
  }

  private showCandidates(): void {
    this.isSearching = false;
  }
}
