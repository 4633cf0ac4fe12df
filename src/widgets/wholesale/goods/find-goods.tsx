/*
 * Lets the goods be narrowed and paged by touch: by category, by a search bar with its pages, and
 * by letter keys on the screen. All three parts work on the one `GoodsState` they are given and
 * keep no state of their own. A tap changes the category, the text or the page there, and the
 * observers render again from what it computes. `Letters` is no observer, since it reads the
 * search only when a key is pressed.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import { AppsIcon } from '../../cart/cart-icons';
import { CategoryDialog } from '../../cart/dialogs/category-dialog';
import { CloseIcon, SearchIcon } from '../../shell/icons';
import { ask } from '../../shell/layers/navigator';
import { speak } from '../voice';
import styles from './find-goods.module.css';
import type { GoodsState } from './goods-state';

export const Categories = observer(function Categories({ goods, onChoose }: { goods: GoodsState; /** Also where the chosen one is tapped again. */ onChoose?: () => void }) {
  const { categories, categoryId } = goods;
  // The state changes before `onChoose` runs, so the caller finds the new category there already.
  // A tap on the category that is chosen already does all of this again, and so goes back to the
  // first page.
  const choose = (id: number | null, name: string) => {
    goods.choose(id);
    onChoose?.();
    speak(`切换到${name}`);
  };
  // An `id` of null is the chip for all goods: it is pressed as long as `categoryId` is null too.
  const chip = (id: number | null, name: string) => (
    <button type="button" key={id} aria-pressed={id === categoryId} onClick={() => choose(id, name)}>
      {name}
    </button>
  );
  // Without an answer the category stays. The answer itself is tested and not its `id`, which may
  // be null.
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

/** `isListed`: whether the goods are in sight, to be paged. */
export const SearchBar = observer(function SearchBar({ goods, isListed = true, children }: { goods: GoodsState; isListed?: boolean; children?: ReactNode }) {
  // The methods can be taken out of their object only because `GoodsState` binds them with
  // `autoBind`.
  const { search, turnTo, searchFor } = goods;
  // Pages count from 0 and are shown from 1: 30 goods at 12 a page make 3 pages, the last is shown
  // as 3/3, and there is no next. Goods out of sight give 1/1, with both buttons disabled.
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
        {S('wholesale.previous')}
      </button>
      <span>
        {page + 1}/{pages}
      </span>
      <button type="button" disabled={page >= pages - 1} onClick={() => turnTo(page + 1)}>
        {S('wholesale.next')}
      </button>
    </div>
  );
});

/**
 * Each character becomes a key of its own and also its React key, so none may occur twice.
 */
const rows = ['1234567890', 'QWERTYUIOP', 'ASDFGHJKL←', 'ZXCVBNM'] as const;

/** Types into the search, without a keyboard that would cover the goods. */
export function Letters({ goods, onPress }: { goods: GoodsState; /** Before the key does anything. */ onPress?: (key: string) => void }) {
  // ← makes `AB` into `A`, and leaves an empty search empty.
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
