import { MiniprogramOrder } from '../../models/miniprogram-order';
import { readList } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { objectOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { callServer } from '../sync/server-client';

/** The orders of the shop's mini-program. They live on the server alone. */
export class MiniprogramOrderService {
  /** The newest hundred; empty where they cannot be had. */
  async getAllOrders(): Promise<MiniprogramOrder[]> {
    const storage = shared(StorageService);
    const [merchant_id, token] = [await storage.getMerchantId(), await storage.getToken()];
    if (!merchant_id || !token) {
      debugLog('❌ [小程序订单] 缺少商户ID或Token');
      return [];
    }
    const { verdict, body, message } = await callServer({
      path: '/backend/miniprogram/api/orders.php',
      query: { action: 'pos_list', merchant_id, page: 1, page_size: 100 },
      timeouts: { receive: 30_000 },
      keepsLogin: true,
    });
    if (verdict === 'accepted') return readList(objectOf(body.data)?.list, MiniprogramOrder.fromJson, '小程序订单');
    debugLog(`❌ [小程序订单] 获取所有订单失败: ${message}`);
    return [];
  }
}
