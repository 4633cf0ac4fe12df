import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { isWeighedProduct } from '../../services/cart/add-product';
import type { SaleService } from '../../services/cart/sale-service';
import { Placement, type RecognitionPlace } from '../../services/recognition/placement';
import { recognisedProduct } from '../../services/recognition/recognised-product';
import { TillScale } from '../../services/scales/till-scale';
import { setting } from '../../services/shell/stored-settings';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { fromKilograms } from '../../utils/weight-units';
import { tapProduct } from '../cart/sell-product';
import { CloseIcon } from '../shell/icons';
import { Navigator } from '../shell/layers/navigator';
import { usePageShown } from '../shell/layers/page-shown';
import styles from './live-results.module.css';

async function take(service: SaleService, product: Product): Promise<void> {
  shared(Placement).choose(product);
  await tapProduct(service, product);
}

const placeOf = (service: SaleService): RecognitionPlace => ({
  triggerWeight: () => setting('ai_trigger_weight'),
  isPaused: () => service.isPaying,
  isCovered: () => shared(Navigator).top?.kind === 'dialog',
  takesAfter: () => (setting('ai_auto_add_to_cart') ? setting('ai_auto_add_delay') : null),
  take(candidate) {
    const product = recognisedProduct(candidate);
    if (product) void take(service, product);
  },
});

/** What may lie on the scale, to be tapped. What is not known is learned when the cashier taps the goods themselves. */
export const LiveResults = observer(function LiveResults({ service }: { service: SaleService }) {
  usePageShown(() => shared(Placement).use(placeOf(service)));
  const { state, results, dismiss } = shared(Placement);
  if (state !== 'found') return null;
  const products = results.flatMap((candidate) => recognisedProduct(candidate) ?? []);
  return (
    <aside className={styles.results} aria-label={S('recognition.on_the_scale')}>
      {products.map((product) => (
        <Candidate key={product.id} product={product} onTake={() => void take(service, product)} />
      ))}
      {!products.length && <p>{S(setting('ai_auto_learn') ? 'recognition.unknown' : 'recognition.not_recognised')}</p>}
      <button type="button" className={styles.close} aria-label={S('common.close')} onClick={dismiss}>
        <CloseIcon size={24} />
      </button>
    </aside>
  );
});

const Candidate = observer(function Candidate({ product, onTake }: { product: Product; onTake: () => void }) {
  const { name, price, unit } = product;
  const quantity = isWeighedProduct(product) ? fromKilograms(shared(TillScale).weight, unit) : null;
  const cents = quantity === null ? Money.yuanToCents(price) : Money.weightSubtotalCents(price, quantity);
  return (
    <button type="button" className={styles.candidate} onClick={onTake}>
      <b>{name}</b>
      <span>{S('cashier.found_price', { price: Money.format(price), unit: unit ?? '' })}</span>
      <strong>{Money.display(cents)}</strong>
    </button>
  );
});
