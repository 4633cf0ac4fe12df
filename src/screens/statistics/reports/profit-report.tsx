/*
 * Shows sales, cost and profit of the chosen days, either order by order or grouped by product,
 * category or supplier. ProfitReport holds the range and the mode, so the days stay as they are
 * when the mode changes. ByOrder loads its rows in pages and has the totals read separately;
 * ByGoods gets all rows at once and sums them itself. Both show their totals through Totals and
 * share the money columns from amounts.
 */
import { observer } from 'mobx-react-lite';
import { useCallback, useState } from 'react';
import { inOwnWords } from '../../../l10n/known-phrases';
import { S } from '../../../l10n/localization-service';
import { type GoodsGroup, readSoldGoods, type SoldGoods } from '../../../services/statistics/sold-goods';
import { countSoldOrders, marginOf, type OrderProfit, type ProfitTotals, readOrderProfits, readProfitTotals } from '../../../services/statistics/sold-orders';
import type { Period } from '../../../services/shifts/takings';
import { Segments } from '../../../widgets/kit/tabs';
import type { RowSource } from '../../../widgets/kit/paged-rows';
import { type TableColumn, VirtualTable } from '../../../widgets/kit/virtual-table';
import { Gain, OrderLink, Rank, Time, usualDays } from '../cells';
import { DateBar } from '../date-bar';
import type { DayRange } from '../day-range';
import { Card, colors, Figure, Figures } from '../figures';
import { money, percent, quantity } from '../formats';
import { useDayRange, usePagedReport, useReport } from './report';
import styles from './report.module.css';

/**
 * Everything but the summary is a group that readSoldGoods understands, so after the check for
 * summary the mode can be passed on as it is.
 */
type Mode = 'summary' | GoodsGroup;

/** What was earned: by order, or by what was sold. */
export const ProfitReport = observer(function ProfitReport() {
  const range = useDayRange();
  const [mode, setMode] = useState<Mode>('summary');
  const modes = [
    { value: 'summary', label: S('stats.summary_profit') },
    { value: 'product', label: S('stats.product_profit') },
    { value: 'category', label: S('stats.category_profit') },
    { value: 'supplier', label: S('stats.supplier_profit') },
  ] as const;
  // The key makes React build ByGoods anew for each group. Without it the component would live on
  // with its state, and the rows of one group could appear under the titles of another until the
  // new ones arrive.
  return (
    <div className={styles.list}>
      <DateBar range={range} choices={usualDays}>
        <Segments<Mode> choices={modes} value={mode} onChange={setMode} />
      </DateBar>
      {mode === 'summary' ? <ByOrder range={range} /> : <ByGoods key={mode} range={range} by={mode} />}
    </div>
  );
});

/**
 * Counting and loading are handed over as functions, so nothing is read until the paged list asks.
 * Both use the same period; the count has to match what load can deliver, page by page, from
 * offset on.
 */
const soldOrders = (period: Period): RowSource<OrderProfit> => ({ count: () => countSoldOrders(period), load: (offset, limit) => readOrderProfits(period, offset, limit) });

const ByOrder = observer(function ByOrder({ range }: { range: DayRange }) {
  // The totals have to be read by themselves, because the paged rows need not all be loaded and
  // can't be summed here. Until they come, Totals gets nothing and shows dashes, independently of
  // the table.
  const { answer: figures } = useReport(range, readProfitTotals);
  const rows = usePagedReport(range, soldOrders);
  return (
    <>
      <Totals totals={figures} countLabel={S('statistics.order_num')} />
      <div className={styles.table}>
        <VirtualTable columns={orderColumns()} rows={rows} empty={S('stats.no_data')} />
      </div>
    </>
  );
});

const ByGoods = observer(function ByGoods({ range, by }: { range: DayRange; by: GoodsGroup }) {
  // The signal lets a read be called off. Orders are not counted, as no column here shows them.
  const read = useCallback((period: Period, signal: AbortSignal) => readSoldGoods(period, by, { signal }), [by]);
  const report = useReport(range, read);
  const rows = report.answer ?? [];
  const sum = (column: 'sales' | 'cost'): number => rows.reduce((total, row) => total + row[column], 0);
  // Without an answer the totals are null and show as dashes. An empty answer is still an answer:
  // an empty array is truthy, so a period without sales shows zeros. The count is that of the
  // groups, not of the pieces sold.
  return (
    <>
      <Totals totals={report.answer && { count: rows.length, sales: sum('sales'), cost: sum('cost') }} countLabel={S('stats.item_count')} />
      <div className={styles.table}>
        <VirtualTable columns={goodsColumns(by)} rows={rows} isLoading={report.isLoading} error={report.error} onRetry={range.renew} empty={S('stats.no_data')} />
      </div>
    </>
  );
});

