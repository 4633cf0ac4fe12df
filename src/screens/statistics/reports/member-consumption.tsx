/*
 * Lists the orders of members in the chosen days, narrowed by a search. The text from the search
 * box and the period from the range meet in find, whose result usePagedReport turns into the rows
 * of the table. Unlike the reports built on useReport, this one hands the table no loading state,
 * error or retry, only the rows.
 */
import { observer } from 'mobx-react-lite';
import { useCallback, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { paymentName } from '../../../models/payment-methods';
import { type MemberOrder, memberOrders } from '../../../services/statistics/member-orders';
import type { Period } from '../../../services/shifts/takings';
import { Money } from '../../../utils/money';
import { type TableColumn, VirtualTable } from '../../../widgets/kit/virtual-table';
import { OrderLink, Time, usualDays } from '../cells';
import { DateBar } from '../date-bar';
import { useDayRange, usePagedReport } from './report';
import styles from './report.module.css';
import { SearchBox } from '../search-box';

/** What the members bought. */
export const MemberConsumption = observer(function MemberConsumption() {
  const range = useDayRange();
  const [search, setSearch] = useState('');
  // Tied to the search alone: a new text makes a new function and so another list, while other
  // renders keep the one they have. The period is not captured here but comes in as an argument,
  // so a change of days needs no new function.
  const find = useCallback((period: Period) => memberOrders(period, search), [search]);
  const rows = usePagedReport(range, find);
  return (
    <div className={styles.list}>
      <DateBar range={range} choices={usualDays}>
        <SearchBox hint={S('stats.search_member')} onSearch={setSearch} />
        <span className={styles.count}>{S('stats.total_records', { count: rows.length })}</span>
      </DateBar>
      <div className={styles.table}>
        <VirtualTable columns={columns()} rows={rows} empty={S('statistics.no_member_records')} />
      </div>
    </div>
  );
});

/** This report says some of them its own way. */
const ownNames = { card: 'statistics.unionpay', scan: 'statistics.unionpay', points: 'statistics.points_pay' } as const;

/**
 * A function and not a constant, so the titles are looked up at each render and not once when the
 * module loads. The serial number is the place in the list counted from 1, so the same order may
 * carry another number after a search. A member without a phone gets no second line, and one
 * without a level gets a dash.
 */
const columns = (): readonly TableColumn<MemberOrder>[] => [
  { key: 'number', title: S('stats.serial_no'), width: '72px', cell: (_, index) => index + 1 },
  { key: 'time', title: S('statistics.time_label'), width: '120px', cell: ({ createdAt }) => <Time time={createdAt} /> },
  { key: 'order', title: S('statistics.order_no_label'), width: 'minmax(204px, 2fr)', cell: ({ orderNo }) => <OrderLink orderNo={orderNo} /> },
  { key: 'member', title: S('stats.member'), width: 'minmax(124px, 2fr)', cell: ({ memberName, memberPhone }) => <span className={styles.two}><strong>{memberName}</strong>{memberPhone && <small className={styles.soft}>{memberPhone}</small>}</span> },
  { key: 'level', title: S('stats.level'), width: 'minmax(90px, 1fr)', cell: ({ levelName }) => (levelName ? <span className={styles.badge} style={{ background: 'var(--warning)' }}>{levelName}</span> : <span className={styles.soft}>-</span>) },
  { key: 'original', title: S('stats.original_price'), width: '126px', align: 'end', cell: ({ originalAmount }) => <span className={styles.soft}>¥{Money.format(originalAmount)}</span> },
  { key: 'paid', title: S('stats.actual_paid'), width: '110px', align: 'end', cell: ({ paidAmount }) => <strong className={styles.gain}>¥{Money.format(paidAmount)}</strong> },
  { key: 'method', title: S('stats.payment_method'), width: '126px', align: 'center', cell: ({ paymentMethod }) => paymentName(paymentMethod ?? '', ownNames) },
  { key: 'points', title: S('stats.points'), width: '110px', align: 'end', cell: ({ pointsEarned, pointsUsed }) => <Points earned={pointsEarned} used={pointsUsed} /> },
];

/**
 * Earned and used points stand side by side, each only if above zero: 12 and 5 give +12 -5, while
 * 12 and 0 give just +12.
 */
function Points({ earned, used }: { earned: number; used: number }) {
  // Without this, an order that moved no points would leave its cell blank.
  if (earned <= 0 && used <= 0) return <span className={styles.soft}>-</span>;
  return (
    <>
      {earned > 0 && <span className={styles.gain}>+{earned}</span>}
      {used > 0 && <span className={styles.loss}> -{used}</span>}
    </>
  );
}
