import { S } from '../l10n/localization-service';
import type { TextKey } from '../l10n/text-keys';
import { objectOf, parseJson } from '../utils/json';
import { given, integer, type JsonRecord, text } from './read-json';

/** A marketing activity as the back office shows, edits and stores it. */
export interface MarketingActivity {
  id: number | null;
  merchantId: number | null;
  name: string;
  type: string;
  /** For the user; it is never stored. */
  typeName: string;
  /** 1 is running. */
  status: number;
  startTime: string | null;
  endTime: string | null;
  /** "1week" comes again every week. */
  timePreset: string | null;
  recurringConfig: JsonRecord | null;
  /** What the type needs to know. */
  promotionRule: JsonRecord | null;
  description: string | null;
}

const typeNames: Readonly<Record<string, TextKey>> = {
  discount: 'marketing.discount',
  full_reduction: 'marketing.full_reduction',
  full_discount: 'marketing.full_discount',
  n_yuan_n_items: 'marketing.n_yuan_n_items',
  member_exclusive: 'marketing.member_exclusive',
  member_only: 'marketing.member_exclusive',
  seckill: 'marketing.seckill',
  flash_sale: 'marketing.time_limit',
  buy_gift: 'marketing.buy_gift',
  combo: 'marketing.combo',
  n_items_m_yuan: 'marketing.n_items_m_yuan',
  n_items_discount: 'marketing.n_items_discount',
  qty_wholesale: 'marketing.qty_wholesale',
  points_exchange: 'marketing.points_exchange',
  free_shipping: 'marketing.free_shipping',
  new_user: 'marketing.new_user',
  time_limit: 'marketing.time_limit',
  '': 'common.unknown',
};

const typeNameOf = (type: string): string => (typeNames[type] ? S(typeNames[type]) : type);

export const MarketingActivity = {
  fromJson(map: JsonRecord): MarketingActivity {
    const type = text(map.promotion_type) ?? '';
    const { promotion_rule: rule, recurring_config: config } = map;
    return {
      id: integer(map.id),
      merchantId: integer(map.merchant_id),
      name: text(map.promotion_name) ?? text(map.name) ?? '',
      type,
      typeName: typeNameOf(type),
      status: integer(map.status) ?? 1,
      startTime: text(map.start_time),
      endTime: text(map.end_time),
      timePreset: text(map.time_preset),
      recurringConfig: objectOf(typeof config === 'string' ? parseJson(config) : config),
      promotionRule: objectOf(typeof rule === 'string' ? (parseJson(rule) ?? {}) : rule),
      description: text(map.description),
    };
  },

  toJson: (activity: MarketingActivity): Record<string, unknown> => ({
    ...given({ id: activity.id }),
    merchant_id: activity.merchantId,
    promotion_name: activity.name,
    promotion_type: activity.type,
    status: activity.status,
    start_time: activity.startTime,
    end_time: activity.endTime,
    ...given({ time_preset: activity.timePreset, recurring_config: activity.recurringConfig && JSON.stringify(activity.recurringConfig) }),
    promotion_rule: activity.promotionRule,
    description: activity.description,
  }),
};
