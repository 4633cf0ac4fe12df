import { S } from '../l10n/localization-service';
import { integer, type JsonRecord, real, text } from './read-json';
import { field, RecordFields, type RecordOf } from './record-fields';

/** A level of members, with what it grants. Amounts are in yuan, switches are 1 or 0. */
const list = {
  id: field(integer),
  merchantId: field(integer, { otherwise: 0 }),
  levelName: field(text, { otherwise: '未知等级' }),
  levelCode: field(text),
  minPoints: field(integer, { otherwise: 0 }),
  minAmount: field(real, { otherwise: 0 }),
  minBalance: field(real, { otherwise: 0 }),
  /** In percent of the price: 85 takes 15 % off. */
  discountRate: field(real, { otherwise: 100 }),
  pointsRatio: field(real, { otherwise: 1 }),
  enableMemberPrice: field(integer, { otherwise: 1 }),
  principalCashbackEnabled: field(integer, { otherwise: 0 }),
  /** "percentage" or "fixed". */
  principalCashbackType: field(text, { otherwise: 'percentage' }),
  principalCashbackValue: field(real, { otherwise: 0 }),
  giftCashbackEnabled: field(integer, { otherwise: 0 }),
  giftCashbackType: field(text, { otherwise: 'percentage' }),
  giftCashbackValue: field(real, { otherwise: 0 }),
  /** Whether a balance payment is split between principal and gift by the two values below. */
  consumptionRatioEnabled: field(integer, { otherwise: 0 }),
  principalConsumptionType: field(text, { otherwise: 'percentage' }),
  principalConsumptionValue: field(real, { otherwise: 80 }),
  giftConsumptionType: field(text, { otherwise: 'percentage' }),
  giftConsumptionValue: field(real, { otherwise: 20 }),
  consumptionLimitEnabled: field(integer, { otherwise: 0 }),
  /** "daily", "weekly" or "monthly". */
  limitPeriod: field(text, { otherwise: 'daily' }),
  /** Purchases in a period. */
  dailyFreeTimes: field(integer, { otherwise: 0 }),
  singleLimitAmount: field(real, { otherwise: 0 }),
  /** What may pay beyond the limits: "cash", "balance" or "deny". */
  exceedPaymentType: field(text, { otherwise: 'cash' }),
  /** "principal_first" or "gift_first". */
  balanceConsumeOrder: field(text, { otherwise: 'principal_first' }),
  reserveBalanceEnabled: field(integer, { otherwise: 0 }),
  minReserveBalance: field(real, { otherwise: 0 }),
  /** Below the reserve: "no_discount" or "no_consume". */
  reserveBalanceAction: field(text, { otherwise: 'no_discount' }),
  levelIcon: field(text),
  levelColor: field(text),
  privileges: field(text),
  sortOrder: field(integer, { otherwise: 0 }),
  status: field(integer, { otherwise: 1 }),
  isDefault: field(integer, { otherwise: 0 }),
  createdAt: field(text),
  updatedAt: field(text),
};

const fields = new RecordFields(list);

export interface MemberLevel extends RecordOf<typeof list> {}

export const MemberLevel = {
  fromJson: (map: JsonRecord): MemberLevel => fields.fromJson(map),
  toJson: (level: MemberLevel): Record<string, unknown> => fields.toNewRow(level),

  /** The columns that a change writes. */
  columnsFor: (changes: Partial<MemberLevel>) => fields.columnsFor(changes),

  /** 85 is "8.5折". */
  discountText: ({ discountRate }: Pick<MemberLevel, 'discountRate'>): string =>
    discountRate >= 100 ? S('members.no_discount') : S('dialogs.discount.quick_discount_format', { v: (discountRate / 10).toFixed(1) }),
};
