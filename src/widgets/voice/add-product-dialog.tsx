/*
 * Lets the user pick a product, has an announcement written for it, and adds the two to the promo
 * broadcast. The search text filters the catalogue on each render; choosing a product starts an
 * effect that fetches the wording into text, where it can be edited. While text is null the
 * wording is on its way, and both the field and the add button are withheld.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { soldUnit } from '../../services/cart/sold-unit';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { PromoBroadcastService } from '../../services/voice/promo-broadcast-service';
import { shared } from '../../utils/registry';
import { SearchField } from '../kit/section-bar';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { DialogFrame } from '../shell/layers/dialog-frame';
import type { DialogProps } from '../shell/layers/navigator';
import { AnnouncementField } from './announcement-field';
import styles from './promo-broadcast-dialog.module.css';

/**
 * Upper limit for the products listed at once.
 */
const most = 20;

/**
 * Without a search text only weighed goods are offered; with one, any product whose name contains
 * it. " App " is trimmed and lower-cased to "app" and so finds "Pineapple".
 */
function offered(search: string): readonly Product[] {
  const part = search.trim().toLowerCase();
  const fits = ({ name, isWeighed }: Product): boolean => (part ? name.toLowerCase().includes(part) : isWeighed === 1);
  const found: Product[] = [];
  for (const product of shared(ProductCatalogue).products) {
    // Stops at the limit, so the list holds the first matches in catalogue order.
    if (found.length === most) break;
    if (fits(product)) found.push(product);
  }
  return found;
}

/** An announcement of one product, which can be reworded before it is added. */
export const AddProductDialog = observer(function AddProductDialog({ close }: DialogProps<void>) {
  const [search, setSearch] = useState('');
  const [chosen, setChosen] = useState<Product | null>(null);
  /** Null while it is being written. */
  const [text, setText] = useState<string | null>('');
  useEffect(() => void shared(ProductCatalogue).load(), []);
  // Runs when another product is chosen and replaces whatever wording was there. Pressing the same
  // product object again changes no state, so edited words survive.
  useEffect(() => {
    if (!chosen) return;
    // Belongs to one run of the effect. If B is chosen while the words for A are still being
    // written, the cleanup sets A's flag to false and its late answer is dropped.
    let isWanted = true;
    setText(null);
    void shared(PromoBroadcastService).generateVoiceText(chosen).then((words) => isWanted && setText(words));
    return () => void (isWanted = false);
  }, [chosen]);
  const add = async (): Promise<void> => {
    // Only null, meaning still being written, holds the adding back; an emptied field does not.
    if (!chosen || text === null) return;
    // Closing waits for this call, so if it fails the dialog stays open with the wording.
    await shared(PromoBroadcastService).addProduct(chosen, text);
    close();
  };
  return (
    <DialogFrame
      title={S('settings.promo_add_product_title')}
      width={720}
      height={560}
      actions={
        <>
          <TouchButton onClick={() => close()}>{S('settings.promo_cancel')}</TouchButton>
          <TouchButton kind="primary" disabled={!chosen || text === null} onClick={add}>{S('settings.promo_add_btn')}</TouchButton>
        </>
      }
    >
      <div className={styles.dialog}>
        <div className={styles.row}>
          <SearchField autoFocus value={search} placeholder={S('settings.promo_search_hint')} onChange={setSearch} />
        </div>
        <div className={styles.halves}>
          <ul className={styles.products}>
            {offered(search).map((product) => (
              <li key={product.id}>
                <button type="button" aria-pressed={product.id === chosen?.id} onClick={() => setChosen(product)}>
                  {product.name}
                  <small dir="ltr">
                    ¥{product.price.toFixed(2)}/{soldUnit(product)}
                  </small>
                </button>
              </li>
            ))}
          </ul>
          <div>
            <strong>{chosen ? S('settings.promo_selected', { name: chosen.name }) : S('settings.promo_select_hint')}</strong>
            {S('settings.promo_voice_text')}
            {text === null ? (
              <span className={styles.writing}>
                <Wheel size={32} />
              </span>
            ) : (
              <AnnouncementField value={text} hint={S('settings.promo_auto_generate')} onChange={setText} />
            )}
          </div>
        </div>
      </div>
    </DialogFrame>
  );
});
