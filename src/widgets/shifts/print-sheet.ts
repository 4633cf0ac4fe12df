/*
 * Prints a sheet and turns the resulting state into a message, telling a missing printer apart
 * from other failures.
 */
import { S } from '../../l10n/localization-service';
import type { JsonRecord } from '../../models/read-json';
import { printSheet } from '../../services/shifts/after-handover';
import { MessageBar } from '../shell/messages/message-bar';

/** Prints the sheet of a shift, and says what became of it. */
export async function printShiftSheet(sheet: JsonRecord): Promise<void> {
  MessageBar.show(S('shift_handover.printing'), { seconds: 5 });
  const state = await printSheet(sheet);
  // Takes the printing notice down as soon as the outcome is known, even before its five seconds
  // are over.
  MessageBar.hide('info');
  if (state === 'printed') return MessageBar.show(S('shift_handover.print_success'), { kind: 'success', seconds: 2 });
  const error = S(state === 'noPrinter' ? 'printing.no_printer' : 'shift_handover.printer_silent');
  MessageBar.show(S('shift_handover.print_failed', { error }), { kind: 'error' });
}
