import { Button } from '@mantine/core';
import dayjs from 'dayjs';
import type { ShiftInfo } from '../../services/session/storage-service';
import { Money } from '../../utils/money';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import { ClockIcon, InfoIcon, PlayIcon } from '../../widgets/shell/icons';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import styles from './shift-dialog.module.css';

/** Asks whether to go on with the shift that was left open. */
export function ShiftDialog({ shift, close }: { shift: ShiftInfo } & DialogProps<boolean>) {
  const actions = (
    <>
      <Button variant="default" onClick={() => close(false)}>
        开始新班次
      </Button>
      <Button leftSection={<PlayIcon size={20} />} onClick={() => close(true)}>
        继续上一班次
      </Button>
    </>
  );
  return (
    <DialogFrame title="检测到未交班次" icon={<ClockIcon size={28} />} width={400} actions={actions}>
      <div className={styles.shift}>
        <p>开班时间: {dayjs(shift.lastLoginTime).format('M月D日 HH:mm')}</p>
        <p>收银员: {shift.cashierName}</p>
        <p>已完成订单: {shift.orderCount} 笔</p>
        <p>
          <strong>销售额: ¥{Money.format(shift.totalSales)}</strong>
        </p>
        <p className={styles.length}>已持续: {shift.hoursDiff} 小时</p>
      </div>
      <p className={styles.note}>
        <InfoIcon size={20} />
        选择"继续上一班次"将保留班次统计数据
      </p>
    </DialogFrame>
  );
}
