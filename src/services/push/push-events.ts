import { database } from '../../database/database-helper';
import { integer, text } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { type JsonObject, objectOf, parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { followMedia } from '../displays/display-media';
import { RemotePrintService } from '../labels/remote/remote-print-service';
import { channelNames, isEnabled } from '../payments/channel-configs';
import { PaymentConfigService } from '../payments/payment-config-service';
import { later } from '../shell/later';
import { TtsService } from '../voice/tts-service';
import { AfterDownload } from './after-download';
import { onlineOrderReceived } from './online-orders';
import { PushWork } from './push-work';
import { membersChanged, membersDeleted } from './pushed-members';
import { categoriesChanged, couponsIssued, type Push, productsChanged, productsDeleted, unitsChanged, wholesalersChanged } from './pushed-records';
import { SoonSync } from './soon-sync';
import { SortingOrderSyncService } from './sorting-order-sync-service';
import { WebSocketService } from './web-socket-service';

/** Follows the order in which the server tells: what takes long is not waited for here. */
type Handler = (push: Push) => unknown;

const fetchSoon: Handler = () => shared(SoonSync).ask();

const print: Handler = ({ event, data }) => shared(RemotePrintService).handlePrintEvent(data, event);

async function orderReceived(push: Push): Promise<void> {
  await onlineOrderReceived(push);
  // Once the list of orders to pick has named it here, it leaves with that, whichever till has picked it.
  void shared(SortingOrderSyncService).downloadSortingPendingOrders(push.run);
}

const paymentsChanged: Handler = () => void fetchPayments();

async function fetchPayments(): Promise<void> {
  const service = shared(PaymentConfigService);
  service.clearCache();
  const document = await service.getPaymentConfig({ forceRefresh: true });
  const states = (['suixingfu', 'jialian'] as const).map((key) => `${channelNames[key]}=${isEnabled(document, key) ? '启用' : '禁用'}`);
  console.log(`[推送] 支付通道配置已更新: ${states.join(', ')}`);
  shared(WebSocketService).notifyListeners();
  void shared(TtsService).speak('支付通道配置已更新');
}

/** Tables are served by a module of its own, which this till does not have. */
const catering: Handler = () => shared(WebSocketService).notifyListeners();

const named = (names: string, handler: Handler): [string, Handler][] => names.split(' ').map((name) => [name, handler]);

/** What the server tells, and what the till does then. */
const handlers = new Map<string, Handler>([
  ...named('products:updated', productsChanged),
  ...named('products:deleted', productsDeleted),
  ...named('categories:updated categories:created categories:deleted', categoriesChanged),
  ...named('units:updated units:created units:deleted', unitsChanged),
  ...named('wholesalers:updated wholesalers:created wholesalers:deleted', wholesalersChanged),
  ...named('members:updated members:created', membersChanged),
  ...named('members:deleted', membersDeleted),
  ...named('coupons:distributed coupons:created coupons:updated member_coupons:issued', couponsIssued),
  ...named('online_order:created online_order:new order:online_created', orderReceived),
  ...named('print:label print:receipt print:task print:shelf_label', print),
  ...named('payment_config:updated payment_channel:updated payment_channel:created payment_channel:deleted', paymentsChanged),
  ...named('secondary_screen:updated', () => void followMedia()),
  // The product itself follows with an event of its own.
  ...named('price:changed', () => undefined),
  ...named('promotions:updated promotion_update', fetchSoon),
  ...named('times_cards:updated times_card:created times_card:updated times_card:deleted', fetchSoon),
  ...named('recharge_config:updated recharge_config:created recharge_config:deleted', fetchSoon),
  ...named('member_levels:created member_levels:updated member_levels:deleted points_config:updated member_settings:updated', fetchSoon),
  ...named('coupon_templates:created coupon_templates:updated coupon_templates:deleted', fetchSoon),
  ...named('scan_order_new scan_order:new scan_order_accepted scan_order:accepted kitchen_dispatch checkout_done scan_paid table_status', catering),
]);

/** A frame that can't be read costs only itself. */
export function takeMessage(frame: string): void {
  if (!frame.trim()) return;
  const message = objectOf(parseJson(frame));
  const { event = '', data = {} } = message ?? {};
  const content = data === null ? {} : objectOf(data);
  if (!message || typeof event !== 'string' || !content) return debugLog('⚠️ [推送] 处理消息失败');
  if (event === 'pong') return;
  if (event === 'auth:success') return console.log('[推送] 认证成功');
  if (event === 'auth:failed') {
    debugLog(`⚠️ [推送] 认证失败: ${text(content.message) ?? ''}`);
    return void shared(WebSocketService).heedRefusal();
  }
  const handler = handlers.get(event);
  // A whole event can hold what is nobody's business: phones, balances, passwords. Products come by the thousand.
  if (handler !== productsChanged) console.log(`[推送] ${handler ? event : `未知事件: ${event}`} ${numberOf(content)}`);
  if (handler) shared(PushWork).add(event, (run) => handler({ event, data: content, run }));
}

const numberKeys = 'product_id member_no order_no category_id unit_id customer_id template_id id'.split(' ');

const numberOf = (content: JsonObject): string => numberKeys.map((key) => text(content[key])).find(Boolean) ?? '';

/** What a download does not bring. */
export const followDownload = (): void => void shared(AfterDownload).follow();

/** The line stands. What was pushed while there was none never comes again, and a till that was off has missed everything since. */
export async function catchUp({ wasAway }: { wasAway: boolean }): Promise<void> {
  try {
    if (wasAway || (await isOutdated())) shared(SoonSync).catchUp();
  } catch (error) {
    debugLog(`⚠️ [推送] ${errorText(error)}`);
  }
}

/** Whether nothing was fetched since the program has started. A login does that by itself. A time to come is that of a clock which was ahead. */
async function isOutdated(): Promise<boolean> {
  const { SyncManager } = await later.sync();
  if (shared(SyncManager).isBusy) return false;
  const [fetched] = await database().query('SELECT MAX(last_sync_time) AS time FROM sync_metadata');
  const time = integer(fetched?.time) ?? 0;
  return time < performance.timeOrigin / 1000 || time > Date.now() / 1000;
}
