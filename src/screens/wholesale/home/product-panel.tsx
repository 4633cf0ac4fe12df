/*
 * Shows the goods side of the wholesale home: the scale, the categories, a search and either the
 * grid of goods or what was recognised on the scale. While the till is offering recognised goods,
 * the search bar and the letters work on a list of their own, so the page of the grid behind stays
 * as it was. Choosing a category dismisses the offer and pressing a letter takes nothing from it.
 * A tap on a card goes to the till, which decides how the product is sold.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { isWeighedProduct } from '../../../services/cart/add-product';
import { soldUnit } from '../../../services/cart/sold-unit';
import { listPriceOf } from '../../../services/cart/till-rules';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { Placement } from '../../../services/recognition/placement';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { sellTemporaryItem } from '../../../widgets/cart/sell-product';
import { openProductMenu } from '../../../widgets/recognition/product-menu';
import type { RecognisingTill } from '../../../widgets/recognition/recognising-till';
import { TapShield } from '../../../widgets/kit/tap-shield';
import { LastTapShield } from '../../../widgets/shell/layers/last-tap';
import { NoticePlace } from '../../../widgets/shell/messages/notice-place';
import { Wheel } from '../../../widgets/kit/wheel';
import { SmartImage } from '../../../widgets/pictures/smart-image';
import { BoxIcon } from '../../../widgets/shell/icons';
import { Categories, Letters, SearchBar } from '../../../widgets/wholesale/goods/find-goods';
import type { GoodsState } from '../../../widgets/wholesale/goods/goods-state';
import { ScaleBar } from '../../../widgets/wholesale/goods/scale-bar';
import type { HomeState } from './home-state';
import styles from './product-panel.module.css';
import { RecognisedGoods } from './recognised-goods';

/** What lies on the scale, and the goods to tap. */
export const ProductPanel = observer(function ProductPanel({ state: { goods, named, service, pan } }: { state: HomeState }) {
  const { takeNothing, dismiss } = shared(Placement);
  const { isOffering } = pan;
  // Search bar and letters must share one list, or letters pressed during an offer would filter
  // goods that are not on screen.
  const searched = isOffering ? named : goods;
  return (
    <section className={styles.panel}>
      <ScaleBar />
      <Categories goods={goods} onChoose={isOffering ? dismiss : undefined} />
      {isOffering ? <RecognisedGoods till={pan} goods={named} /> : <Grid goods={goods} till={pan} />}
      <SearchBar goods={searched} isListed={!isOffering || named.search !== ''}>
        <button type="button" className={styles.temporary} onClick={() => void sellTemporaryItem(service)}>
          {S('cashier.temp_product_name')}
        </button>
      </SearchBar>
      <Letters goods={searched} onPress={isOffering ? takeNothing : undefined} />
      <NoticePlace className={styles.notices} />
      <TapShield of={isOffering} />
      <LastTapShield of={isOffering} within={1000} />
    </section>
  );
});

const Grid = observer(function Grid({ goods, till }: { goods: GoodsState; till: RecognisingTill }) {
  const { shown, columns, pageSize } = goods;
  // One place for each card of a full page, even if fewer goods are shown. With a page size of 12
  // and 5 goods, places 5 to 11 find no product and render nothing.
  const places = Array.from({ length: pageSize }, (_, place) => place);
  // An empty list means two things: before the catalogue has been read a wheel turns, and
  // afterwards the message says that there are no products.
  if (!shown.length) {
    return (
      <p className={styles.empty}>
        {shared(ProductCatalogue).isRead ? <BoxIcon size={56} /> : <Wheel size={40} />}
        {shared(ProductCatalogue).isRead && S('product.no_products')}
      </p>
    );
  }
  // The minimum of 0 lets columns become narrower than their content, so a long name cannot push
  // the grid out of its width.
  return (
    <div className={styles.grid} style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
      {places.map((place) => {
        // A new page gives the cards other goods: to make new ones costs a cheap terminal too much.
        const product = shown[place];
        // The key is the place and not the product, so a card and its ref outlive a change of
        // page. ProductCard relies on its own check to notice that its product was exchanged.
        return product && <ProductCard key={place} till={till} product={product} />;
      })}
      {/* Some have come or gone, and the others have moved. */}
      <TapShield of={shared(ProductCatalogue).products.length} />
    </div>
  );
});

const ProductCard = observer(function ProductCard({ till, product }: { till: RecognisingTill; product: Product }) {
  // The product that was under the finger when the press began. It is a ref because remembering it
  // needs no new rendering.
  const pressed = useRef<Product | null>(null);
  const tap = () => {
    // The goods can have changed under the finger.
    const isMeant = !pressed.current || pressed.current.id === product.id;
    // Cleared for each click, so that a later one without a press is not measured against an old
    // product.
    pressed.current = null;
    if (isMeant) void till.takeSought(product);
  };
  const { name, image } = product;
  return (
    <div className={styles.card}>
      <button type="button" className={styles.take} data-product={product.id} onPointerDown={() => (pressed.current = product)} onClick={tap}>
        <span className={styles.picture}>
          <SmartImage image={image} />
        </span>
        {isWeighedProduct(product) && <em>{S('cashier.weigh_badge')}</em>}
        <b data-goods-name>{name}</b>
        <span className={styles.price}>
          <small>{S('cashier.unit_price')}: </small>
          <bdi dir="ltr">{`¥${Money.format(listPriceOf('wholesale', product))}/${soldUnit(product)}`}</bdi>
        </span>
      </button>
      <button type="button" className={styles.more} onClick={() => void openProductMenu(till.service, product)}>
        {S('cashier.found_more')}
      </button>
    </div>
  );
});
