/*
 * Shows a summary of an open shift and closes with the user's answer: true to go on with it, false
 * to begin a new one. It changes no shift itself, so acting on the answer is up to the caller.
 */
import { Button } from '@mantine/core';
import dayjs from 'dayjs';
import { S } from '../../l10n/localization-service';
import type { ShiftInfo } from '../../services/session/storage-service';
import { Money } from '../../utils/money';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import { ClockIcon, InfoIcon, PlayIcon } from '../../widgets/shell/icons';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import styles from './shift-dialog.module.css';

/** Asks whether to go on with the shift that was left open. */
export function ShiftDialog({ shift, close }: { shift: ShiftInfo } & DialogProps<boolean>) {
  // Both buttons answer explicitly, and beginning anew is the less prominent one.
  const actions = (
    <>
      <Button variant="default" onClick={() => close(false)}>
        {S('shift.begin_new')}
      </Button>
      <Button leftSection={<PlayIcon size={20} />} onClick={() => close(true)}>
        {S('shift.go_on')}
      </Button>
    </>
  );
  // Confirming the frame gives the same answer as the go-on button. The start is shown without its
  // year, such as 03-07 09:05, and the length in hours comes ready-made with the shift.
  return (
    <DialogFrame title={S('shift.found')} icon={<ClockIcon size={28} />} width={400} actions={actions} enterAfter={300} onConfirm={() => close(true)}>
      <div className={styles.shift}>
        <p>{S('shift.since', { time: dayjs(shift.lastLoginTime).format('MM-DD HH:mm') })}</p>
        <p>{S('shift.cashier', { name: shift.cashierName })}</p>
        <p>{S('shift.orders', { count: shift.orderCount })}</p>
        <p>
          <strong>{S('shift.sales', { amount: Money.format(shift.totalSales) })}</strong>
        </p>
        <p className={styles.length}>{S('shift.lasts', { hours: shift.hoursDiff })}</p>
      </div>
      <p className={styles.note}>
        <InfoIcon size={20} />
        {S('shift.hint')}
      </p>
    </DialogFrame>
  );
}
