import { S } from '../l10n/localization-service';
import { localDateText } from '../utils/local-time';
import { dateTime, given, integer, type JsonRecord, text } from './read-json';

/** A card with a number of visits, that a member has bought. */
export interface MemberTimesCard {
  id: number | null;
  merchantId: number;
  memberId: number;
  /** What it is one of. */
  cardConfigId: number;
  cardName: string;
  cardCode: string | null;
  totalTimes: number;
  remainingTimes: number;
  usedTimes: number;
  purchaseDate: string | null;
  firstUseDate: string | null;
  expiryDate: string | null;
  validityType: string;
  validityDays: number | null;
  /** 0 for no limit. */
  dailyUseLimit: number;
  todayUsed: number;
  applicableProducts: string | null;
  /** 1 = usable, 3 = frozen. */
  status: number;
  /** Its price went back to the member. */
  isRefunded: boolean;
}

function statusOf(value: unknown): number {
  if (typeof value === 'string') return ['active', '1'].includes(value) ? 1 : (integer(value) ?? 0);
  return integer(value) ?? 1;
}

/** A card that is valid until a date can be used on that date too. */
const isExpired = ({ expiryDate }: Pick<MemberTimesCard, 'expiryDate'>): boolean => {
  const expiry = dateTime(expiryDate?.length === 10 ? `${expiryDate}T23:59:59.999` : expiryDate);
  return expiry !== null && Date.now() > expiry.getTime();
};

/** What was counted then says nothing of today. */
function isFormerDay(value: unknown): boolean {
  const time = dateTime(value);
  return time !== null && localDateText(time) < localDateText();
}

export const MemberTimesCard = {
  /** From a row of `member_times_cards`, alone or joined with what it is one of, or from the server. Older files hold 0 where a column says nothing. */
  fromJson(map: JsonRecord): MemberTimesCard {
    const remainingTimes = integer(map.remaining_times) ?? 0;
    return {
      id: integer(map.id),
      merchantId: integer(map.merchant_id) ?? 0,
      memberId: integer(map.member_id) ?? 0,
      cardConfigId: integer(map.card_config_id) || integer(map.times_card_id) || 0,
      cardName: text(map.card_name ?? map.name ?? map.card_no) ?? '次卡',
      cardCode: text(map.card_code ?? map.card_no),
      totalTimes: integer(map.total_times) || remainingTimes,
      remainingTimes,
      usedTimes: integer(map.used_times) ?? 0,
      purchaseDate: text(map.purchase_date),
      firstUseDate: text(map.first_use_date ?? map.last_used_date),
      expiryDate: text(map.expiry_date ?? map.expire_date),
      validityType: text(map.validity_type) ?? 'from_purchase',
      validityDays: integer(map.validity_days),
      dailyUseLimit: integer(map.daily_use_limit) ?? 0,
      todayUsed: isFormerDay(map.last_used_date) ? 0 : integer(map.today_used) || integer(map.daily_used_count) || 0,
      applicableProducts: text(map.applicable_products),
      status: statusOf(map.status),
      isRefunded: Boolean(map.is_refunded),
    };
  },

  toJson: (card: MemberTimesCard): Record<string, unknown> => ({
    ...given({ id: card.id }),
    merchant_id: card.merchantId,
    member_id: card.memberId,
    card_config_id: card.cardConfigId,
    card_name: card.cardName,
    ...given({ card_code: card.cardCode }),
    total_times: card.totalTimes,
    remaining_times: card.remainingTimes,
    used_times: card.usedTimes,
    ...given({ purchase_date: card.purchaseDate, first_use_date: card.firstUseDate, expiry_date: card.expiryDate }),
    validity_type: card.validityType,
    ...given({ validity_days: card.validityDays }),
    daily_use_limit: card.dailyUseLimit,
    today_used: card.todayUsed,
    ...given({ applicable_products: card.applicableProducts }),
    status: card.status,
  }),

  isExpired,

  /** Whether the till may ask the server for a use of it. */
  isUsable: (card: MemberTimesCard): boolean => card.status === 1 && card.remainingTimes > 0 && !isExpired(card),

  statusText(card: MemberTimesCard): string {
    if (card.status !== 1 && card.isRefunded) return S('times_cards.refunded');
    if (card.remainingTimes <= 0) return S('times_cards.used_up');
    if (isExpired(card)) return S('times_cards.expired');
    if (card.status === 3) return S('times_cards.frozen');
    if (card.status !== 1) return S('times_cards.ended');
    return S(card.dailyUseLimit > 0 && card.todayUsed >= card.dailyUseLimit ? 'times_cards.no_more_today' : 'times_cards.usable');
  },
};
