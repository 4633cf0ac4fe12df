/*
 * Shows batches by how near they are to expiry and lets the user process those that have expired
 * or soon will. ExpiryAlerts keeps the warning period and the list; AlertBoard draws the cards,
 * search and table from it. Changing the period reloads the list, so counts and rows are both
 * worked out for the new number of days. Processing goes from the row's button through a
 * confirmation to ExpiryAlerts, which reloads the list when it succeeds.
 */
import { Select } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { BatchRow, ExpiryStatus } from '../../../services/products/shelf/expiry-alert-service';
import { realText } from '../../../utils/real-text';
import type { TableColumn } from '../../kit/virtual-table';
import { confirm } from '../../shell/layers/confirm';
import { CheckCircleIcon, ClockIcon, ErrorIcon, TrashIcon, WarningIcon } from '../../shell/icons';
import { MessageBar } from '../../shell/messages/message-bar';
import type { DialogProps } from '../../shell/layers/navigator';
import { AlertBoard, type Look, StatusChip } from './alert-board';
import styles from './alert-board.module.css';
import { PackageIcon } from '../catalogue-icons';
import { ExpiryAlerts } from './expiry-alerts';

/**
 * The starting period of ExpiryAlerts, 7, has to be among these, or the selection would open with
 * nothing chosen.
 */
const windows = [3, 5, 7, 14, 30];

/**
 * A function, so that the labels are looked up at each render and not once when the module loads.
 * The key order is also the order of the cards.
 */
const looksNow = (): Record<ExpiryStatus, Look> => ({
  expired: { label: S('expiry_alert.expired'), color: '#FC8181', ink: 'var(--danger)', Icon: ErrorIcon },
  expiring: { label: S('expiry_alert.expiring_soon'), color: '#F6AD55', ink: 'var(--warning)', Icon: WarningIcon },
  normal: { label: S('expiry_alert.normal'), color: '#68D391', ink: 'var(--success)', Icon: CheckCircleIcon },
});

/**
 * Grounds for whole rows; undefined leaves a normal row uncoloured.
 */
const tints: Readonly<Record<ExpiryStatus, string | undefined>> = { expired: '#fff5f5', expiring: '#fffaf0', normal: undefined };

/**
 * Cuts a time off the date: '2024-04-09 00:00:00' shows as '2024-04-09', and null as '-'.
 */
const shortDate = (date: string | null): string => date?.slice(0, 10) ?? '-';

/** Which deliveries have expired or soon will. */
export const ExpiryAlertScreen = observer(function ExpiryAlertScreen({ close }: DialogProps<void>) {
  // Kept in state so that the filter, search and period outlast a render; a new ExpiryAlerts each
  // time would start a new load as well.
  const [alerts] = useState(() => new ExpiryAlerts());
  const { list } = alerts;
  // Nothing is changed until the user agrees. A false answer from alerts.process shows the failure
  // message and leaves the list as it was; after a true one the list is already being reloaded, so
  // no load is needed here.
  const process = async (batch: BatchRow): Promise<void> => {
    const content = S('expiry_alert.confirm_process_msg', { batchNo: batch.batch_no ?? '', productName: batch.product_name ?? '' });
    const agreed = await confirm({ title: S('expiry_alert.confirm_process'), content, yes: S('expiry_alert.confirm_process'), no: S('expiry_alert.cancel'), danger: true });
    if (!agreed) return;
    if (await alerts.process(batch)) MessageBar.show(S('expiry_alert.batch_processed'), { kind: 'success' });
    else MessageBar.show(S('common.operation_failed'), { kind: 'error' });
  };
  // Select works with strings, hence the conversions both ways. Deselecting is barred because it
  // would pass null, which Number turns into a period of 0 days.
  const tools = (
    <>
      {S('expiry_alert.advance')}
      <Select
        w={130}
        data={windows.map((days) => ({ value: String(days), label: `${days} ${S('expiry_alert.day')}` }))}
        value={String(alerts.alertDays)}
        allowDeselect={false}
        onChange={(days) => void alerts.setAlertDays(Number(days))}
      />
      {S('expiry_alert.alert')}
    </>
  );
  // Expired and expiring have words of their own; normal and the unfiltered list share the general
  // ones.
  const empty = list.filter === 'expired' ? S('expiry_alert.empty_expired') : list.filter === 'expiring' ? S('expiry_alert.empty_expiring') : S('expiry_alert.empty_batch');
  // One set of looks goes to both the cards and the columns, so a state has the same colour and
  // words in each.
  const looks = looksNow();
  return (
    <AlertBoard
      list={list}
      title={S('expiry_alert.title')}
      icon={<ClockIcon size={28} />}
      tools={tools}
      searchHint={S('expiry_alert.search_hint')}
      refreshHint={S('expiry_alert.refresh')}
      width={1200}
      looks={looks}
      total={{ label: S('expiry_alert.total'), color: '#63B3ED', ink: 'var(--primary-dark)', Icon: PackageIcon }}
      columns={columnsOf(looks, process)}
      tint={({ status_type: status }) => tints[status]}
      empty={
        <>
          {list.filter === 'expired' ? <CheckCircleIcon size={64} /> : <PackageIcon size={64} />}
          {empty}
          <small>{S('expiry_alert.empty_hint')}</small>
        </>
      }
      onClose={() => close()}
    />
  );
});

