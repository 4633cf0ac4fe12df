/*
 * Shows cards for the goods recognised on the scale, or for the matches of a search as soon as one
 * is typed. Both kinds go through the same cards: a tap hands the product to the till, and the
 * second button opens its menu. With nothing to show, a notice takes the place of the cards.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { listPriceOf } from '../../../services/cart/till-rules';
import { Placement } from '../../../services/recognition/placement';
import { recognisedProducts } from '../../../services/recognition/recognised-product';
import { shared } from '../../../utils/registry';
import { Notice } from '../../../widgets/kit/notice';
import { GoodsCard } from '../../../widgets/recognition/goods-card';
import { openProductMenu } from '../../../widgets/recognition/product-menu';
import type { RecognisingTill } from '../../../widgets/recognition/recognising-till';
import { SearchIcon } from '../../../widgets/shell/icons';
import type { GoodsState } from '../../../widgets/wholesale/goods/goods-state';
import styles from './product-panel.module.css';

/**
 * Limits only what was recognised; the matches of a search are not cut here.
 */
const mostCandidates = 4;

/** What lies on the scale, or what was searched for instead: it takes the place of the goods until it is taken off. */
export const RecognisedGoods = observer(function RecognisedGoods({ till, goods }: { till: RecognisingTill; goods: GoodsState }) {
  const { search, shown } = goods;
  // Cut from the front, so the order of the results decides: of six, the first four are offered.
  const candidates = recognisedProducts(shared(Placement).results).slice(0, mostCandidates);
  const products = search ? shown : candidates.map(({ product }) => product);
  if (!products.length) {
    return (
      <div className={styles.empty}>
        <Notice icon={<SearchIcon size={56} />} title={S(search ? 'wholesale.no_match' : 'wholesale.not_recognised')}>
          {!search && S('wholesale.search_instead')}
        </Notice>
      </div>
    );
  }
  // Recognised goods stand in two columns, which makes at most two rows; a search keeps the
  // columns of its list.
  return (
    <div className={styles.grid} style={{ gridTemplateColumns: `repeat(${search ? goods.columns : 2}, minmax(0, 1fr))` }}>
      {products.map((product) => (
        <GoodsCard key={product.id} product={product} price={listPriceOf('wholesale', product)} onTake={() => till.take(product)} onMore={() => void openProductMenu(till.service, product)} />
      ))}
    </div>
  );
});
