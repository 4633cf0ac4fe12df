/*
 * Shows one logged operation in full, as a list of names and values under the icon and name of its
 * type. The wording comes from the same helpers as the rows of the log, so both tell an operation
 * alike.
 */
import dayjs from 'dayjs';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { type OperationLog, OperationType } from '../../models/operation-log';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame } from '../shell/layers/dialog-frame';
import type { DialogProps } from '../shell/layers/navigator';
import styles from './operation-log-detail-dialog.module.css';
import { amountOf, descriptionOf, extraOf, translateText } from './operation-log-text';
import { lookOf } from './operation-look';

export function OperationLogDetailDialog({ log, close }: { log: OperationLog } & DialogProps<void>) {
  const { color, Icon } = lookOf(log.operationType);
  // The order here is the order on screen. A value that is null, undefined or empty drops its
  // line, so an operation without an order or amount shows neither. The id falls back to '-' and
  // so keeps its line. Only a checkout's extra is put into words, as it is stored as coded pairs;
  // a refund's reason stays bare here, since extraOf would put a caption before it.
  const lines: [name: TextKey, value: string | null | undefined][] = [
    ['settings.log_detail_time', dayjs(log.createdAt).format('YYYY-MM-DD HH:mm:ss')],
    ['settings.log_detail_operator', translateText(log.operatorName)],
    ['settings.log_detail_operator_id', log.operatorId],
    ['settings.log_detail_desc', descriptionOf(log)],
    ['settings.log_detail_order', log.orderNo],
    ['settings.log_detail_amount', amountOf(log)?.text],
    ['settings.log_detail_before', log.beforeValue],
    ['settings.log_detail_after', log.afterValue],
    ['settings.log_detail_extra', log.operationType === 'checkout' ? extraOf(log) : log.extra],
    ['settings.log_detail_id', String(log.id ?? '-')],
  ];
  const icon = (
    <span style={{ color }}>
      <Icon size={28} />
    </span>
  );
  // The name of a line serves as its key, so no text key may occur twice in the list.
  return (
    <DialogFrame title={OperationType.getName(log.operationType)} icon={icon} width={400} actions={<TouchButton onClick={() => close()}>{S('common.close')}</TouchButton>}>
      <dl className={styles.lines}>
        {lines.map(
          ([name, value]) =>
            value && (
              <div key={name}>
                <dt>{S(name)}</dt>
                <dd>
                  <bdi>{value}</bdi>
                </dd>
              </div>
            ),
        )}
      </dl>
    </DialogFrame>
  );
}
