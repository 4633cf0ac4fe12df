import { observer } from 'mobx-react-lite';
import { memo, type ReactNode, useRef } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { isWeighedProduct } from '../../../services/cart/add-product';
import type { SaleService } from '../../../services/cart/sale-service';
import { listPriceOf } from '../../../services/cart/till-rules';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { TillScale } from '../../../services/scales/till-scale';
import { SettingsService } from '../../../services/shell/settings-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { fromKilograms } from '../../../utils/weight-units';
import { AppsIcon } from '../../../widgets/cart/cart-icons';
import { CategoryDialog } from '../../../widgets/cart/dialogs/category-dialog';
import { sellTemporaryItem } from '../../../widgets/cart/sell-product';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { LiveResults } from '../../../widgets/recognition/live-results';
import { Wheel } from '../../../widgets/kit/wheel';
import { SmartImage } from '../../../widgets/pictures/smart-image';
import { BoxIcon, CloseIcon, SearchIcon } from '../../../widgets/shell/icons';
import { ask } from '../../../widgets/shell/layers/navigator';
import { changeProductPrice } from './change-product-price';
import type { GoodsState } from './goods-state';
import type { HomeState } from './home-state';
import styles from './product-panel.module.css';
import { sellTapped } from './sell-tapped';
import { speak } from './voice';

/** What lies on the scale, and the goods to tap. */
export const ProductPanel = observer(function ProductPanel({ state: { goods, service } }: { state: HomeState }) {
  return (
    <section className={styles.panel}>
      <Weight />
      <Categories goods={goods} />
      <Grid goods={goods} service={service} />
      <LiveResults service={service} sell={sellTapped} />
      <SearchBar goods={goods}>
        <button type="button" className={styles.temporary} onClick={() => void sellTemporaryItem(service)}>
          {S('cashier.temp_product_name')}
        </button>
      </SearchBar>
      <Letters goods={goods} />
    </section>
  );
});

/** Alone, since it changes many times a second. */
export const Weight = observer(function Weight() {
  const { showsJin } = shared(SettingsService);
  const { weight, isConnected, zero, tare } = shared(TillScale);
  const takeOff = async () => {
    const fault = !isConnected ? (['通讯秤未连接', 'wholesale.no_scale'] as const) : (await tare()) ? null : (['去皮失败', 'wholesale.not_tared'] as const);
    if (!fault) return;
    speak(fault[0]);
    tillMessages.center(S(fault[1]), 'orange');
  };
  return (
    <div className={styles.scale}>
      <output data-connected={isConnected || undefined}>
        {fromKilograms(weight, showsJin ? '斤' : 'kg').toFixed(3)} <small>{showsJin ? S('common.jin') : 'kg'}</small>
      </output>
      <button type="button" className={styles.tare} onClick={() => void takeOff()}>
        {S('cashier.tare')}
      </button>
      <button type="button" className={styles.zero} onClick={() => void zero()}>
        {S('cashier.zero')}
      </button>
    </div>
  );
});

export const Categories = observer(function Categories({ goods }: { goods: GoodsState }) {
  const { categories, categoryId } = goods;
  const choose = (id: number | null, name: string) => {
    goods.choose(id);
    speak(`切换到${name}`);
  };
  const chip = (id: number | null, name: string) => (
    <button type="button" key={id} aria-pressed={id === categoryId} onClick={() => choose(id, name)}>
      {name}
    </button>
  );
  const chooseFromAll = async () => {
    const chosen = await ask(CategoryDialog, { categories, categoryId });
    if (chosen) choose(chosen.id, chosen.name);
  };
  return (
    <nav className={styles.categories}>
      <div>
        {chip(null, S('cashier.all'))}
        {categories.map(({ id, name }) => chip(id, name))}
      </div>
      <button type="button" title={S('cashier.view_all_categories')} onClick={() => void chooseFromAll()}>
        <AppsIcon size={26} />
      </button>
    </nav>
  );
});

