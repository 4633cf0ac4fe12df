import { makeAutoObservable, reaction } from 'mobx';
import { currentId } from '../../database/database-helper';
import type { CartItem } from '../../models/cart-item';
import type { Product } from '../../models/product';
import { isWeighedProduct } from '../../services/cart/add-product';
import type { SaleService } from '../../services/cart/sale-service';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { Placement, type RecognitionPlace } from '../../services/recognition/placement';
import { recognisedProduct } from '../../services/recognition/recognised-product';
import type { AiRecognitionResult } from '../../services/recognition/recogniser';
import { isSameWeight, TillScale, widestStep } from '../../services/scales/till-scale';
import { setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { toKilograms } from '../../utils/weight-units';
import { isOpening } from '../checkout/check-out';
import { isMoneyWaiting } from '../checkout/ready-to-pay';
import { Navigator } from '../shell/layers/navigator';

/**
 * Goods that go by their number alone are for a person to name: another till may know others by it. So are those that were
 * taught under another name: the code may have been that of other goods. A terminal's own library knows no names.
 */
const isCertain = ({ sku, name }: AiRecognitionResult, product: Product): boolean => product.barcode === sku && (name === product.name || name === sku);

/** By this a pack is the same goods under its second code. */
const holderId = (product: Product): number | null => currentId('products', shared(ProductCatalogue).holderOf(product).id);

/** Whether this customer has these goods already, or the last one had: they may have been set down once more. */
function mayBeSoldTwice({ sale, takenOut, lastCart }: SaleService, found: Product): boolean {
  const { weight } = shared(TillScale);
  const isSame = ({ product }: CartItem): boolean => holderId(product) === holderId(found);
  // Goods that are in no catalogue may be any.
  const isLoad = (line: CartItem): boolean =>
    line.isWeighed && isSameWeight(toKilograms(line.quantity, line.product.unit), weight, widestStep) && (!line.product.id || isSame(line));
  // Weighed goods count as one where their code was scanned and nothing lay on the scale.
  const isPiece = (line: CartItem): boolean => (!isWeighedProduct(line.product) || line.quantity === 1) && isSame(line);
  const had = [...sale.lines, ...takenOut];
  return (
    had.some((line) => isLoad(line) || isPiece(line)) ||
    lastCart.some((line) => isLoad(line) || (!had.length && isPiece(line))) ||
    // A bag grows while it is filled; traders sell several of the same goods.
    (sale.till === 'touch' && sale.lines.some(isSame))
  );
}

/** Changes with all that is sold, and with the next customer; not with a price, nor with what is taken out again. */
const soldSoFar = ({ sale, takenOut }: SaleService): string => `${sale.id} ${sale.lines.length + takenOut.length}`;

/** A till that offers what lies on its scale. */
export class RecognisingTill {
  /** What was sold as letters were last typed into the search over all goods. */
  private soughtAfter = '';
  private readonly place: RecognitionPlace = {
    triggerWeight: () => setting('ai_trigger_weight'),
    isPaused: () => this.service.isPaying,
    isCovered: () => shared(Navigator).top?.kind === 'dialog',
    takesAfter: () => (setting('ai_auto_add_to_cart') ? setting('ai_auto_add_delay') : null),
    take: (candidate) => {
      // What comes onto the pan before this customer has paid can be the next one's.
      if (isOpening(this.service) || isMoneyWaiting(this.service)) return;
      const product = recognisedProduct(candidate);
      if (product && this.isOffering && isCertain(candidate, product) && !mayBeSoldTwice(this.service, product)) void this.take(product, true);
    },
  };

  /** `sell` puts goods into the cart; `typed` is what stands in the search over all goods, null where none is open. */
  constructor(
    readonly service: SaleService,
    private readonly sell: (service: SaleService, product: Product, options?: { isOnScale: boolean }) => unknown,
    private readonly typed: () => string | null,
  ) {
    makeAutoObservable<this, 'place' | 'sell' | 'typed'>(this, { service: false, place: false, sell: false, typed: false, showPage: false }, { autoBind: true });
  }

  /** Whether goods lie there that nobody has named yet. */
  private get isUnnamed(): boolean {
    const { state, place } = shared(Placement);
    return state === 'found' && place === this.place;
  }

  /** Whoever searches for goods by hand is shown no others, until something is sold. */
  get isOffering(): boolean {
    return this.isUnnamed && !(this.typed() !== null && this.soughtAfter === soldSoFar(this.service));
  }

  /** For `usePageShown`: the scale is this till's while its page is on screen. */
  readonly showPage = (): (() => void) => {
    const ends = [shared(Placement).use(this.place), reaction(this.typed, this.noteSearch), reaction(() => this.service.takenOut, this.noteTakenOut)];
    return () => ends.forEach((end) => end());
  };

  /** Sells what somebody said the goods are, and teaches it; or what the till has guessed. */
  async take(product: Product, isGuess = false): Promise<void> {
    const { lines } = this.service.sale;
    shared(Placement).choose(product, isGuess);
    await this.sell(this.service, product, { isOnScale: true });
    // A hand may still have moved them: they wait for another tap.
    if (this.service.sale.lines === lines) await shared(Placement).lookAgain();
  }

  /** Of the goods that were searched for, those by weight are what lies there. All others say nothing of it. */
  async takeSought(product: Product): Promise<void> {
    if (this.isUnnamed && isWeighedProduct(product)) await this.take(product);
    else await this.sell(this.service, product);
  }

  /** Scanners write into that search as well: after a code, as after a sale, it hides nothing until the next letter. */
  endSearch(): void {
    this.soughtAfter = '';
  }

  /** Whoever takes out the first letter goes on searching; whoever has typed none has not begun. */
  private noteSearch(text: string | null, before: string | null | undefined): void {
    this.soughtAfter = text || before ? soldSoFar(this.service) : '';
  }

  /** Goods that leave the cart can have been named wrongly; those that only get another weight stay in it. */
  private noteTakenOut(takenOut: readonly CartItem[], before: readonly CartItem[]): void {
    const { lines } = this.service.sale;
    const gone = takenOut.slice(before.length).filter(({ id }) => lines.every((line) => line.id !== id));
    for (const { product } of gone) shared(Placement).takeBack(product);
  }
}
