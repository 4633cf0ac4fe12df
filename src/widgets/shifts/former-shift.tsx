/*
 * Tells whoever has logged in about a shift that was just closed for someone else. Printing and
 * the notice run side by side; only when the notice is closed does the outcome of the printing
 * matter, and a failure then leads to the offer to print again. The closed shift is passed in and
 * only read here.
 */
import dayjs from 'dayjs';
import { S } from '../../l10n/localization-service';
import { printSheet } from '../../services/shifts/after-handover';
import type { ClosedShift } from '../../services/shifts/shift';
import { shiftSheet } from '../../services/shifts/shift-sheet';
import { setting } from '../../services/shell/stored-settings';
import { ClockIcon } from '../shell/icons';
import { notice } from '../shell/layers/confirm';
import styles from './former-shift.module.css';
import { printAgain } from './hand-over';
import { CashRows, SummaryRow } from './shift-summary';

/** Another's shift was closed by a login: its sheet comes out, and whoever stands there hears what cash belongs to it. */
export async function tellOfFormerShift(shift: ClosedShift): Promise<void> {
  // Not awaited yet, so the sheet can come out while the notice stands. With the setting off this
  // is null, which never counts as failed below.
  const printing = setting('shift_print_on_exit') ? printSheet(shiftSheet(shift)) : null;
  await notice({ title: S('shift_handover.former_closed'), icon: <ClockIcon size={28} />, content: <FormerShift shift={shift} /> });
  // Asked only now, so that the two dialogs do not lie on top of each other.
  if ((await printing) === 'failed') await printAgain(shift, S('common.close'));
}

const FormerShift = ({ shift }: { shift: ClosedShift }) => (
  <>
    <SummaryRow label={S('shift_handover.cashier')} value={shift.cashierName} />
    <SummaryRow label={S('shift_handover.start_time')} value={dayjs(shift.start).format('YYYY-MM-DD HH:mm')} />
    <SummaryRow label={S('shift_handover.end_time')} value={dayjs(shift.end).format('YYYY-MM-DD HH:mm')} />
    <div className={styles.due}>
      <CashRows shift={shift} />
    </div>
  </>
);
