import type { MiniprogramOrder } from '../../models/miniprogram-order';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { MiniprogramOrderService } from '../cloud-orders/miniprogram-order-service';
import { leaveUnpicked } from '../orders/sorting-orders';
import { SortingOrderSyncService } from '../push/sorting-order-sync-service';
import { SyncRun } from '../sync/sync-run';
import { ordersToSort } from './orders-to-sort';

/** Of the mini-program's orders so many are searched, the newest first: that is days of a busy shop. */
const mostSearched = 500;

/** Numbers that were not found among them: nobody asks again. */
const unknown = new Set<string>();

/** What the server has for all tills to pick, and what another of them has picked since. */
export async function fetchOrdersToSort(): Promise<void> {
  const run = SyncRun.forCurrentMerchant();
  await run?.begin().then(() => shared(SortingOrderSyncService).downloadSortingPendingOrders(run)).catch(report);
}

/** What this till took down when it was ordered, and what was cancelled or collected in the mini-program since, is not picked any more. */
export const settleWithMall = (waiting: readonly MiniprogramOrder[]): Promise<void> => settle(waiting).catch(report);

async function settle(waiting: readonly MiniprogramOrder[]): Promise<void> {
  const isThere = (orders: readonly MiniprogramOrder[], orderNo: string): boolean => orders.some((order) => order.orderNo === orderNo);
  const taken = await ordersToSort({ isPicked: false, day: null }, []);
  // What was put aside at this till has no type.
  const missing = taken.flatMap(({ order: { orderNo, orderType } }) => (orderType && !unknown.has(orderNo) && !isThere(waiting, orderNo) ? [orderNo] : []));
  if (!missing.length) return;
  const isEnough = (orders: readonly MiniprogramOrder[]): boolean => orders.length >= mostSearched || missing.every((orderNo) => isThere(orders, orderNo));
  const found = await shared(MiniprogramOrderService).readOrders({}, isEnough);
  for (const orderNo of missing) if (!isThere(found, orderNo)) unknown.add(orderNo);
  const ended = found.filter(({ orderNo, status }) => status > 1 && missing.includes(orderNo));
  await leaveUnpicked(ended.map(({ orderNo }) => orderNo), 'ended');
}

const report = (error: unknown): void => debugLog(`⚠️ [分拣] ${errorText(error)}`);
