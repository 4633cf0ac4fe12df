/*
 * Ranks categories or suppliers by what they sold in the chosen days. The mode decides three
 * things at once: what the reader groups by, the words for names and counts, and, through a new
 * read function, when useReport gets something else to read. The total is summed here from the
 * rows and handed to the columns, which need it for each row's share.
 */
import { observer } from 'mobx-react-lite';
import { useCallback, useState } from 'react';
import { inOwnWords } from '../../../l10n/known-phrases';
import { S } from '../../../l10n/localization-service';
import { readSoldGoods, type SoldGoods } from '../../../services/statistics/sold-goods';
import type { Period } from '../../../services/shifts/takings';
import { Segments } from '../../../widgets/kit/tabs';
import { type TableColumn, VirtualTable } from '../../../widgets/kit/virtual-table';
import { Rank, usualDays } from '../cells';
import { DateBar } from '../date-bar';
import { money, percent, quantity } from '../formats';
import { useDayRange, useReport } from './report';
import styles from './report.module.css';

/**
 * These values go to readSoldGoods as they are, so they must remain groups it accepts.
 */
type Mode = 'category' | 'supplier';

/** What sold best, by category or by supplier. */
export const CategorySummary = observer(function CategorySummary() {
  const range = useDayRange();
  const [mode, setMode] = useState<Mode>('category');
  // A new function only when the mode changes; one made on each render would look like another
  // report each time. The signal is passed on so that a read can be called off. Counting orders is
  // asked for explicitly, for the last column.
  const read = useCallback((period: Period, signal: AbortSignal) => readSoldGoods(period, mode, { countsOrders: true, signal }), [mode]);
  const report = useReport(range, read);
  // Before the first answer there are no rows, so the count and the total stand at zero.
  const rows = report.answer ?? [];
  const total = rows.reduce((sum, { sales }) => sum + sales, 0);
  const modes = [{ value: 'category', label: S('stats.by_category') }, { value: 'supplier', label: S('stats.by_supplier') }] as const;
  return (
    <div className={styles.list}>
      <DateBar range={range} choices={usualDays}>
        <Segments<Mode> choices={modes} value={mode} onChange={setMode} />
        <span className={styles.count}>{S(mode === 'category' ? 'stats.total_categories' : 'stats.total_suppliers', { count: rows.length })}</span>
      </DateBar>
      <div className={styles.strip}>
        <strong>{S('stats.total_sales_amount')}: <bdi dir="ltr">{money(total)}</bdi></strong>
      </div>
      <div className={styles.table}>
        <VirtualTable columns={columnsOf(mode, total)} rows={rows} isLoading={report.isLoading} error={report.error} onRetry={range.renew} empty={S('stats.no_sales_records')} />
      </div>
    </div>
  );
});

/**
 * Made anew on each render, since the titles depend on the mode and the shares on the total. With
 * a total of 12000 cents, sales of 3000 show as 25.0%; a total of zero gives 0.0%. The rank is
 * simply the row's place, and nothing here sorts the rows.
 */
const columnsOf = (mode: Mode, total: number): readonly TableColumn<SoldGoods>[] => [
  { key: 'rank', title: S('stats.ranking'), width: '72px', cell: (_, index) => <Rank index={index} /> },
  { key: 'name', title: S(mode === 'category' ? 'stats.category_name' : 'stats.supplier_name'), width: 'minmax(140px, 1fr)', cell: ({ name }) => inOwnWords(name) },
  { key: 'quantity', title: S('stats.sales_volume'), width: '126px', align: 'end', cell: (row) => quantity(row.quantity) },
  { key: 'sales', title: S('statistics.sales_amount'), width: '150px', align: 'end', cell: ({ sales }) => money(sales) },
  { key: 'share', title: S('stats.percentage'), width: '100px', align: 'end', cell: ({ sales }) => percent(total > 0 ? (sales / total) * 100 : 0) },
  { key: 'products', title: S('stats.product_count'), width: '100px', align: 'end', cell: ({ products }) => products },
  { key: 'orders', title: S('statistics.order_num'), width: '100px', align: 'end', cell: ({ orders }) => orders },
];
