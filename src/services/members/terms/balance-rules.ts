import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import type { MemberLevel } from '../../../models/member-level';
import { Money } from '../../../utils/money';
import { blockedReason } from '../card-validity';

/** What a card may pay now, in cents. */
export interface BalanceLimits {
  /** The most, all limits counted. */
  most: number;
  /** What the level allows in one payment; null without such a limit. */
  single: number | null;
  /** What the level lets principal and gift pay of this purchase; null without such a rule. */
  share: number | null;
}

/** Of a card, in cents. */
export interface CardParts {
  principal: number;
  gift: number;
}

export const noParts: CardParts = { principal: 0, gift: 0 };

const partOf = (cents: number, percent: number): number => Math.round((cents * percent) / 100);

/** `owed` is what is still due, `paid` what the same purchase has taken from the card already. */
export function balanceLimits(member: Member, level: MemberLevel | null, owed: number, paid = noParts): BalanceLimits {
  const single = level?.consumptionLimitEnabled === 1 && level.singleLimitAmount > 0 ? Money.yuanToCents(level.singleLimitAmount) : null;
  const share = shareOf(member, level, owed + paid.principal + paid.gift, paid);
  const most = Math.min(owed, Money.yuanToCents(member.balance), single ?? Infinity, share ?? Infinity);
  return { most: Math.max(0, most), single, share };
}

/** Each part of the balance pays at most its own percentage of the purchase, and what it held before: in several payments no more than in one. */
function shareOf(member: Member, level: MemberLevel | null, purchase: number, paid: CardParts): number | null {
  if (level?.consumptionRatioEnabled !== 1) return null;
  const { principalConsumptionValue, giftConsumptionValue } = level;
  if (principalConsumptionValue + giftConsumptionValue <= 0) return null;
  const principal = Math.min(partOf(purchase, principalConsumptionValue), Money.yuanToCents(member.principalBalance) + paid.principal);
  const gift = Math.min(partOf(purchase, giftConsumptionValue), Money.yuanToCents(member.giftBalance) + paid.gift);
  return Math.max(0, principal + gift - paid.principal - paid.gift);
}

/** How an amount will be taken from the two parts of the balance: gifts pay first. */
export function previewSplit({ giftBalance }: Member, cents: number): CardParts {
  const gift = Math.min(cents, Math.max(0, Money.yuanToCents(giftBalance)));
  return { principal: cents - gift, gift };
}

/** How many purchases a level counts, and since when. */
export function limitPeriod({ limitPeriod }: Pick<MemberLevel, 'limitPeriod'>, now = new Date()): { name: string; start: Date; end: Date } {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()];
  if (limitPeriod === 'monthly') return { name: S('members.this_month'), start: new Date(year, month, 1), end: new Date(year, month + 1, 1) };
  const monday = day - ((now.getDay() + 6) % 7);
  if (limitPeriod === 'weekly') return { name: S('members.this_week'), start: new Date(year, month, monday), end: new Date(year, month, monday + 7) };
  return { name: S('members.today'), start: new Date(year, month, day), end: new Date(year, month, day + 1) };
}

/** Why a card cannot pay this amount, in words for the cashier; null where it can. `purchases` are those of the level's period. */
export function balanceRefusal(member: Member, level: MemberLevel | null, cents: number, purchases: number): string | null {
  const blocked = blockedReason(member);
  if (blocked || !level) return blocked;
  if (level.consumptionLimitEnabled === 1 && level.exceedPaymentType === 'deny') {
    const { singleLimitAmount, dailyFreeTimes } = level;
    if (singleLimitAmount > 0 && cents > Money.yuanToCents(singleLimitAmount)) return S('members.above_single_limit', { amount: Money.format(singleLimitAmount) });
    if (dailyFreeTimes > 0 && purchases >= dailyFreeTimes) return S('members.times_used_up', { period: limitPeriod(level).name, count: dailyFreeTimes });
  }
  const left = Money.yuanToCents(member.principalBalance) + Money.yuanToCents(member.giftBalance) - cents;
  const mustKeep = level.reserveBalanceEnabled === 1 && level.reserveBalanceAction === 'no_consume' ? Money.yuanToCents(level.minReserveBalance) : 0;
  return mustKeep > 0 && left < mustKeep ? S('members.must_keep', { amount: Money.display(mustKeep) }) : null;
}
