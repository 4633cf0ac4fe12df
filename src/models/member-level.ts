import { given, integer, type JsonRecord, real, text } from './read-json';

type LimitPeriod = 'daily' | 'weekly' | 'monthly';

/** A level of members, with what it grants. Amounts are in yuan, switches are 1 or 0. */
export interface MemberLevel {
  id: number | null;
  merchantId: number;
  levelName: string;
  levelCode: string | null;
  minPoints: number;
  minAmount: number;
  minBalance: number;
  /** In percent of the price: 85 takes 15 % off. */
  discountRate: number;
  pointsRatio: number;
  enableMemberPrice: number;
  principalCashbackEnabled: number;
  /** "percentage" or "fixed". */
  principalCashbackType: string;
  principalCashbackValue: number;
  giftCashbackEnabled: number;
  giftCashbackType: string;
  giftCashbackValue: number;
  /** Whether a balance payment is split between principal and gift by the two values below. */
  consumptionRatioEnabled: number;
  principalConsumptionType: string;
  principalConsumptionValue: number;
  giftConsumptionType: string;
  giftConsumptionValue: number;
  consumptionLimitEnabled: number;
  limitPeriod: LimitPeriod | string;
  /** Purchases in a period. */
  dailyFreeTimes: number;
  singleLimitAmount: number;
  /** What may pay beyond the limits: "cash", "balance" or "deny". */
  exceedPaymentType: string;
  /** "principal_first" or "gift_first". */
  balanceConsumeOrder: string;
  reserveBalanceEnabled: number;
  minReserveBalance: number;
  /** Below the reserve: "no_discount" or "no_consume". */
  reserveBalanceAction: string;
  levelIcon: string | null;
  levelColor: string | null;
  privileges: string | null;
  sortOrder: number;
  status: number;
  isDefault: number;
  createdAt: string | null;
  updatedAt: string | null;
}

export const MemberLevel = {
  fromJson: (map: JsonRecord): MemberLevel => ({
    id: integer(map.id),
    merchantId: integer(map.merchant_id) ?? 0,
    levelName: text(map.level_name) ?? '未知等级',
    levelCode: text(map.level_code),
    minPoints: integer(map.min_points) ?? 0,
    minAmount: real(map.min_amount) ?? 0,
    minBalance: real(map.min_balance) ?? 0,
    discountRate: real(map.discount_rate) ?? 100,
    pointsRatio: real(map.points_ratio) ?? 1,
    enableMemberPrice: integer(map.enable_member_price) ?? 1,
    principalCashbackEnabled: integer(map.principal_cashback_enabled) ?? 0,
    principalCashbackType: text(map.principal_cashback_type) ?? 'percentage',
    principalCashbackValue: real(map.principal_cashback_value) ?? 0,
    giftCashbackEnabled: integer(map.gift_cashback_enabled) ?? 0,
    giftCashbackType: text(map.gift_cashback_type) ?? 'percentage',
    giftCashbackValue: real(map.gift_cashback_value) ?? 0,
    consumptionRatioEnabled: integer(map.consumption_ratio_enabled) ?? 0,
    principalConsumptionType: text(map.principal_consumption_type) ?? 'percentage',
    principalConsumptionValue: real(map.principal_consumption_value) ?? 80,
    giftConsumptionType: text(map.gift_consumption_type) ?? 'percentage',
    giftConsumptionValue: real(map.gift_consumption_value) ?? 20,
    consumptionLimitEnabled: integer(map.consumption_limit_enabled) ?? 0,
    limitPeriod: text(map.limit_period) ?? 'daily',
    dailyFreeTimes: integer(map.daily_free_times) ?? 0,
    singleLimitAmount: real(map.single_limit_amount) ?? 0,
    exceedPaymentType: text(map.exceed_payment_type) ?? 'cash',
    balanceConsumeOrder: text(map.balance_consume_order) ?? 'principal_first',
    reserveBalanceEnabled: integer(map.reserve_balance_enabled) ?? 0,
    minReserveBalance: real(map.min_reserve_balance) ?? 0,
    reserveBalanceAction: text(map.reserve_balance_action) ?? 'no_discount',
    levelIcon: text(map.level_icon),
    levelColor: text(map.level_color),
    privileges: text(map.privileges),
    sortOrder: integer(map.sort_order) ?? 0,
    status: integer(map.status) ?? 1,
    isDefault: integer(map.is_default) ?? 0,
    createdAt: text(map.created_at),
    updatedAt: text(map.updated_at),
  }),

  toJson: (level: MemberLevel): Record<string, unknown> => ({
    ...given({ id: level.id }),
    merchant_id: level.merchantId,
    level_name: level.levelName,
    level_code: level.levelCode,
    min_points: level.minPoints,
    min_amount: level.minAmount,
    min_balance: level.minBalance,
    discount_rate: level.discountRate,
    points_ratio: level.pointsRatio,
    enable_member_price: level.enableMemberPrice,
    principal_cashback_enabled: level.principalCashbackEnabled,
    principal_cashback_type: level.principalCashbackType,
    principal_cashback_value: level.principalCashbackValue,
    gift_cashback_enabled: level.giftCashbackEnabled,
    gift_cashback_type: level.giftCashbackType,
    gift_cashback_value: level.giftCashbackValue,
    consumption_ratio_enabled: level.consumptionRatioEnabled,
    principal_consumption_type: level.principalConsumptionType,
    principal_consumption_value: level.principalConsumptionValue,
    gift_consumption_type: level.giftConsumptionType,
    gift_consumption_value: level.giftConsumptionValue,
    consumption_limit_enabled: level.consumptionLimitEnabled,
    limit_period: level.limitPeriod,
    daily_free_times: level.dailyFreeTimes,
    single_limit_amount: level.singleLimitAmount,
    exceed_payment_type: level.exceedPaymentType,
    balance_consume_order: level.balanceConsumeOrder,
    reserve_balance_enabled: level.reserveBalanceEnabled,
    min_reserve_balance: level.minReserveBalance,
    reserve_balance_action: level.reserveBalanceAction,
    ...given({ level_icon: level.levelIcon, level_color: level.levelColor, privileges: level.privileges }),
    sort_order: level.sortOrder,
    status: level.status,
    is_default: level.isDefault,
    ...given({ created_at: level.createdAt, updated_at: level.updatedAt }),
  }),
};
