import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { SaleService } from '../../../services/cart/sale-service';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { ProductService } from '../../../services/products/product-service';
import { searchAndRankProducts } from '../../../services/products/search/product-search-ranker';
import { TillScale } from '../../../services/scales/till-scale';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { fromKilograms } from '../../../utils/weight-units';
import { ProductPriceModifyDialog } from '../../../widgets/cart/dialogs/product-price-modify-dialog';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { useLongPress } from '../../../widgets/kit/long-press';
import { SmartImage } from '../../../widgets/pictures/smart-image';
import { CloseIcon, SearchIcon } from '../../../widgets/shell/icons';
import { useKeys } from '../../../widgets/shell/keys/keyboard';
import { ask } from '../../../widgets/shell/layers/navigator';
import styles from './product-search.module.css';
import { mayEditProducts, tapProduct } from '../../../widgets/cart/sell-product';

const rows = ['1234567890', 'QWERTYUIOP', 'ASDFGHJKL-', 'ZXCVBNM,./'];
const onPage = 6;
const searchAfter = 150;

/** Goods by weight first, then those by the piece. */
const groupOf = ({ isWeighed, unit }: Product): number => (isWeighed === 1 ? 0 : unit === '斤' || unit === '个' ? 1 : 2);

/** Finds goods by name, first letters, barcode or scale number, over the product section. */
export const ProductSearch = observer(function ProductSearch({ onClose }: { onClose: () => void }) {
  const [text, setText] = useState('');
  const [results, setResults] = useState<readonly Product[]>([]);
  const [page, setPage] = useState(0);
  const { products } = shared(ProductCatalogue);
  const searched = useRef('');

  useEffect(() => {
    const timer = setTimeout(() => {
      // Every sale changes the goods: whoever turns pages stays where they are.
      if (text !== searched.current) setPage(0);
      searched.current = text;
      setResults(text.trim() ? searchAndRankProducts(products, text.trim(), groupOf) : []);
    }, searchAfter);
    return () => clearTimeout(timer);
  }, [text, products]);
  useKeys(({ key, ctrlKey, altKey, metaKey }) => {
    if (ctrlKey || altKey || metaKey) return false;
    if (key === 'Escape') onClose();
    else if (key === 'Backspace') setText((before) => before.slice(0, -1));
    else if (key.length === 1) setText((before) => before + key);
    else return key === 'Enter';
    return true;
  });

  const take = (product: Product) => {
    void tapProduct(shared(SaleService), product);
    onClose();
  };
  const pages = Math.ceil(results.length / onPage);
  const shown = Math.min(page, Math.max(pages - 1, 0));
  return (
    <section className={styles.search}>
      <header>
        <SearchIcon size={24} />
        <h2>{S('cashier.product_search')}</h2>
        <button type="button" aria-label={S('common.close')} onClick={onClose}>
          <CloseIcon size={28} />
        </button>
      </header>
      <div className={styles.results}>
        {results.slice(shown * onPage, (shown + 1) * onPage).map((product) => (
          <ResultCard key={product.id} product={product} onTake={() => take(product)} />
        ))}
      </div>
      <div className={styles.entry}>
        <output data-empty={!text || undefined}>{text || S('cashier.search_input_hint')}</output>
        <button type="button" disabled={shown === 0} onClick={() => setPage(shown - 1)}>
          {S('cashier.prev_page')}
        </button>
        <button type="button" disabled={shown >= pages - 1} onClick={() => setPage(shown + 1)}>
          {S('cashier.next_page')}
        </button>
      </div>
      <div className={styles.keyboard}>
        <div className={styles.letters}>
          {[...rows.join('')].map((key) => (
            <button type="button" key={key} onClick={() => setText(text + key)}>
              {key}
            </button>
          ))}
        </div>
        <button type="button" className={styles.correct} onClick={() => setText(text.slice(0, -1))}>
          {S('common.delete')}
        </button>
        <button type="button" className={styles.correct} onClick={() => setText('')}>
          {S('common.clear')}
        </button>
      </div>
    </section>
  );
});

const ResultCard = observer(function ResultCard({ product, onTake }: { product: Product; onTake: () => void }) {
  const { name, barcode, price, image } = product;
  const weighed = product.isWeighed === 1;
  const unit = product.unit ?? (weighed ? 'kg' : '个');
  const weight = weighed ? fromKilograms(shared(TillScale).weight, unit) : 1;
  const changePrice = async () => {
    if (!mayEditProducts()) return;
    const next = await ask(ProductPriceModifyDialog, { name, price });
    if (!next || next === price) return;
    const { success } = await shared(ProductService).updatePrice(product.id!, next);
    if (success) tillMessages.center(S('cashier.price_updated', { name, price: Money.format(next) }), 'green');
    else tillMessages.center(S('cashier.price_update_failed'), 'red');
  };
  const presses = useLongPress(onTake, () => void changePrice());
  return (
    <div className={styles.card}>
      <button type="button" className={styles.take} {...presses}>
        <b>{name}</b>
        <span>{S('cashier.found_barcode', { code: barcode || S('cashier.last_order.none') })}</span>
        <span>{S('cashier.found_price', { price: Money.format(price), unit })}</span>
        <span>{weighed ? S('cashier.found_weight', { weight: weight.toFixed(3), unit }) : S('cashier.found_count', { unit })}</span>
        <span>
          {S('cashier.found_total')} <strong>{Money.display(weighed ? Money.weightSubtotalCents(price, weight) : Money.yuanToCents(price))}</strong>
        </span>
      </button>
      <div className={styles.picture}>
        {image && <SmartImage image={image} errorView={null} />}
        <button type="button" onClick={() => void changePrice()}>
          {S('cashier.found_more')}
        </button>
      </div>
    </div>
  );
});
