import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { BarcodeScaleConfig, type BarcodeScaleDevice, type ScalePluItem } from '../../models/label-scale';
import { platform } from '../../platform';
import type { TcpFailure } from '../../platform/tcp';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { localTimeText } from '../../utils/local-time';
import { pause } from '../../utils/pause';
import { Turns } from '../../utils/turns';
import { type PluPackets, pluPackets } from './plu-packets';
import { type ScaleProtocol, scaleBrandOf } from './scale-brands';
import { ScaleOrder, type ScaleOrderOptions, type SyncResult } from './scale-order';
import { getProductsForSync } from './scale-products';
import { forgetChanged, noteSent, versionOf } from './sent-versions';
import { storedScales } from './stored-scales';

/** Scales that only a program of their maker can fill, which does not run here. */
const unreachable: { readonly [Protocol in ScaleProtocol]?: TextKey } = {
  aclas: 'label_scales.no_aclas',
  toledo: 'label_scales.no_toledo',
  rongda: 'label_scales.no_rongda',
  bailunsi: 'label_scales.no_bailunsi',
};

export const addressOf = ({ ip, port }: BarcodeScaleDevice): string => `${ip}:${port}`;

const packetsFor = ({ brand }: BarcodeScaleDevice): PluPackets | undefined => pluPackets[scaleBrandOf(brand).protocol];

/** The scales that this till can fill at all. */
export const fillableScales = (): BarcodeScaleDevice[] => storedScales().map(BarcodeScaleConfig.toDevice).filter(packetsFor);

/**
 * Fills label scales with products: one download at a time to each, since of two that overlap the older could end last.
 * Whatever waits for a scale leaves together, with the products as they are by then.
 */
export class ScaleDownloads {
  private readonly turns = new Turns();
  private session = new AbortController();
  private readonly waiting = new Map<string, ScaleOrder[]>();
  /** What each scale was given since the login, by number. */
  private readonly given = new Map<string, Map<number, string>>();

  /** Never fails: what went wrong is in the result. */
  async send(device: BarcodeScaleDevice, options: ScaleOrderOptions = {}): Promise<SyncResult> {
    const address = addressOf(device);
    const order = new ScaleOrder(device, options, this.session.signal);
    const waiting = this.waiting.get(address) ?? [];
    this.waiting.set(address, [...waiting, order]);
    await Promise.race([this.turns.take(() => this.serve(address), address), order.cancelledBeforeItsTurn]);
    return order.result;
  }

  /** Whether a scale was given a product as it is now. */
  has(device: BarcodeScaleDevice, item: ScalePluItem): boolean {
    return this.given.get(addressOf(device))?.get(item.plu) === versionOf(item);
  }

  /** Where another scale may stand now. */
  forgetGiven(): void {
    this.given.clear();
  }

  /** At the end of a login: nothing of one merchant reaches the scales under another's name. */
  endSession(): void {
    this.session.abort();
    this.session = new AbortController();
    this.forgetGiven();
  }

  dispose(): void {
    this.endSession();
  }

  private async serve(address: string): Promise<void> {
    const orders = this.waiting.get(address) ?? [];
    this.waiting.delete(address);
    const device = orders.at(-1)?.device;
    const { signal } = this.session;
    if (!device) return;
    try {
      const products = await getProductsForSync();
      for (const order of orders) await order.begin(products);
      const items = products.filter((item) => orders.some((order) => order.wants(item)));
      if (!items.length) return;
      const packets = packetsFor(device);
      if (packets) await this.fill(device, items, packets, orders);
      else for (const order of orders) order.refuse(S(unreachable[scaleBrandOf(device.brand).protocol]!));
      if (!signal.aborted) await record(device, orders);
    } catch (error) {
      debugLog(`❌ 同步到 ${device.name} 失败: ${errorText(error)}`);
      for (const order of orders) order.refuse(errorText(error));
    }
  }

