/*
 * Gives each type of marketing activity its description, icon and colour, and tells whether two
 * type names mean the same. Types come as plain strings, so both functions accept names that are
 * not in the table: typeOf then answers with a general entry, and sameType compares the names as
 * they are.
 */
import type { TextKey } from '../../l10n/text-keys';
import type { ByActivityType } from '../../models/marketing-activity';
import { PercentIcon } from '../../widgets/logs/operation-icons';
import { GiftIcon, PriceTagIcon } from '../../widgets/orders/order-icons';
import { BoxIcon, ClockIcon, FlashIcon, type icon, StarIcon, TruckIcon, UserPlusIcon } from '../../widgets/shell/icons';
import { CoinIcon, DiscountTagIcon, MegaphoneIcon, OneIcon, ThreeIcon, WarehouseIcon } from './icons';

/**
 * Icon is capitalised so that it can be used directly as a JSX tag.
 */
interface ActivityType {
  description: TextKey;
  Icon: ReturnType<typeof icon>;
  color: string;
}

/**
 * One object for two names, so a change here shows for both; the same goes for limited below.
 */
const exclusive: ActivityType = { description: 'marketing.member_exclusive_desc', Icon: StarIcon, color: '#c2185b' };
const limited: ActivityType = { description: 'marketing.time_limit_desc', Icon: ClockIcon, color: '#d84315' };

/** How each kind of activity is described and marked. */
const activityTypes: ByActivityType<ActivityType> = {
  full_reduction: { description: 'marketing.full_reduction_desc', Icon: PriceTagIcon, color: '#b84f00' },
  full_discount: { description: 'marketing.full_discount_desc', Icon: GiftIcon, color: '#7b1fa2' },
  n_yuan_n_items: { description: 'marketing.n_yuan_n_items_desc', Icon: OneIcon, color: '#1565c0' },
  discount: { description: 'marketing.discount_desc', Icon: PercentIcon, color: '#2e7d32' },
  member_exclusive: exclusive,
  member_only: exclusive,
  seckill: { description: 'marketing.seckill_desc', Icon: FlashIcon, color: '#c62828' },
  flash_sale: limited,
  time_limit: limited,
  buy_gift: { description: 'marketing.buy_gift_desc', Icon: GiftIcon, color: '#00695c' },
  combo: { description: 'marketing.combo_desc', Icon: BoxIcon, color: '#283593' },
  n_items_m_yuan: { description: 'marketing.default_desc', Icon: ThreeIcon, color: '#455a64' },
  n_items_discount: { description: 'marketing.default_desc', Icon: DiscountTagIcon, color: '#455a64' },
  qty_wholesale: { description: 'marketing.default_desc', Icon: WarehouseIcon, color: '#455a64' },
  points_exchange: { description: 'marketing.points_exchange_desc', Icon: CoinIcon, color: '#8d6e00' },
  free_shipping: { description: 'marketing.free_shipping_desc', Icon: TruckIcon, color: '#00838f' },
  new_user: { description: 'marketing.new_user_desc', Icon: UserPlusIcon, color: '#558b2f' },
};

/** Two names of one kind, from older versions. */
const alike: Readonly<Record<string, string>> = { member_only: 'member_exclusive' };

/**
 * Each name is first replaced by its entry in alike, if it has one: member_only and
 * member_exclusive are the same. flash_sale and time_limit are not, although they look alike on
 * screen.
 */
export const sameType = (one: string, other: string): boolean => (alike[one] ?? one) === (alike[other] ?? other);

/**
 * Shares its text and grey with the table's entries that have no description of their own; only
 * the megaphone sets it apart.
 */
const unknown: ActivityType = { description: 'marketing.default_desc', Icon: MegaphoneIcon, color: '#455a64' };

/**
 * Never undefined, so callers can use the result without a test.
 */
export const typeOf = (type: string): ActivityType => activityTypes[type] ?? unknown;
