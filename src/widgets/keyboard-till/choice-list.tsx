import { type ReactNode, useEffect, useRef } from 'react';
import styles from './choice-list.module.css';

interface ChoiceListProps<Entry> {
  entries: readonly Entry[];
  selected: number;
  keyOf: (entry: Entry) => string | number;
  children: (entry: Entry, index: number) => ReactNode;
  onTap: (index: number) => void;
  onDoubleTap?: (index: number) => void;
}

/** Rows that are chosen with the arrows; the selected one stays in view. */
export function ChoiceList<Entry>({ entries, selected, keyOf, children, onTap, onDoubleTap }: ChoiceListProps<Entry>) {
  const list = useRef<HTMLOListElement>(null);
  useEffect(() => {
    list.current?.children[selected]?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  }, [selected]);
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

/** The next row, without going round. */
export const moved = (selected: number, by: 1 | -1, count: number): number => Math.max(0, Math.min(selected + by, count - 1));

interface RowProps {
  /** In the round badge. */
  badge: ReactNode;
  title: ReactNode;
  details: ReactNode;
  amount: string;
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
