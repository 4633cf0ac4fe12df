import { S } from '../l10n/localization-service';
import type { TextKey } from '../l10n/text-keys';
import { objectOf, parseJson } from '../utils/json';
import { integer, type JsonRecord, text } from './read-json';
import { field, RecordFields, type RecordOf } from './record-fields';

/** A map, or the JSON text of one; a text that is none counts as `otherwise`. */
const object =
  (otherwise: JsonRecord | null) =>
  (value: unknown): JsonRecord | null =>
    objectOf(typeof value === 'string' ? (parseJson(value) ?? otherwise) : value);

/** A marketing activity as the back office shows, edits and stores it. */
const list = {
  id: field(integer),
  merchantId: field(integer),
  name: field(text, { key: 'promotion_name', otherwise: '', edited: true }),
  type: field(text, { key: 'promotion_type', otherwise: '', edited: true }),
  /** 1 is running. */
  status: field(integer, { otherwise: 1, edited: true }),
  startTime: field(text, { edited: true, unset: '' }),
  endTime: field(text, { edited: true, unset: '' }),
  /** "1week" comes again every week. */
  timePreset: field(text, { edited: true, unset: '' }),
  recurringConfig: field(object(null), { edited: true, unset: '' }),
  /** What the type needs to know. */
  promotionRule: field(object({}), { edited: true, unset: '{}' }),
  description: field(text, { column: [] }),
};

export const activityFields = new RecordFields(list);

export type MarketingActivity = RecordOf<typeof list>;

/** What the editor can make, as `promotion_type` names it. */
export const editedTypes = ['discount', 'full_reduction', 'buy_gift', 'member_only', 'seckill', 'combo', 'n_items_m_yuan', 'n_items_discount', 'qty_wholesale'] as const;
export type EditedType = (typeof editedTypes)[number];

/** Something for each type that the editor makes, and for some that only older versions or the back office did. */
export type ByActivityType<Value, Type extends string = EditedType> = Readonly<Record<Type, Value> & Record<string, Value | undefined>>;

const typeNames: ByActivityType<TextKey> = {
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

export const MarketingActivity = {
  fromJson: (map: JsonRecord): MarketingActivity => activityFields.fromJson(map),

  /** What people call a type; one that nobody knows is called as it is stored. */
  typeName: (type: string): string => (typeNames[type] ? S(typeNames[type]) : type),

  /** For the server, which keeps what it is not told of. */
  toJson: (activity: MarketingActivity): Record<string, unknown> => ({
    start_time: null,
    end_time: null,
    promotion_rule: null,
    description: null,
    ...activityFields.toJson(activity),
    ...(activity.recurringConfig && { recurring_config: JSON.stringify(activity.recurringConfig) }),
  }),
};
