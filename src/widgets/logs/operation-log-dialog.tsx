import { Button, Chip, Loader, Select } from '@mantine/core';
import { useVirtualizer } from '@tanstack/react-virtual';
import dayjs from 'dayjs';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { type OperationCode, type OperationLog, OperationType } from '../../models/operation-log';
import { Money } from '../../utils/money';
import { DialogFrame } from '../shell/dialog-frame';
import { RefreshIcon } from '../shell/icons';
import { ask, type DialogProps } from '../shell/navigator';
import { DayPicker } from './day-picker';
import { HistoryIcon, InboxIcon } from './operation-icons';
import { OperationLogDetailDialog } from './operation-log-detail-dialog';
import styles from './operation-log-dialog.module.css';
import { OperationLogList } from './operation-log-list';
import { extraInfo, translateText } from './operation-log-text';
import { lookOf } from './operation-look';

const rowHeight = 56;

/** What was done on this till, by whom and when. */
export const OperationLogDialog = observer(function OperationLogDialog({ close }: DialogProps<void>) {
  const [list] = useState(() => new OperationLogList());
  useEffect(() => void list.load(), [list]);
  const title = (
    <span className={styles.title}>
      {S('settings.operation_log_title')}
      <small>{`${S('settings.operation_log_title')}: ${list.rows.length}`}</small>
    </span>
  );
  return (
    <DialogFrame title={title} icon={<HistoryIcon size={28} />} width={1000} onClose={close}>
      <div className={styles.body}>
        <Filters list={list} />
        <div className={styles.columns}>
          {['time', 'operator', 'type', 'detail', 'amount', 'order'].map((column) => (
            <span key={column}>{S(`settings.operation_log_${column}`)}</span>
          ))}
        </div>
        <Rows list={list} />
      </div>
    </DialogFrame>
  );
});
OperationLogDialog.displayName = 'OperationLogDialog';

const Filters = observer(function Filters({ list }: { list: OperationLogList }) {
  const { start, end, type, sensitiveOnly } = list.filter;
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
      <Chip size="lg" color="red" variant="light" checked={sensitiveOnly} onChange={(checked) => void list.choose({ sensitiveOnly: checked })}>
        {S('settings.operation_log_sensitive_only')}
      </Chip>
      <Button className={styles.refresh} variant="light" leftSection={<RefreshIcon />} onClick={() => void list.load()}>
        {S('settings.operation_log_refresh')}
      </Button>
    </div>
  );
});

const Rows = observer(function Rows({ list: { rows, loading } }: { list: OperationLogList }) {
  const viewport = useRef<HTMLDivElement>(null);
  const virtual = useVirtualizer({ count: rows.length, getScrollElement: () => viewport.current, estimateSize: () => rowHeight, overscan: 10 });
  if (loading) return <div className={styles.message}><Loader /></div>;
  if (!rows.length) return <div className={styles.message}><InboxIcon size={48} />{S('settings.operation_log_no_records')}</div>;
  return (
    <div ref={viewport} className={styles.rows}>
      <div style={{ height: virtual.getTotalSize() }}>
        {virtual.getVirtualItems().map(({ index, key, start }) => (
          <Row key={key} log={rows[index]!} odd={index % 2 === 1} top={start} />
        ))}
      </div>
    </div>
  );
});

const Row = observer(function Row({ log, odd, top }: { log: OperationLog; odd: boolean; top: number }) {
  const { operationType, amount, orderNo } = log;
  const { color, Icon } = lookOf(operationType);
  const background = OperationType.isSensitive(operationType) ? styles.sensitive : odd && styles.odd;
  return (
    <button type="button" className={`${styles.row} ${background || ''}`} style={{ height: rowHeight, top }} onClick={() => void ask(OperationLogDetailDialog, { log }, { name: 'OperationLogDetailDialog' })}>
      <span>{dayjs(log.createdAt).format('MM-DD HH:mm:ss')}</span>
      <span>{translateText(log.operatorName)}</span>
      <span className={styles.badge} style={{ background: color }}>
        <Icon size={14} />
        {OperationType.getName(operationType)}
      </span>
      <span>
        {translateText(log.description)}
        <small>{extraInfo(log)}</small>
      </span>
      {amount ? <span className={amount > 0 ? styles.gain : styles.loss}>¥{Money.format(amount)}</span> : <span>-</span>}
      <span>{orderNo ?? '-'}</span>
    </button>
  );
});
