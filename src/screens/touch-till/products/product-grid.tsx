import { compareStructural, computed, type IComputedValue } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type UIEvent, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { isWeighedProduct } from '../../../services/cart/add-product';
import { termsOf } from '../../../services/cart/price-lines';
import { SaleService } from '../../../services/cart/sale-service';
import { soldUnit } from '../../../services/cart/sold-unit';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { type MemberTerms, unitPrice } from '../../../services/products/unit-price';
import { SettingsService } from '../../../services/shell/settings-service';
import { Responsive } from '../../../theme/responsive';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { SmartImage } from '../../../widgets/pictures/smart-image';
import { useBoxSize } from '../../../widgets/kit/box-size';
import { useRowsInSight } from '../../../widgets/kit/rows-in-sight';
import { TapShield } from '../../../widgets/kit/tap-shield';
import { useStage } from '../../../widgets/kit/use-stage';
import { Wheel } from '../../../widgets/kit/wheel';
import { BoxIcon } from '../../../widgets/shell/icons';
import styles from './product-grid.module.css';
import { tapProduct } from '../../../widgets/cart/sell-product';
import type { TouchTillState } from '../touch-till-state';

/** A name, its price and that of members one below the other, at the usual size of type; larger type takes more. */
const lowestCard = { height: 112, type: 16 };
/** So much higher is a card with two lines of a name. */
const secondLine = 1.25;
/** More beside each other, or larger type, would cut the prices off on a phone. */
const phone = { columns: 3, type: 14 };
/** Rows beyond the edge, to be scrolled to. */
const rowsAhead = 2;

/** The cards of a shop with 50,000 products: only the rows on screen exist. */
export const ProductGrid = observer(function ProductGrid({ state }: { state: TouchTillState }) {
  const view = useRef<HTMLDivElement>(null);
  const isScrolled = useRef(false);
  const { height } = useBoxSize(view);
  const { products, categoryId } = state;
  const { isRead, products: all } = shared(ProductCatalogue);
  const terms = useMemo(termsNow, []).get();
  const { productGridColumns, productGridRows: rows, showProductImages, productCardFontSize } = shared(SettingsService);
  const isPhone = Responsive.isHandheld;
  const columns = isPhone ? Math.min(productGridColumns, phone.columns) : productGridColumns;
  const type = isPhone ? Math.min(productCardFontSize, phone.type) : productCardFontSize;
  const gap = Responsive.isCompact ? 6 : 8;
  const lowest = lowestCard.height * Math.max(1, type / lowestCard.type);
  const cardHeight = Math.max(lowest, (height - gap * (rows + 1)) / rows);
  const rowHeight = cardHeight + gap;
  const count = Math.ceil(products.length / columns);
  const { first, last, onScroll } = useRowsInSight(view, { length: count }, rowHeight);
  const from = Math.max(first - rowsAhead, 0);

  // The upper half, the lower half, what can be scrolled to: until its frame comes, a row shows what it did before.
  const stage = useStage(2, categoryId);
  const former = useRef<readonly Product[]>([]);
  useEffect(() => void (stage === 2 && (former.current = products)), [stage, products]);
  const shownIn = (row: number): readonly Product[] => (stage >= Math.min(Math.floor((2 * (row - from)) / rows), 2) ? products : former.current);

  useLayoutEffect(() => {
    // To ask where it stands would lay the page out.
    if (isScrolled.current) view.current!.scrollTop = 0;
    isScrolled.current = false;
  }, [categoryId]);

  // A row that leaves at one end comes back at the other, and its cards take other goods: to make new ones costs a cheap terminal too much.
  const pool = rows + 2 * rowsAhead + 2;
  const places = Array.from({ length: columns }, (_, place) => place);
  const rowsShown = Array.from({ length: Math.min(last + rowsAhead, count - 1) - from + 1 }, (_, place) => from + place);
  const scroll = (event: UIEvent<HTMLElement>): void => {
    isScrolled.current = true;
    onScroll(event);
  };
  return (
    <div ref={view} className={styles.view} data-low={cardHeight < lowest * secondLine || undefined} style={{ '--card-type': `${type / 16}rem` } as object} onScroll={scroll}>
      {!products.length && !isRead && (
        <div className={styles.empty}>
          <Wheel size={40} />
        </div>
      )}
      {!products.length && isRead && (
        <div className={styles.empty}>
          <BoxIcon size={64} />
          {S('product.no_products')}
        </div>
      )}
      <div style={{ height: count && count * rowHeight + gap }}>
        {rowsShown.map((row) => (
          <div key={row % pool} className={styles.row} style={{ transform: `translateY(${gap + row * rowHeight}px)`, height: cardHeight, gap, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
            {places.map((place) => {
              const product = shownIn(row)[row * columns + place];
              return product && <ProductCard key={place} product={product} terms={terms} withPicture={showProductImages} />;
            })}
          </div>
        ))}
        {/* Some have come or gone, and the others have moved. */}
        <TapShield of={all.length} />
      </div>
    </div>
  );
});

const soldOf = (id: number | null): number => shared(SaleService).sale.lines.reduce((sum, { product, quantity }) => (product.id === id ? sum + quantity : sum), 0);

/** How much of a product is in the cart. It is drawn anew for that product only: a scan has no time for the whole grid. */
const SoldBadge = observer(function SoldBadge({ id, weighed }: { id: number | null; weighed: boolean }) {
  const quantity = useMemo(() => computed(() => soldOf(id)), [id]);
  const sold = quantity.get();
  return sold > 0 && <span className={styles.sold}>{weighed ? sold.toFixed(2) : Math.trunc(sold)}</span>;
});

/** What the shelf says to everybody, until a member is on the sale. */
const anyMember: MemberTerms = { discountRate: null, memberPrices: true };

/** The same object while the terms stay: only another member draws the grid anew. */
const termsNow = (): IComputedValue<MemberTerms | null> => computed(() => termsOf(shared(SaleService).sale), { equals: compareStructural });

interface ProductCardProps {
  product: Product;
  /** Those of the member on the sale. */
  terms: MemberTerms | null;
  withPicture: boolean;
}

/** Each text is one piece: a piece costs its time, and a change of category brings sixteen cards. */
const ProductCard = observer(function ProductCard({ product, terms, withPicture }: ProductCardProps) {
  const { name, price } = product;
  const pressed = useRef<Product | null>(null);
  const tap = () => {
    // The goods can have changed under the finger.
    const isMeant = !pressed.current || pressed.current.id === product.id;
    pressed.current = null;
    if (isMeant) void tapProduct(shared(SaleService), product);
  };
  const weighed = isWeighedProduct(product);
  const memberPrice = unitPrice(product, terms ?? anyMember);
  const forMembers = memberPrice < price && <span className={styles.memberPrice}>{S('cashier.member_tile', { price: Money.format(memberPrice) })}</span>;
  return (
    <button type="button" className={withPicture && product.image ? styles.pictured : styles.card} data-product={product.id} onPointerDown={() => (pressed.current = product)} onClick={tap}>
      {withPicture && product.image && <SmartImage image={product.image} errorView={<i className={styles.noPicture} />} />}
      {weighed && <span className={styles.weighed}>{S('cashier.weigh_badge')}</span>}
      <SoldBadge id={product.id} weighed={weighed} />
      <span className={styles.foot}>
        <span className={styles.name} data-goods-name>{name}</span>
        <span className={styles.prices}>
          <span className={styles.price}>
            {`¥${Money.format(price)}`}
            <small>{`/${soldUnit(product)}`}</small>
          </span>
          {forMembers}
        </span>
      </span>
    </button>
  );
});
