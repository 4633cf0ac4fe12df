import type { TextKey } from '../../l10n/text-keys';

export interface ActivityType {
  name: TextKey;
  description: TextKey;
  color: string;
}

const exclusive: ActivityType = { name: 'marketing.member_exclusive', description: 'marketing.member_exclusive_desc', color: '#c2185b' };
const limited: ActivityType = { name: 'marketing.time_limit', description: 'marketing.time_limit_desc', color: '#d84315' };

/** How each kind of activity is called and marked. */
export const activityTypes: Readonly<Record<string, ActivityType>> = {
  full_reduction: { name: 'marketing.full_reduction', description: 'marketing.full_reduction_desc', color: '#b84f00' },
  full_discount: { name: 'marketing.full_discount', description: 'marketing.full_discount_desc', color: '#7b1fa2' },
  n_yuan_n_items: { name: 'marketing.n_yuan_n_items', description: 'marketing.n_yuan_n_items_desc', color: '#1565c0' },
  discount: { name: 'marketing.discount', description: 'marketing.discount_desc', color: '#2e7d32' },
  member_exclusive: exclusive,
  member_only: exclusive,
  seckill: { name: 'marketing.seckill', description: 'marketing.seckill_desc', color: '#c62828' },
  flash_sale: limited,
  time_limit: limited,
  buy_gift: { name: 'marketing.buy_gift', description: 'marketing.buy_gift_desc', color: '#00695c' },
  combo: { name: 'marketing.combo', description: 'marketing.combo_desc', color: '#283593' },
  n_items_m_yuan: { name: 'marketing.n_items_m_yuan', description: 'marketing.default_desc', color: '#455a64' },
  n_items_discount: { name: 'marketing.n_items_discount', description: 'marketing.default_desc', color: '#455a64' },
  qty_wholesale: { name: 'marketing.qty_wholesale', description: 'marketing.default_desc', color: '#455a64' },
  points_exchange: { name: 'marketing.points_exchange', description: 'marketing.points_exchange_desc', color: '#8d6e00' },
  free_shipping: { name: 'marketing.free_shipping', description: 'marketing.free_shipping_desc', color: '#00838f' },
  new_user: { name: 'marketing.new_user', description: 'marketing.new_user_desc', color: '#558b2f' },
};

/** Two names of one kind, from older versions. */
const alike: Readonly<Record<string, string>> = { member_only: 'member_exclusive' };

export const sameType = (one: string, other: string): boolean => (alike[one] ?? one) === (alike[other] ?? other);
export const colorOf = (type: string): string => activityTypes[type]?.color ?? '#455a64';