/**
 * Tells figures that are not there yet from figures that are zero: null gives dashes, zeros give
 * zeros.
 */
function Totals({ totals, countLabel }: { totals: ProfitTotals | null; countLabel: string }) {
  // The zeros only let the sums below run without an answer; shown keeps them off the screen.
  const { count, sales, cost } = totals ?? { count: 0, sales: 0, cost: 0 };
  const shown = (text: string): string => (totals ? text : '-');
  // Sales of 8000 cents against a cost of 10000 are a loss of 2000 and take the scan color;
  // breaking even still counts as a gain. Profit and rate share the color, since they share the
  // sign.
  const profitColor = sales < cost ? colors.scan : colors.wechat;
  return (
    <Card>
      <Figures places={5}>
        <Figure label={S('statistics.sales_total')} value={shown(money(sales))} color={colors.alipay} />
        <Figure label={S('stats.cost_total')} value={shown(money(cost))} color={colors.cash} />
        <Figure label={S('stats.profit_total')} value={shown(money(sales - cost))} color={profitColor} />
        <Figure label={S('stats.profit_rate')} value={shown(percent(marginOf({ sales, cost })))} color={profitColor} />
        <Figure label={countLabel} value={shown(String(count))} color={colors.violet} />
      </Figures>
    </Card>
  );
}

/**
 * Asks only for sales and cost of a row, so the same four columns fit both orders and goods. The
 * margin cell passes the profit in cents along with its text, so Gain has the amount as well as
 * the percentage.
 */
const amounts = (): readonly TableColumn<Pick<SoldGoods, 'sales' | 'cost'>>[] => [
  { key: 'sales', title: S('statistics.sales_amount'), width: '150px', align: 'end', cell: ({ sales }) => money(sales) },
  { key: 'cost', title: S('statistics.cost'), width: '130px', align: 'end', cell: ({ cost }) => money(cost) },
  { key: 'profit', title: S('stats.profit'), width: '130px', align: 'end', cell: ({ sales, cost }) => <Gain cents={sales - cost} /> },
  { key: 'margin', title: S('stats.profit_rate'), width: '112px', align: 'end', cell: (row) => <Gain cents={row.sales - row.cost} text={percent(marginOf(row))} /> },
];

const orderColumns = (): readonly TableColumn<OrderProfit>[] => [
  { key: 'number', title: S('stats.serial_no'), width: '80px', cell: (_, index) => index + 1 },
  { key: 'time', title: S('statistics.time_label'), width: '120px', cell: ({ createdAt }) => <Time time={createdAt} /> },
  { key: 'order', title: S('statistics.order_no_label'), width: 'minmax(204px, 1fr)', cell: ({ orderNo }) => <OrderLink orderNo={orderNo} /> },
  ...amounts(),
];

/**
 * Indexed by GoodsGroup, so a group without a title here is a compile error and not an empty
 * heading.
 */
const nameKeys = { product: 'stats.product_name', category: 'stats.category_name', supplier: 'stats.supplier_name' } as const;

/**
 * The number of products is left out when grouping by product, where each row stands for a product
 * itself. The rank is the row's place as it was read; nothing here sorts.
 */
const goodsColumns = (by: GoodsGroup): readonly TableColumn<SoldGoods>[] => [
  { key: 'rank', title: S('stats.ranking'), width: '72px', cell: (_, index) => <Rank index={index} /> },
  { key: 'name', title: S(nameKeys[by]), width: 'minmax(140px, 1fr)', cell: ({ name }) => inOwnWords(name) },
  { key: 'quantity', title: S('stats.sales_volume'), width: '126px', align: 'end', cell: (row) => quantity(row.quantity) },
  ...amounts(),
  ...(by === 'product' ? [] : [{ key: 'products', title: S('stats.product_count'), width: '100px', align: 'end', cell: ({ products }: SoldGoods) => products } as const]),
];
