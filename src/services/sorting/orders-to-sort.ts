import dayjs from 'dayjs';
import { database } from '../../database/database-helper';
import { type Bindable, places } from '../../database/executor';
import type { MiniprogramOrder } from '../../models/miniprogram-order';
import type { Order, OrderItem } from '../../models/order';
import { integer, real } from '../../models/read-json';
import { epochSeconds } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { ordersOf } from '../orders/order-queries';
import { orderOfMall, pickedMallOrders } from './mall-orders';
import { worthOf } from './order-lines';

export interface OrderToSort {
  /** Without an id where it lies in the shop's mini-program alone. */
  order: Order;
  isPicked: boolean;
  /** As the mini-program knows it, while it waits there to be collected. */
  mall: MiniprogramOrder | null;
}

export interface SortingFilter {
  /** Those whose goods are picked already, of whatever day. */
  isPicked: boolean;
  /** Any time of the day on which they were ordered; null for all days. */
  day: Date | null;
}

/** So many picked ones are listed; of those that wait, all. */
const mostPicked = 2000;

const numbered = ['SORT-', 'MP', 'WX', 'MINI', 'GRP'].map((start) => `order_no LIKE '${start}%'`).join(' OR ');
const isForSorting = `sorting_status = 'pending' OR ${numbered} OR LOWER(order_type) IN ('group_buy', 'miniprogram', 'waimai', 'online')`;
/** Written so that the first of them finds the few that are no sales at a till by its index. */
const isWhole = "(order_type IS NULL OR order_type < 'pos' OR order_type > 'pos') AND original_amount > 0 AND EXISTS (SELECT 1 FROM order_items WHERE order_id = orders.id)";
const isOpen = "COALESCE(sorting_status, 'pending') = 'pending' AND payment_status IS NOT 'refunded' AND refund_status IS NOT 'completed'";

/** In which of the two lists an order belongs. `picked`: the numbers of those that are picked, whatever their rows say. */
function isWanted({ isPicked }: SortingFilter, picked: readonly string[]): string {
  const wasPicked = `(CASE WHEN sorting_status IS NULL THEN payment_status IS 'sorting_completed' ELSE sorting_status = 'completed' END OR order_no IN (${places(picked)}))`;
  return `(payment_status IS NOT 'cancelled' AND ${isPicked ? wasPicked : `NOT ${wasPicked} AND ${isOpen}`})`;
}

/**
 * The orders whose goods are to be picked, or are: this till's and those that wait in the mini-program, each once, the newest
 * first. Whether one is picked or over, each side can say; what was ordered, its row does, if it holds the goods.
 */
export async function ordersToSort(filter: SortingFilter, waitingInMall: readonly MiniprogramOrder[]): Promise<OrderToSort[]> {
  const mall = new Map(waitingInMall.map((order) => [order.orderNo, order]));
  const numbers = [...mall.keys()];
  const pickedThere = numbers.filter((number) => mall.get(number)!.sortingStatus === 'completed');
  const picked = [...(await pickedMallOrders()), ...pickedThere];
  const stored = (await storedOrders(filter, picked, numbers)).map((order) => ({ order, isPicked: filter.isPicked, mall: mall.get(order.orderNo) ?? null }));
  const settled = await database().query<{ order_no: string }>(`SELECT order_no FROM orders WHERE order_no IN (${places(numbers)}) AND ((${isWhole}) OR NOT ${isWanted(filter, picked)})`, [...numbers, ...picked]);
  for (const { order_no } of settled) mall.delete(order_no);
  const unstored = [...mall.values()]
    .filter(({ orderNo }) => picked.includes(orderNo) === filter.isPicked)
    .map((order) => ({ order: orderOfMall(order), isPicked: filter.isPicked, mall: order }))
    .filter(({ order }) => order.items.length > 0 && order.totalAmount > 0 && (filter.isPicked || isOfDay(order, filter.day)));
  return [...stored, ...unstored].sort((one, other) => timeOf(other) - timeOf(one));
}

const timeOf = ({ order }: OrderToSort): number => order.createdAt?.getTime() ?? 0;

const isOfDay = ({ createdAt }: Order, day: Date | null): boolean => day === null || dayjs(createdAt).isSame(day, 'day');

async function storedOrders(filter: SortingFilter, picked: readonly string[], inMall: readonly string[]): Promise<Order[]> {
  const { isPicked, day } = filter;
  const helper = database();
  const conditions = [isWhole, helper.getMerchantIdWhereClause(), isWanted(filter, picked)];
  const args: Bindable[] = [...helper.getMerchantIdWhereArgs(), ...picked];
  if (!isPicked) {
    conditions.push(`(${isForSorting} OR order_no IN (${places(inMall)}))`, 'created_at IS NOT NULL');
    args.push(...inMall);
  }
  if (!isPicked && day) {
    conditions.push('created_at >= ? AND created_at < ?');
    args.push(epochSeconds(dayjs(day).startOf('day').toDate()), epochSeconds(dayjs(day).add(1, 'day').startOf('day').toDate()));
  }
  const rows = await helper.query(`SELECT * FROM orders WHERE ${conditions.join(' AND ')} ORDER BY +created_at DESC, id DESC LIMIT ?`, [...args, isPicked ? mostPicked : -1]);
  const orders = await ordersOf(helper, rows);
  return isPicked ? orders : withoutReturned(orders);
}

/** What a customer has got money back for is not picked. */
async function withoutReturned(orders: readonly Order[]): Promise<Order[]> {
  const changed = orders.filter(({ refundStatus }) => refundStatus).map(({ id }) => id);
  const rows = changed.length ? await database().query(`SELECT id, refunded_quantity FROM order_items WHERE refunded_quantity > 0 AND order_id IN (${places(changed)})`, changed) : [];
  const returned = new Map(rows.map(({ id, refunded_quantity }) => [integer(id), real(refunded_quantity) ?? 0]));
  if (!returned.size) return [...orders];
  const leftOf = (line: OrderItem): OrderItem => {
    const quantity = Math.round((line.quantity - (returned.get(line.id) ?? 0)) * 1e6) / 1e6;
    return quantity === line.quantity ? line : { ...line, quantity, subtotal: Money.centsToYuan(worthOf(line, quantity)) };
  };
  return orders.map((order) => ({ ...order, items: order.items.map(leftOf).filter(({ quantity }) => quantity > 0) })).filter(({ items }) => items.length > 0);
}
