import { S } from '../../l10n/localization-service';
import { BarcodeScaleConfig, type BarcodeScaleDevice } from '../../models/label-scale';
import { shared } from '../../utils/registry';
import { ScaleDownloads } from './scale-downloads';
import type { ScaleOrderOptions, SyncResult } from './scale-order';
import { getProductsForSync } from './scale-products';
import { storedScales } from './stored-scales';

/** How a download to all scales has ended. */
export interface AllScalesResult {
  /** Whether at least one of them has everything. */
  success: boolean;
  successCount: number;
  failCount: number;
  /** Why none has. */
  message: string | null;
}

/** Gives label-printing scales the shop's products. */
export class BarcodeScaleService {
  private running: Promise<AllScalesResult> | null = null;

  syncToSingleScale(device: BarcodeScaleDevice, options?: ScaleOrderOptions): Promise<SyncResult> {
    return shared(ScaleDownloads).send(device, options);
  }

  /** Every product to every scale, side by side. Asked for again meanwhile, it is done once. */
  syncAllEnabledDevices(): Promise<AllScalesResult> {
    this.running ??= this.fillAll().finally(() => (this.running = null));
    return this.running;
  }

  private async fillAll(): Promise<AllScalesResult> {
    const devices = storedScales().map(BarcodeScaleConfig.toDevice);
    const nothing = (message: string): AllScalesResult => ({ success: false, successCount: 0, failCount: 0, message });
    if (!devices.length) return nothing(S('label_scales.no_scales'));
    if (!(await getProductsForSync()).length) return nothing(S('label_scales.nothing_weighed'));
    const results = await Promise.all(devices.map(async (device) => ({ device, ...(await this.syncToSingleScale(device)) })));
    const failures = results.filter(({ success }) => !success);
    const successCount = results.length - failures.length;
    const [first] = failures;
    return { success: successCount > 0, successCount, failCount: failures.length, message: successCount || !first ? null : `${first.device.name}: ${first.message}` };
  }
}
