/*
 * Ends a shift behind one progress dialog: the closed shift is stored, its sheet printed if
 * wanted, the shift and then its orders are sent, and a sheet that failed to print is offered
 * again. The steps write their text into a shared Progress object, which the dialog observes.
 * Storing comes first because the sheet and both uploads work on the ClosedShift it returns. A
 * shift upload that fails is shown briefly and passed over, so it does not keep the cashier from
 * leaving.
 */
import { makeAutoObservable } from 'mobx';
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { printSheet, sendOrders, sendShift } from '../../services/shifts/after-handover';
import { type ClosedShift, closeShift, type Shift } from '../../services/shifts/shift';
import { shiftSheet } from '../../services/shifts/shift-sheet';
import { Notices } from '../../services/shell/notices';
import { NetworkManager } from '../../services/sync/network-manager';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { mayBeLost } from '../kit/may-be-lost';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { confirm } from '../shell/layers/confirm';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { WarningIcon } from '../shell/icons';
import { ask, type DialogProps, navigator } from '../shell/layers/navigator';
import styles from './hand-over.module.css';

/** Nobody waits longer for the server: the queue keeps what has not got through. */
const serverPatience = 30_000;

/**
 * Carries the current step's text from the handover functions to ProgressDialog; a new one is made
 * for each handover.
 */
class Progress {
  text = S('shift_handover.preparing');

  constructor() {
    makeAutoObservable(this);
  }

  /** Long enough to be read. */
  async show(text: string, milliseconds = 0): Promise<void> {
    // Set before the first await, so the write still runs inside the MobX action that
    // makeAutoObservable makes of this method.
    this.text = text;
    // With 0 there is no pause, so callers that go straight on to their work can drop the promise;
    // callers that give a time await it.
    if (milliseconds) await pause(milliseconds);
  }
}

/**
 * Closes the shift and takes what follows. Answers whether the program is to end: also when the record can't be stored and
 * the cashier leaves with the shift open.
 */
export async function handOver({ shiftNo }: Shift, { prints }: { prints: boolean }): Promise<boolean> {
  // One that was refused waits in memory only, until it is opened again.
  if (shared(Notices).current.some(({ topic }) => topic.startsWith('document ')) && !(await mayBeLost(S('inventory.unsaved')))) return false;
  const progress = new Progress();
  // Can't be dismissed, so it stays until the finally block below closes it.
  const dialog = navigator().openDialog(ProgressDialog, { progress }, { dismissible: false });
  try {
    const shift = await store(shiftNo, progress);
    // Without a stored record nothing is printed or sent: 'leave' gives true and ends the program,
    // 'stay' gives false and goes back to the open shift.
    if (shift === 'leave' || shift === 'stay') return shift === 'leave';
    if (prints) void progress.show(S('shift_handover.printing'));
    // A failure is only remembered here. The question about it comes after sending, so an
    // unanswered question does not hold up the upload.
    const isMissing = prints && (await printSheet(shiftSheet(shift))) === 'failed';
    await send(shift, progress);
    if (isMissing) await printAgain(shift, S('shift_handover.exit'));
    await progress.show(S('shift_handover.exiting'), 300);
    return true;
  } finally {
    // Runs on every way out, also when a step throws; otherwise the undismissible dialog would
    // stay on the screen.
    dialog.close();
  }
}

/**
 * Calls itself for each 'again', so it returns only with a stored shift or with the cashier's
 * decision to leave or stay.
 */
async function store(shiftNo: string, progress: Progress): Promise<ClosedShift | 'leave' | 'stay'> {
  void progress.show(S('shift_handover.saving'));
  try {
    return (await closeShift('normal', shiftNo))!;
  } catch (error) {
    debugLog(`❌ 保存交班记录失败: ${errorText(error)}`);
    // A dialog closed without an answer counts as 'stay', so the program does not end without an
    // explicit choice.
    const answer = (await ask(NotStoredDialog, { error })) ?? 'stay';
    return answer === 'again' ? store(shiftNo, progress) : answer;
  }
}

async function send(shift: ClosedShift, progress: Progress): Promise<void> {
  // One deadline covers both uploads. If the shift takes 12 s and its message 0.5 s, 17.5 s remain
  // for the orders. performance.now() does not jump when the system clock is set.
  const deadline = performance.now() + serverPatience;
  // Held at 0, so a deadline that has passed never yields a negative time limit.
  const timeLeft = (): number => Math.max(0, deadline - performance.now());
  // Read once, so both uploads go by the same answer even if the connection changes in between.
  const { isOnline } = shared(NetworkManager);
  void progress.show(S('shift_handover.uploading'));
  try {
    // Offline, sendShift is not called and the cashier sees the text for a failed upload.
    const isSent = isOnline && (await sendShift(shift, timeLeft()));
    await progress.show(S(isSent ? 'shift_handover.upload_success' : 'shift_handover.upload_failed'), 500);
  } catch (error) {
    debugLog(`⚠️ 交班记录上传异常: ${errorText(error)}`);
    await progress.show(S('shift_handover.upload_error'), 500);
  }
  if (!isOnline) return debugLog('⚠️ [交班] 网络离线，跳过补传订单');
  void progress.show(S('shift_handover.resending'));
  const sent = await sendOrders(shift, timeLeft(), (done, total) => void progress.show(S('shift_handover.resend_progress', { done, total })));
  // Where it ended early, as without a valid login, the rest has not even been tried.
  const missing = sent && sent.total - sent.success - sent.duplicate;
  // Of 10 orders with 6 sent and 1 duplicate, 3 are missing and the text gives that count; at 0 it
  // is the plain one. Without a result nothing is shown.
  if (sent) await progress.show(missing ? S('resend.done_but', { count: missing }) : S('resend.done'), 500);
}

/** The cashier hands the sheet over with the cash. */
export async function printAgain(shift: ClosedShift, otherwise: string): Promise<void> {
  const question = { title: S('shift_handover.print_failed_title'), content: S('shift_handover.print_failed_text'), icon: <WarningIcon size={28} />, yes: S('shift_handover.print_again'), no: otherwise };
  // Asks again after each print that does not come back as 'printed'; the other way out is the
  // second button, whose label the caller passes in.
  while (await confirm(question, { dismissible: false })) if ((await printSheet(shiftSheet(shift))) === 'printed') return;
}

/**
 * Has to be an observer: the Progress object stays the same and only its text changes.
 */
const ProgressDialog = observer(function ProgressDialog({ progress }: { progress: Progress }) {
  return (
    <div className={styles.progress} role="status">
      <Wheel size={40} />
      {progress.text}
    </div>
  );
});

/**
 * Its buttons answer 'again' or 'leave'; 'stay' is what store makes of a missing answer.
 */
function NotStoredDialog({ error, close }: { error: unknown } & DialogProps<'again' | 'leave'>) {
  const actions = (
    <>
      <TouchButton onClick={() => close('leave')}>{S('shift_handover.leave_open')}</TouchButton>
      <TouchButton kind="primary" onClick={() => close('again')}>{S('common.retry')}</TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('shift_handover.not_stored')} icon={<WarningIcon size={28} />} actions={actions}>
      {S('shift_handover.not_stored_text', { error: errorText(error) })}
    </DialogFrame>
  );
}
