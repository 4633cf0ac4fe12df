import { makeAutoObservable, observable, type ObservableMap, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import { BarcodeScaleConfig } from '../../models/label-scale';
import { BarcodeScaleService } from '../../services/label-scales/barcode-scale-service';
import { isScaleOnline } from '../../services/label-scales/is-scale-online';
import { getProductsForSync } from '../../services/label-scales/scale-products';
import { storedScales } from '../../services/label-scales/stored-scales';
import { shared } from '../../utils/registry';

export type LinkState = 'checking' | 'online' | 'offline';

/** How far a scale has come with the download that was asked for last, and what is said of it. */
export interface FillState {
  kind: 'waiting' | 'running' | 'done' | 'failed' | 'skipped';
  text: string;
}

/** What the settings know of each scale, by its id, as long as they are open. */
export class ScaleStates {
  readonly links: ObservableMap<string, LinkState> = observable.map({}, { deep: false });
  readonly fills: ObservableMap<string, FillState> = observable.map({}, { deep: false });
  isFilling = false;

  constructor() {
    makeAutoObservable(this, { links: false, fills: false }, { deep: false, autoBind: true });
  }

  checkAll(): void {
    for (const scale of storedScales()) void this.check(scale);
  }

  /** Once at a time for each. */
  async check(scale: BarcodeScaleConfig): Promise<void> {
    if (this.links.get(scale.id) === 'checking') return;
    this.links.set(scale.id, 'checking');
    const isOnline = await isScaleOnline(BarcodeScaleConfig.toDevice(scale));
    runInAction(() => this.links.set(scale.id, isOnline ? 'online' : 'offline'));
  }

  /** Every product to every scale that was found online, side by side. Answers why there is nothing to report, where that is so. */
  async fillAll(): Promise<'no products' | 'offline' | 'busy' | null> {
    const scales = storedScales();
    if (this.isFilling || !scales.length) return 'busy';
    this.isFilling = true;
    this.fills.clear();
    for (const { id } of scales) this.fills.set(id, { kind: 'waiting', text: S('settings.barcode_scale_waiting') });
    try {
      if (!(await getProductsForSync()).length) {
        runInAction(() => this.fills.clear());
        return 'no products';
      }
      const online = scales.filter(({ id }) => this.links.get(id) === 'online');
      for (const scale of scales) if (!online.includes(scale)) this.tell(scale, { kind: 'skipped', text: S('settings.barcode_scale_skipped') });
      await Promise.all(online.map(this.fill));
      return online.length ? null : 'offline';
    } finally {
      runInAction(() => (this.isFilling = false));
    }
  }

  private async fill(scale: BarcodeScaleConfig): Promise<void> {
    this.tell(scale, { kind: 'running', text: S('settings.barcode_scale_syncing') });
    const { success, syncedCount: count, message } = await shared(BarcodeScaleService).syncToSingleScale(BarcodeScaleConfig.toDevice(scale), {
      onProgress: ({ done, total }) => this.tell(scale, { kind: 'running', text: `${S('settings.barcode_scale_syncing')} ${done} / ${total}` }),
    });
    if (success) this.tell(scale, { kind: 'done', text: S('settings.barcode_scale_sync_success_count', { count }) });
    else this.tell(scale, { kind: 'failed', text: S('settings.barcode_scale_sync_failed_msg', { error: message ?? S('common.unknown') }) });
  }

  private tell({ id }: BarcodeScaleConfig, state: FillState): void {
    this.fills.set(id, state);
  }
}
