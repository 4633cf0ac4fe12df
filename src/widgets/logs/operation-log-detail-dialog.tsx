import { Button } from '@mantine/core';
import dayjs from 'dayjs';
import { S } from '../../l10n/localization-service';
import { type OperationLog, OperationType } from '../../models/operation-log';
import { Money } from '../../utils/money';
import { DialogFrame } from '../shell/dialog-frame';
import type { DialogProps } from '../shell/navigator';
import styles from './operation-log-detail-dialog.module.css';
import { translateText } from './operation-log-text';
import { lookOf } from './operation-look';

export function OperationLogDetailDialog({ log, close }: { log: OperationLog } & DialogProps<void>) {
  const { color, Icon } = lookOf(log.operationType);
  const lines: [name: string, value: string | null][] = [
    ['time', dayjs(log.createdAt).format('YYYY-MM-DD HH:mm:ss')],
    ['operator', translateText(log.operatorName)],
    ['operator_id', log.operatorId],
    ['desc', translateText(log.description)],
    ['order', log.orderNo],
    ['amount', log.amount ? `¥${Money.format(log.amount)}` : null],
    ['before', log.beforeValue],
    ['after', log.afterValue],
    ['extra', log.extra || null],
    ['id', String(log.id ?? '-')],
  ];
  return (
    <DialogFrame title={OperationType.getName(log.operationType)} icon={<span style={{ color }}><Icon size={28} /></span>} width={400} actions={<Button onClick={() => close()}>{S('common.close')}</Button>}>
      <dl className={styles.lines}>
        {lines.map(([name, value]) => value !== null && (
          <div key={name}>
            <dt>{S(`settings.log_detail_${name}`)}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </DialogFrame>
  );
}
