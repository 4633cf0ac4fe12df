/*
 * Shows the open shift with its figures and lets the cashier print, lock the screen or hand over.
 * A ShiftHandoverState made for each dialog loads the shift; until it is there, Coming shows a
 * wheel or the load error, then OpenShift takes over. The dialog itself neither exits nor locks:
 * it closes with 'exit' or 'lock', and show() then runs the caller's matching callback.
 */
import { Checkbox } from '@mantine/core';
import dayjs from 'dayjs';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Shift } from '../../services/shifts/shift';
import { errorText } from '../../utils/error-text';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { useKeys } from '../shell/keys/keyboard';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { LockIcon, PrinterIcon, ReceiptIcon, RefreshIcon } from '../shell/icons';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { ExitIcon, TillIcon } from './icons';
import styles from './shift-handover-dialog.module.css';
import { ShiftHandoverState } from './shift-handover-state';
import { ShiftSummary } from './shift-summary';

/**
 * Chooses between Coming and OpenShift by whether the state holds a shift, and holds the close
 * function through which both report back.
 */
const Dialog = observer(function ShiftHandoverDialog({ close }: DialogProps<'exit' | 'lock'>) {
  // The initializer form builds the state once; later renders keep the same object and with it the
  // loaded shift.
  const [state] = useState(() => new ShiftHandoverState());
  // The void matters: an effect may return only a cleanup function or nothing, and load() returns
  // a promise.
  useEffect(() => void state.load(), [state]);
  // Whoever scans or types for the next customer has not seen that the day ends here: only the button does it then.
  const [isTypedInto, setTypedInto] = useState(false);
  useKeys(({ key }) => {
    // Printable keys have a one-character name, such as '7' or 'a'; 'Enter' or 'Shift' are longer
    // and don't count as typing. Once set, the flag stays for the life of the dialog.
    if (key.length === 1) setTypedInto(true);
    return false;
  });
  const handOver = async (): Promise<void> => {
    // On false the dialog stays open: no shift is loaded, a handover is already running, or the
    // cashier chose to stay.
    if (await state.handOver()) close('exit');
  };
  return (
    <DialogFrame title={S('shift_handover.title')} width={900} height={650} onConfirm={() => void handOver()} danger={isTypedInto} onClose={() => close()}>
      {state.shift ? <OpenShift state={state} shift={state.shift} handOver={handOver} lock={() => close('lock')} /> : <Coming state={state} lock={() => close('lock')} />}
    </DialogFrame>
  );
});

/**
 * Stands in while there is no shift. Retrying clears the error first, so the wheel comes back
 * during the new attempt; state.load can be passed as it is because the state binds its methods.
 */
const Coming = observer(function Coming({ state, lock }: { state: ShiftHandoverState; lock: () => void }) {
  if (!state.error) return <div className={styles.coming}><Wheel size={40} /></div>;
  return (
    <div className={styles.coming} role="alert">
      {S('common.load_failed')}: {errorText(state.error)}
      <TouchButton icon={<RefreshIcon />} onClick={state.load}>{S('common.retry')}</TouchButton>
      {/* A damaged file is mended by whoever unlocks the till. */}
      <TouchButton icon={<LockIcon size={22} />} onClick={lock}>{S('shift_handover.lock_screen')}</TouchButton>
    </div>
  );
});

/**
 * The shift comes separately from the state, already checked for null, so OpenShift need not deal
 * with a missing one.
 */
interface OpenShiftProps {
  state: ShiftHandoverState;
  shift: Shift;
  handOver: () => Promise<void>;
  lock: () => void;
}

/**
 * The two columns of a loaded shift: the figures on the left in reading order, the print choice
 * and the buttons beside them.
 */
const OpenShift = observer(function OpenShift({ state, shift, handOver, lock }: OpenShiftProps) {
  // Days alone are enough here; a shift within one day shows the same date twice, and the summary
  // gives the exact times.
  const day = (time: Date): string => dayjs(time).format('YYYY-MM-DD');
  return (
    <div className={styles.body}>
      <div className={styles.summary}>
        <ShiftSummary shift={shift} />
      </div>
      <div className={styles.side}>
        <div className={styles.tile}>
          <TillIcon size={72} />
          <strong>{S('shift_handover.settlement_title')}</strong>
          {S('shift_handover.settlement_hint')}
        </div>
        <bdi className={styles.days} dir="ltr">{`${day(shift.start)}  ~  ${day(shift.end)}`}</bdi>
        <Checkbox
          size="lg"
          checked={state.printsOnExit}
          onChange={({ currentTarget }) => state.setPrintsOnExit(currentTarget.checked)}
          label={<span className={styles.prints}><PrinterIcon size={20} />{S('shift_handover.print_on_exit')}</span>}
        />
        <div className={styles.buttons}>
          <TouchButton size="small" icon={<PrinterIcon size={20} />} onClick={state.print}>{S('shift_handover.print_daily_summary')}</TouchButton>
          <TouchButton size="small" icon={<ReceiptIcon size={20} />} onClick={state.print}>{S('shift_handover.pre_print_report')}</TouchButton>
          <TouchButton icon={<LockIcon size={22} />} onClick={lock}>{S('shift_handover.lock_screen')}</TouchButton>
          <TouchButton kind="primary" icon={<ExitIcon size={22} />} onClick={handOver}>{S('shift_handover.handover_exit')}</TouchButton>
        </div>
      </div>
    </div>
  );
});

interface ShiftHandoverActions {
  /** Ends the program: after a handover, or when the cashier leaves with the shift open. */
  onExit: () => unknown;
  /**
   * Optional: without it the lock button merely closes the dialog.
   */
  onLockScreen?: () => unknown;
}

export const ShiftHandoverDialog = {
  /** Shows what the open shift has taken, and lets the cashier hand it over. */
  async show({ onExit, onLockScreen }: ShiftHandoverActions): Promise<void> {
    // Closing by the frame's own close button gives no answer, and then neither callback runs.
    const answer = await ask(Dialog, {}, { dismissible: false, name: 'ShiftHandoverDialog' });
    // Runs after the dialog has answered and is awaited, so show() settles only when the exit or
    // the lock has finished, and passes on its failure.
    if (answer === 'exit') await onExit();
    if (answer === 'lock') await onLockScreen?.();
  },
};