  private async fill(device: BarcodeScaleDevice, items: readonly ScalePluItem[], packets: PluPackets, orders: readonly ScaleOrder[]): Promise<void> {
    for (const order of orders) order.report(S('label_scales.connecting', { name: device.name }));
    const { signal } = this.session;
    const given = this.given.get(addressOf(device)) ?? new Map<number, string>();
    this.given.set(addressOf(device), given);
    try {
      await forgetChanged(items);
      // A line that breaks leaves it open what the scale has got.
      for (const { plu } of items) given.delete(plu);
      const told = await transmit(device, items, packets, orders);
      if (signal.aborted) return;
      for (const item of told) given.set(item.plu, versionOf(item));
      await this.noteWhatAllHave(told);
      for (const order of orders) order.report(S('label_scales.device_done', { name: device.name }));
    } catch (error) {
      debugLog(`❌ 条码秤 ${device.name} (${addressOf(device)}) 同步失败: ${errorText(error)}`);
      for (const order of orders) order.breakOff((count) => reasonOf(error, addressOf(device), count));
    }
  }

  private async noteWhatAllHave(items: readonly ScalePluItem[]): Promise<void> {
    const scales = fillableScales();
    try {
      await noteSent(items.filter((item) => scales.every((scale) => this.has(scale, item))));
    } catch (error) {
      debugLog(`❌ 记录已传商品失败: ${errorText(error)}`);
    }
  }
}

/** Answers what the scale was told. A price that does not fit counts too: it would not fit the next time either. */
async function transmit(device: BarcodeScaleDevice, items: readonly ScalePluItem[], { write, pause: each, repeatsLast }: PluPackets, orders: readonly ScaleOrder[]): Promise<ScalePluItem[]> {
  const connection = await platform.tcp.connect({ host: device.ip, port: device.port, timeout: 5000 });
  const told: ScalePluItem[] = [];
  let last: Uint8Array | null = null;
  try {
    for (const item of items) {
      const wanting = orders.filter((order) => order.wants(item));
      if (!wanting.length) continue;
      const packet = write(item, device);
      if (packet) {
        await platform.tcp.write(connection, packet);
        await pause(each);
        last = packet;
      }
      told.push(item);
      for (const order of wanting) order.note(item, packet !== null);
    }
    if (last && repeatsLast) {
      await platform.tcp.write(connection, last);
      await pause(repeatsLast);
    }
    // Throws where the scale has hung up: what came last would be missing there, and nobody would know.
    await platform.tcp.write(connection, new Uint8Array());
    return told;
  } finally {
    await platform.tcp.close(connection);
  }
}

function reasonOf(error: unknown, address: string, missing: number): string {
  const { code } = error as { code?: TcpFailure };
  if (code === 'NO_CONNECTION' || code === 'CONNECT_TIMEOUT') return S('label_scales.unreachable', { address });
  return code ? S('label_scales.line_broke', { count: missing }) : errorText(error);
}

/** Leaves the trace of a download. Without it the scale is filled all the same. */
async function record({ id, name, brand, ip, port, barcodeFormat, prefixCode }: BarcodeScaleDevice, orders: readonly ScaleOrder[]): Promise<void> {
  const results = orders.map(({ result }) => result);
  const sync_time = localTimeText();
  const syncedCount = Math.max(...results.map((result) => result.syncedCount));
  const failed_count = Math.max(...results.map((result) => result.failedCount));
  const failure = results.find(({ success }) => !success);
  try {
    await database().insert('barcode_scale_devices', { id, name, brand, ip, port, barcodeFormat, prefixCode, isEnabled: true, categoryFilter: null, lastSyncTime: sync_time, syncedCount }, 'replace');
    await database().insert('barcode_scale_sync_logs', { device_id: id, device_name: name, sync_time, sync_type: 'manual', synced_count: syncedCount, failed_count, success: !failure, error_message: failure?.message });
  } catch (error) {
    debugLog(`❌ 记录同步日志失败: ${errorText(error)}`);
  }
}
