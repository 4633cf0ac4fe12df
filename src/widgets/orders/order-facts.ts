import dayjs from 'dayjs';
import { S } from '../../l10n/localization-service';
import type { Order, OrderItem } from '../../models/order';
import { type CountedMethod, paidWith, paymentName } from '../../models/payment-methods';
import { Money } from '../../utils/money';

/** What a line would have cost at a unit price, and how much less was paid for it, in cents. */
export function savingOf({ isGift, subtotal, quantity }: OrderItem, unitPrice: number): { full: number; saved: number } {
  const full = Money.subtotalCents(Money.yuanToCents(unitPrice), quantity);
  return { full, saved: full - (isGift ? 0 : Money.yuanToCents(subtotal)) };
}

/** What an order in several ways was paid with, in yuan. */
export const partsOf = (order: Order): [CountedMethod, number][] => (order.paymentMethod === 'mixed' ? paidWith(order) : []);

/** What a payment is called among those that make up an order or a refund. */
export const partName = (method: string): string => (method === 'bank' ? S('order_detail.bank_code') : paymentName(method));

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
