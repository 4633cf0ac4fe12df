import dayjs from 'dayjs';
import { S } from '../../../l10n/localization-service';
import { dateTime } from '../../../models/read-json';
import type { Refund } from '../../../models/refund';

/** 2024-03-05 09:07 */
export function refundTime(createdAt: string): string {
  const time = dateTime(createdAt);
  return time ? dayjs(time).format('YYYY-MM-DD HH:mm') : '-';
}

/** What went to the member's balance had come from there. */
export const refundMethodName = ({ method }: Pick<Refund, 'method'>): string => S(method === 'cash' ? 'order_management.cash_refund' : 'order_management.original_refund');
