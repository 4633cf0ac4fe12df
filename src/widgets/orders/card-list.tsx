/*
 * Shows rows as a listbox of equally high cards, drawing only those that useRowsInSight reports.
 * CardList deals with what can stand in place of the rows, which is a failed load, a first wait or
 * an empty list, and otherwise hands over to Cards, which scrolls. Rows are an array or PagedRows,
 * so an index within the length may still have no row.
 */
import { observer } from 'mobx-react-lite';
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from 'react';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import { errorText } from '../../utils/error-text';
import { PagedRows } from '../kit/paged-rows';
import { useRowsInSight } from '../kit/rows-in-sight';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import styles from './card-list.module.css';

interface CardListProps<Row> {
  rows: readonly Row[] | PagedRows<Row>;
  /** Only for an array: it is still on its way. */
  isLoading?: boolean;
  empty: ReactNode;
  /** Begins at its top whenever this changes. */
  place?: unknown;
  /** Marks the beginning of each card. */
  color: string;
  isSelected: (row: Row) => boolean;
  onChoose: (row: Row) => void;
  children: (row: Row) => ReactNode;
}

/**
 * In pixels. The height of the list, the top of each card and the rows in sight are all reckoned
 * from it, so the cards can't differ in height: card 10 begins at 880.
 */
const cardHeight = 88;

/** Cards below each other, to choose one of. */
export const CardList = observer(function CardList<Row extends { id: number }>({ rows, isLoading, empty, ...cards }: CardListProps<Row>) {
  // A failure takes the place of the whole list, even where some rows were already there.
  if (rows instanceof PagedRows && rows.state === 'failed') {
    return (
      <div className={styles.notice} role="alert">
        {S('common.load_failed')}: {inOwnWords(errorText(rows.error))}
        <TouchButton onClick={() => rows.reload()}>{S('common.retry')}</TouchButton>
      </div>
    );
  }
  // What was listed stays until its successor is there.
  if (rows instanceof PagedRows ? rows.state === 'loading' && !rows.length : isLoading) return <div className={styles.notice} aria-busy><Wheel size={40} /></div>;
  // Has to follow the test for loading, or a list on its way would be called empty.
  if (!rows.length) return <div className={styles.notice}>{empty}</div>;
  return <Cards rows={rows} {...cards} />;
});

/**
 * A component of its own, since CardList returns early and hooks must run on each render.
 */
const Cards = observer(function Cards<Row extends { id: number }>({ rows, place, color, isSelected, onChoose, children }: Omit<CardListProps<Row>, 'isLoading' | 'empty'>) {
  const view = useRef<HTMLDivElement>(null);
  const { first, last, onScroll } = useRowsInSight(view, rows, cardHeight);
  const shownPlace = useRef(place);
  // Runs before the browser paints, so the new list isn't seen at the old scroll position. The
  // first render changes nothing, as shownPlace starts with the same value.
  useLayoutEffect(() => {
    if (place !== shownPlace.current) view.current!.scrollTop = 0;
    shownPlace.current = place;
  }, [place]);
  // The inner box is as high as all rows together, which gives the scrollbar its true length. With
  // first 3 and last 7, five cards are drawn, at 264 to 616 pixels.
  return (
    <div ref={view} className={styles.list} role="listbox" data-count={rows.length} onScroll={onScroll}>
      <div style={{ height: rows.length * cardHeight }}>
        {Array.from({ length: last - first + 1 }, (_, place) => first + place).map((index) => {
          const row = rows.at(index);
          const style = { height: cardHeight, top: index * cardHeight, '--bar': color } as CSSProperties;
          // A busy card keeps the place of a row that isn't there yet.
          if (!row) return <div key={index} className={styles.card} style={style} aria-busy />;
          return (
            <div key={index} className={styles.card} style={style} role="option" aria-selected={isSelected(row)} onClick={() => onChoose(row)}>
              {children(row)}
            </div>
          );
        })}
      </div>
    </div>
  );
});
