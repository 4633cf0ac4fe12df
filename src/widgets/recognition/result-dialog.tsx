/*
 * Shows what was recognised on the scale as cards to tap, inside the frame that also offers a
 * search by letters. `ResultState` holds the candidates, the search and whether keys are typed
 * into it; buttons, keys and the field all change that one state, and `Goods` picks the view from
 * it. A tap on a card hands the product to the till.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { listPriceOf } from '../../services/cart/till-rules';
import { Placement } from '../../services/recognition/placement';
import type { RecognisedProduct } from '../../services/recognition/recognised-product';
import { setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { CloseIcon, SearchIcon } from '../shell/icons';
import { useKeys } from '../shell/keys/keyboard';
import { GoodsCard } from './goods-card';
import { openProductMenu } from './product-menu';
import type { RecognisingTill } from './recognising-till';
import styles from './result-dialog.module.css';
import { ResultState } from './result-state';
import { FoundGoods, GoodsTiles, SearchFrame } from './search-frame';

interface ResultDialogProps {
  till: RecognisingTill;
  /** What the till does with a scanned code. */
  sellCode: (code: string) => void;
}

/**
 * The dialog makes the cards, because it knows the till; the views below it decide only how a card
 * looks and which figures it carries.
 */
type DrawCard = (product: Product, options?: Pick<Parameters<typeof GoodsCard>[0], 'look' | 'score' | 'memberPrice'>) => ReactNode;

/** What lies on the scale, over the goods of the till. It stands until somebody has said what it is, or has taken it off. */
export const ResultDialog = observer(function ResultDialog({ till, sellCode }: ResultDialogProps) {
  // Made once for each time the dialog is mounted, so a search does not outlive it.
  const [state] = useState(() => new ResultState());
  // `attach` returns what ends its reaction, and the effect passes that on as its cleanup.
  useEffect(() => state.attach(), [state]);
  useKeys((event) => state.press(event, sellCode));
  // Taken off its object and handed to a click, so it has to work without `this`.
  const { dismiss } = shared(Placement);
  // The options are spread first, so they cannot replace the product, its price or its handlers.
  // The product's id is the key, so a list must not hold the same product twice.
  const card: DrawCard = (product, options) => (
    <GoodsCard key={product.id} {...options} product={product} price={listPriceOf(till.service.sale.till, product)} onTake={() => till.take(product)} onMore={() => void openProductMenu(till.service, product)} />
  );
  const retry = (
    <button type="button" className={styles.retry} onClick={state.lookAgain}>
      {S('recognition.look_again')}
    </button>
  );
  const close = (
    <button type="button" className={styles.close} aria-label={S('common.close')} onClick={dismiss}>
      <CloseIcon size={24} />
    </button>
  );
  return (
    <SearchFrame label={S('recognition.on_the_scale')} search={state.search} write={state.write} hint={S('dialogs.ai_recognition.input_hint')} before={retry} after={close} isActive={state.isTyping} onActivate={state.typeHere}>
      <Goods state={state} card={card} />
    </SearchFrame>
  );
});

/**
 * The order of the cases matters: a search hides the candidates even when there are some, and only
 * without a search does an empty list mean that the goods are unknown. The classic style gives all
 * candidates equal tiles with the member price; the other ranks them by size and shows scores.
 */
const Goods = observer(function Goods({ state: { isSearching, search, candidates }, card }: { state: ResultState; card: DrawCard }) {
  const isClassic = setting('ai_dialog_style') === 'classic';
  const tile = (product: Product): ReactNode => card(product, isClassic ? { memberPrice: product.memberPrice } : {});
  if (isSearching) return <FoundGoods search={search}>{search.shown.map(tile)}</FoundGoods>;
  if (!candidates.length) return <Unknown />;
  if (!isClassic) return <Halves candidates={candidates} card={card} />;
  return <GoodsTiles>{candidates.map(({ product }) => tile(product))}</GoodsTiles>;
});

/** The likeliest goods large, the next three beside them. */
function Halves({ candidates: [first, ...others], card }: { candidates: readonly RecognisedProduct[]; card: DrawCard }) {
  // Of five candidates the first is large, the second to fourth stand beside it, and the fifth is
  // not drawn. With a single one, a line of text fills the place of the others.
  return (
    <div className={styles.halves}>
      {first && card(first.product, { look: 'large', score: first.score })}
      <div className={styles.others}>
        {others.slice(0, 3).map(({ product, score }) => card(product, { look: 'small', score }))}
        {!others.length && <p className={styles.nothing}>{S('recognition.no_others')}</p>}
      </div>
    </div>
  );
}

/**
 * Each name goes with the first letters of its pinyin, which shows how a search is typed.
 */
const examples = { 苹果: 'PG', 西红柿: 'XHS', 五花肉: 'WHR' };

function Unknown() {
  return (
    <div className={styles.unknown}>
      <SearchIcon size={56} />
      <p>{S('recognition.unknown')}</p>
      <div>
        <b>{S('recognition.examples')}</b>
        {Object.entries(examples).map(([name, letters]) => (
          <span key={name}>{S('recognition.example', { name, letters })}</span>
        ))}
      </div>
    </div>
  );
}
