import { CartItem } from './cart-item';
import { Member } from './member';
import { MemberCoupon } from './member-coupon';
import { MemberLevel } from './member-level';
import { PromotionResult } from './promotion-result';
import { integer, type JsonRecord, readList, real } from './read-json';

export type Till = 'touch' | 'keyboard' | 'wholesale';

export interface Rounding {
  /** "fen" drops the last digit of the amount due, "jiao" the last two. */
  mode: 'none' | 'fen' | 'jiao';
  /** The shop's standing choice, or the cashier's for this sale. */
  by: 'shop' | 'cashier';
}

/** What is being sold, from the first scan to the stored order. It never changes: `SaleService.change` puts a new one in its place. */
export interface Sale {
  readonly id: string;
  readonly till: Till;
  readonly lines: readonly CartItem[];
  /** What the activities gave these lines when they were last priced. Kept with them: what was paid for is what is stored, whatever ends meanwhile. */
  readonly promotions: readonly PromotionResult[];
  readonly member: Member | null;
  readonly level: MemberLevel | null;
  /** Set by hand for the whole order, in yuan; replaces the activities on the whole order. */
  readonly amount: number | null;
  readonly coupon: MemberCoupon | null;
  readonly rounding: Rounding;
  /** The products of gifts that were taken out: no activity gives them again, until the cart is empty. */
  readonly declinedGifts: readonly number[];
}

const noRounding: Rounding = { mode: 'none', by: 'shop' };

const roundings = new Set(['none', 'fen', 'jiao']);

const record = (value: unknown): JsonRecord | null => (value && typeof value === 'object' && !Array.isArray(value) ? (value as JsonRecord) : null);

function readRounding(value: unknown): Rounding {
  const { mode, by } = record(value) ?? {};
  return roundings.has(String(mode)) ? { mode: mode as Rounding['mode'], by: by === 'cashier' ? 'cashier' : 'shop' } : noRounding;
}

export const Sale = {
  begin: (till: Till): Sale => ({ id: crypto.randomUUID(), till, lines: [], promotions: [], member: null, level: null, amount: null, coupon: null, rounding: noRounding, declinedGifts: [] }),

  toJson: (sale: Sale): Record<string, unknown> => ({
    lines: sale.lines.map(CartItem.toJson),
    promotions: sale.promotions.map(PromotionResult.toJson),
    // `toJson` of a member is its table row, without the terms of its level.
    member: sale.member,
    level: sale.level && MemberLevel.toJson(sale.level),
    amount: sale.amount,
    coupon: sale.coupon && MemberCoupon.toJson(sale.coupon),
    rounding: sale.rounding,
    declined_gifts: sale.declinedGifts,
  }),

  /** A line that cannot be read costs only itself. */
  fromJson(id: string, till: Till, map: JsonRecord): Sale {
    const [member, level, coupon] = [record(map.member), record(map.level), record(map.coupon)];
    return {
      id,
      till,
      lines: readList(map.lines, CartItem.fromJson, '购物车商品'),
      promotions: readList(map.promotions, PromotionResult.fromJson, '促销结果'),
      member: member && Member.create(member as unknown as Member),
      level: level && MemberLevel.fromJson(level),
      amount: real(map.amount),
      coupon: coupon && MemberCoupon.fromJson(coupon),
      rounding: readRounding(map.rounding),
      declinedGifts: (Array.isArray(map.declined_gifts) ? map.declined_gifts : []).map(integer).filter((id) => id !== null),
    };
  },
};
