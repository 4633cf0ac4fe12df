import { S } from '../../l10n/localization-service';
import { MiniprogramOrder } from '../../models/miniprogram-order';
import { integer, readList } from '../../models/read-json';
import { type JsonObject, objectOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { callServer, type ServerAnswer, type ServerRequest } from '../sync/server-client';

const pageSize = 100;

const waiting = 1;

/** The orders of the shop's mini-program. They live on the server alone. */
export class MiniprogramOrderService {
  /** The newest of them, as many as one request brings. Throws where the server does not tell. */
  getAllOrders(): Promise<MiniprogramOrder[]> {
    return this.readOrders({}, () => true);
  }

  /** Those that wait to be collected. Throws where the server does not tell. */
  getPendingPickupOrders(): Promise<MiniprogramOrder[]> {
    return this.readOrders({ status: waiting });
  }

  /** Null where none has this code. Throws where the server does not tell. */
  async getOrderByPickupCode(code: string): Promise<MiniprogramOrder | null> {
    const { verdict, body, message } = await this.ask({ query: { action: 'get_by_pickup_code', pickup_code: code } });
    if (verdict === 'refused') return null;
    if (verdict !== 'accepted') throw new Error(message);
    const order = objectOf(body.data);
    return order && MiniprogramOrder.fromJson(order);
  }

  /** Page after page, as long as one brings orders that no other had. */
  async readOrders(filter: Readonly<Record<string, string | number>> = {}, isEnough: (orders: readonly MiniprogramOrder[]) => boolean = () => false): Promise<MiniprogramOrder[]> {
    const orders = new Map<number, MiniprogramOrder>();
    for (let page = 1; ; page++) {
      const { verdict, body, message } = await this.ask({ query: { action: 'pos_list', ...filter, page, page_size: pageSize } });
      if (verdict !== 'accepted') throw new Error(message);
      const { list, pagination } = objectOf(body.data) ?? {};
      const known = orders.size;
      for (const order of readList(list, MiniprogramOrder.fromJson, '小程序订单')) orders.set(order.id, order);
      const total = integer((objectOf(pagination) as JsonObject | null)?.total);
      const isLast = !Array.isArray(list) || list.length < pageSize || (total !== null && orders.size >= total);
      if (orders.size === known || isLast || isEnough([...orders.values()])) return [...orders.values()];
    }
  }

  async ask({ query, ...request }: Pick<ServerRequest, 'query' | 'method' | 'body' | 'idempotencyKey'> & { path?: string }): Promise<ServerAnswer> {
    const storage = shared(StorageService);
    const [merchant_id, token] = [await storage.getMerchantId(), await storage.getToken()];
    if (!merchant_id || !token) return { verdict: 'never sent', status: 0, body: {}, message: S('pickup.no_login') };
    return callServer({ path: '/backend/miniprogram/api/orders.php', query: { ...query, merchant_id }, timeouts: { receive: 30_000 }, keepsLogin: true, ...request });
  }
}
