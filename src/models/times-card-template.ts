import { S } from '../l10n/localization-service';
import type { TextKey } from '../l10n/text-keys';
import { parseJson } from '../utils/json';
import { filledText, flag, integer, type JsonRecord, real, text } from './read-json';

/** What one use of a times card takes from the shelves. */
export interface CoveredProduct {
  /** Null where only its name is known. */
  id: number | null;
  name: string;
  quantity: number;
}

/** A kind of times card that the shop sells: so many uses for a price. */
export interface TimesCardTemplate {
  id: number | null;
  cardName: string;
  totalTimes: number;
  /** Given on top. */
  bonusTimes: number;
  /** Yuan. */
  salePrice: number;
  /** "times_card", "monthly_card", "quarterly_card" or "yearly_card". */
  cardType: string;
  /** 0 or null for ever. */
  validityDays: number | null;
  /** "from_purchase" or "from_first_use". */
  validityType: string;
  autoClearOnExpire: boolean;
  /** 0 for no limit. */
  dailyUseLimit: number;
  /** As it is stored; `coveredProducts` reads it. */
  applicableProducts: string | null;
  /** 1 = on sale. */
  status: number;
}

/** The products in their order. Each is a record, a mere number or a mere name, and numbers can have come as text. */
export function coveredProducts(list: unknown): CoveredProduct[] {
  const entries = typeof list === 'string' ? parseJson(list) : list;
  return Array.isArray(entries) ? entries.flatMap(readCovered) : [];
}

function readCovered(entry: unknown): CoveredProduct[] {
  const record = (typeof entry === 'object' ? (entry ?? {}) : typeof entry === 'string' && integer(entry) === null ? { name: entry } : { id: entry }) as JsonRecord;
  const id = integer(record.id ?? record.product_id);
  const name = text(record.product_name ?? record.name) ?? '';
  const quantity = real(record.quantity);
  const isKnown = id !== null && id > 0;
  return isKnown || name ? [{ id: isKnown ? id : null, name, quantity: quantity !== null && quantity >= 0 ? quantity : 1 }] : [];
}

function statusOf(value: unknown): number {
  if (typeof value === 'string') return value === '1' || value === 'active' ? 1 : 0;
  return integer(value) ?? 1;
}

const periods: Readonly<Record<string, { days: number; name: TextKey }>> = {
  monthly_card: { days: 30, name: 'times_cards.months' },
  quarterly_card: { days: 90, name: 'times_cards.quarters' },
  yearly_card: { days: 365, name: 'times_cards.years' },
};

export const TimesCardTemplate = {
  fromJson: (map: JsonRecord): TimesCardTemplate => ({
    id: integer(map.id),
    cardName: text(map.card_name ?? map.name) ?? '',
    totalTimes: integer(map.total_times ?? map.times) ?? 0,
    bonusTimes: integer(map.bonus_times) ?? 0,
    salePrice: real(map.sale_price ?? map.price) ?? 0,
    cardType: filledText(map.card_type) ?? 'times_card',
    validityDays: integer(map.validity_days ?? map.valid_days),
    validityType: filledText(map.validity_type) ?? 'from_purchase',
    autoClearOnExpire: map.auto_clear_on_expire == null || flag(map.auto_clear_on_expire) || ['1', 'true'].includes(String(map.auto_clear_on_expire).toLowerCase()),
    dailyUseLimit: integer(map.daily_use_limit) ?? 0,
    applicableProducts: filledText(map.applicable_products),
    status: statusOf(map.status),
  }),

  /** "3个月", or "45天" where the card names no such period. */
  validityText({ validityDays, cardType }: Pick<TimesCardTemplate, 'validityDays' | 'cardType'>): string {
    if (!validityDays) return S('times_cards.for_ever');
    const { days, name } = periods[cardType] ?? { days: Infinity, name: 'times_cards.days' };
    const count = Math.trunc(validityDays / days);
    return count > 0 ? S(name, { count }) : S('times_cards.days', { count: validityDays });
  },
};
