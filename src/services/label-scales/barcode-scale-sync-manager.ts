import { reaction } from 'mobx';
import { S } from '../../l10n/localization-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { ProductEvents } from '../products/product-events';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { Notices, tell } from '../shell/notices';
import { saveSettings, setting } from '../shell/stored-settings';
import { ElectronicPriceTagService, priceTagTopic } from './electronic-price-tag-service';
import { addressOf, fillableScales, ScaleDownloads } from './scale-downloads';
import { getProductsForSync } from './scale-products';
import { changedSince } from './sent-versions';

/** In milliseconds: what is changed in one go leaves in one download. */
const gatherFor = 500;
const tryAgainAfter = 180_000;

const topic = 'label_scales';

/** Has label scales and shelf labels follow the shop's products by themselves, where that is switched on. */
export class BarcodeScaleSyncManager {
  private stopListening: (() => void) | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private retry: ReturnType<typeof setTimeout> | undefined;
  private readonly changed = new Set<number>();

  /** After a login: also what has changed while the till was off. */
  async start(): Promise<void> {
    this.stopListening ??= this.listen();
    await this.catchUp();
  }

  async setAutoSync(isOn: boolean): Promise<void> {
    await saveSettings({ barcode_scale_auto_sync: isOn });
    await this.catchUp();
  }

  /** Gives every scale what it lacks. Answers whether none of them lacks anything; the cashier is told of those that do. */
  async fillScales(): Promise<boolean> {
    const downloads = shared(ScaleDownloads);
    const scales = setting('barcode_scale_auto_sync') ? fillableScales() : [];
    const results = await Promise.all(
      scales.map(async (scale) => {
        const choose = async (items: Parameters<typeof changedSince>[0]) => (await changedSince(items)).filter((item) => !downloads.has(scale, item));
        return { name: scale.name, ...(await downloads.send(scale, { choose })) };
      }),
    );
    const failures = results.filter(({ success, isCancelled, isEmpty }) => !success && !isCancelled && !isEmpty);
    if (!failures.length) {
      shared(Notices).takeBack(topic);
      return true;
    }
    const reasons = failures.map(({ name, message }) => `${name}: ${message}`).join('\n');
    tell(S('label_scales.old_prices', { reasons }), { kind: 'warning', topic, isRepeated: true, action: { text: S('common.retry'), run: () => this.fillScales() } });
    return false;
  }

  /** At the end of a login. */
  stop(): void {
    this.stopListening?.();
    this.stopListening = null;
    this.rest();
    shared(ScaleDownloads).endSession();
  }

  dispose(): void {
    this.stopListening?.();
    clearTimeout(this.timer);
    clearTimeout(this.retry);
  }

  private listen(): () => void {
    const ends = [
      shared(ProductEvents).listen((event) => event.kind === 'shown' && this.followSoon(event.ids)),
      reaction(() => fillableScales().map(addressOf), (addresses, former) => addresses.some((address) => !former.includes(address)) && void this.fillNewScale()),
    ];
    return () => ends.forEach((end) => end());
  }

  /** What all scales have is unknown from here on: the new one may hold another shop's goods, or old prices. */
  private async fillNewScale(): Promise<void> {
    shared(ScaleDownloads).forgetGiven();
    await saveSettings({ barcode_scale_merchant: '' });
    await this.catchUp();
  }

  /** With nothing left to follow. */
  private rest(): void {
    clearTimeout(this.timer);
    clearTimeout(this.retry);
    this.changed.clear();
    this.takeBackNotices();
  }

  private takeBackNotices(): void {
    for (const told of [topic, priceTagTopic]) shared(Notices).takeBack(told);
  }

  private async catchUp(): Promise<void> {
    if (!setting('barcode_scale_auto_sync')) return this.rest();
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
    // Whoever has put the notices away does not know of these prices.
    this.takeBackNotices();
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.follow(), gatherFor);
  }

  /** Has all of them get what they lack. Those that cannot be reached are tried again, until they have it. */
  private async follow(): Promise<void> {
    const ids = [...this.changed];
    this.changed.clear();
    clearTimeout(this.retry);
    const failed = (error: unknown): boolean => {
      debugLog(`❌ 自动传称失败: ${errorText(error)}`);
      return false;
    };
    const haveAll = await Promise.all([this.fillScales().catch(failed), shared(ElectronicPriceTagService).autoSyncByIds(ids)]);
    if (haveAll.every(Boolean) || !this.stopListening || !setting('barcode_scale_auto_sync')) return;
    clearTimeout(this.retry);
    this.retry = setTimeout(() => void this.follow(), tryAgainAfter);
  }
}
