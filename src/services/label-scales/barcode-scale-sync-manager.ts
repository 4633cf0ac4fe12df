import { S } from '../../l10n/localization-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { ProductEvents } from '../products/product-events';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { Notices, tell } from '../shell/notices';
import { saveSettings, setting } from '../shell/stored-settings';
import { ElectronicPriceTagService } from './electronic-price-tag-service';
import { fillableScales, ScaleDownloads } from './scale-downloads';
import { getProductsForSync } from './scale-products';
import { changedSince } from './sent-versions';

/** In milliseconds: what is changed in one go leaves in one download. */
const gatherFor = 500;

const topic = 'label_scales';

/** Has label scales and shelf labels follow the shop's products by themselves, where that is switched on. */
export class BarcodeScaleSyncManager {
  private stopListening: (() => void) | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly changed = new Set<number>();

  /** After a login: also what has changed while the till was off. */
  async start(): Promise<void> {
    this.stopListening ??= shared(ProductEvents).listen((event) => event.kind === 'shown' && this.followSoon(event.ids));
    await this.catchUp();
  }

  async setAutoSync(isOn: boolean): Promise<void> {
    await saveSettings({ barcode_scale_auto_sync: isOn });
    await this.catchUp();
  }

  /** Gives every scale what it lacks, and tells the cashier which of them could not be reached. */
  async fillScales(): Promise<void> {
    const downloads = shared(ScaleDownloads);
    const scales = fillableScales();
    if (!setting('barcode_scale_auto_sync') || !scales.length) return;
    const results = await Promise.all(
      scales.map(async (scale) => {
        const choose = async (items: Parameters<typeof changedSince>[0]) => (await changedSince(items)).filter((item) => !downloads.has(scale, item));
        return { name: scale.name, ...(await downloads.send(scale, { choose })) };
      }),
    );
    const failures = results.filter(({ success, isCancelled, isEmpty }) => !success && !isCancelled && !isEmpty);
    if (!failures.length) return shared(Notices).takeBack(topic);
    const reasons = failures.map(({ name, message }) => `${name}: ${message}`).join('\n');
    tell(S('label_scales.old_prices', { reasons }), { kind: 'warning', topic, seconds: 20, action: { text: S('common.retry'), run: () => this.fillScales() } });
  }

  /** At the end of a login. */
  stop(): void {
    this.stopListening?.();
    this.stopListening = null;
    clearTimeout(this.timer);
    this.timer = undefined;
    this.changed.clear();
    shared(ScaleDownloads).endSession();
    shared(Notices).takeBack(topic);
  }

  dispose(): void {
    this.stopListening?.();
    clearTimeout(this.timer);
  }

  private async catchUp(): Promise<void> {
    if (!setting('barcode_scale_auto_sync')) return;
    try {
      // From now on it tells what changes.
      await shared(ProductCatalogue).load();
      for (const { productId } of await changedSince(await getProductsForSync())) this.changed.add(productId);
    } catch (error) {
      debugLog(`❌ 条码秤商品读取失败: ${errorText(error)}`);
    }
    if (this.stopListening) await this.follow();
  }

  private followSoon(ids: readonly number[]): void {
    if (!setting('barcode_scale_auto_sync')) return;
    for (const id of ids) this.changed.add(id);
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.follow(), gatherFor);
  }

  private async follow(): Promise<void> {
    const ids = [...this.changed];
    this.changed.clear();
    const failed = (error: unknown): void => debugLog(`❌ 自动传称失败: ${errorText(error)}`);
    await Promise.all([this.fillScales().catch(failed), shared(ElectronicPriceTagService).autoSyncByIds(ids)]);
  }
}
