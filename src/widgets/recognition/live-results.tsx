/*
 * Ties a till to the shared Placement and shows what that finds on the scale. The till hands over
 * its rules as a RecognitionPlace; Placement answers with a state and candidates, which are turned
 * into products and drawn as buttons with their price. A tap and an automatic take both go through
 * the same function, so Placement learns of the choice either way before the sale does.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { isWeighedProduct } from '../../services/cart/add-product';
import type { SaleService } from '../../services/cart/sale-service';
import { listPriceOf } from '../../services/cart/till-rules';
import { Placement, type RecognitionPlace } from '../../services/recognition/placement';
import { recognisedProduct } from '../../services/recognition/recognised-product';
import { TillScale } from '../../services/scales/till-scale';
import { setting } from '../../services/shell/stored-settings';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { fromKilograms } from '../../utils/weight-units';
import { CloseIcon } from '../shell/icons';
import { Navigator } from '../shell/layers/navigator';
import { usePageShown } from '../shell/layers/page-shown';
import styles from './live-results.module.css';

interface LiveResultsProps {
  service: SaleService;
  /** What a tap on these goods does at this till. */
  sell: (service: SaleService, product: Product) => unknown;
}

/**
 * The choice is reported first, and the sale is started without waiting for it to end.
 */
function take({ service, sell }: LiveResultsProps, product: Product): void {
  shared(Placement).choose(product);
  void sell(service, product);
}

/**
 * The rules are functions, so Placement gets the settings, the payment state and the top layer as
 * they are when it asks, not as they were when the place was made.
 */
const placeOf = (till: LiveResultsProps): RecognitionPlace => ({
  triggerWeight: () => setting('ai_trigger_weight'),
  isPaused: () => till.service.isPaying,
  isCovered: () => shared(Navigator).top?.kind === 'dialog',
  // Null stands for no automatic taking, which keeps it apart from a delay of 0.
  takesAfter: () => (setting('ai_auto_add_to_cart') ? setting('ai_auto_add_delay') : null),
  take(candidate) {
    // A candidate without a product is passed over: nothing is chosen and nothing sold.
    const product = recognisedProduct(candidate);
    if (product) take(till, product);
  },
});

/** What may lie on the scale, to be tapped; it hangs over what stands above it. What is not known is learned when the cashier taps the goods themselves. */
export const LiveResults = observer(function LiveResults(till: LiveResultsProps) {
  // Must stand before the early return below: hooks have to run on every render, and the place has
  // to be handed over while nothing has been found yet.
  usePageShown(() => shared(Placement).use(placeOf(till)));
  const { state, results, dismiss } = shared(Placement);
  if (state !== 'found') return null;
  // The empty array drops candidates that have no product. If none is left, the text for unknown
  // goods appears although the state is 'found'.
  const products = results.flatMap((candidate) => recognisedProduct(candidate) ?? []);
  return (
    <div className={styles.place}>
      <aside className={styles.results} aria-label={S('recognition.on_the_scale')}>
        {products.map((product) => (
          <Candidate key={product.id} product={product} price={listPriceOf(till.service.sale.till, product)} onTake={() => take(till, product)} />
        ))}
        {!products.length && <p>{S(setting('ai_auto_learn') ? 'recognition.unknown' : 'recognition.not_recognised')}</p>}
        <button type="button" className={styles.close} aria-label={S('common.close')} onClick={dismiss}>
          <CloseIcon size={24} />
        </button>
      </aside>
    </div>
  );
});

const Candidate = observer(function Candidate({ product, price, onTake }: { product: Product; price: number; onTake: () => void }) {
  const { name, unit } = product;
  // Null marks goods sold by the piece. The weight is read here and not in LiveResults, so a
  // change of it concerns the candidates and not the whole list.
  const quantity = isWeighedProduct(product) ? fromKilograms(shared(TillScale).weight, unit) : null;
  // Compared with null and not for truth, because an empty scale gives a quantity of 0, which must
  // still count as weighed. At 12.5 yuan a kilogram, 0.4 kg comes to 500 cents; one piece at that
  // price comes to 1250.
  const cents = quantity === null ? Money.yuanToCents(price) : Money.weightSubtotalCents(price, quantity);
  return (
    <button type="button" className={styles.candidate} onClick={onTake}>
      <b>{name}</b>
      <span>{S('cashier.found_price', { price: Money.format(price), unit: unit ?? '' })}</span>
      <strong>{Money.display(cents)}</strong>
    </button>
  );
});
