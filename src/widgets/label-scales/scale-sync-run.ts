/*
 * Sends products to scales one after another and keeps what the dialog shows of it. start sets up
 * an AbortController whose presence means running, lets show take in the progress of each scale,
 * and ends by swapping the controller for an outcome in one action. cancel aborts the signal,
 * which the loop checks before each scale and also hands to the service.
 */
import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { BarcodeScaleDevice, ScalePluItem } from '../../models/label-scale';
import { BarcodeScaleService } from '../../services/label-scales/barcode-scale-service';
import type { SyncProgress } from '../../services/label-scales/scale-order';
import { shared } from '../../utils/registry';

export interface RunOutcome {
  kind: 'done' | 'failed' | 'cancelled';
  text: string;
}

/** Products on their way to one scale after another, as the dialog shows them. */
export class ScaleSyncRun {
  progress: SyncProgress | null = null;
  outcome: RunOutcome | null = null;
  private cancelling: AbortController | null = null;

  constructor() {
    // autoBind lets cancel and show be passed on as bare functions, as the dialog and start do.
    makeAutoObservable<this, 'cancelling'>(this, { progress: observableRef, outcome: observableRef, cancelling: observableRef }, { deep: false, autoBind: true });
  }

  get isRunning(): boolean {
    return this.cancelling !== null;
  }

  /** Without products the scales get all of them. */
  async start(devices: readonly BarcodeScaleDevice[], products: readonly ScalePluItem[] | null): Promise<void> {
    const cancelling = new AbortController();
    const { signal } = cancelling;
    Object.assign(this, { cancelling, outcome: null, progress: { done: 0, total: 0, message: S('label_scales.preparing') } });
    // A pick is matched by plu against the items that choose is given; null lets all of them
    // through.
    const numbers = products && new Set(products.map(({ plu }) => plu));
    const choose = (items: readonly ScalePluItem[]): readonly ScalePluItem[] => (numbers ? items.filter(({ plu }) => numbers.has(plu)) : items);
    const reasons: string[] = [];
    let count = 0;
    for (const device of devices) {
      if (signal.aborted) break;
      const { success, syncedCount, message } = await shared(BarcodeScaleService).syncToSingleScale(device, { choose, signal, onProgress: this.show });
      // Counted even when a scale fails: 20 from one and 5 from a failing second make 25 in the
      // text of a cancelled run.
      count += syncedCount;
      if (!success) reasons.push(`${device.name}: ${message}`);
    }
    runInAction(() => {
      this.cancelling = null;
      this.outcome = signal.aborted ? { kind: 'cancelled', text: S('label_scales.cancelled_after', { count }) } : outcomeOf(count, reasons);
    });
  }

  cancel(): void {
    this.cancelling?.abort();
    // The message changes at once, and show then drops later reports so they can't overwrite it.
    if (this.progress) this.progress = { ...this.progress, message: S('label_scales.cancelling') };
  }

  private show(progress: SyncProgress): void {
    if (!this.cancelling?.signal.aborted) this.progress = progress;
  }
}

/**
 * One failing scale is enough for failed; the text then lists the reasons, a line for each.
 */
const outcomeOf = (count: number, reasons: readonly string[]): RunOutcome =>
  reasons.length ? { kind: 'failed', text: S('label_scales.failed', { reasons: reasons.join('\n') }) } : { kind: 'done', text: S('label_scales.all_done', { count }) };
