import { shared } from '../../utils/registry';
import { ScanInput, type TypedKey } from '../cart/scan-input';
import { noteMethodKey } from '../checkout/check-out';
import { KeyPace } from '../shell/keys/key-pace';
import type { GoodsSearch } from './goods-search';

/** The keys of a keyboard in a search over the goods. Codes are sold as ever, wherever they were scanned into. */
export class SearchKeys {
  private readonly typed = new ScanInput(() => shared(KeyPace).last);

  constructor(
    private readonly search: GoodsSearch,
    private readonly write: (text: string) => void = search.write,
  ) {}

  press(event: TypedKey, sellCode: (code: string) => void): boolean {
    // Cash is meant: the till below would hold the cart.
    if (event.key === 'F2') return noteMethodKey(event), true;
    const { typed, search } = this;
    // It was written on screen, or by an input method, meanwhile.
    if (typed.text !== search.text) typed.write(search.text);
    const isEnter = event.key === 'Enter';
    const code = isEnter ? typed.takeScan().trim() : '';
    if (!isEnter && !typed.type(event)) return false;
    search.noteKey(event);
    if (typed.text !== search.text) this.write(typed.text);
    if (code) sellCode(code);
    return true;
  }
}
