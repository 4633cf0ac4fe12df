import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { openShift, type Shift } from '../../services/shifts/shift';
import { shiftSheet } from '../../services/shifts/shift-sheet';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { handOver } from './hand-over';
import { printShiftSheet } from './print-sheet';

/** The open shift, and what its cashier does with it. */
export class ShiftHandoverState {
  /** Null until its figures stand. */
  shift: Shift | null = null;
  error: unknown = null;
  private isClosing = false;

  constructor() {
    makeAutoObservable<this, 'isClosing'>(this, { shift: observableRef, error: observableRef, isClosing: false }, { deep: false, autoBind: true });
  }

  async load(): Promise<void> {
    this.error = null;
    try {
      const shift = await openShift();
      runInAction(() => (this.shift = shift));
    } catch (error) {
      debugLog(`❌ Load shift data error: ${errorText(error)}`);
      runInAction(() => (this.error = error));
    }
  }

  get printsOnExit(): boolean {
    return setting('shift_print_on_exit');
  }

  setPrintsOnExit(prints: boolean): void {
    void saveSettings({ shift_print_on_exit: prints }).catch(() => undefined);
  }

  /** The figures as they are shown; the shift goes on. */
  async print(): Promise<void> {
    if (this.shift) await printShiftSheet(shiftSheet(this.shift));
  }

  /** Answers whether the program is to end. One handover at a time. */
  async handOver(): Promise<boolean> {
    if (!this.shift || this.isClosing) return false;
    this.isClosing = true;
    try {
      return await handOver(this.shift, { prints: this.printsOnExit });
    } finally {
      this.isClosing = false;
    }
  }
}
