/*
 * Builds the form that both level editors work on. The numbers of a level become texts for typing,
 * with their limits in one table, while switches and choices keep the types of the model. The
 * types are derived from that table, so the form, its entry and the conversion follow it.
 */
import type { MemberLevel } from '../../../models/member-level';
import { TypedForm, type TypedNumber } from '../../kit/typed-form';

const yuan = { decimals: 2, otherwise: 0 } as const;
/**
 * Has no `otherwise` of its own, because the two fields that use it differ there: 80 and 20.
 */
const percent = { most: 100 } as const;

/** What is typed as a number. A discount of 8.5 would give nearly everything away: it is meant in percent. */
const levelNumbers = {
  minPoints: { label: 'member_management.upgrade_points', decimals: 0, otherwise: 0 },
  minAmount: { label: 'member_management.upgrade_amount', ...yuan },
  minBalance: { label: 'member_management.upgrade_balance', ...yuan },
  discountRate: { label: 'member_management.discount_rate_label', least: 10, most: 100, otherwise: 100, fault: 'member_management.discount_rate_range' },
  pointsRatio: { label: 'member_management.points_ratio_label', otherwise: 1 },
  principalCashbackValue: { label: 'member_management.principal_cashback', otherwise: 0 },
  giftCashbackValue: { label: 'member_management.gift_cashback', otherwise: 0 },
  principalConsumptionValue: { label: 'member_management.principal_consumption', ...percent, otherwise: 80 },
  giftConsumptionValue: { label: 'member_management.gift_consumption', ...percent, otherwise: 20 },
  dailyFreeTimes: { label: 'member_management.free_times', decimals: 0, otherwise: 0 },
  singleLimitAmount: { label: 'member_management.single_limit', ...yuan },
  minReserveBalance: { label: 'member_management.min_reserve_balance', ...yuan },
} as const satisfies Partial<Record<keyof MemberLevel, TypedNumber>>;

/**
 * A number added to `levelNumbers` thereby becomes a text in `LevelEntry` and is converted in
 * `levelForm`, with no second list to keep.
 */
type NumberName = keyof typeof levelNumbers;
/**
 * Fields picked from a list or switched. They are not turned into texts: the editors compare
 * switches with the number 1.
 */
type ChoiceName =
  | 'enableMemberPrice' | 'status' | 'principalCashbackEnabled' | 'principalCashbackType' | 'giftCashbackEnabled' | 'giftCashbackType'
  | 'consumptionRatioEnabled' | 'consumptionLimitEnabled' | 'limitPeriod' | 'exceedPaymentType' | 'balanceConsumeOrder' | 'reserveBalanceEnabled' | 'reserveBalanceAction';

export type LevelEntry = Record<NumberName | 'levelName' | 'levelCode', string> & Pick<MemberLevel, ChoiceName>;
export type LevelForm = TypedForm<LevelEntry, typeof levelNumbers>;

/** Of a level that is edited, or a new one; both editors show a part of it. */
export function levelForm(level: MemberLevel): LevelForm {
  const numbers = Object.fromEntries((Object.keys(levelNumbers) as NumberName[]).map((name) => [name, String(level[name])])) as Record<NumberName, string>;
  // The order matters: `numbers` comes after `level`, so the text "95" replaces the number 95. A
  // missing code becomes an empty text, as its field needs one. A level without an id counts as
  // new.
  return new TypedForm<LevelEntry, typeof levelNumbers>({ ...level, ...numbers, levelCode: level.levelCode ?? '' }, levelNumbers, level.id === null);
}
