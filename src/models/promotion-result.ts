import type { CartItem } from './cart-item';
import type { EditedType } from './marketing-activity';
import { integer, type JsonRecord, real, text } from './read-json';

/** Those that the editor makes, and two that only older versions did. */
export type PromotionType = EditedType | 'n_yuan_n_items' | 'package';

/** What an activity takes off one line, counted from its retail value. */
export interface LineShare {
  lineId: string;
  /** The pieces that it reduces; a set names only its own, the rest of the line is sold as ever. */
  quantity: number;
  cents: number;
}

/** What one activity gives a sale. Amounts are in yuan unless they say cents. */
export interface PromotionResult {
  activityId: string;
  activityName: string;
  activityType: PromotionType;
  /** All shares together, or what comes off the whole order; 0 where the activity gives goods. */
  discountAmount: number;
  /** For people; nothing reads it back. */
  description: string;
  /** The products that it concerns, each once. */
  productIds: readonly number[];
  /** Empty for "full_reduction", which comes off the order, and for "buy_gift". */
  shares: readonly LineShare[];
  giftItems: readonly CartItem[];
  /** Pieces bound into groups. */
  lockedQuantity: number;
}

export const PromotionResult = {
  /** Shares and gifts lie in the lines already, and lines are named anew when they are read. */
  toJson: ({ activityId, activityName, activityType, discountAmount, description, productIds }: PromotionResult): Record<string, unknown> => ({
    activity_id: activityId,
    activity_name: activityName,
    activity_type: activityType,
    discount_amount: discountAmount,
    description,
    product_ids: productIds,
  }),

  fromJson: (map: JsonRecord): PromotionResult => ({
    activityId: text(map.activity_id) ?? '',
    activityName: text(map.activity_name) ?? '',
    activityType: (text(map.activity_type) ?? 'discount') as PromotionType,
    discountAmount: real(map.discount_amount) ?? 0,
    description: text(map.description) ?? '',
    productIds: (Array.isArray(map.product_ids) ? map.product_ids : []).map(integer).filter((id) => id !== null),
    shares: [],
    giftItems: [],
    lockedQuantity: 0,
  }),
};
