import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { LocalizationService, S } from '../../l10n/localization-service';
import type { JsonRecord } from '../../models/read-json';
import { type InventoryList as ListAction, InventoryService } from '../../services/inventory/inventory-service';
import { idOf } from '../../services/inventory/document-kinds';
import { shared } from '../../utils/registry';
import { ListFrame } from '../kit/list-frame';
import { ListPage } from '../kit/list-page';
import { ServerPager } from '../kit/pager';
import { TouchButton, type TouchButtonProps } from '../kit/touch-button';
import type { TableColumn } from '../kit/virtual-table';
import { useInSight, usePageShown } from '../shell/layers/page-shown';
import styles from './inventory-list.module.css';

/** A record as the server lists it. */
export interface InventoryRow {
  id: number | null;
  record: JsonRecord;
}

/** Whether the list is still on screen: what a slow server lets open later must not cover a sale, nor a locked till. */
export type IsInSight = () => boolean;

export interface RowAction {
  label: string;
  kind?: TouchButtonProps['kind'];
  run: (isInSight: IsInSight) => unknown;
}

interface InventoryListProps {
  title: ReactNode;
  /** What the server is asked for. */
  action: ListAction;
  /** The page's search; another word begins on the first page. */
  keyword: string;
  columns: readonly TableColumn<InventoryRow>[];
  /** Of one row, in their order; deleting comes last. */
  rowActions: (row: InventoryRow, reload: () => Promise<void>) => readonly RowAction[];
  /** The most that a row can have, for the width of their column. */
  actionCount: number;
  /** At the end of the title's line. */
  actions?: (reload: () => Promise<void>, rows: readonly InventoryRow[]) => ReactNode;
}

/** One page after another of what the server keeps: documents, suppliers, bills. */
export const InventoryList = observer(function InventoryList({ title, action, keyword, columns, rowActions, actionCount, actions }: InventoryListProps) {
  const [list] = useState(() => new ListPage(readPage(action), { keyword }, 20, true));
  useEffect(() => {
    if (keyword !== list.filter.keyword) void list.ask({ keyword });
  }, [keyword, list]);
  useEffect(() => () => list.dispose(), [list]);
  const isInSight = useInSight();
  usePageShown(() => void list.reload());
  return <ListFrame list={list} title={title} actions={actions?.(list.reload, list.rows)} columns={[...columns, actionColumn(rowActions, actionCount, list.reload, isInSight)]} pager={<ServerPager list={list} />} />;
});

/** Chinese heads, statuses and buttons are short: on a small screen names get what that leaves. */
export const widthOf = (chinese: number, others: number): string => `${shared(LocalizationService).currentLanguage.code === 'zh' ? chinese : others}px`;

/** In two lines where its column is too narrow: nobody knows a document by half its number. */
export const Words = ({ children }: { children: ReactNode }) => <span className={styles.words}>{children}</span>;

const actionColumn = (rowActions: InventoryListProps['rowActions'], count: number, reload: () => Promise<void>, isInSight: IsInSight): TableColumn<InventoryRow> => ({
  key: 'actions',
  title: S('common.actions'),
  width: widthOf(count * 68 + 8, count * 80 + 8),
  cell: (row) => (
    <span className={styles.actions}>
      {rowActions(row, reload).map(({ label, kind = 'soft', run }) => (
        <TouchButton key={label} kind={kind} size="small" onClick={() => run(isInSight)}>
          {label}
        </TouchButton>
      ))}
    </span>
  ),
});

const readPage =
  (action: ListAction): ConstructorParameters<typeof ListPage<InventoryRow, { keyword: string }>>[0] =>
  async ({ filter: { keyword }, page, size }) => {
    const { rows, total } = await shared(InventoryService).list(action, { page, size, keyword });
    return { rows: rows.map((record) => ({ id: idOf(record), record })), total };
  };
