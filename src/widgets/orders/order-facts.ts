import dayjs from 'dayjs';
import type { Order, OrderItem } from '../../models/order';
import { Money } from '../../utils/money';

/** What was taken off an order, or put on it. The amount is in yuan. */
export interface Discount {
  kind: 'member' | 'activity' | 'coupon' | 'gift' | 'points' | 'manual' | 'price' | 'rounding' | 'total';
  amount: number;
  /** What belongs to the name: an activity's name, a coupon's code. */
  note: string;
  /** The price of the order was raised. */
  isRise: boolean;
}

/** In the order in which they are read. Where an order tells no kinds, its whole discount stands for them. */
export function discountsOf(order: Order): Discount[] {
  const { activityName, couponCode, priceAdjustment, discountAmount } = order;
  const kinds: readonly [Discount['kind'], number | null, note?: string][] = [
    ['member', order.memberDiscount],
    ['activity', order.activityDiscount, activityName ? `--${activityName}` : ''],
    ['coupon', order.couponDiscount, couponCode ? `(${couponCode})` : ''],
    ['gift', giftValue(order.items)],
    ['points', order.pointsDiscount],
    ['manual', order.manualDiscount],
    ['price', Math.abs(priceAdjustment ?? 0)],
    ['rounding', order.roundingAmount],
  ];
  const discounts = kinds.flatMap(([kind, amount, note = '']): Discount[] => ((amount ?? 0) > 0 ? [{ kind, amount: amount!, note, isRise: kind === 'price' && priceAdjustment! > 0 }] : []));
  return discounts.length || discountAmount <= 0 ? discounts : [{ kind: 'total', amount: discountAmount, note: '', isRise: false }];
}

/** What the gifts would have cost, in yuan. */
const giftValue = (lines: readonly OrderItem[]): number =>
  Money.centsToYuan(lines.reduce((cents, { isGift, price, quantity }) => cents + (isGift ? Money.subtotalCents(Money.yuanToCents(price), quantity) : 0), 0));

/** What a line would have cost at a unit price, and how much less was paid for it, in cents. */
export function savingOf({ isGift, subtotal, quantity }: OrderItem, unitPrice: number): { full: number; saved: number } {
  const full = Money.subtotalCents(Money.yuanToCents(unitPrice), quantity);
  return { full, saved: full - (isGift ? 0 : Money.yuanToCents(subtotal)) };
}

export type Part = 'balance' | 'cash' | 'wechat' | 'alipay' | 'scan' | 'bank';

/** What an order in several ways was paid with, in yuan. */
export function partsOf(order: Order): [Part, number][] {
  if (order.paymentMethod !== 'mixed') return [];
  const parts: readonly [Part, number | null][] = [
    ['balance', order.memberCardAmount],
    ['cash', order.cashAmount],
    ['wechat', order.wechatAmount],
    ['alipay', order.alipayAmount],
    ['scan', order.scanAmount],
    ['bank', order.bankCodeAmount],
  ];
  return parts.flatMap(([part, amount]) => ((amount ?? 0) > 0 ? [[part, amount!]] : []));
}

const sources: Readonly<Record<string, string>> = { cashier: '收银台', scan: '扫码点餐', waiter: '服务员', tablet: '服务员', miniprogram: '小程序', takeaway: '外卖', phone: '电话' };

/** Where and how an order was served: labels and values, as far as there are any. */
export function serviceFacts({ areaName, tableName, tableNumber, pickupNo, queueNo, guestCount, waiterName, orderSource }: Order): [string, string][] {
  const table = tableName ?? tableNumber;
  const facts: readonly [string, string | null | undefined][] = [
    ['桌台', table && [areaName, table].filter(Boolean).join(' · ')],
    ['取餐号', pickupNo],
    ['排队号', queueNo],
    ['就餐人数', (guestCount ?? 0) > 0 ? `${guestCount}人` : null],
    ['服务员', waiterName],
    ['来源', orderSource && (sources[orderSource] ?? orderSource)],
  ];
  return facts.flatMap(([label, value]) => (value ? [[label, value]] : []));
}

/** Whole pieces as they are, weights with three decimals at the most. */
export const quantityText = (quantity: number): string => String(Number(quantity.toFixed(3)));

/** 26/12/20 08:05:09 */
export const shortTime = (time: Date | null): string => (time ? dayjs(time).format('YY/MM/DD HH:mm:ss') : '-');
