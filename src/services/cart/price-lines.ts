import { CartItem } from '../../models/cart-item';
import type { Member } from '../../models/member';
import type { PromotionResult } from '../../models/promotion-result';
import type { Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { type MemberTerms, unitPrice } from '../catalogue/unit-price';
import { hasOwnPrice, isActivityGift, isPlain } from './cart-lines';
import { tillRules } from './till-rules';

/** What the shop's activities give these lines, which are at their list prices. */
export type Activities = (lines: readonly CartItem[], member: Member | null) => readonly PromotionResult[];

/**
 * Prices a sale anew, whatever was changed: the order in which goods, members and activities come makes no difference.
 * Lines that stay as they were stay the same objects.
 */
export function priceLines(sale: Sale, activities: Activities): Sale {
  const rules = tillRules[sale.till];
  const listed = joinPieces(sale.lines.filter((line) => !isActivityGift(line)).map(atListPrice));
  const promotions = activities(listed.filter((line) => !line.isGift), sale.member);
  const terms = rules.memberPrices ? termsOf(sale) : null;
  const priced = listed.map((line) => (hasOwnPrice(line) ? line : cheapest(line, terms, rules.promotions === 'lines' ? promotions : [])));
  const gifts = rules.gifts ? promotions.flatMap(({ giftItems }) => giftItems) : [];
  return { ...sale, lines: asBefore([...priced, ...gifts], sale.lines), promotions };
}

export function termsOf({ member, level }: Pick<Sale, 'member' | 'level'>): MemberTerms | null {
  return member && { discountRate: member.discountRate, memberPrices: level?.enableMemberPrice === 1 };
}

/** Takes out what members, activities and sets had made of the price. */
function atListPrice(line: CartItem): CartItem {
  if (hasOwnPrice(line)) return line;
  const price = withOptions(line.product.price, line);
  return { ...line, price, subtotal: CartItem.subtotalOf(price, line.quantity, 1), discount: 1, promotionName: null, isPromotionLocked: false };
}

const withOptions = (price: number, { flavorExtra }: CartItem): number => Money.centsToYuan(Money.yuanToCents(price) + Money.yuanToCents(flavorExtra));

/** A set splits the lines that it takes pieces from: they become one again. */
function joinPieces(lines: readonly CartItem[]): readonly CartItem[] {
  const joined: CartItem[] = [];
  const places = new Map<number, number>();
  for (const line of lines) {
    const id = isPlain(line) ? line.product.id : null;
    const place = id ? places.get(id) : undefined;
    if (id && place === undefined) places.set(id, joined.length);
    if (place === undefined) joined.push(line);
    else joined[place] = CartItem.copyWith(joined[place]!, { quantity: joined[place]!.quantity + line.quantity });
  }
  return joined;
}

/** The member's price or the activity's, whichever is lower; the member's when they are equal. */
function cheapest(line: CartItem, terms: MemberTerms | null, promotions: readonly PromotionResult[]): CartItem {
  const memberPrice = withOptions(unitPrice(line.product, terms), line);
  const memberSubtotal = CartItem.subtotalOf(memberPrice, line.quantity, 1);
  const listCents = Money.yuanToCents(line.subtotal);
  const offer = promotions.find(({ shares }) => shares.some(({ lineId }) => lineId === line.id));
  const off = offer?.shares.find(({ lineId }) => lineId === line.id)?.cents ?? 0;
  if (!offer || off <= 0 || listCents - off >= Money.yuanToCents(memberSubtotal)) {
    return memberPrice === line.price ? line : { ...line, price: memberPrice, subtotal: memberSubtotal };
  }
  const left = Math.max(0, listCents - off);
  return { ...line, subtotal: Money.centsToYuan(left), discount: left / listCents, promotionName: offer.description || offer.activityName };
}

/** Whoever draws a line sees by the object whether it has changed. */
function asBefore(lines: readonly CartItem[], before: readonly CartItem[]): readonly CartItem[] {
  const old = new Map(before.map((line) => [line.id, line]));
  return lines.map((line) => {
    const previous = old.get(line.id);
    return previous && (Object.keys(line) as (keyof CartItem)[]).every((name) => previous[name] === line[name]) ? previous : line;
  });
}

