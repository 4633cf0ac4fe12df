/*
 * Lists the refunds and gifts of a range of days in a paged table, narrowed by kind and by a
 * search text. Both filters are local state and are folded into `find`, which turns a period into
 * a source of rows. usePagedReport keeps one PagedRows and reloads it when `find` or the period
 * changes. The record count in the bar and the table read that same object, so they go together.
 */
import { observer } from 'mobx-react-lite';
import { useCallback, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { type RefundOrGift, type RefundOrGiftFilter, refundsAndGifts } from '../../../services/statistics/refunds-and-gifts';
import type { Period } from '../../../services/shifts/takings';
import { Money } from '../../../utils/money';
import { Segments } from '../../../widgets/kit/tabs';
import { type TableColumn, VirtualTable } from '../../../widgets/kit/virtual-table';
import { OrderLink, Time, usualDays } from '../cells';
import { DateBar } from '../date-bar';
import { quantity } from '../formats';
import { useDayRange, usePagedReport } from './report';
import styles from './report.module.css';
import { SearchBox } from '../search-box';

/**
 * Taken from the filter's own type, so the choices here have to fit what refundsAndGifts accepts.
 */
type Kind = RefundOrGiftFilter['kind'];

/** What came back, and what was given away. */
export const RefundGiftDetails = observer(function RefundGiftDetails() {
  const range = useDayRange();
  const [search, setSearch] = useState('');
  const [kind, setKind] = useState<Kind>('refund');
  // Stays the same function until the kind or the search text changes. usePagedReport has it among
  // the dependencies of its effect, so a function made anew at each drawing would reload the list
  // each time.
  const find = useCallback((period: Period) => refundsAndGifts({ period, kind, search }), [kind, search]);
  const rows = usePagedReport(range, find);
  // `as const` keeps each value a literal; widened to string, the choices would no longer fit
  // Segments<Kind>.
  const kinds = [{ value: 'all', label: S('stats.all') }, { value: 'refund', label: S('stats.refund_filter') }, { value: 'gift', label: S('stats.gift_filter') }] as const;
  return (
    <div className={styles.list}>
      <DateBar range={range} choices={usualDays}>
        <SearchBox hint={S('stats.search_order_product')} onSearch={setSearch} />
        <Segments<Kind> choices={kinds} value={kind} onChange={setKind} />
        <span className={styles.count}>{S('stats.total_records', { count: rows.length })}</span>
      </DateBar>
      <div className={styles.table}>
        <VirtualTable columns={columns()} rows={rows} empty={S('stats.no_refund_records')} />
      </div>
    </div>
  );
});

/**
 * Looked up by the kind of a row, so there is no entry for 'all', which is only a choice of the
 * filter. It holds text keys and not texts: the words are fetched when a cell is drawn, not once
 * when the module loads.
 */
const badges = { refund: { label: 'stats.refund_filter', color: 'var(--danger)' }, gift: { label: 'stats.gift_filter', color: 'var(--warning)' } } as const;

/**
 * The serial number is the place in the list, so index 0 shows 1, and another filter numbers the
 * rows afresh. The reason column shows the gift label for a gift whatever its reason, and '-' for
 * a refund whose reason is empty.
 */
const columns = (): readonly TableColumn<RefundOrGift>[] => [
  { key: 'number', title: S('stats.serial_no'), width: '72px', cell: (_, index) => index + 1 },
  { key: 'time', title: S('statistics.time_label'), width: '120px', cell: ({ time }) => <Time time={time} /> },
  { key: 'order', title: S('statistics.order_no_label'), width: 'minmax(204px, 2fr)', cell: ({ orderNo }) => <OrderLink orderNo={orderNo} /> },
  { key: 'type', title: S('stats.type'), width: '90px', align: 'center', cell: ({ kind }) => <span className={styles.badge} style={{ background: badges[kind].color }}>{S(badges[kind].label)}</span> },
  { key: 'product', title: S('stats.product_name'), width: 'minmax(140px, 3fr)', cell: ({ productName }) => productName || S('stats.refund_filter') },
  { key: 'quantity', title: S('stats.by_quantity'), width: '90px', align: 'end', cell: (row) => quantity(row.quantity) },
  { key: 'amount', title: S('stats.total_amount'), width: '120px', align: 'end', cell: ({ amount, kind }) => <span style={{ color: badges[kind].color }}>¥{Money.format(amount)}</span> },
  { key: 'reason', title: S('stats.reason'), width: 'minmax(90px, 1fr)', cell: ({ reason, kind }) => (kind === 'gift' ? S('stats.gift_filter') : reason || '-') },
];
