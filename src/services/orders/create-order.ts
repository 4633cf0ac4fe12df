/*
 * Stores a sale through the executor it is given: the order row, its lines and payments, the stock
 * taken, the effects on the member and the entries for upload. storeOrder first brings ids up to
 * date and looks whether the order number is known, which makes a repeated call harmless to stock
 * and balances. The id of the new order row then feeds the later steps, and the stock movements
 * are carried through to the end. Queueing comes last because it reads the stored rows back.
 */
import { currentId, database } from '../../database/database-helper';
import { type Executor, insertStatement, type Values } from '../../database/executor';
import { Order, type OrderItem } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import { epochSeconds, localTimeText } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { applyMemberEffects } from './member-effects';
import { cardNoOf } from './order-payments';
import { OrderTrace } from './order-trace';
import { roundToTenth, type StoredOrder, uploadedItems, uploadedOrder } from './reupload-payload';
import { queueMovements, sellStock, Shelves, type StockMovement } from './sell-stock';

/** What else has to be stored with the order, or not at all. */
export type Within = (txn: Executor, orderId: number) => Promise<void>;

/** Stores a sale with its lines, stock, payments and uploads. False where another sale has its number. */
export async function storeOrder(txn: Executor, sold: Order, payments: readonly PaymentRecord[], within?: Within): Promise<boolean> {
  const trace = (message: string): void => shared(OrderTrace).add(message);
  const memberId = currentId('members', sold.memberId);
  // A copy, so the caller's order stays as it was. The steps below must use this one, since its
  // member, coupon and product ids have been translated.
  const order: Order = {
    ...sold,
    memberId,
    // Statistics, cashback and refunds go by the card.
    memberNo: sold.memberNo || (await cardNoOf(txn, memberId)),
    couponId: currentId('coupons', sold.couponId),
    items: sold.items.map((item) => ({ ...item, productId: currentId('products', item.productId) })),
  };
  trace(`createOrder开始: orderNo=${order.orderNo}, memberId=${order.memberId}`);
  const merchantId = order.merchantId || database().currentMerchantIdInt;
  // Both checks throw before the first insert, so an order without a merchant or cashier leaves no
  // rows.
  if (!merchantId) throw new Error('商户ID不能为空');
  if (order.employeeId === null) throw new Error('收银员ID不能为空');

  // A cheap terminal takes long for each answer: what does not depend on another is asked for at once.
  const [[known], shelves] = await Promise.all([
    txn.query<{ id: number; final_amount: number }>('SELECT id, final_amount FROM orders WHERE order_no = ?', [order.orderNo]),
    Shelves.load(txn, merchantId, order.items.map(({ productId }) => productId)),
  ]);
  // The same number with the same final amount is taken for the same sale stored again: stock,
  // payments and member stay untouched, and only the extra work in within runs, with the existing
  // id. Another amount means another sale. Comparing in cents keeps 0.1 + 0.2 equal to 0.3.
  if (known) {
    if (Money.yuanToCents(known.final_amount) !== Money.yuanToCents(order.finalAmount)) return false;
    await within?.(txn, known.id);
    trace(`订单已存在: orderId=${known.id}`);
    return true;
  }

  const id = await txn.insert('orders', orderRow(order, merchantId));
  trace(`订单主表插入完成: orderId=${id}`);
  // The lines take their cost from the shelves loaded above; a product that was not found there
  // gets null.
  await txn.batch([
    ...order.items.map((item) => insertStatement('order_items', itemRow(item, id, merchantId, shelves.byId.get(item.productId)?.cost ?? null))),
    ...payments.map((payment, index) => insertStatement('payment_records', paymentRow(payment, order, { id, merchantId, index, count: payments.length }))),
  ]);
  trace('订单明细插入完成');
  const movements = await sellStock(txn, shelves, order.items);
  trace('库存冲减完成');
  await applyMemberEffects(txn, order, id, merchantId);
  await within?.(txn, id);
  // Reads the order from its table again, so what the steps above wrote to that row goes up with
  // it.
  await queueUploads(txn, id, order.orderNo, merchantId, movements);
  return true;
}

