import { observer } from 'mobx-react-lite';
import { type MouseEvent, type ReactNode, useRef } from 'react';
import { S } from '../../l10n/localization-service';
import { FailureNotice } from './notice';
import { PagedRows } from './paged-rows';
import { useRowsInSight } from './rows-in-sight';
import { Tick } from './tick';
import { Wheel } from './wheel';
import styles from './virtual-table.module.css';

export interface TableColumn<Row> {
  key: string;
  title: ReactNode;
  /** A track of a grid: `120px`, `2fr`. */
  width: string;
  /** `end` for amounts and quantities. */
  align?: 'center' | 'end';
  cell: (row: Row, index: number) => ReactNode;
}

/** A box before each row, and one for all that are shown. */
export interface Ticks<Row> {
  isTicked: (row: Row) => boolean;
  isAllTicked: boolean;
  tick: (rows: readonly Row[], isTicked: boolean) => void;
}

interface VirtualTableProps<Row> {
  columns: readonly TableColumn<Row>[];
  /** An array, or `PagedRows` where there may be many. */
  rows: readonly Row[] | PagedRows<Row>;
  /** What an array can't say: that it is still on its way, or why it isn't there. */
  isLoading?: boolean;
  error?: unknown;
  onRetry?: () => unknown;
  /** Stands in for rows where there are none. */
  empty?: ReactNode;
  onRowClick?: (row: Row, index: number) => void;
  isSelected?: (row: Row) => boolean;
  /** The ground of a row that stands out. */
  rowColor?: (row: Row, index: number) => string | undefined;
  rowHeight?: number;
  /** `list` is that of the management pages: larger heads, more room. */
  look?: 'dense' | 'list';
  /** Of rows that are all at hand. */
  ticks?: Ticks<Row>;
}

/**
 * A list of any length with a head that stays in sight: only the rows on screen exist. It fills the height of its place.
 *
 *     const columns: readonly TableColumn<Order>[] = [{ key: 'number', title: S('…'), width: '1fr', cell: ({ orderNo }) => orderNo }];
 *     <VirtualTable columns={columns} rows={orders} onRowClick={openOrder} />
 */
export const VirtualTable = observer(function VirtualTable<Row>({ columns, rows, empty, onRowClick, isSelected, rowColor, rowHeight = 52, look = 'dense', ticks, ...state }: VirtualTableProps<Row>) {
  const { isLoading, error, retry } = rows instanceof PagedRows ? { isLoading: rows.state === 'loading', error: rows.state === 'failed' ? rows.error : null, retry: () => rows.reload() } : { ...state, retry: state.onRetry };
  if (error) {
    return (
      <div className={styles.notice}>
        <FailureNotice error={error} retry={retry} />
      </div>
    );
  }
  if (isLoading) {
    return (
      <div className={styles.notice} aria-busy>
        <Wheel size={40} />
        {S('common.loading')}
      </div>
    );
  }
  if (!rows.length) return <div className={styles.notice}>{empty ?? S('common.no_data')}</div>;
  return <Rows columns={columns} rows={rows} onRowClick={onRowClick} isSelected={isSelected} rowColor={rowColor} rowHeight={rowHeight} look={look} ticks={ticks} />;
});

/** A column that takes what is left stays wide enough to be read: a phone pushes the table aside instead. */
const trackOf = (width: string): string => width.replace(/^(?:minmax\(0, )?([\d.]+fr)\)?$/, 'minmax(var(--least-column), $1)');

const Rows = observer(function Rows<Row>({ columns, rows, onRowClick, isSelected, rowColor, rowHeight, look, ticks: given }: VirtualTableProps<Row> & { rowHeight: number }) {
  const view = useRef<HTMLDivElement>(null);
  const { first, last, onScroll } = useRowsInSight(view, rows, rowHeight);
  const ticks = rows instanceof PagedRows ? undefined : given;
  const gridTemplateColumns = [...(ticks ? ['40px'] : []), ...columns.map(({ width }) => trackOf(width))].join(' ');
  return (
    <div ref={view} className={styles.table} data-look={look} role="table" aria-rowcount={rows.length} onScroll={onScroll}>
      <div className={styles.head} style={{ gridTemplateColumns }} role="row">
        {ticks && (
          <div className={styles.tickCell} role="columnheader">
            <TickBox isTicked={ticks.isAllTicked} onTick={(ticked) => ticks.tick(rows as readonly Row[], ticked)} />
          </div>
        )}
        {columns.map(({ key, title, align }) => (
          <div key={key} className={styles.cell} data-align={align} role="columnheader">
            {title}
          </div>
        ))}
      </div>
      <div className={styles.rows} style={{ height: rows.length * rowHeight }}>
        {Array.from({ length: last - first + 1 }, (_, place) => first + place).map((index) => {
          const row = rows.at(index);
          if (row === undefined) {
            return (
              <div key={index} className={styles.row} style={{ gridTemplateColumns, height: rowHeight, top: index * rowHeight }} role="row" aria-busy>
                <div className={styles.cell}>
                  <div className={styles.coming} />
                </div>
              </div>
            );
          }
          const isTicked = given?.isTicked(row);
          return (
            <TableRow
              key={index}
              {...{ row, index, columns, gridTemplateColumns, rowHeight, onRowClick }}
              color={rowColor?.(row, index)}
              isSelected={isSelected?.(row) ?? isTicked}
              isTicked={isTicked}
              onTick={ticks?.tick}
            />
          );
        })}
      </div>
    </div>
  );
});

interface TableRowProps<Row> extends Pick<VirtualTableProps<Row>, 'columns' | 'onRowClick'> {
  row: Row;
  index: number;
  gridTemplateColumns: string;
  rowHeight: number;
  color: string | undefined;
  isSelected: boolean | undefined;
  isTicked: boolean | undefined;
  onTick: Ticks<Row>['tick'] | undefined;
}

/** A tap that ticks a row leaves the cursor in the search, as that on a button does. */
const leaveFocus = (event: MouseEvent): void => event.preventDefault();

/** Drawn anew only when it shows something else: the others stay as they are while the list is scrolled, ticked or read again. */
const TableRow = observer(function TableRow<Row>({ row, index, columns, gridTemplateColumns, rowHeight, color, isSelected, isTicked = false, onTick, onRowClick }: TableRowProps<Row>) {
  const style = { gridTemplateColumns, height: rowHeight, top: index * rowHeight, background: color };
  return (
    <div className={styles.row} style={style} role="row" data-action={onRowClick && true} aria-selected={isSelected} onMouseDown={onTick && onRowClick && leaveFocus} onClick={onRowClick && (() => onRowClick(row, index))}>
      {onTick && (
        <div className={styles.tickCell} role="cell">
          <TickBox isTicked={isTicked} onTick={(ticked) => onTick([row], ticked)} />
        </div>
      )}
      {columns.map(({ key, align, cell }) => (
        <div key={key} className={styles.cell} data-align={align} role="cell">
          {cell(row, index)}
        </div>
      ))}
    </div>
  );
});

/** Its whole cell is the button. */
const TickBox = ({ isTicked, onTick }: { isTicked: boolean; onTick: (isTicked: boolean) => void }) => (
  <button
    type="button"
    className={styles.tick}
    role="checkbox"
    aria-checked={isTicked}
    onClick={(event) => {
      event.stopPropagation();
      onTick(!isTicked);
    }}
  >
    <Tick isOn={isTicked} />
  </button>
);
