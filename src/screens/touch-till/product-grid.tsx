/*
 * A virtualized grid draws the products of the state as rows of cards, sized so that the
 * configured number of rows fills the measured height. Tapping a card passes its product to
 * tapProduct. The quantity in the cart is watched by a small badge within each card, which keeps a
 * change in the sale from redrawing the grid.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { computed } from 'mobx';
import { observer } from 'mobx-react-lite';
import { memo, useLayoutEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { isWeighedProduct } from '../../services/cart/add-product';
import { SaleService } from '../../services/cart/sale-service';
import { SettingsService } from '../../services/shell/settings-service';
import { Responsive } from '../../theme/responsive';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { SmartImage } from '../../widgets/pictures/smart-image';
import { BoxIcon } from '../../widgets/shell/icons';
import styles from './product-grid.module.css';
import { tapProduct } from './sell-product';
import type { TouchTillState } from './touch-till-state';

const lowestCard = 100;
/** The cards of a shop with 50,000 products: only the rows on screen exist. */
export const ProductGrid = observer(function ProductGrid({ state }: { state: TouchTillState }) {
  const view = useRef<HTMLDivElement>(null);
  const height = useHeight(view);
  const { products } = state;
  const { productGridColumns: columns, productGridRows: rows, showProductImages, productCardFontSize } = shared(SettingsService);
  const gap = Responsive.isCompact ? 6 : 8;
  // The gaps above, between and below the rows come off first. With a height of 600, 4 rows and a
  // gap of 8, a card gets (600 - 40) / 4 = 140. With 6 rows it would be about 91, so the lower
  // limit of 100 applies and the grid scrolls.
  const cardHeight = Math.max(lowestCard, (height - gap * (rows + 1)) / rows);
  // The virtualizer counts rows, not products: 10 products in 4 columns make 3 rows, the last one
  // half filled. Each size includes the gap below the card, and so must agree with the height
  // drawn.
  const virtual = useVirtualizer({ count: Math.ceil(products.length / columns), getScrollElement: () => view.current, estimateSize: () => cardHeight + gap, overscan: 3, paddingStart: gap, paddingEnd: gap });
  // The virtualizer keeps the sizes it has worked out, so a new card height needs a fresh measure.
  // Doing it in a layout effect avoids painting rows at their old positions.
  useLayoutEffect(() => void virtual.measure(), [virtual, cardHeight]);
  // Another category starts at the top, not where the former one was scrolled to.
  useLayoutEffect(() => void view.current?.scrollTo(0, 0), [state.categoryId]);

  // Before loading is done an empty list proves nothing, so the message waits for isLoaded.
  if (state.isLoaded && !products.length) {
    return (
      <div className={styles.empty}>
        <BoxIcon size={64} />
        {S('product.no_products')}
      </div>
    );
  }
  // The inner box has the height of all rows, which gives the scrollbar its true length, while the
  // few rows that exist are moved to their start. Row 2 of 4 columns takes products 8 to 11.
  return (
    <div ref={view} className={styles.view} style={{ '--card-type': `${productCardFontSize / 16}rem` } as object}>
      <div style={{ height: virtual.getTotalSize() }}>
        {virtual.getVirtualItems().map(({ index, start }) => (
          <div key={index} className={styles.row} style={{ transform: `translateY(${start}px)`, height: cardHeight, gap, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
            {products.slice(index * columns, (index + 1) * columns).map((product) => (
              <ProductCard key={product.id} product={product} withPicture={showProductImages} />
            ))}
          </div>
        ))}
      </div>
    </div>
  );
});

/**
 * A product can stand on several lines of the sale, so their quantities are added up.
 */
const soldOf = (id: number | null): number => shared(SaleService).sale.lines.reduce((sum, { product, quantity }) => (product.id === id ? sum + quantity : sum), 0);

/** How much of a product is in the cart. It is drawn anew for that product only: a scan has no time for the whole grid. */
const SoldBadge = observer(function SoldBadge({ id, weighed }: { id: number | null; weighed: boolean }) {
  // The computed value is made once for each badge and keeps the first id. That holds because
  // cards are keyed by product id. Other lines may change, but the badge is redrawn only when its
  // own sum does.
  const [quantity] = useState(() => computed(() => soldOf(id)));
  const sold = quantity.get();
  // Weighed goods show two decimals, 0.5 as 0.50, and others a whole number. At zero the result is
  // false, which React does not draw.
  return sold > 0 && <span className={styles.sold}>{weighed ? sold.toFixed(2) : Math.trunc(sold)}</span>;
});

interface ProductCardProps {
  product: Product;
  withPicture: boolean;
}

/**
 * memo compares the props by identity, so a card is drawn again when it gets another product
 * object or pictures are switched.
 */
const ProductCard = memo(function ProductCard({ product, withPicture }: ProductCardProps) {
  const { name, price, memberPrice, unit } = product;
  const weighed = isWeighedProduct(product);
  // A member price shows only if it is above zero and below the normal one: 8 against 10 does, 0
  // or 10 does not.
  const forMembers = memberPrice !== null && memberPrice > 0 && memberPrice < price && <span className={styles.memberPrice}>会员 ￥{Money.format(memberPrice)}</span>;
  return (
    <button type="button" className={withPicture && product.image ? styles.pictured : styles.card} data-product={product.id} onClick={() => void tapProduct(product)}>
      {withPicture && product.image && <SmartImage image={product.image} errorView={null} />}
      {weighed && <span className={styles.weighed}>{S('cashier.weigh_badge')}</span>}
      <SoldBadge id={product.id} weighed={weighed} />
      <span className={styles.foot}>
        <span className={styles.name}>{name}</span>
        <span className={styles.prices}>
          <span className={styles.price}>
            ￥{Money.format(price)}
            <small>/{unit ?? '个'}</small>
          </span>
          {forMembers}
        </span>
      </span>
    </button>
  );
});

function useHeight(view: React.RefObject<HTMLDivElement | null>): number {
  // 600 serves for the first render, until the observer reports the real height.
  const [height, setHeight] = useState(600);
  useLayoutEffect(() => {
    if (!view.current) return;
    const watch = new ResizeObserver(([entry]) => setHeight(entry!.contentRect.height));
    watch.observe(view.current);
    return () => watch.disconnect();
  }, [view]);
  return height;
}
