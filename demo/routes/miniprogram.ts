/*
 * Lets the till list, find and hand over mini-program orders, and keeps the notices meant for
 * members. An order waits with status 1 and gets status 2 when it is handed over, which both
 * handover routes do through handOver. The till can look an order up by its pickup code first, but
 * handing over goes by the order number.
 */
import type { Call, Routes } from '../call';
import { localTime } from '../clock';
import type { Fields } from '../records';
import { page } from './resource';

/** What customers have ordered in the shop's mini-program, the newest first. */
export const miniprogramRoutes: Routes = {
  'GET /backend/miniprogram/api/orders.php pos_list': {
    answer({ shop, query }) {
      // toReversed makes a new array, so the stored order is not disturbed; sort or reverse could
      // change it in place.
      const orders = shop.records('miniprogram_orders').all().toReversed();
      // A status in a query is text, so the stored one is turned into text; without one, all
      // orders are listed.
      return page('list', orders.filter(({ status }) => query.status === undefined || String(status) === query.status), query);
    },
  },
  'GET /backend/miniprogram/api/orders.php get_by_pickup_code': {
    answer({ shop, query }) {
      // Only a waiting order fits, so a code that also stands on an order already handed over does
      // not bring that one up.
      const order = shop.records('miniprogram_orders').all().find(({ pickup_code, status }) => pickup_code === query.pickup_code && status === 1);
      return order ? { success: true, data: order } : { success: false, message: '未找到待取货订单' };
    },
  },
  'POST /backend/miniprogram/api/orders.php verify': { answer: (call) => handOver(call, {}) },
  // The whole order at the wholesale till: nobody has to pick it any more.
  'POST /backend/merchant-backend/api/miniprogram_group_api.php verifyOrderFull': {
    // The merchant in the query must be the shop of the call itself, or nothing is handed over.
    answer: (call) => (call.query.merchant_id === call.shop.id ? handOver(call, { sorting_status: 'completed' }) : { success: false, message: '缺少商户ID' }),
  },
  'GET /backend/miniprogram/api/receipt_push.php push': { answer: () => ({ success: true }) },
  /** What members were told, for whoever wants to look. */
  'POST /api/wechat/notify/consume.php': { open: true, answer: keepNotice },
  'POST /api/sms/send.php': { open: true, answer: keepNotice },
};

function handOver({ shop, body }: Call, more: Fields): Fields {
  const orders = shop.records('miniprogram_orders');
  const order = orders.all().find(({ order_no }) => order_no === body.order_no);
  // Covers an unknown order as well, whose status is undefined. A second call for the same order
  // ends here too, since the first one set status 2.
  if (order?.status !== 1) return { success: false, message: '订单不可核销' };
  orders.change(order, { status: 2, verified_at: localTime(), verified_by: body.verified_by, ...more });
  return { success: true, message: '核销成功' };
}

function keepNotice({ backend, body }: Call): Fields {
  // The shop comes from the body and not from the call, so the sender has to name it.
  const shop = backend.shop(String(body.merchant_id));
  if (!shop) return { success: false, message: '商户不存在' };
  shop.records('notices').add(body);
  return { success: true, message: '已发送' };
}