/** The record in the words of its table, with what only a stored order has. */
function orderRow(order: Order, merchantId: number): Values {
  const now = epochSeconds();
  // The id is given by the insert and the items have their own table, so neither may reach the
  // order row.
  const { id: _id, items: _items, ...told } = Order.toJson(order);
  // The fields from toJson come first, so the ones below override them. total_quantity counts
  // lines, not pieces: three bottles and half a kilo of apples make 2.
  return {
    ...(told as Values),
    merchant_id: merchantId,
    order_type: order.orderType ?? 'pos',
    total_quantity: order.items.length,
    points_earned: roundToTenth(order.pointsEarned ?? 0),
    member_balance_after: order.memberBalanceAfter,
    member_points_after: order.memberPointsAfter,
    daily_serial: order.dailySerial,
    paid_at: order.status === 'paid' ? now : null,
    created_at: now,
    updated_at: now,
  };
}

function itemRow(item: OrderItem, orderId: number, merchantId: number, cost: number | null): Values {
  // Worked out in cents: a subtotal of 6.00 for 3 pieces at a cost of 1.50 gives 600 - 450 = 150,
  // stored as 1.5. A cost of null or 0 gives null, as the whole subtotal would otherwise pass for
  // profit.
  const profit = cost !== null && cost > 0 ? Money.centsToYuan(Money.yuanToCents(item.subtotal) - Money.subtotalCents(Money.yuanToCents(cost), item.quantity)) : null;
  return {
    merchant_id: merchantId,
    order_id: orderId,
    product_id: item.productId,
    product_name: item.productName,
    barcode: item.barcode,
    plu_code: item.pluCode,
    unit_price: item.price,
    original_price: item.originalPrice,
    list_price: item.listPrice,
    quantity: item.quantity,
    subtotal: item.subtotal,
    paid_amount: item.paidAmount,
    unit: item.unit,
    discount_amount: item.discount ?? 0,
    cost_price: cost,
    profit,
    is_gift: item.isGift,
    is_member_price: item.isMemberPrice,
    promotion_name: item.promotionName,
    remark: item.remarks,
    created_at: epochSeconds(),
  };
}

interface PaymentPlace {
  id: number;
  merchantId: number;
  /**
   * Counted from zero, while payment_no counts from one: the second payment of order B1 is B1_P02.
   */
  index: number;
  /**
   * Decides between 'partial' and 'full', and tells which payment is the last and so carries the
   * change.
   */
  count: number;
}

/** A payment keeps what its channel needs to give it back. */
function paymentRow(payment: PaymentRecord, order: Order, { id, merchantId, index, count }: PaymentPlace): Values {
  // Payment rows hold local time as text, unlike the order and its lines, which hold epoch
  // seconds.
  const now = localTimeText();
  return {
    merchant_id: merchantId,
    order_id: id,
    payment_no: `${order.orderNo}_P${String(index + 1).padStart(2, '0')}`,
    payment_type: count > 1 ? 'partial' : 'full',
    payment_method: payment.method,
    amount: payment.amount,
    received_amount: payment.amount,
    // Whoever pays in parts gets change for the last of them.
    change_amount: index === count - 1 ? order.changeAmount : 0,
    payment_status: 'success',
    cashier_id: order.employeeId,
    pay_order_no: payment.payOrderNo,
    payment_channel: payment.channel,
    transaction_id: payment.transactionId,
    sxf_uuid: payment.sxfUuid,
    member_card_no: payment.memberCardNo,
    points_used: payment.pointsUsed,
    created_at: now,
    updated_at: now,
  };
}

async function queueUploads(txn: Executor, id: number, orderNo: string, merchantId: number, movements: readonly StockMovement[]): Promise<void> {
  const [[stored], items] = await Promise.all([txn.query<StoredOrder>('SELECT * FROM orders WHERE id = ?', [id]), uploadedItems(txn, id)]);
  await database().addToSyncQueue('orders', id, 'INSERT', uploadedOrder(stored!, items), { executor: txn, priority: 1, isNew: true });
  await queueMovements(txn, merchantId, orderNo, movements);
}
