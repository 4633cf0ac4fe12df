import { observer } from 'mobx-react-lite';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import { errorText } from '../../utils/error-text';
import { RefreshIcon } from '../shell/icons';
import styles from './list-frame.module.css';
import type { ListPage } from './list-page';
import { Pager } from './pager';
import { TapShield } from './tap-shield';
import { type TableColumn, VirtualTable } from './virtual-table';

interface ListFrameProps<Row extends { id: number | null }, Filter> {
  list: ListPage<Row, Filter>;
  columns: readonly TableColumn<Row>[];
  /** The white strip above, most often a `SectionBar`. */
  bar?: ReactNode;
  /** Of lists that have a title of their own, with their buttons at the end. */
  title?: ReactNode;
  actions?: ReactNode;
  /** Why there is nothing, and the way on: a `Notice`. */
  empty?: ReactNode;
  /** 88 with pictures, 56 without. */
  rowHeight?: number;
  hasTicks?: boolean;
  onRowClick?: (row: Row, index: number) => void;
  /** In the place of the usual `Pager`. */
  pager?: ReactNode;
}

/** A management list: strip, title, table and pager. It fills its place. */
export const ListFrame = observer(function ListFrame<Row extends { id: number | null }, Filter>({ list, columns, bar, title, actions, empty, rowHeight = 56, hasTicks, onRowClick, pager }: ListFrameProps<Row, Filter>) {
  const { rows, error, isLoading, isTicked, isPageTicked, tick, reload, turn } = list;
  const table = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => void table.current?.querySelector('[role=table]')?.scrollTo({ top: 0 }), [turn]);
  return (
    <div className={styles.frame}>
      {bar}
      {(title || actions) && (
        <header className={styles.head}>
          <h2>{title}</h2>
          {actions}
        </header>
      )}
      <div className={styles.list}>
        {error !== null && rows.length > 0 && (
          <button type="button" className={styles.failure} role="alert" onClick={() => void reload()}>
            <RefreshIcon size={20} />
            {S('common.load_failed')}: {inOwnWords(errorText(error))}
          </button>
        )}
        <div ref={table} className={styles.table}>
          <VirtualTable
            look="list"
            columns={columns}
            rows={rows}
            // What was shown stays, below what went wrong.
            error={rows.length ? null : error}
            isLoading={isLoading}
            onRetry={reload}
            empty={empty}
            rowHeight={rowHeight}
            onRowClick={onRowClick}
            ticks={hasTicks ? { isTicked, isAllTicked: isPageTicked, tick } : undefined}
          />
          <TapShield of={rows.map(({ id }) => id).join()} />
        </div>
        {pager ?? <Pager list={list} />}
      </div>
    </div>
  );
});