/**
 * Takes looks and process as arguments because it stands outside the component. It may be declared
 * below its use, since it is first called when the screen renders.
 */
const columnsOf = (looks: Readonly<Record<ExpiryStatus, Look>>, process: (batch: BatchRow) => Promise<void>): readonly TableColumn<BatchRow>[] => [
  { key: 'index', title: S('expiry_alert.col_index'), width: '42px', cell: (_, index) => index + 1 },
  {
    key: 'product_name',
    title: S('expiry_alert.col_product_name'),
    width: 'minmax(134px, 1fr)',
    // The barcode gets its second line only where there is one.
    cell: ({ product_name: name, barcode }) => (
      <>
        {name}
        {barcode && <small>{barcode}</small>}
      </>
    ),
  },
  { key: 'batch_no', title: S('expiry_alert.col_batch_no'), width: '106px', cell: (row) => <small className={styles.broken}>{row.batch_no ?? '-'}</small> },
  { key: 'production_date', title: S('expiry_alert.col_production_date'), width: '106px', cell: (row) => shortDate(row.production_date) },
  { key: 'shelf_life', title: S('expiry_alert.col_shelf_life'), width: '64px', cell: (row) => <bdi className={styles.broken}>{`${row.shelf_life ?? 0} ${S('expiry_alert.day')}`}</bdi> },
  { key: 'expiry_date', title: S('expiry_alert.col_expiry_date'), width: '114px', cell: (row) => <strong style={{ color: looks[row.status_type].ink }}>{shortDate(row.expiry_date)}</strong> },
  {
    key: 'status',
    title: S('expiry_alert.col_status'),
    width: '148px',
    // Whole days are shown, cut towards zero: 3.9 gives 3. A missing difference counts as 0, and
    // the final || 0 also turns NaN and the -0 that Math.trunc makes of -0.5 into a plain 0.
    cell: ({ status_type: status, days_diff: difference }) => {
      const days = Math.trunc(difference ?? 0) || 0;
      return <StatusChip look={looks[status]}>{status === 'expired' ? S('expiry_alert.expired_days', { days }) : S('expiry_alert.remaining_days', { days })}</StatusChip>;
    },
  },
  { key: 'remaining_qty', title: S('expiry_alert.col_remaining_qty'), width: '66px', cell: (row) => realText(row.remaining_quantity ?? 0) },
  { key: 'supplier', title: S('expiry_alert.col_supplier'), width: '74px', cell: (row) => row.supplier_name ?? '-' },
  {
    key: 'action',
    title: S('expiry_alert.col_action'),
    width: '56px',
    // A normal batch yields false, which React draws as nothing, so it cannot be processed from
    // here.
    cell: (row) =>
      row.status_type !== 'normal' && (
        <button type="button" className={styles.process} title={S('expiry_alert.process')} aria-label={S('expiry_alert.process')} onClick={() => void process(row)}>
          <TrashIcon size={24} />
        </button>
      ),
  },
];
