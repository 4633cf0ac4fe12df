import { type ReactNode, useRef } from 'react';
import { useRowsInSight } from './rows-in-sight';
import { Tick } from './tick';
import styles from './tick-list.module.css';

interface TickListProps<Row> {
  rows: readonly Row[];
  keyOf: (row: Row) => number | string;
  name: (row: Row) => ReactNode;
  /** Stands smaller below the name. */
  note?: (row: Row) => ReactNode;
  /** At the end of the line: a price. */
  end?: (row: Row) => ReactNode;
  isTicked: (row: Row) => boolean;
  onToggle: (row: Row) => void;
  /** Whether a tick takes the place of the former one. */
  isSingle?: boolean;
  /** In pixels, where its place has no height of its own. */
  height?: number;
  /** Stands there where there are no rows. */
  empty: ReactNode;
}

const rowHeight = 60;

/** Rows to be ticked. It fills its place and may be long: only what is in sight is drawn. */
export function TickList<Row>({ rows, keyOf, name, note, end, isTicked, onToggle, isSingle = false, height, empty }: TickListProps<Row>) {
  const view = useRef<HTMLDivElement>(null);
  const { first, last, onScroll } = useRowsInSight(view, rows, rowHeight);
  return (
    <div ref={view} className={styles.rows} style={{ height }} onScroll={onScroll}>
      {rows.length === 0 && <p>{empty}</p>}
      <div style={{ height: rows.length * rowHeight }}>
        {rows.slice(first, last + 1).map((row, place) => (
          <button type="button" key={keyOf(row)} role={isSingle ? 'radio' : 'checkbox'} aria-checked={isTicked(row)} style={{ height: rowHeight, top: (first + place) * rowHeight }} onClick={() => onToggle(row)}>
            <Tick isOn={isTicked(row)} />
            <span>
              <b>{name(row)}</b>
              {note && <small>{note(row)}</small>}
            </span>
            {end?.(row)}
          </button>
        ))}
      </div>
    </div>
  );
}
