import dayjs from 'dayjs';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Order, OrderItem } from '../../models/order';
import { type CountedMethod, paidWith, paymentName } from '../../models/payment-methods';
import { epochSeconds } from '../../utils/local-time';
import { Money } from '../../utils/money';

/** What a line would have cost at a unit price, and how much less was paid for it, in cents. */
export function savingOf({ isGift, subtotal, quantity }: OrderItem, unitPrice: number): { full: number; saved: number } {
  const full = Money.subtotalCents(Money.yuanToCents(unitPrice), quantity);
  return { full, saved: full - (isGift ? 0 : Money.yuanToCents(subtotal)) };
}

/** Whether its customer has still to pay. One that was paid for later, by a repayment, is owed no longer. */
export function isOwed({ paymentMethod, status, paidAmount, finalAmount, createdAt, paidAt }: Order): boolean {
  if (status.startsWith('sorting_')) return paidAmount < finalAmount;
  return paymentMethod === 'credit' && status !== 'refunded' && !(createdAt && Number(paidAt) > epochSeconds(createdAt));
}

/** What a customer has paid for an order, in the words of its place, or has still to pay: what came back is owed no longer. */
export function paidOrOwed(order: Order, paid: TextKey): { isOwed: boolean; label: string; amount: string } {
  const owes = isOwed(order);
  const cents = Money.yuanToCents(order.finalAmount) - (owes ? Money.yuanToCents(order.refundAmount ?? 0) : 0);
  return { isOwed: owes, label: S(owes ? 'order_facts.owed' : paid), amount: `¥${Money.display(Math.max(0, cents))}` };
}

/** What an order in several ways was paid with, in yuan. */
export const partsOf = (order: Order): [CountedMethod, number][] => (order.paymentMethod === 'mixed' ? paidWith(order) : []);

/** What a payment is called among those that make up an order or a refund. */
export const partName = (method: string): string => (method === 'bank' ? S('order_detail.bank_code') : paymentName(method));

const sources: Readonly<Record<string, TextKey>> = {
  cashier: 'order_facts.source_cashier',
  scan: 'order_facts.source_scan',
  waiter: 'order_facts.waiter',
  tablet: 'order_facts.waiter',
  miniprogram: 'order_facts.source_miniprogram',
  takeaway: 'order_facts.source_takeaway',
  phone: 'order_facts.source_phone',
};

/** Where and how an order was served: labels and values, as far as there are any. */
export function serviceFacts({ areaName, tableName, tableNumber, pickupNo, queueNo, guestCount, waiterName, orderSource }: Order): [string, string][] {
  const table = tableName ?? tableNumber;
  const facts: readonly [string, string | null | undefined][] = [
    [S('order_facts.table'), table && [areaName, table].filter(Boolean).join(' · ')],
    [S('order_facts.pickup_no'), pickupNo],
    [S('order_facts.queue_no'), queueNo],
    [S('order_facts.guests'), (guestCount ?? 0) > 0 ? S('order_facts.guest_count', { count: guestCount! }) : null],
    [S('order_facts.waiter'), waiterName],
    [S('order_facts.source'), orderSource && (sources[orderSource] ? S(sources[orderSource]) : orderSource)],
  ];
  return facts.flatMap(([label, value]) => (value ? [[label, value]] : []));
}

/** 26/12/20 08:05:09 */
export const shortTime = (time: Date | null): string => (time ? dayjs(time).format('YY/MM/DD HH:mm:ss') : '-');
