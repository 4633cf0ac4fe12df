import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import { Dropdown } from './dropdown';
import type { ListPage } from './list-page';
import styles from './pager.module.css';
import { TouchButton } from './touch-button';

const sizes = [10, 20, 50, 100];
/** So many page numbers are in sight, around the one that is open. */
const numbersShown = 5;

interface PagerProps<Row extends { id: number | null }, Filter> {
  list: ListPage<Row, Filter>;
  /** The page sizes that are offered; none where the size is fixed. */
  sizes?: readonly number[];
  /** Stands at the end. */
  children?: ReactNode;
}

/** Pages of a list, always in sight: `<Pager list={list} />`. */
export const Pager = observer(function Pager<Row extends { id: number | null }, Filter>({ list, sizes: offered = sizes, children }: PagerProps<Row, Filter>) {
  const { page, pageCount, total, ticked, size } = list;
  const first = Math.max(1, Math.min(page - Math.floor(numbersShown / 2), pageCount - numbersShown + 1));
  const numbers = Array.from({ length: Math.min(numbersShown, pageCount) }, (_, index) => first + index);
  return (
    <footer className={styles.pager}>
      <TouchButton size="small" disabled={page <= 1} onClick={() => void list.turnTo(page - 1)}>
        {S('common.previous_page')}
      </TouchButton>
      <nav>
        {numbers.map((number) => (
          <button type="button" key={number} aria-current={number === page || undefined} onClick={() => void list.turnTo(number)}>
            {number}
          </button>
        ))}
      </nav>
      <TouchButton size="small" disabled={page >= pageCount} onClick={() => void list.turnTo(page + 1)}>
        {S('common.next_page')}
      </TouchButton>
      {offered.length > 0 && <Dropdown width={130} value={String(size)} choices={offered.map((count) => ({ value: String(count), label: S('common.rows_per_page', { count }) }))} onChange={(count) => void list.resize(Number(count))} />}
      <span>{S('common.total_rows', { count: total })}</span>
      {ticked.size > 0 && (
        <>
          <b>{S('common.ticked_rows', { count: ticked.size })}</b>
          <TouchButton kind="quiet" size="small" onClick={list.untickAll}>
            {S('common.untick_all')}
          </TouchButton>
        </>
      )}
      <div className={styles.end}>{children}</div>
    </footer>
  );
});

interface ServerPagerProps<Row extends { id: number | null }, Filter> extends Pick<PagerProps<Row, Filter>, 'list' | 'children'> {
  /** What is said of how many there are, and of the page that is open, where it is not the usual. */
  count?: ReactNode;
  place?: ReactNode;
}

/** Of lists that the server pages: what there is at the start, the page between arrows at the end. */
export const ServerPager = observer(function ServerPager<Row extends { id: number | null }, Filter>({ list, count, place, children }: ServerPagerProps<Row, Filter>) {
  const { page, pageCount, total } = list;
  return (
    <footer className={styles.pager}>
      <span>{count ?? S('common.total_rows', { count: total })}</span>
      {children}
      <div className={styles.end}>
        <TouchButton size="small" disabled={page <= 1} onClick={() => void list.turnTo(page - 1)}>
          {S('common.previous_page')}
        </TouchButton>
        <span>{place ?? S('common.page_number', { page })}</span>
        <TouchButton size="small" disabled={page >= pageCount} onClick={() => void list.turnTo(page + 1)}>
          {S('common.next_page')}
        </TouchButton>
      </div>
    </footer>
  );
});
