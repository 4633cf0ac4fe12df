import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { localDateText } from '../../utils/local-time';

/** A card is valid to the end of its last day; null where it has none. */
export function cardEnd(cardExpiryDate: string | null): Date | null {
  const [, year, month, day] = /^(\d{4})-(\d{1,2})-(\d{1,2})/.exec(cardExpiryDate?.trim() ?? '') ?? [];
  return year === undefined ? null : new Date(Number(year), Number(month) - 1, Number(day), 23, 59, 59);
}

/** Why a card cannot be used, in words for the cashier; null where it can. */
export function blockedReason({ status, cardExpiryDate }: Pick<Member, 'status' | 'cardExpiryDate'>, now = new Date()): string | null {
  if (status === 0) return S('members.disabled');
  const end = cardEnd(cardExpiryDate);
  return end && end < now ? S('members.card_expired') : null;
}

/** So many months more, from today where the card has ended. A day that its month lacks runs over into the next. */
export function extendedCard(cardExpiryDate: string | null, months: number, now = new Date()): string {
  const end = cardEnd(cardExpiryDate);
  const from = end && end > now ? end : now;
  return localDateText(new Date(from.getFullYear(), from.getMonth() + months, from.getDate()));
}
