/*
 * Shows a product search whose results can be sold or repriced. Key presses reach the shared
 * GoodsSearch through a SearchKeys object, and the cards are drawn from what that search currently
 * shows. A tapped card goes to the recognising till, while a code found among the key presses goes
 * to the caller's sellCode. The open state belongs to the caller, which is told through onClose.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { SaleService } from '../../../services/cart/sale-service';
import { shared } from '../../../utils/registry';
import { changeListPrice } from '../../../widgets/cart/change-list-price';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { IconButton } from '../../../widgets/kit/icon-button';
import { GoodsCard } from '../../../widgets/recognition/goods-card';
import type { GoodsSearch } from '../../../widgets/recognition/goods-search';
import type { RecognisingTill } from '../../../widgets/recognition/recognising-till';
import { FoundGoods, SearchFrame } from '../../../widgets/recognition/search-frame';
import { SearchKeys } from '../../../widgets/recognition/search-keys';
import { CloseIcon, SearchIcon } from '../../../widgets/shell/icons';
import { useKeys } from '../../../widgets/shell/keys/keyboard';
import styles from './product-search.module.css';

/** Finds goods by name, first letters, barcode or scale number, over the product section. */
export const ProductSearch = observer(function ProductSearch({ till, search, sellCode, onClose }: { till: RecognisingTill; search: GoodsSearch; sellCode: (code: string) => void; onClose: () => void }) {
  // The initialiser runs once per mount, so key handling keeps its state from one render to the
  // next. A different search passed in later would not reach it.
  const [keys] = useState(() => new SearchKeys(search));
  const takeCode = (code: string) => {
    till.endSearch();
    sellCode(code);
  };
  // Escape closes and answers true through the comma expression; for other keys the answer is that
  // of keys.press, which gets takeCode for a completed code.
  useKeys((event) => (event.key === 'Escape' ? (onClose(), true) : keys.press(event, takeCode)));
  const take = (product: Product) => {
    // Started before onClose, because closing may empty the search that the product was found in.
    // The result is not awaited.
    void till.takeSought(product);
    onClose();
  };
  return (
    <SearchFrame search={search} hint={S('cashier.search_input_hint')}>
      <header className={styles.header}>
        <SearchIcon size={24} />
        <h2>{S('cashier.product_search')}</h2>
        <IconButton aria-label={S('common.close')} onClick={onClose}>
          <CloseIcon size={28} />
        </IconButton>
      </header>
      <FoundGoods search={search}>
        {search.shown.map((product) => (
          <GoodsCard key={product.id} product={product} price={product.price} piece="个" onTake={() => take(product)} onMore={() => void changePrice(product)} />
        ))}
      </FoundGoods>
    </SearchFrame>
  );
});

/**
 * The outcome is told through the two callbacks, so the card's handler can drop the promise.
 */
const changePrice = (product: Product): Promise<void> =>
  changeListPrice(shared(SaleService), product, {
    // The price comes from the callback, since product may still hold the old one.
    changed: (price) => tillMessages.center(S('cashier.price_updated', { name: product.name, price }), 'green'),
    failed: () => tillMessages.center(S('cashier.price_update_failed'), 'red'),
  });
