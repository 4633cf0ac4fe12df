import type { Member } from '../../models/member';

/** Why a card cannot be used, in words for the cashier; null where it can. A card is valid to the end of its last day. */
export function blockedReason({ status, cardExpiryDate }: Pick<Member, 'status' | 'cardExpiryDate'>, now = new Date()): string | null {
  if (status === 0) return '该会员已禁用，禁止使用';
  const [, year, month, day] = /^(\d{4})-(\d{1,2})-(\d{1,2})/.exec(cardExpiryDate?.trim() ?? '') ?? [];
  const isExpired = year !== undefined && new Date(Number(year), Number(month) - 1, Number(day), 23, 59, 59).getTime() < now.getTime();
  return isExpired ? '该会员已到期，禁止使用' : null;
}
