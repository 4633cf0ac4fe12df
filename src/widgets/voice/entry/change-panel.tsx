/*
 * Shows what one spoken line would do to an existing product: set a new price or add to its stock,
 * depending on the mode of the entry. ChangePanel finds the product and works out the amount, then
 * shows the old and new figures, or the reason why there is none. Corrections, such as another
 * candidate or a typed price, go through entry.change, and the confirm button passes the line to
 * takeOne. The item's status decides what can still be altered: only a pending line can.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { soldUnit } from '../../../services/cart/sold-unit';
import { newGoods, newPrice, type VoiceProductItem } from '../../../services/voice/entry/spoken-items';
import type { VoiceProductEntry } from '../../../services/voice/entry/voice-product-entry';
import { roundStock } from '../../../services/sync/unsent-stock';
import { realText } from '../../../utils/real-text';
import { shared } from '../../../utils/registry';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { ProductPriceModifyDialog } from '../../cart/dialogs/product-price-modify-dialog';
import { TouchButton } from '../../kit/touch-button';
import { CheckCircleIcon, EditIcon, WarningIcon } from '../../shell/icons';
import { ask } from '../../shell/layers/navigator';
import { lackOf, modes } from './entry-modes';
import { takeOne } from './take-lines';
import styles from './change-panel.module.css';

interface ChangeProps {
  entry: VoiceProductEntry;
  item: VoiceProductItem;
}

/** What a line does to goods that the shop has. */
export const ChangePanel = observer(function ChangePanel({ entry, item }: ChangeProps) {
  const isPrice = entry.mode === 'price';
  // The two modes look the product up by different methods, so one found for a price need not be
  // found for stock.
  const product = isPrice ? entry.productOf(item) : entry.stockedProduct(item);
  // Falsy when there is no product or no usable figure. Since it is tested for truth below, 0
  // counts as lacking too and brings up the hint instead of the confirm button.
  const amount = product && (isPrice ? newPrice(item, product) : newGoods(item, product));
  // In price mode NewPrice appears even without an amount, because that is where a price can be
  // typed in; NewStock needs a quantity to add. The outcome lines stand outside the product
  // branch, so an error message is shown even if no product is found.
  return (
    <section className={styles.panel}>
      <h3>{S(isPrice ? 'dialogs.voice_product.product_price' : 'dialogs.voice_product.purchase_stock')}</h3>
      <Candidates entry={entry} item={item} />
      {!product ? (
        <NotFound name={item.name} />
      ) : (
        <>
          <p className={styles.found}>
            <CheckCircleIcon size={20} />
            {S('dialogs.voice_product.product_matched')}
            <span>
              <b>{product.name}</b>
            </span>
            {isPrice
              ? `${S('dialogs.voice_product.current_price')}: ¥${realText(product.price)}/${soldUnit(product)}`
              : `${S('dialogs.voice_product.current_stock')}: ${realText(product.stock)}${soldUnit(product)}`}
          </p>
          {isPrice ? <NewPrice entry={entry} item={item} product={product} /> : amount && <NewStock item={item} product={product} quantity={amount} />}
          {!amount && <p className={styles.lack}>{item.quantity === null && !isPrice ? S('dialogs.voice_product.quantity_not_specified_hint') : lackOf(item, product, entry.mode)}</p>}
          {item.status === 'pending' && amount && (
            <TouchButton kind="primary" size="large" wide busy={entry.isTaking} onClick={() => takeOne(entry, item)}>
              {S(isPrice ? 'dialogs.voice_product.confirm_price_change' : 'dialogs.voice_product.confirm_stock_btn')}
            </TouchButton>
          )}
        </>
      )}
      {item.status === 'failed' && <p className={styles.lack}>{item.errorMessage}</p>}
      {item.status === 'success' && (
        <p className={styles.done}>
          <CheckCircleIcon size={20} />
          {S(modes[entry.mode].done)}
        </p>
      )}
    </section>
  );
});

const NotFound = ({ name }: { name: string }) => (
  <div className={styles.missing}>
    <WarningIcon size={28} />
    <b>{S('dialogs.voice_product.no_product_matched')}</b>
    <span>{S('dialogs.voice_product.not_found_named', { name })}</span>
    <span>{S('dialogs.voice_product.check_name_or_switch')}</span>
  </div>
);

const NewPrice = observer(function NewPrice({ entry, item, product }: ChangeProps & { product: Product }) {
  // Worked out again here rather than passed in, since a missing price must be shown as "-" and
  // stay clickable.
  const price = newPrice(item, product);
  const type = async (): Promise<void> => {
    // With no price understood, the dialog starts from a suggestion of 0.
    const typed = await ask(ProductPriceModifyDialog, { name: item.name, price: product.price, suggested: price ?? 0 });
    // Undefined means that no price was given, and the line stays as it is. The unit is cleared in
    // the same change, so the typed figure is not paired with the unit of the earlier one.
    if (typed !== undefined) entry.change(item.id, { price: typed, priceUnit: null });
  };
  // The struck-out price prefers item.before, because the product itself may already carry the new
  // price once the change is done.
  return (
    <div className={styles.sum}>
      <span>
        {S('dialogs.voice_product.original_price')}
        <s dir="ltr">¥{realText(item.before ?? product.price)}</s>
      </span>
      <i aria-hidden>→</i>
      <button type="button" disabled={item.status !== 'pending'} onClick={() => void type()}>
        <span>
          {S('dialogs.voice_product.new_price')} <EditIcon size={16} />
        </span>
        <b dir="ltr">{price === null ? '-' : `¥${realText(price)}`}</b>
      </button>
    </div>
  );
});

function NewStock({ item, product, quantity }: { item: VoiceProductItem; product: Product; quantity: number }) {
  // Only null or undefined falls back to the product's stock, so a recorded 0 is kept. With 10
  // before and 2.5 added the panel shows 12.5; the sum is rounded because binary fractions do not
  // add exactly, as in 0.1 + 0.2.
  const before = item.before ?? product.stock;
  return (
    <div className={styles.sum}>
      <span>
        {S('dialogs.voice_product.current_stock')}
        <em dir="ltr">{realText(before)}</em>
      </span>
      <i dir="ltr">+{realText(quantity)}</i>
      <span>
        {S('dialogs.voice_product.after_stock')}
        <b dir="ltr">{realText(roundStock(before + quantity))}</b>
      </span>
    </div>
  );
}

/** Whichever of several products is meant. */
const Candidates = observer(function Candidates({ entry, item }: ChangeProps) {
  const { candidates, productId, status } = item;
  // With no candidate or a single one there is nothing to choose.
  if (candidates.length < 2) return null;
  // Disabling the fieldset disables every button in it, so the product cannot be switched once the
  // line is no longer pending.
  return (
    <fieldset className={styles.candidates} disabled={status !== 'pending'}>
      <legend>{S('dialogs.voice_product.choose_candidate', { count: candidates.length })}</legend>
      {candidates.map((id) => {
        // An id that the catalogue does not find gets no button.
        const product = shared(ProductCatalogue).findById(id);
        return (
          product && (
            <button type="button" key={id} aria-pressed={id === productId} onClick={() => entry.change(item.id, { productId: id })}>
              <b>{product.name}</b>
              <small dir="ltr">{entry.mode === 'stock' ? `${realText(product.stock)}${soldUnit(product)}` : `¥${realText(product.price)}/${soldUnit(product)}`}</small>
            </button>
          )
        );
      })}
    </fieldset>
  );
});
