/*
 * Lets a trader pick a product and store a new price of one kind for it. One PricingState is made
 * for the page and handed to the grid and the price panel, so the search and a tapped card choose
 * the product that the panel then works on. The panel picks the kind of price, collects the digits
 * and stores them through the state. Choosing a product or a kind clears the digits, so product
 * and kind come first and the number last. Spoken words go along with these steps.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { soldUnit } from '../../../services/cart/sold-unit';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { errorText } from '../../../utils/error-text';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { mayEditProducts } from '../../../widgets/cart/sell-product';
import { Badge } from '../../../widgets/kit/badge';
import { Notice } from '../../../widgets/kit/notice';
import { NumberKeyboard } from '../../../widgets/kit/number-keyboard';
import { useRowsInSight } from '../../../widgets/kit/rows-in-sight';
import { SearchField } from '../../../widgets/kit/section-bar';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { Wheel } from '../../../widgets/kit/wheel';
import { BackIcon, BoxIcon } from '../../../widgets/shell/icons';
import { useKeys } from '../../../widgets/shell/keys/keyboard';
import { isTextField, leaveField } from '../../../widgets/shell/keys/text-field';
import type { PageProps } from '../../../widgets/shell/layers/navigator';
import { CenteredToast } from '../../../widgets/shell/messages/centered-toast';
import { Categories, Letters } from '../../../widgets/wholesale/goods/find-goods';
import { speak } from '../../../widgets/wholesale/voice';
import { type PriceKindName, priceKinds, PricingState } from './pricing-state';
import styles from './pricing-view.module.css';

/** Prices that change with the morning's market. */
export const PricingView = observer(function PricingView({ args }: PageProps) {
  // The initialiser runs for the first render alone, so one state lasts as long as the page. A
  // bare `new` in the body would drop product and digits at every render.
  const [state] = useState(() => new PricingState());
  const { goods } = state;
  // What `attach` returns is handed to React as the clean-up, run when the page goes away. `goods`
  // is one object for the life of the state, so the effect isn't repeated by typing or choosing.
  useEffect(() => {
    // A failed load is swallowed here to avoid an unhandled rejection. The grid goes by the
    // catalogue's `isRead`, not by this promise.
    void shared(ProductCatalogue).load().catch(() => undefined);
    return goods.attach();
  }, [goods]);
  const say = (key: string): void => {
    // The back key is spoken as a word, and only while the search has text. Other keys are spoken
    // as they are.
    if (key !== '←') speak(key);
    else if (goods.search) speak('退格');
  };
  /** A whole code or number names its goods, as at the till, though others may hold its digits too. Where it isn't clear which are meant, the next price is not for those before. */
  const search = (): void => {
    // Tries the barcode, then the PLU, then a lone result. With 12 typed, goods whose PLU is 12
    // are chosen even if five others are found too. With a word that finds two products, neither
    // is chosen and the earlier choice is dropped.
    const { found } = goods;
    const typed = goods.search.trim();
    // Both finders are taken off their object, so they must work without a `this` from the call.
    const { findByBarcode, findByPlu } = shared(ProductCatalogue);
    const meant = findByBarcode(typed) ?? findByPlu(typed) ?? (found.length === 1 ? found[0] : null);
    // This is the `choose` of the module, which also leaves the field and speaks. The price panel
    // has its own of the same name, for kinds of price.
    if (meant) choose(state, meant);
    else state.choose(null);
  };
  // With the cursor in the search it is not the keypad's.
  useKeys(({ key, target }) => key === 'Enter' && isTextField(target) && (search(), true));
  return (
    <div className={styles.view}>
      <header>
        <h2>{S('wholesale.views.pricing')}</h2>
        <span>{S('traders.pricing_hint')}</span>
        <TouchButton size="small" icon={<BackIcon size={20} />} onClick={() => (args.goHome as () => void)()}>
          {S('shell.back')}
        </TouchButton>
      </header>
      <section className={styles.goods}>
        <SearchField value={goods.search} placeholder={S('traders.pricing_search')} onChange={goods.searchFor} onSearch={search} onClear={() => goods.searchFor('')} />
        <Categories goods={goods} />
        <Grid state={state} />
        <Letters goods={goods} onPress={say} />
      </section>
      <PricePanel state={state} />
    </div>
  );
});

/**
 * Columns turn products into rows: the total height, the slice shown and its offset all rest on
 * this number.
 */
const columns = 4;
/**
 * In pixels, from the top of one row to the top of the next. Cards get 86 of the 92, so the rows
 * stay in step with the scroll height only if the other 6 lie between them.
 */
const rowHeight = 92;

/** Only the rows in sight exist. */
const Grid = observer(function Grid({ state }: { state: PricingState }) {
  const { found } = state.goods;
  // Tells an empty result from a catalogue not read yet: the first shows a notice, the second a
  // wheel.
  const { isRead } = shared(ProductCatalogue);
  const view = useRef<HTMLDivElement>(null);
  const { first, last, onScroll } = useRowsInSight(view, { length: Math.ceil(found.length / columns) }, rowHeight);
  // `last` is included, hence the + 1. With first 2 and last 5 the slice runs from 8 up to 24,
  // which is 16 cards, moved down by 184 pixels. `first` can lie below zero, which `slice` would
  // count from the end, so it is held at 0 here and in the offset.
  const shown = found.slice(Math.max(0, first) * columns, (last + 1) * columns);
  return (
    <div ref={view} className={styles.grid} onScroll={onScroll}>
      {!found.length && (isRead ? <Notice icon={<BoxIcon size={48} />} title={S('traders.no_goods')} /> : <Wheel size={40} />)}
      <div style={{ height: Math.ceil(found.length / columns) * rowHeight }}>
        <div style={{ translate: `0 ${Math.max(0, first) * rowHeight}px`, gridAutoRows: rowHeight - 6 }}>
          {shown.map((product) => (
            <Card key={product.id} product={product} state={state} />
          ))}
        </div>
      </div>
    </div>
  );
});

