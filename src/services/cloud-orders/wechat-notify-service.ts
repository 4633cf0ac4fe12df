import { callServer } from '../sync/server-client';

/** Has the server write to members in WeChat. Each answers whether it was sent; a lost one is lost. */
export class WechatNotifyService {
  /** The receipt of an order, by the number that it has at the server. */
  async sendReceiptNotify(merchantId: number, orderId: number): Promise<boolean> {
    const query = { action: 'push', merchant_id: String(merchantId), order_id: String(orderId) };
    const { verdict } = await callServer({ path: '/backend/miniprogram/api/receipt_push.php', query, timeouts: { receive: 10_000 }, keepsLogin: true });
    return verdict === 'accepted';
  }
}
