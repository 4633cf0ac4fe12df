/*
 * Takes orders and refunds from the till, lists them, and follows their sorting. A new order is
 * stored first; then stock, coupon, the buyer's totals and the cashback follow from it. A refund
 * is stored and puts goods back into stock, but changes no balance. Both look for their number
 * before anything else, because the later steps would otherwise count twice when the till sends
 * again.
 */
import type { Shop } from '../backend';
import type { Call, Routes } from '../call';
import type { Fields, Row } from '../records';
import { credit } from './member-money';
import { memberOf } from './members';
import { moveStock } from './products';
import { add, change, page, present, rowsOf } from './resource';

const api = '/backend/merchant-backend/api/orders.php';

const shift = { records: 'shift_records', what: '交班记录', numbers: [['shift_no']] } as const;

export const orderRoutes: Routes = {
  [`GET ${api}`]: {
    answer: ({ shop, query }) => page('orders', shop.records('orders').all().filter(({ order_no }) => String(order_no).includes(String(query.search ?? ''))), query),
  },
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
      // A list of ids goes before the single order number. Ids that find nothing are left out in
      // the next step and do not stop the others.
      const named = Array.isArray(order_ids) ? order_ids.map((id) => orders.get(id)) : [orders.find({ order_no })];
      const known = named.filter((order) => order !== undefined);
      const mall = shop.records('miniprogram_orders');
      // The same number may stand for a mini-program order as well, and either of the two is
      // enough to go on.
      const ordered = mall.find({ order_no });
      if (!known.length && !ordered) return { success: false, message: '订单不存在' };
      for (const order of known) orders.change(order, { payment_status: status });
      // The customer's order follows only when sorting is completed; other states stay with the
      // till's order.
      if (ordered && status === 'sorting_completed') mall.change(ordered, { sorting_status: 'completed' });
      // When only the mini-program order was found, the count is still 1.
      return { success: true, message: '状态已更新', data: { updated_count: Math.max(known.length, 1) } };
    },
  },
};

/** An order that is here already counts as taken: the till only missed the answer. */
function takeOrder(call: Call): Fields {
  const { shop, body } = call;
  const { order_no } = body;
  if (!present(order_no)) return { success: false, message: '缺少订单号' };
  const orders = shop.records('orders');
  // This has to come before every write below, as none of them checks for a repeat itself.
  const known = orders.find({ order_no });
  if (known) return { success: true, message: '订单已存在', data: { order_id: known.id, order_no, is_duplicate: true, message: '订单已存在' } };
  // A sale without a known member is still taken, with null as its member_id, whatever id the till
  // sent.
  const buyer = memberOf(shop, body);
  const { id } = orders.add({ ...body, member_id: buyer?.id ?? null });
  // The last argument is the direction: -1 for goods sold, 1 for goods that come back.
  moveStock(call, body.items, -1);
  if (present(body.coupon_id)) markUsed(shop, body.coupon_id, id);
  if (buyer) {
    // Rounded to cents, so that many small sales do not gather fractions.
    const total_amount = Math.round((Number(buyer.total_amount ?? 0) + Number(body.final_amount ?? 0)) * 100) / 100;
    // The changed row is passed on, so the cashback starts from the member as it is after
    // counting.
    const counted = shop.records('members').change(buyer, { total_amount, total_times: Number(buyer.total_times ?? 0) + 1, last_consume_at: body.paid_at ?? null });
    // The visit and the amount count for every order with a member, but only a paid one earns
    // cashback.
    if (body.payment_status === 'paid') payCashback(shop, counted, Number(body.final_amount ?? 0));
  }
  return { success: true, message: '订单已创建', data: { order_id: id, order_no, is_duplicate: false } };
}

function markUsed(shop: Shop, coupon_id: unknown, order_id: number): void {
  // A coupon can be in either collection or in both, so each is marked on its own; the order's id
  // goes under a different field name in each.
  const [coupons, held] = [shop.records('coupons'), shop.records('member_coupons')];
  const [coupon, mine] = [coupons.get(coupon_id), held.find({ coupon_id })];
  if (coupon) coupons.change(coupon, { status: 'used', order_id });
  if (mine) held.change(mine, { status: 'used', used_order_id: order_id });
}

/** What the level of a member gives back of a sale; the till shows the same without asking. */
function payCashback(shop: Shop, buyer: Row, amount: number): void {
  // A member without a known level has no values here, so both parts come to 0.
  const level = shop.records('member_levels').get(buyer.level_id);
  const part = (name: string): number => {
    const value = Number(level?.[`${name}_cashback_value`] ?? 0);
    if (Number(level?.[`${name}_cashback_enabled`] ?? 0) !== 1 || value <= 0) return 0;
    // Amount times percent is already in cents: 5 percent of 12.34 is 61.7, rounded to 62, which
    // gives 0.62. A missing type counts as a percentage; any other type pays the value as it is,
    // however small the sale.
    return (level?.[`${name}_cashback_type`] ?? 'percentage') === 'percentage' ? Math.round(amount * value) / 100 : value;
  };
  const [principal, gift] = [part('principal'), part('gift')];
  // Each part goes to its own balance, and the member is left untouched when there is nothing to
  // give.
  if (principal > 0 || gift > 0) credit(shop, buyer, { principal, gift });
}

function takeRefund(call: Call): Fields {
  const { shop, body } = call;
  const { refund_no } = body;
  if (!present(refund_no)) return { success: false, message: '缺少退款单号' };
  const refunds = shop.records('refunds');
  const known = refunds.find({ refund_no });
  if (known) return { success: true, message: '退款已存在', data: { refund_id: known.id, refund_no, is_duplicate: true } };
  // Goods go back into stock unless their return_stock is the number 0, so an item that does not
  // say counts as returned.
  const { id } = refunds.add(body);
  // Some goods come back and never reach the shelves.
  moveStock(call, rowsOf(body.items).filter(({ return_stock }) => return_stock !== 0), 1);
  return { success: true, message: '退款已登记', data: { refund_id: id, refund_no, is_duplicate: false } };
}
