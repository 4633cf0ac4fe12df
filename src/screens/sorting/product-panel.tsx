import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { isWeighedProduct } from '../../services/cart/add-product';
import { listPriceOf } from '../../services/cart/till-rules';
import { isProductOf, quantityText } from '../../services/sorting/order-lines';
import { Placement } from '../../services/recognition/placement';
import type { SortingRun } from '../../services/sorting/sorting-run';
import { TtsService } from '../../services/voice/tts-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { Notice } from '../../widgets/kit/notice';
import { SmartImage } from '../../widgets/pictures/smart-image';
import { BoxIcon, ScaleIcon } from '../../widgets/shell/icons';
import { CenteredToast } from '../../widgets/shell/messages/centered-toast';
import { Categories, Letters, SearchBar } from '../../widgets/wholesale/goods/find-goods';
import { ScaleBar } from '../../widgets/wholesale/goods/scale-bar';
import styles from './product-panel.module.css';
import type { SortingState } from './sorting-state';

/** What lies on the scale, and the goods: a tap on them picks their line. */
export const ProductPanel = observer(function ProductPanel({ state }: { state: SortingState }) {
  const { goods, run, isSmart } = state;
  const { line } = run;
  const isListed = !isSmart || goods.search !== '';
  return (
    <section>
      <ScaleBar />
      {line && <p className={styles.needed}>{S('sorting.needed_now', { name: line.productName, quantity: quantityText(line, line.quantity) })}</p>}
      <Categories goods={goods} />
      {isListed ? (
        <Goods state={state} />
      ) : (
        <div className={styles.nothing}>
          <Notice icon={<ScaleIcon size={56} />} title={S('sorting.put_goods')}>
            {run.isGuided && S('sorting.recognised_soon')}
          </Notice>
        </div>
      )}
      <SearchBar goods={goods} isListed={isListed} />
      <Letters goods={goods} />
    </section>
  );
});

const Goods = observer(function Goods({ state }: { state: SortingState }) {
  const { shown, columns } = state.goods;
  if (!shown.length) {
    return (
      <div className={styles.nothing}>
        <Notice icon={<BoxIcon size={56} />} title={S('product.no_products')} />
      </div>
    );
  }
  return (
    <div className={styles.goods} style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
      {shown.map((product) => (
        <ProductCard key={product.id} product={product} state={state} />
      ))}
    </div>
  );
});

const ProductCard = observer(function ProductCard({ product, state: { run, isSmart } }: { product: Product; state: SortingState }) {
  const isNeeded = run.line !== null && isProductOf(run.line, product);
  const tap = () => (isSmart ? teach(run, product) : run.chooseProduct(product));
  return (
    <button type="button" className={styles.card} data-needed={isNeeded || undefined} onClick={tap}>
      <span className={styles.picture}>
        <SmartImage image={product.image} />
      </span>
      {isWeighedProduct(product) && <em>{S('cashier.weigh_badge')}</em>}
      {isNeeded && <strong>{S('sorting.needed_badge')}</strong>}
      <b>{product.name}</b>
      <bdi>
        ¥{Money.format(listPriceOf('wholesale', product))}/{product.unit || '斤'}
      </bdi>
    </button>
  );
});

/** Where the goods are recognised, a tap on what was searched for shows the recogniser what lies on the scale. */
function teach(run: SortingRun, product: Product): void {
  const placement = shared(Placement);
  if (placement.isSeeing) {
    placement.choose(product);
    return run.recognise([product]);
  }
  void shared(TtsService).speak('AI服务未初始化');
  CenteredToast.warning(S('sorting.learning_not_ready'));
}
