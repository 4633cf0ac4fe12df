import dayjs from 'dayjs';
import type { TextKey } from '../../l10n/text-keys';
import type { Order } from '../../models/order';
import type { OrderPrice } from '../../services/orders/order-price';
import { dateTime, integer, type JsonRecord, real, text } from '../../models/read-json';

/** One payment of an order, as it was taken. */
export interface TakenPayment {
  id: number;
  method: string;
  /** Yuan. */
  amount: number;
  /** 09:07:11; empty where nothing is known of it. */
  time: string;
}

/** From the rows of `payment_records`; an order without any was paid as it says itself. */
export function takenPayments(order: Order, records: readonly JsonRecord[]): TakenPayment[] {
  if (!records.length) return [{ id: 0, method: order.paymentMethod, amount: order.paidAmount, time: timeOf(order.createdAt) }];
  return records.map(({ id, payment_method, amount, created_at }) => ({ id: integer(id) ?? 0, method: text(payment_method) ?? 'cash', amount: real(amount) ?? 0, time: timeOf(created_at) }));
}

function timeOf(value: unknown): string {
  if (value === null || value === undefined) return '';
  const time = dateTime(value);
  return time ? dayjs(time).format('HH:mm:ss') : '-';
}

export interface Reduction {
  kind: 'rounding' | 'manual' | 'activity' | 'member' | 'points' | 'coupon' | 'price' | 'total';
  name: TextKey;
  amount: number;
  /** The points that were used, or the coupon's code. */
  note: string | number;
  isRise: boolean;
}

const names: readonly [Reduction['kind'], TextKey][] = [
  ['rounding', 'order_management.rounding'],
  ['manual', 'order_management.manual_discount'],
  ['activity', 'order_management.activity_discount'],
  ['member', 'order_management.member_discount'],
  ['points', 'order_management.points_deduct'],
  ['coupon', 'order_management.coupon'],
  ['price', 'order_management.order_price_change'],
  ['total', 'order_management.discount_total'],
];

/** A points payment counts by its points here, and gifts are no reduction. */
export function reductionsOf(order: Order, { discounts }: OrderPrice): Reduction[] {
  const { pointsUsed, pointsDiscount, couponCode } = order;
  return names.flatMap(([kind, name]): Reduction[] => {
    if (kind === 'points') return (pointsUsed ?? 0) > 0 ? [{ kind, name, amount: pointsDiscount || pointsUsed! / 100, note: pointsUsed!, isRise: false }] : [];
    const discount = discounts.find((discount) => discount.kind === kind);
    return discount ? [{ kind, name, amount: discount.amount, note: (kind === 'coupon' && couponCode) || '', isRise: discount.isRise }] : [];
  });
}