const Grid = observer(function Grid({ goods, service }: { goods: GoodsState; service: SaleService }) {
  const { shown, columns, pageSize } = goods;
  const places = Array.from({ length: pageSize }, (_, place) => place);
  if (!shown.length) {
    return (
      <p className={styles.empty}>
        {shared(ProductCatalogue).isRead ? <BoxIcon size={56} /> : <Wheel size={40} />}
        {shared(ProductCatalogue).isRead && S('product.no_products')}
      </p>
    );
  }
  return (
    <div className={styles.grid} style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
      {places.map((place) => {
        // A new page gives the cards other goods: to make new ones costs a cheap terminal too much.
        const product = shown[place];
        return product && <ProductCard key={place} service={service} product={product} />;
      })}
    </div>
  );
});

const ProductCard = memo(function ProductCard({ service, product }: { service: SaleService; product: Product }) {
  const pressed = useRef<Product | null>(null);
  const tap = () => {
    // The goods can have changed under the finger.
    const isMeant = !pressed.current || pressed.current.id === product.id;
    pressed.current = null;
    if (isMeant) sellTapped(service, product);
  };
  const { name, image, unit } = product;
  return (
    <div className={styles.card}>
      <button type="button" className={styles.take} data-product={product.id} onPointerDown={() => (pressed.current = product)} onClick={tap}>
        <span className={styles.picture}>
          <SmartImage image={image} />
        </span>
        {isWeighedProduct(product) && <em>{S('cashier.weigh_badge')}</em>}
        <b>{name}</b>
        <span className={styles.price}>
          <small>{S('cashier.unit_price')}: </small>
          <bdi dir="ltr">{`¥${Money.format(listPriceOf('wholesale', product))}/${unit || '斤'}`}</bdi>
        </span>
      </button>
      <button type="button" className={styles.more} onClick={() => void changeProductPrice(service, product)}>
        {S('cashier.found_more')}
      </button>
    </div>
  );
});

/** `isListed`: whether the goods are in sight, to be paged. */
export const SearchBar = observer(function SearchBar({ goods, isListed = true, children }: { goods: GoodsState; isListed?: boolean; children?: ReactNode }) {
  const { search, turnTo, searchFor } = goods;
  const [page, pages] = isListed ? [goods.page, goods.pages] : [0, 1];
  return (
    <div className={styles.search}>
      {children}
      <output data-typed={!!search || undefined}>
        <SearchIcon size={20} />
        <span>{search || S('wholesale.search_hint')}</span>
        {search && (
          <button type="button" aria-label={S('common.clear')} onClick={() => searchFor('')}>
            <CloseIcon size={20} />
          </button>
        )}
      </output>
      <button type="button" disabled={page === 0} onClick={() => turnTo(page - 1)}>
        {S('common.previous_page')}
      </button>
      <span>
        {page + 1}/{pages}
      </span>
      <button type="button" disabled={page >= pages - 1} onClick={() => turnTo(page + 1)}>
        {S('common.next_page')}
      </button>
    </div>
  );
});

const rows = ['1234567890', 'QWERTYUIOP', 'ASDFGHJKL←', 'ZXCVBNM'] as const;

/** Types into the search, without a keyboard that would cover the goods. */
export function Letters({ goods, onPress }: { goods: GoodsState; /** Before the key does anything. */ onPress?: (key: string) => void }) {
  const press = (key: string) => {
    onPress?.(key);
    goods.searchFor(key === '←' ? goods.search.slice(0, -1) : goods.search + key);
  };
  return (
    <div className={styles.letters}>
      {[...rows.join('')].map((key) => (
        <button type="button" key={key} data-corrects={key === '←' || undefined} onClick={() => press(key)}>
          {key}
        </button>
      ))}
      <button type="button" data-corrects data-wide onClick={() => (onPress?.('清空'), goods.searchFor(''))}>
        {S('common.clear')}
      </button>
    </div>
  );
}
