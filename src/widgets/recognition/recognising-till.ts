import type { Product } from '../../models/product';
import type { SaleService } from '../../services/cart/sale-service';
import { Placement, type RecognitionPlace } from '../../services/recognition/placement';
import { recognisedProduct } from '../../services/recognition/recognised-product';
import { setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { Navigator } from '../shell/layers/navigator';

/** A till that offers what lies on its scale. */
export class RecognisingTill {
  private readonly place: RecognitionPlace = {
    triggerWeight: () => setting('ai_trigger_weight'),
    isPaused: () => this.service.isPaying,
    isCovered: () => shared(Navigator).top?.kind === 'dialog',
    takesAfter: () => (setting('ai_auto_add_to_cart') ? setting('ai_auto_add_delay') : null),
    take: (candidate) => {
      const product = recognisedProduct(candidate);
      // Goods that go by their number alone are for a person to name: another till may know others by it.
      if (product?.barcode === candidate.sku) this.take(product);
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

  /** Sells what somebody said the goods are, and teaches it. */
  take(product: Product): void {
    shared(Placement).choose(product);
    void this.sell(this.service, product);
  }
}
