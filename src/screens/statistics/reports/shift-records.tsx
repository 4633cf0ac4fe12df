/*
 * Lists the shifts of the chosen days under four totals. useDayRange holds the days, useReport
 * reads the records for them, and both the totals and the table are drawn from that one answer.
 * Refresh and retry call range.renew and not the report, which asks again when it is given another
 * period. The button in a row opens the detail dialog with the record already at hand.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { readShiftRecords, type ShiftRecord } from '../../../services/shifts/shift-records';
import { Money } from '../../../utils/money';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { type TableColumn, VirtualTable } from '../../../widgets/kit/virtual-table';
import { CloudDoneIcon, RefreshIcon } from '../../../widgets/shell/icons';
import { ask } from '../../../widgets/shell/layers/navigator';
import { Plain } from '../cells';
import { DateBar } from '../date-bar';
import { Card, colors, Figure, Figures } from '../figures';
import { CloudOffIcon } from '../icons';
import { useDayRange, useReport } from './report';
import styles from './report.module.css';
import { ShiftDetailDialog, storedMinute } from './shift-detail-dialog';

/**
 * For single amounts, which the records hold in yuan. The totals are added up in cents and go
 * through Money.display instead.
 */
const yuan = (amount: number): string => `¥${Money.format(amount)}`;

/** The shifts that were handed over. */
export const ShiftRecords = observer(function ShiftRecords() {
  const range = useDayRange();
  // readShiftRecords is handed over as it is because it stays the same function between drawings.
  // An arrow written here would be new each time, and since an answer causes a drawing, each
  // answer would set off the next reading.
  const report = useReport(range, readShiftRecords);
  // Until there is an answer both defaults apply: the table has no rows, and the count and the
  // sums are zero.
  const { records = [], isOfPeriod = true } = report.answer ?? {};
  // Records the answer marks as not of the period stay in the table but are kept out of the count
  // and the sums. With 20 such records the table has 20 rows while the shift count shows 0.
  const counted = isOfPeriod ? records : [];
  // Each amount is turned into cents before it is added, because fractions of a yuan do not add up
  // exactly in binary: 0.1 + 0.2 gives 0.30000000000000004, while 10 + 20 cents gives 30. The sum
  // starts at 0, so an empty list is no special case.
  const sum = (column: 'totalAmount' | 'rechargeTotal' | 'refundTotal'): string => `¥${Money.display(counted.reduce((cents, record) => cents + Money.yuanToCents(record[column]), 0))}`;
  return (
    <div className={styles.list}>
      <DateBar range={range} choices={['today', 'yesterday', 'thisWeek', 'thisMonth']}>
        <span className={styles.count}>
          <TouchButton kind="quiet" size="small" icon={<RefreshIcon size={22} />} title={S('stats.refresh')} aria-label={S('stats.refresh')} onClick={range.renew} />
        </span>
      </DateBar>
      <Card>
        <Figures places={4}>
          <Figure label={S('stats.shift_count')} value={String(counted.length)} color={colors.violet} />
          <Figure label={S('statistics.sales_total')} value={sum('totalAmount')} color={colors.alipay} />
          <Figure label={S('statistics.recharge_total')} value={sum('rechargeTotal')} color={colors.wechat} />
          <Figure label={S('statistics.refund_total')} value={sum('refundTotal')} color={colors.scan} />
        </Figures>
      </Card>
      <div className={styles.table}>
        <VirtualTable columns={columns()} rows={records} isLoading={report.isLoading} error={report.error} onRetry={range.renew} empty={S('stats.no_shift_records')} />
      </div>
    </div>
  );
});

/**
 * Called at each drawing, so the titles are looked up anew. The detail button passes the whole
 * record, and `void` drops the promise of `ask`, since nothing here waits for the dialog to close.
 */
const columns = (): readonly TableColumn<ShiftRecord>[] => [
  { key: 'number', title: S('stats.serial_no'), width: '64px', cell: (_, index) => index + 1 },
  { key: 'shift', title: S('stats.shift_id'), width: 'minmax(150px, 3fr)', cell: ({ shiftNo }) => shiftNo },
  { key: 'cashier', title: S('statistics.cashier_name'), width: 'minmax(88px, 2fr)', cell: ({ cashierName }) => cashierName },
  { key: 'start', title: S('stats.start_shift_time'), width: '176px', cell: ({ startTime }) => <Plain text={storedMinute(startTime)} /> },
  { key: 'end', title: S('stats.end_shift_time'), width: '176px', cell: ({ endTime }) => <Plain text={storedMinute(endTime)} /> },
  { key: 'orders', title: S('statistics.order_num'), width: '100px', align: 'end', cell: ({ orderCount }) => orderCount },
  { key: 'sales', title: S('statistics.sales_amount'), width: '126px', align: 'end', cell: ({ totalAmount }) => <Plain text={yuan(totalAmount)} /> },
  { key: 'cash', title: S('statistics.cash_due'), width: '126px', align: 'end', cell: ({ actualCash }) => <Plain text={yuan(actualCash)} /> },
  { key: 'sent', title: S('statistics.sync_status'), width: '84px', align: 'center', cell: ({ isSynced }) => (isSynced ? <span className={styles.gain}><CloudDoneIcon size={22} /></span> : <span className={styles.warning}><CloudOffIcon size={22} /></span>) },
  { key: 'detail', title: S('statistics.operation'), width: '96px', align: 'center', cell: (record) => <TouchButton kind="quiet" size="small" onClick={() => void ask(ShiftDetailDialog, { record })}>{S('stats.detail')}</TouchButton> },
];
