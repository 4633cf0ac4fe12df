/*
 * Holds the state behind the overdue label list: the filter, the latest answer and the total
 * worked out from it. Both `toggleUnhandled` and `decide` end in `load`, so the rows come from the
 * service again and are not patched here.
 */
import { makeAutoObservable } from 'mobx';
import type { Decision, LabelRow } from '../../services/loss-prevention/label-log';
import { LossPreventionService } from '../../services/loss-prevention/loss-prevention-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { Latest } from '../kit/latest';

/** The labels whose goods nobody has paid for in time, as they are now. */
export class LossAlarmList {
  onlyUnhandled = true;
  readonly found = new Latest<LabelRow[]>();

  constructor() {
    // `autoBind` lets `load` and `toggleUnhandled` be handed over as bare event handlers.
    makeAutoObservable(this, { found: false }, { autoBind: true });
  }

  get rows(): readonly LabelRow[] {
    return this.found.answer ?? [];
  }

  /** Yuan. */
  get total(): number {
    // Summed in cents to avoid floating-point drift; a missing amount counts as 0.
    return Money.centsToYuan(this.rows.reduce((cents, { amount }) => cents + Money.yuanToCents(amount ?? 0), 0));
  }

  load(): Promise<void> {
    const labels = shared(LossPreventionService);
    return this.found.ask(async () => {
      // The scan has to finish before the labels are read, or the answer could lack those it
      // finds.
      await labels.scanOvertime();
      return labels.getOvertimeLabels(this.onlyUnhandled);
    });
  }

  toggleUnhandled(): void {
    this.onlyUnhandled = !this.onlyUnhandled;
    void this.load();
  }

  /** Fails where it is not stored. */
  async decide({ trace_no }: LabelRow, decision: Decision): Promise<void> {
    try {
      await shared(LossPreventionService).handleOvertime(trace_no, decision);
    } finally {
      // Reloads after a failure too, and the error still reaches the caller.
      await this.load();
    }
  }
}
