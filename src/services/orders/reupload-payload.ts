/*
 * Turns an order stored in the books, together with its lines, into the plain record that is
 * queued for upload. The lines are read first through the caller's executor, so a caller inside a
 * transaction gets order and lines from that same transaction. The rest is mapping without further
 * queries, driven by column names.
 */
import type { Executor, Row } from '../../database/executor';
import { localTimeText } from '../../utils/local-time';

/**
 * Just the two columns named here are typed; the others are looked up by name, so a misspelt one
 * ends as null or 0 without an error.
 */
export type StoredOrder = Row & { id: number; order_no: string };

/** A stored order in the form in which the server takes one. */
export const reuploadPayload = async (executor: Executor, order: StoredOrder): Promise<Record<string, unknown>> => uploadedOrder(order, await uploadedItems(executor, order.id));

/**
 * Points are rounded to a tenth, 2.25 to 2.3. The time of payment comes from created_at, seconds
 * turned into milliseconds, and stays null unless the order is paid.
 */
export function uploadedOrder(order: StoredOrder, items: readonly Record<string, unknown>[]): Record<string, unknown> {
  // Any part paid by member card counts: 30 of 50 sets both balance flags below.
  const paidByCard = Number(order.member_card_amount ?? 0) > 0;
  const same = (...names: string[]): Record<string, unknown> => Object.fromEntries(names.map((name) => [name, order[name] ?? null]));
  // Unlike the helper above, a missing amount becomes 0 instead of null.
  const amounts = (...names: string[]): Record<string, unknown> => Object.fromEntries(names.map((name) => [name, order[name] ?? 0]));
  return {
    local_id: order.id,
    order_no: order.order_no,
    order_type: order.order_type || 'pos',
    is_offline: 1,
    ...same('device_id', 'cashier_id', 'cashier_name', 'member_id', 'member_no', 'member_phone', 'member_name'),
    total_quantity: items.length,
    ...same('original_amount', 'discount_amount', 'final_amount', 'paid_amount', 'change_amount', 'payment_method', 'payment_status'),
    ...amounts('cash_amount', 'wechat_amount', 'alipay_amount', 'scan_amount', 'member_card_amount', 'bank_code_amount'),
    stock_deducted: true,
    skip_balance_deduct: paidByCard,
    balance_deducted: paidByCard,
    points_earned: roundToTenth(Number(order.points_earned ?? 0)),
    ...amounts('points_used'),
    ...same('coupon_id', 'coupon_code'),
    ...amounts('coupon_discount', 'member_discount', 'activity_discount'),
    ...same('activity_name'),
    ...amounts('points_discount', 'rounding_amount', 'price_adjustment', 'manual_discount'),
    ...same('remark'),
    paid_at: order.payment_status === 'paid' ? localTimeText(Number(order.created_at) > 0 ? new Date(Number(order.created_at) * 1000) : undefined) : null,
    items,
  };
}

export async function uploadedItems(executor: Executor, orderId: number): Promise<Record<string, unknown>[]> {
  // The left join keeps a line whose product is gone; its current_stock is then null.
  const rows = await executor.query(
    `SELECT item.*, product.current_stock FROM order_items item LEFT JOIN products product ON product.id = item.product_id
     WHERE item.order_id = ? ORDER BY item.id`,
    [orderId],
  );
  // A member price is the unit price itself, sent just where the line is flagged: sold at 8 with
  // the flag gives 8, without it null.
  return rows.map((item) => ({
    product_id: item.product_id,
    product_name: item.product_name,
    barcode: item.barcode,
    unit_price: item.unit_price,
    original_price: item.original_price,
    member_price: item.is_member_price === 1 ? item.unit_price : null,
    quantity: item.quantity,
    subtotal: item.subtotal,
    unit: item.unit,
    discount_type: Number(item.discount_amount ?? 0) === 0 ? 'none' : 'amount',
    discount_rate: 0,
    discount_amount: item.discount_amount ?? 0,
    cost_price: null,
    profit: null,
    is_gift: item.is_gift === 1 ? 1 : 0,
    is_member_price: item.is_member_price === 1 ? 1 : 0,
    promotion_name: item.promotion_name,
    current_stock: item.current_stock,
  }));
}

/** Halves away from zero. */
export const roundToTenth = (value: number): number => (Math.sign(value) * Math.round(Math.abs(value) * 10)) / 10;
