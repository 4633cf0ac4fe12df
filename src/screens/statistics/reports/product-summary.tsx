/*
 * Lists what each product sold in the chosen days, with a search and a choice of ranking. The
 * search takes part in the reading, so a new text gives useReport a new function to read with. The
 * ranking is applied here to rows that were already read, so switching it is immediate. Count and
 * totals cover the rows found, not all products.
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
import { colors } from '../figures';
import { money, quantity } from '../formats';
import { useDayRange, useReport } from './report';
import styles from './report.module.css';
import { SearchBox } from '../search-box';

/**
 * Each value is also the name of a numeric column of SoldGoods, which lets one value choose both
 * what to sort by and what to sum.
 */
type Order = 'quantity' | 'sales';

/** What each product sold. */
export const ProductSummary = observer(function ProductSummary() {
  const range = useDayRange();
  const [search, setSearch] = useState('');
  const [by, setBy] = useState<Order>('quantity');
  // The ranking is left out of the dependencies on purpose: it changes the order of the rows, not
  // which ones are read.
  const read = useCallback((period: Period, signal: AbortSignal) => readSoldGoods(period, 'product', { search, signal }), [search]);
  const report = useReport(range, read);
  // The biggest come first. toSorted makes a new array, so the answer held by the report is not
  // reordered while drawing; products with equal values keep the order in which they came.
  const rows = (report.answer ?? []).toSorted((one, other) => other[by] - one[by]);
  // Quantities may be fractions, whose sum can be slightly off. The strip therefore rounds to
  // thousandths: 2.9999999999999996 becomes 3 and is shown as 3, where it would otherwise read
  // 3.00.
  const sum = (column: Order): number => rows.reduce((total, row) => total + row[column], 0);
  const orders = [{ value: 'quantity', label: S('stats.by_quantity') }, { value: 'sales', label: S('stats.by_amount') }] as const;
  return (
    <div className={styles.list}>
      <DateBar range={range} choices={usualDays}>
        <SearchBox hint={S('stats.search_product_barcode')} onSearch={setSearch} />
        <Segments<Order> choices={orders} value={by} onChange={setBy} />
        <span className={styles.count}>{S('stats.total_products', { count: rows.length })}</span>
      </DateBar>
      <div className={styles.strip}>
        <strong style={{ color: colors.wechat }}>{S('stats.total_quantity')}: <bdi dir="ltr">{quantity(Math.round(sum('quantity') * 1000) / 1000)}</bdi></strong>
        <strong style={{ color: colors.alipay }}>{S('stats.total_amount')}: <bdi dir="ltr">{money(sum('sales'))}</bdi></strong>
      </div>
      <div className={styles.table}>
        <VirtualTable columns={columns()} rows={rows} isLoading={report.isLoading} error={report.error} onRetry={range.renew} empty={S('stats.no_sales_records')} />
      </div>
    </div>
  );
});

/**
 * The rank is the place after sorting, so it changes with the chosen ranking and counts only the
 * products that were found.
 */
const columns = (): readonly TableColumn<SoldGoods>[] => [
  { key: 'rank', title: S('stats.ranking'), width: '72px', cell: (_, index) => <Rank index={index} /> },
  { key: 'name', title: S('stats.product_name'), width: 'minmax(140px, 3fr)', cell: ({ name }) => inOwnWords(name) },
  { key: 'barcode', title: S('stats.barcode'), width: 'minmax(150px, 2fr)', cell: ({ barcode }) => <span className={styles.soft}>{barcode}</span> },
  { key: 'quantity', title: S('stats.sales_volume'), width: '126px', align: 'end', cell: (row) => <strong>{quantity(row.quantity)}</strong> },
  { key: 'sales', title: S('statistics.sales_amount'), width: '150px', align: 'end', cell: ({ sales }) => <span className={styles.gain}>{money(sales)}</span> },
  { key: 'orders', title: S('statistics.order_num'), width: '100px', align: 'end', cell: ({ orders }) => orders },
];
