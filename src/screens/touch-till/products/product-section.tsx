/*
 * Lays out the product side of the touch till from one TouchTillState, which the parts here read
 * and change. Tabs set the chosen category, and the grid gives way to a failure panel while
 * loadError has text. A search or a recognition result is drawn over them, and codes from either
 * go through takeCode for the touch counter. The components are observers, so a change in the
 * state redraws them without props being passed back up.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { AppsIcon } from '../../../widgets/cart/cart-icons';
import { CategoryDialog } from '../../../widgets/cart/dialogs/category-dialog';
import { takeCode } from '../../../widgets/cart/take-code';
import { TapShield } from '../../../widgets/kit/tap-shield';
import { ResultDialog } from '../../../widgets/recognition/result-dialog';
import { ErrorIcon } from '../../../widgets/shell/icons';
import { LastTapShield } from '../../../widgets/shell/layers/last-tap';
import { ask } from '../../../widgets/shell/layers/navigator';
import { usePageShown } from '../../../widgets/shell/layers/page-shown';
import { NoticePlace } from '../../../widgets/shell/messages/notice-place';
import { BottomBar } from './bottom-bar';
import { ProductGrid } from './product-grid';
import { ProductSearch } from './product-search';
import styles from './product-section.module.css';
import { touchCounter } from '../open-checkout';
import type { TouchTillState } from '../touch-till-state';

/** The goods to tap: category tabs above, cards below; over them a search, or what lies on the scale. */
export const ProductSection = observer(function ProductSection({ state }: { state: TouchTillState }) {
  // showPage is handed over uncalled, for the hook to call; calling it gives back the function
  // that ends the showing.
  usePageShown(state.pan.showPage);
  // Joins both flags into one value for the two shields, which changes when either flag does: a
  // result replacing an open search turns "true false" into "false true".
  const covers = `${state.isSearchShown} ${state.pan.isOffering}`;
  // Search and result are never drawn together, as an offered result wins. The letters live in
  // state.search, so they outlast the unmounting of the search.
  return (
    <section className={styles.section}>
      <CategoryTabs state={state} />
      {state.loadError ? <LoadError state={state} /> : <ProductGrid state={state} />}
      <BottomBar state={state} />
      {state.isSearchShown && !state.pan.isOffering && <ProductSearch till={state.pan} search={state.search} sellCode={sellCode} onClose={() => state.showSearch(false)} />}
      {state.pan.isOffering && <ResultDialog till={state.pan} sellCode={sellCode} />}
      <NoticePlace className={styles.notices} />
      <TapShield of={covers} />
      <LastTapShield of={covers} within={1000} />
    </section>
  );
});

/**
 * Drops the promise, which is fine because takeCode reports failures to the cashier itself. The
 * counter is fetched anew for each code.
 */
const sellCode = (code: string): void => void takeCode(touchCounter(), code);

const CategoryTabs = observer(function CategoryTabs({ state }: { state: TouchTillState }) {
  // chooseCategory can be taken off the state because the class binds its methods.
  const { categories, categoryId, chooseCategory } = state;
  if (!categories.length) return <div className={styles.noCategories}>{S('cashier.loading_categories')}</div>;
  // The id null is the chip for all goods. With categoryId null that chip is the pressed one, as
  // null === null; with 7 it is the chip of category 7.
  const chip = (id: number | null, name: string) => (
    <button type="button" key={id} className={styles.chip} aria-pressed={id === categoryId} onClick={() => chooseCategory(id)}>
      {name}
    </button>
  );
  return (
    <nav className={styles.tabs}>
      <div className={styles.chips}>
        {chip(null, S('cashier.all'))}
        {categories.map(({ id, name }) => chip(id, name))}
      </div>
      <button type="button" className={styles.all} title={S('cashier.view_all_categories')} onClick={() => void chooseFromAll(state)}>
        <AppsIcon size={28} />
      </button>
    </nav>
  );
});

async function chooseFromAll(state: TouchTillState): Promise<void> {
  const { categories, categoryId } = state;
  // The answer is an object around the id, so the test below tells a closed dialog from a choice
  // even when the chosen id is null.
  const chosen = await ask(CategoryDialog, { categories, categoryId });
  if (chosen) state.chooseCategory(chosen.id);
}

/**
 * Reloading clears loadError first, so this panel gives way to the grid at once and returns if
 * loading fails again.
 */
const LoadError = observer(function LoadError({ state }: { state: TouchTillState }) {
  return (
    <div className={styles.failure}>
      <ErrorIcon size={64} />
      <h2>{S('cashier.data_load_failed')}</h2>
      <p>
        {state.loadError}
      </p>
      <button type="button" className={styles.chip} onClick={() => void state.load()}>
        {S('common.reload')}
      </button>
    </div>
  );
});
