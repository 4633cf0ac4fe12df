/*
 * Shows what the open line still needs and the goods that can be tapped for it. With isSmart off,
 * the product list is always there and a tap goes straight to run.chooseProduct. With it on, the
 * list appears only during a search; otherwise the results of the shared Placement are offered, or
 * a prompt to put goods on the scale. A tap then goes through teach, which gives the product to
 * Placement as well as to the run.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { isWeighedProduct } from '../../services/cart/add-product';
import { soldUnit } from '../../services/cart/sold-unit';
import { listPriceOf } from '../../services/cart/till-rules';
import { TillScale } from '../../services/scales/till-scale';
import { isProductOf, quantityText } from '../../services/sorting/order-lines';
import { Placement } from '../../services/recognition/placement';
import { recognisedProducts } from '../../services/recognition/recognised-product';
import type { AiRecognitionResult } from '../../services/recognition/recogniser';
import type { SortingRun } from '../../services/sorting/sorting-run';
import { TtsService } from '../../services/voice/tts-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { fromKilograms } from '../../utils/weight-units';
import { Notice } from '../../widgets/kit/notice';
import { SmartImage } from '../../widgets/pictures/smart-image';
import { BoxIcon, ScaleIcon, SearchIcon } from '../../widgets/shell/icons';
import { CenteredToast } from '../../widgets/shell/messages/centered-toast';
import { Categories, Letters, SearchBar } from '../../widgets/wholesale/goods/find-goods';
import { ScaleBar } from '../../widgets/wholesale/goods/scale-bar';
import styles from './product-panel.module.css';
import type { SortingState } from './sorting-state';

/** What lies on the scale, and the goods: a tap on them picks their line. */
export const ProductPanel = observer(function ProductPanel({ state }: { state: SortingState }) {
  const { goods, run, isSmart } = state;
  const { line } = run;
  // In smart mode the list lasts as long as the search text. SortingState empties that text once
  // the placement is no longer 'found', so the panel returns to recognition by itself.
  const isListed = !isSmart || goods.search !== '';
  // The same Placement that SortingState follows. Of the three views below exactly one is drawn:
  // the list, the recognised goods, or the prompt.
  const { state: pan, results } = shared(Placement);
  return (
    <section>
      <ScaleBar />
      {line && <p className={styles.needed}>{S('sorting.needed_now', { name: line.productName, quantity: quantityText(line, line.quantity) })}</p>}
      <Categories goods={goods} />
      {isListed && <Goods state={state} products={goods.shown} columns={goods.columns} />}
      {!isListed && pan === 'found' && <Recognised state={state} results={results} />}
      {!isListed && pan !== 'found' && (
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

/**
 * Fills two rows of the two columns used for recognised goods.
 */
const mostCandidates = 4;

/** Goods that are for no open line: whoever picks can say what they are instead. */
const Recognised = observer(function Recognised({ state, results }: { state: SortingState; results: readonly AiRecognitionResult[] }) {
  // Can come out empty although something was found on the pan; the notice then points to the
  // search. Of six products the first four are shown, in the order they come.
  const products = recognisedProducts(results).map(({ product }) => product);
  if (products.length) return <Goods state={state} products={products.slice(0, mostCandidates)} columns={2} />;
  return (
    <div className={styles.nothing}>
      <Notice icon={<SearchIcon size={56} />} title={S('wholesale.not_recognised')}>
        {S('wholesale.search_instead')}
      </Notice>
    </div>
  );
});

interface GoodsProps {
  state: SortingState;
  products: readonly Product[];
  columns: number;
}

/**
 * Serves both the searched list and the recognised goods, which differ only in the products and
 * the number of columns.
 */
const Goods = observer(function Goods({ state, products, columns }: GoodsProps) {
  // In smart mode an empty list can only come from a search, since Recognised passes on no empty
  // list; hence the other text.
  if (!products.length) {
    return (
      <div className={styles.nothing}>
        <Notice icon={<BoxIcon size={56} />} title={S(state.isSmart ? 'wholesale.no_match' : 'product.no_products')} />
      </div>
    );
  }
  // The minimum of 0 lets columns become narrower than their content, so a long name cannot push
  // the grid out of its width.
  return (
    <div className={styles.goods} style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
      {products.map((product) => (
        <ProductCard key={product.id} product={product} state={state} />
      ))}
    </div>
  );
});

const ProductCard = observer(function ProductCard({ product, state: { run, isSmart } }: { product: Product; state: SortingState }) {
  // Marks only goods of the line that is open now; without an open line nothing is marked.
  // Unmarked goods can be tapped all the same.
  const isNeeded = run.line !== null && isProductOf(run.line, product);
  const tap = () => void (isSmart ? teach(run, product) : run.chooseProduct(product));
  return (
    <button type="button" className={styles.card} data-needed={isNeeded || undefined} onClick={tap}>
      <span className={styles.picture}>
        <SmartImage image={product.image} />
      </span>
      {isWeighedProduct(product) && <em>{S('cashier.weigh_badge')}</em>}
      {isNeeded && <strong>{S('sorting.needed_badge')}</strong>}
      <b>{product.name}</b>
      <bdi>
        ¥{Money.format(listPriceOf('wholesale', product))}/{soldUnit(product)}
      </bdi>
      {isSmart && <OnScale product={product} />}
    </button>
  );
});

/** What there would be of the goods, and what that is worth. */
const OnScale = observer(function OnScale({ product }: { product: Product }) {
  const isWeighed = isWeighedProduct(product);
  // Kilograms turned into the unit of the product, with readings below zero counted as nothing.
  // Goods that are not weighed count as one piece, whatever the scale says.
  const quantity = isWeighed ? Math.max(0, fromKilograms(shared(TillScale).weight, product.unit)) : 1;
  const price = listPriceOf('wholesale', product);
  // Prices are in yuan, and both branches end in cents, which Money.display is given.
  const cents = isWeighed ? Money.weightSubtotalCents(price, quantity) : Money.yuanToCents(price);
  return (
    <>
      {isWeighed && <small>{S('sorting.weight', { quantity: `${quantity.toFixed(3)}${soldUnit(product)}` })}</small>}
      <small data-worth>{S('sorting.worth', { amount: Money.display(cents) })}</small>
    </>
  );
});

/** Where the goods are recognised, a tap on what was found or searched for shows the recogniser what lies on the scale. */
async function teach(run: SortingRun, product: Product): Promise<void> {
  const placement = shared(Placement);
  // Without a camera that sees the pan, the tap neither teaches nor picks; it only warns.
  if (!placement.isSeeing) return tell('AI服务未初始化', S('sorting.learning_not_ready'));
  const { name } = product;
  // Begun here but awaited last, and only for the toast, so the run hears of the product without
  // waiting for the learning to end.
  const learning = placement.teach(product);
  // Only a warning: learning goes on and the run is still told. With no order open there is
  // nothing to compare with, so nothing is said.
  if (run.order && !run.needs(product)) tell(`${name}不在此订单中`, S('sorting.not_in_order', { name }));
  // Takes the same way into the run as the camera's own results, as a list of one.
  run.recognise([product]);
  // Whoever picks goes on meanwhile.
  if (await learning) CenteredToast.success(S('sorting.learned', { name }));
  else CenteredToast.warning(S('sorting.not_learned', { name }));
}

/**
 * The two texts are separate because the speech is given in Chinese, while the message follows the
 * language of the screen. The toast does not wait for the speech.
 */
function tell(spoken: string, message: string): void {
  void shared(TtsService).speak(spoken);
  CenteredToast.warning(message);
}
