import type { Order } from '../../models/order';
import { shared } from '../../utils/registry';
import { getOrderIdByOrderNo } from '../orders/order-queries';
import { AuthService } from '../session/auth-service';
import { callServer } from '../sync/server-client';

/** Has the server write to members in WeChat. Each answers whether it was sent; a lost one is lost. */
export class WechatNotifyService {
  async sendReceiptNotify({ orderNo, memberId }: Pick<Order, 'orderNo' | 'memberId'>): Promise<boolean> {
    const merchant_id = shared(AuthService).currentMerchantId;
    const order_id = memberId && merchant_id ? await getOrderIdByOrderNo(orderNo) : null;
    if (order_id === null) return false;
    const query = { action: 'push', merchant_id: String(merchant_id), order_id: String(order_id) };
    const { verdict } = await callServer({ path: '/backend/miniprogram/api/receipt_push.php', query, timeouts: { receive: 10_000 }, keepsLogin: true });
    return verdict === 'accepted';
  }
}
