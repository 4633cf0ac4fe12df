import type { Call, Routes } from '../call';
import type { Fields } from '../records';
import { memberOf } from './members';
import { moveStock } from './products';
import { add, change, list, page, present } from './resource';

const api = '/backend/merchant-backend/api/orders.php';

const shift = { records: 'shift_records', what: '交班记录', numbers: [['shift_no']] } as const;

export const orderRoutes: Routes = {
  [`GET ${api}`]: list('orders', 'orders'),
  [`POST ${api} create`]: { answer: takeOrder },
  [`POST ${api} update`]: change({ records: 'orders', what: '订单', numbers: [['order_no']] }),
  [`POST ${api} refund`]: { answer: takeRefund },
  [`POST ${api} add_shift_record`]: add(shift),
  [`POST ${api} update_shift_record`]: change(shift),

  [`GET ${api} sorting_pending`]: {
    answer: ({ shop, query }) => page('orders', shop.records('orders').all().filter((order) => order.payment_status === 'sorting_pending'), query),
  },
  [`POST ${api} update_sorting_status`]: {
    answer({ shop, body: { order_no, order_ids, status } }) {
      const orders = shop.records('orders');
      const named = Array.isArray(order_ids) ? order_ids.map((id) => orders.get(id)) : [orders.find({ order_no })];
      const known = named.filter((order) => order !== undefined);
      if (!known.length) return { success: false, message: '订单不存在' };
      for (const order of known) orders.change(order, { payment_status: status });
      return { success: true, message: '状态已更新', data: { updated_count: known.length } };
    },
  },
};

/** An order that is here already counts as taken: the till only missed the answer. */
function takeOrder({ shop, body }: Call): Fields {
  const { order_no } = body;
  if (!present(order_no)) return { success: false, message: '缺少订单号' };
  const orders = shop.records('orders');
  const known = orders.find({ order_no });
  if (known) return { success: true, message: '订单已存在', data: { order_id: known.id, order_no, is_duplicate: true, message: '订单已存在' } };
  const buyer = memberOf(shop, body);
  const { id } = orders.add({ ...body, member_id: buyer?.id ?? null });
  moveStock(shop, body.items, -1);
  if (buyer) {
    const total_amount = Math.round((Number(buyer.total_amount ?? 0) + Number(body.final_amount ?? 0)) * 100) / 100;
    shop.records('members').change(buyer, { total_amount, total_times: Number(buyer.total_times ?? 0) + 1, last_consume_at: body.paid_at ?? null });
  }
  return { success: true, message: '订单已创建', data: { order_id: id, order_no, is_duplicate: false } };
}

function takeRefund({ shop, body }: Call): Fields {
  const { refund_no } = body;
  if (!present(refund_no)) return { success: false, message: '缺少退款单号' };
  const refunds = shop.records('refunds');
  const known = refunds.find({ refund_no });
  if (known) return { success: true, message: '退款已存在', data: { refund_id: known.id, refund_no, is_duplicate: true } };
  const { id } = refunds.add(body);
  moveStock(shop, body.items, 1);
  return { success: true, message: '退款已登记', data: { refund_id: id, refund_no, is_duplicate: false } };
}
