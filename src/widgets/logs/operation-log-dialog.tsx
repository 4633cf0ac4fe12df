/*
 * Shows the operation log as a table with filters above it. One OperationLogList holds the filter
 * and the rows found; the filters change it through choose, which also reads again, and the table
 * redraws from what it then holds. A tap on a row opens its details. The cells take their wording
 * from the text helpers and their color and icon from lookOf.
 */
import { Select } from '@mantine/core';
import dayjs from 'dayjs';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { type OperationCode, type OperationLog, OperationType } from '../../models/operation-log';
import { type TableColumn, VirtualTable } from '../kit/virtual-table';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { HistoryIcon, InboxIcon, RefreshIcon } from '../shell/icons';
import { ask } from '../shell/layers/navigator';
import { DayPicker } from '../kit/day-picker';
import { OperationLogDetailDialog } from './operation-log-detail-dialog';
import styles from './operation-log-dialog.module.css';
import { OperationLogList } from './operation-log-list';
import { amountOf, descriptionOf, extraInfo, translateText } from './operation-log-text';
import { lookOf } from './operation-look';

/** What was done on this till, by whom and when. */
export const OperationLogDialog = observer(function OperationLogDialog() {
  // Made once for each opening of the dialog and kept through its redraws, so a reopened log
  // starts with the default filter of the last seven days.
  const [list] = useState(() => new OperationLogList());
  // The void keeps the promise from being returned, as React would take an effect's result for its
  // cleanup.
  useEffect(() => void list.load(), [list]);
  const title = (
    <span className={styles.title}>
      {S('settings.operation_log_title')}
      <small>{`${S('settings.operation_log_title')}: ${list.rows.length}`}</small>
    </span>
  );
  // load is handed over bare as onRetry; that works because the list binds its methods. The table
  // is told of loading and errors apart from the rows, which are empty as long as there is no
  // answer.
  return (
    <DialogFrame title={title} icon={<HistoryIcon size={28} />} width={1000} height={700}>
      <div className={styles.body}>
        <Filters list={list} />
        <div className={styles.list}>
          <VirtualTable columns={columns()} rows={list.rows} isLoading={list.found.isLoading} error={list.found.error} onRetry={list.load} empty={<Empty />} rowHeight={60} rowColor={groundOf} onRowClick={(log) => void ask(OperationLogDetailDialog, { log }, { name: 'OperationLogDetailDialog' })} />
        </div>
      </div>
    </DialogFrame>
  );
});

/**
 * Each control sends only the part it changes, and choose merges that into the filter and loads.
 * While sensitiveOnly is on, the days and the type do not affect the rows, but their values are
 * kept and count again once it is switched off.
 */
const Filters = observer(function Filters({ list }: { list: OperationLogList }) {
  const { start, end, type, sensitiveOnly } = list.filter;
  // The select works with strings, so the empty one stands for all types. It is turned back into
  // null when chosen, and null is shown as the empty one.
  const types = [{ value: '', label: S('settings.operation_log_all_types') }, ...OperationType.codes.map((code) => ({ value: code, label: OperationType.getName(code) }))];
  return (
    <div className={styles.filters}>
      <DayPicker value={start} onPick={(day) => void list.choose({ start: day })} />
      {S('settings.log_to')}
      <DayPicker value={end} onPick={(day) => void list.choose({ end: day })} />
      <Select
        className={styles.types}
        data={types}
        value={type ?? ''}
        allowDeselect={false}
        maxDropdownHeight={400}
        onChange={(code) => void list.choose({ type: (code as OperationCode) || null })}
      />
      <TouchButton className={styles.sensitive} aria-pressed={sensitiveOnly} onClick={() => list.choose({ sensitiveOnly: !sensitiveOnly })}>
        {S('settings.operation_log_sensitive_only')}
      </TouchButton>
      <TouchButton icon={<RefreshIcon />} onClick={() => list.load()}>
        {S('settings.operation_log_refresh')}
      </TouchButton>
    </div>
  );
});

const Empty = () => (
  <>
    <InboxIcon size={48} />
    {S('settings.operation_log_no_records')}
  </>
);

/**
 * A function and not a constant, so the titles are looked up at each render and follow the
 * language instead of staying as they were when the module loaded.
 */
const columns = (): readonly TableColumn<OperationLog>[] => [
  { key: 'time', title: S('settings.operation_log_time'), width: '128px', cell: ({ createdAt }) => <bdi className={styles.number} dir="ltr">{dayjs(createdAt).format('MM-DD HH:mm:ss')}</bdi> },
  { key: 'operator', title: S('settings.operation_log_operator'), width: '106px', cell: ({ operatorName }) => translateText(operatorName) },
  { key: 'type', title: S('settings.operation_log_type'), width: '150px', cell: ({ operationType }) => <Badge type={operationType} /> },
  {
    key: 'detail',
    title: S('settings.operation_log_detail'),
    width: 'minmax(0, 1fr)',
    // The second line is empty when an operation has neither a change of values nor an extra.
    cell: (log) => (
      <>
        {descriptionOf(log)}
        <small className={styles.extra}>{extraInfo(log)}</small>
      </>
    ),
  },
  { key: 'amount', title: S('settings.operation_log_amount'), width: '108px', align: 'end', cell: (log) => <Amount log={log} /> },
  { key: 'order', title: S('settings.operation_log_order'), width: '184px', cell: ({ orderNo }) => <span className={styles.number}>{orderNo ?? '-'}</span> },
];

/**
 * The type is a plain string, as stored in the log, and both the look and the name are found from
 * it.
 */
function Badge({ type }: { type: string }) {
  const { color, Icon } = lookOf(type);
  return (
    <span className={styles.badge} style={{ background: color }}>
      <Icon size={14} />
      <span>{OperationType.getName(type)}</span>
    </span>
  );
}

/**
 * amountOf gives null for a missing amount and also for zero, so both show as '-'. A refund of
 * 12.5 reads ¥-12.50 in the style of a loss.
 */
function Amount({ log }: { log: OperationLog }) {
  const amount = amountOf(log);
  return amount ? <span className={amount.isGain ? styles.gain : styles.loss}>{amount.text}</span> : '-';
}

/**
 * The red ground of a sensitive operation goes before the stripes. Of the other rows, index 0 is
 * white, 1 is grey, 2 is white again.
 */
function groundOf({ operationType }: OperationLog, index: number): string {
  if (OperationType.isSensitive(operationType)) return '#ffebee';
  return index % 2 ? '#fafafa' : '#fff';
}
