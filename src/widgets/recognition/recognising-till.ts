import type { Product } from '../../models/product';
import type { SaleService } from '../../services/cart/sale-service';
import { Placement, type RecognitionPlace } from '../../services/recognition/placement';
import { recognisedProduct } from '../../services/recognition/recognised-product';
import type { AiRecognitionResult } from '../../services/recognition/recogniser';
import { setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { Navigator } from '../shell/layers/navigator';

/**
 * Goods that go by their number alone are for a person to name: another till may know others by it. So are those that were
 * taught under another name: the code may have been that of other goods. A terminal's own library knows no names.
 */
const isCertain = ({ sku, name }: AiRecognitionResult, product: Product): boolean => product.barcode === sku && (name === product.name || name === sku);

/** A till that offers what lies on its scale. */
export class RecognisingTill {
  private readonly place: RecognitionPlace = {
    saleId: () => this.service.sale.id,
    triggerWeight: () => setting('ai_trigger_weight'),
    isPaused: () => this.service.isPaying,
    isCovered: () => shared(Navigator).top?.kind === 'dialog',
    takesAfter: () => (setting('ai_auto_add_to_cart') ? setting('ai_auto_add_delay') : null),
    take: (candidate) => {
      const product = recognisedProduct(candidate);
      if (product && isCertain(candidate, product)) void this.take(product, true);
    },
  };

  /** `sell` puts goods into the cart that are known for certain. */
  constructor(
    readonly service: SaleService,
    private readonly sell: (service: SaleService, product: Product) => unknown,
  ) {}

  /** Whether goods lie there that nobody has named yet. */
  get isOffering(): boolean {
    const { state, place } = shared(Placement);
    return state === 'found' && place === this.place;
  }

  /** For `usePageShown`: the scale is this till's while its page is on screen. */
  readonly showPage = (): (() => void) => shared(Placement).use(this.place);

  /** Sells what somebody said the goods are, and teaches it; or what the till has guessed. */
  async take(product: Product, isGuess = false): Promise<void> {
    const { lines } = this.service.sale;
    shared(Placement).choose(product, isGuess);
    await this.sell(this.service, product);
    // A hand may still have moved them: they wait for another tap.
    if (this.service.sale.lines === lines) await shared(Placement).lookAgain();
  }
}
