import dayjs from 'dayjs';
import type { TextKey } from '../../l10n/text-keys';
import type { Order } from '../../models/order';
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

/** A points payment counts by its points here, and gifts are no reduction. */
export function reductionsOf(order: Order): Reduction[] {
  const { pointsUsed, pointsDiscount, priceAdjustment, discountAmount } = order;
  const points = (pointsUsed ?? 0) > 0 ? (pointsDiscount || pointsUsed! / 100) : 0;
  const kinds: readonly [Reduction['kind'], TextKey, number | null, (string | number | null)?][] = [
    ['rounding', 'order_management.rounding', order.roundingAmount],
    ['manual', 'order_management.manual_discount', order.manualDiscount],
    ['activity', 'order_management.activity_discount', order.activityDiscount],
    ['member', 'order_management.member_discount', order.memberDiscount],
    ['points', 'order_management.points_deduct', points, pointsUsed],
    ['coupon', 'order_management.coupon', order.couponDiscount, order.couponCode],
    ['price', 'order_management.order_price_change', Math.abs(priceAdjustment ?? 0)],
  ];
  const reductions = kinds.flatMap(([kind, name, amount, note]): Reduction[] => ((amount ?? 0) > 0 ? [{ kind, name, amount: amount!, note: note ?? '', isRise: kind === 'price' && priceAdjustment! > 0 }] : []));
  return reductions.length || discountAmount <= 0 ? reductions : [{ kind: 'total', name: 'order_management.discount_total', amount: discountAmount, note: '', isRise: false }];
}
