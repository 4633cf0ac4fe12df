import dayjs from 'dayjs';
import { S } from '../../../l10n/localization-service';
import { dateTime } from '../../../models/read-json';
import type { Refund } from '../../../models/refund';
import { type RefundWay, waysOf } from '../../../services/orders/refunds/refund-plan';
import { Money } from '../../../utils/money';
import { partName } from '../order-facts';

/** 2024-03-05 09:07 */
export function refundTime(createdAt: string): string {
  const time = dateTime(createdAt);
  return time ? dayjs(time).format('YYYY-MM-DD HH:mm') : '-';
}

/** 现金 ¥18.35. Points that were worth nothing are told by themselves. */
export function wayText({ method, amount, points }: RefundWay, nameOf: (method: string) => string = partName): string {
  const name = points > 0 ? `${nameOf(method)} ${points}` : nameOf(method);
  return amount > 0 ? `${name} ¥${Money.format(amount)}` : name;
}

/** How the money of a refund went: each way with its amount. Older refunds know one word only; what went to the member's balance had come from there. */
export const refundWays = ({ steps, method }: Pick<Refund, 'steps' | 'method'>): string[] =>
  steps?.length ? waysOf(steps).map((way) => wayText(way)) : [S(method === 'cash' ? 'order_management.cash_refund' : 'order_management.original_refund')];