/**
 * Leaves the text field first, because the keys belong to the search while the cursor is in it.
 * The price spoken is the retail one, whichever kind is being changed.
 */
function choose(state: PricingState, product: Product): void {
  leaveField();
  state.choose(product);
  speak(`${product.name}，当前价格${Money.format(product.price)}元`);
}

/**
 * Compares ids, not objects: the state looks its product up anew, and may get another object than
 * the one in the list.
 */
const Card = observer(function Card({ product, state }: { product: Product; state: PricingState }) {
  const { name, price } = product;
  return (
    <button type="button" aria-pressed={product.id === state.product?.id} onClick={() => choose(state, product)}>
      <b data-goods-name>{name}</b>
      <span dir="ltr">
        ¥{Money.format(price)}
        <small>/{soldUnit(product)}</small>
      </span>
    </button>
  );
});

const PricePanel = observer(function PricePanel({ state }: { state: PricingState }) {
  const { product, kind, price, isSaving } = state;
  const { keys } = price;
  // Digits typed for one kind are cleared by `priceAs`, so they can't be stored as another.
  const choose = (kind: PriceKindName): void => {
    state.priceAs(kind);
    speak(priceKinds[kind].spoken);
  };
  const save = async (): Promise<void> => {
    // The right to edit is asked last, so nobody is asked while there is nothing to store.
    if (!product || !price.text || !mayEditProducts()) return;
    const { name } = product;
    // Name, kind and amount are kept before the wait. Another product may be chosen while the
    // price is being stored, and the messages must still tell of this one.
    const { label, spoken } = priceKinds[kind];
    const amount = Money.format(price.value);
    const failed = (reason = ''): void => CenteredToast.error(`${S('traders.price_not_saved')}${reason && `: ${reason}`}`);
    try {
      // An answer of false shows the bare failure text, while a thrown error adds its own reason
      // after a colon.
      if (!(await state.save())) return failed();
      CenteredToast.success(S('traders.price_saved', { name, kind: S(label), price: amount }));
      speak(`${name}，${spoken}已更新为${amount}元`);
    } catch (error) {
      failed(errorText(error));
    }
  };
  /** Nothing is said of a key that does nothing. */
  const spoken = (press: () => unknown, words: string) => (): void => {
    // Compares the text around the press, so the press must do its work at once. If a second dot
    // is refused, the text stays the same and nothing is said.
    const before = price.text;
    press();
    if (price.text !== before) speak(words);
  };
  // A disabled fieldset stops the buttons inside it but not the physical keyboard, so
  // `hardwareKeys` is switched off separately while no product is chosen. The new price is shown
  // as typed, not formatted, so that a half-typed number stays visible.
  return (
    <section className={styles.price}>
      {product ? (
        <div className={styles.product}>
          <h3 data-goods-name>{product.name}</h3>
          <p>
            <Badge>{S('traders.category_of', { name: product.categoryName || S('traders.no_category') })}</Badge> <Badge>{S('traders.unit_of', { name: soldUnit(product) })}</Badge>
          </p>
          <div role="radiogroup">
            {(Object.keys(priceKinds) as PriceKindName[]).map((name) => (
              <button type="button" key={name} role="radio" aria-checked={name === kind} data-kind={name} onClick={() => choose(name)}>
                {S(priceKinds[name].label)}
                <b dir="ltr">¥{Money.format(priceKinds[name].now(product))}</b>
              </button>
            ))}
          </div>
        </div>
      ) : (
        <div className={styles.product}>
          <Notice icon={<BoxIcon size={48} />} title={S('traders.choose_goods')} />
        </div>
      )}
      <div className={styles.entry}>
        <small>{S('traders.price_new', { kind: S(priceKinds[kind].label) })}</small>
        <small>{S('traders.price_before', { price: Money.format(product ? priceKinds[kind].now(product) : 0) })}</small>
        {price.text ? <b dir="ltr">¥{price.text}</b> : <span>{S('traders.price_missing')}</span>}
      </div>
      <fieldset className={styles.keys} disabled={!product}>
        <NumberKeyboard
          {...keys}
          hardwareKeys={!!product}
          onNumberPressed={(key) => spoken(() => price.press(key), key)()}
          onDotPressed={spoken(price.pressDot, '点')}
          onBackspacePressed={spoken(price.backspace, '退格')}
          onClearPressed={() => (price.clear(), speak('清空'))}
          onConfirmPressed={() => void save()}
        />
      </fieldset>
      <TouchButton kind="primary" size="large" wide busy={isSaving} disabled={!product || !price.text} onClick={() => (price.renew(), save())}>
        {S('traders.price_save')}
      </TouchButton>
    </section>
  );
});
