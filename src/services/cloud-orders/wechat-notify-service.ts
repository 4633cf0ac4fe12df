import type { Member } from '../../models/member';
import type { Order } from '../../models/order';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { AuthService } from '../session/auth-service';
import { callServer } from '../sync/server-client';

/** Has the server write to members in WeChat. Each answers whether it was sent; a lost one is lost. */
export class WechatNotifyService {
  /** What a member has bought, and has now. */
  async sendConsumeNotify({ serviceOpenid, wechatOpenid, balance, points }: Member, order: Order, storeName: string): Promise<boolean> {
    const openid = serviceOpenid || wechatOpenid;
    if (!openid) return false;
    const body = {
      merchant_id: shared(AuthService).currentMerchantId,
      member_id: order.memberId,
      openid,
      order_no: order.orderNo,
      store_name: storeName,
      items: order.items.map(({ productName, quantity, price, subtotal }) => ({ name: productName, quantity, price, subtotal })),
      total_amount: order.totalAmount,
      discount_amount: order.discountAmount,
      final_amount: order.finalAmount,
      payment_method: order.paymentMethod,
      balance: order.memberBalanceAfter ?? balance,
      points: order.memberPointsAfter ?? points,
      earned_points: order.pointsEarned ?? 0,
      order_time: order.createdAt && localTimeText(order.createdAt),
    };
    const { verdict } = await callServer({ method: 'POST', path: '/api/wechat/notify/consume.php', body, timeouts: { receive: 10_000 }, keepsLogin: true });
    return verdict === 'accepted';
  }

  /** The receipt of an order, by the number that it has at the server. */
  async sendReceiptNotify(merchantId: number, orderId: number): Promise<boolean> {
    const query = { action: 'push', merchant_id: String(merchantId), order_id: String(orderId) };
    const { verdict } = await callServer({ path: '/backend/miniprogram/api/receipt_push.php', query, timeouts: { receive: 10_000 }, keepsLogin: true });
    return verdict === 'accepted';
  }
}
