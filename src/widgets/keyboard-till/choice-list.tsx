/*
 * Draws a list of rows and reports arrow keys, taps and double taps to its owner as indexes. The
 * selection is not kept here: the mark moves only when the owner passes a new selected index,
 * which also scrolls that row into view. ChoiceRow is a ready layout for a row's content that
 * owners may use as the children.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import { useKeys } from '../shell/keys/keyboard';
import styles from './choice-list.module.css';

interface ChoiceListProps<Entry> {
  entries: readonly Entry[];
  selected: number;
  /**
   * Must differ between entries, since React tells the rows apart by it.
   */
  keyOf: (entry: Entry) => string | number;
  /** With the arrow keys, without going round. One that is held down counts once. */
  onSelect: (index: number) => void;
  children: (entry: Entry, index: number) => ReactNode;
  onTap: (index: number) => void;
  /**
   * A browser sends two clicks before a double click, so onTap has run twice by then.
   */
  onDoubleTap?: (index: number) => void;
}

/** Rows that are chosen with the arrows; the selected one stays in view. */
export function ChoiceList<Entry>({ entries, selected, keyOf, onSelect, children, onTap, onDoubleTap }: ChoiceListProps<Entry>) {
  const list = useRef<HTMLOListElement>(null);
  // Also runs when the list first appears. A row's place among the children equals its entry's
  // index, because an entry gives exactly one li; for an empty list there is no such child and
  // nothing scrolls.
  useEffect(() => {
    list.current?.children[selected]?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  }, [selected]);
  useKeys(({ key, repeat }) => {
    const next = selected + (key === 'ArrowDown' ? 1 : -1);
    if (key !== 'ArrowDown' && key !== 'ArrowUp') return false;
    // The in test asks whether the index exists: with 3 entries, going up from 0 gives -1 and
    // going down from 2 gives 3, and neither is reported. The arrow is still answered with true.
    if (!repeat && next in entries) onSelect(next);
    return true;
  });
  return (
    <ol ref={list} className={styles.list}>
      {entries.map((entry, index) => (
        <li key={keyOf(entry)} className={styles.row} aria-current={index === selected} onClick={() => onTap(index)} onDoubleClick={() => onDoubleTap?.(index)}>
          {children(entry, index)}
        </li>
      ))}
    </ol>
  );
}

interface RowProps {
  /** In the round badge. */
  badge: ReactNode;
  title: ReactNode;
  details: ReactNode;
  amount: string;
  /**
   * Left out altogether when empty.
   */
  more?: ReactNode;
}

export const ChoiceRow = ({ badge, title, details, amount, more }: RowProps) => (
  <>
    <i className={styles.badge}>{badge}</i>
    <span className={styles.facts}>
      <b>{title}</b>
      <small>{details}</small>
    </span>
    <span className={styles.amount}>
      <b>{amount}</b>
      {more && <small>{more}</small>}
    </span>
  </>
);
