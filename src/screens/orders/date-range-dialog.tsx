/*
 * Asks for a first and a last day and closes with the range between them. What is picked stays in
 * the dialog's own state, so cancelling closes without a value and leaves the given days as they
 * were.
 */
import dayjs from 'dayjs';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { TouchButton } from '../../widgets/kit/touch-button';
import { DayPicker } from '../../widgets/kit/day-picker';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import styles from './date-range-dialog.module.css';
import { type Days, wholeDays } from './order-days';

/** From which day to which. */
export function DateRangeDialog({ days, close }: { days: Days } & DialogProps<Days>) {
  // Read from days at the first render only; a later change of the prop does not reach an open
  // dialog.
  const [start, setStart] = useState(days.start);
  const [end, setEnd] = useState(days.end);
  // Confirming widens the picks to whole days: 12/01 and 12/20 become 12/01 at 00:00:00 until the
  // last moment of 12/20.
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={() => close(wholeDays(start, end))}>
        {S('common.confirm')}
      </TouchButton>
    </>
  );
  // The picker is given the start of the day, so an end of 12/20 23:59:59 goes in as 12/20 00:00.
  // The state keeps its own time until a pick replaces it.
  const picker = (label: string, day: Date, choose: (day: Date) => void) => (
    <div className={styles.row}>
      {label}
      <DayPicker w={180} valueFormat="MM/DD" minDate="2020-01-01" value={dayjs(day).startOf('day').toDate()} onPick={choose} />
    </div>
  );
  return (
    <DialogFrame title={S('order_facts.choose_days')} width={400} actions={actions}>
      {picker(S('order_facts.from'), start, setStart)}
      {picker(S('order_facts.until'), end, setEnd)}
    </DialogFrame>
  );
}
