import { CartItem, comboPrefix } from '../../models/cart-item';
import type { Member } from '../../models/member';
import type { LineShare, PromotionResult } from '../../models/promotion-result';
import type { Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { type MemberTerms, unitPrice } from '../products/unit-price';
import { hasOwnPrice, isActivityGift, isPlain, isWantedAlike } from './cart-lines';
import { listPriceOf, tillRules } from './till-rules';

/** What the shop's activities give. */
export interface Activities {
  /** The best of those that exclude each other, for lines at their list prices; `counted` says what a till takes of one. */
  exclusive: (lines: readonly CartItem[], member: Member | null, apart: (line: CartItem, quantity: number) => number, counted?: (result: PromotionResult) => PromotionResult | null) => PromotionResult | null;
  /** Those that join every other one, for lines as they are charged. */
  stackable: (lines: readonly CartItem[], member: Member | null) => readonly PromotionResult[];
}

export const noActivities: Activities = { exclusive: () => null, stackable: () => [] };

/** Ends the id of a piece that a set has taken from a line. */
const setPiece = '/set';

/**
 * Prices a sale anew, whatever was changed: the order in which goods, members and activities come makes no difference.
 * Lines that stay as they were stay the same objects.
 */
export function priceLines(sale: Sale, activities: Activities): Sale {
  const { memberPrices, promotions: shownIn, gifts } = tillRules[sale.till];
  const terms = memberPrices ? termsOf(sale) : null;
  const listPrice = ({ product }: CartItem): number => listPriceOf(sale.till, product);
  const listed = joinPieces(sale.lines.filter((line) => !isActivityGift(line)).map((line) => (hasOwnPrice(line) ? line : atPrice(line, listPrice(line) + line.flavorExtra))));
  const apart = (line: CartItem, quantity: number): number => Money.subtotalCents(Money.yuanToCents(Math.min(listPrice(line), unitPrice(line.product, terms, line.flavorExtra))), quantity);

  const offer = activities.exclusive(listed, sale.member, apart, shownIn === 'order' ? (result) => belowList(result, listed) : undefined);
  const ids = new Set(listed.map(({ id }) => id));
  const priced = listed.flatMap((line) => (hasOwnPrice(line) ? line : priceLine(line, terms, shownIn === 'lines' ? offer : null, ids)));
  const stackable = activities.stackable(shownIn === 'order' && offer ? priced.map((line) => withShare(line, offer)) : priced, sale.member);
  const lines = gifts ? withGifts(priced, stackable, sale) : priced;
  return { ...sale, lines: asBefore(lines, sale.lines), promotions: offer ? [offer, ...stackable] : stackable, declinedGifts: lines.length ? sale.declinedGifts : [] };
}

/** An activity starts from the retail price: it gives traders what it takes off below their own. */
function belowList(result: PromotionResult, listed: readonly CartItem[]): PromotionResult | null {
  const shares = result.shares.flatMap(({ lineId, quantity, cents }) => {
    const { product, price, flavorExtra } = listed.find(({ id }) => id === lineId)!;
    const retail = Money.subtotalCents(Money.yuanToCents(product.price) + Money.yuanToCents(flavorExtra), quantity);
    const below = cents - (retail - Money.subtotalCents(Money.yuanToCents(price), quantity));
    return below > 0 ? { lineId, quantity, cents: below } : [];
  });
  if (!shares.length) return null;
  const reduced = listed.filter(({ id }) => shares.some(({ lineId }) => lineId === id));
  const discountAmount = Money.centsToYuan(shares.reduce((sum, { cents }) => sum + cents, 0));
  return { ...result, shares, discountAmount, productIds: [...new Set(reduced.flatMap(({ product }) => product.id ?? []))] };
}

/** What a line costs once its share of a discount on the whole order is taken off. */
function withShare(line: CartItem, { shares }: PromotionResult): CartItem {
  const share = shares.find(({ lineId }) => lineId === line.id);
  return share ? { ...line, subtotal: Money.centsToYuan(Money.yuanToCents(line.subtotal) - share.cents) } : line;
}

export function termsOf({ member, level }: Pick<Sale, 'member' | 'level'>): MemberTerms | null {
  // A member can be barred from the prices that the level has.
  return member && { discountRate: member.discountRate, memberPrices: level?.enableMemberPrice === 1 && member.enableMemberPrice !== 0 };
}

/** One of a kind, however many activities give it, and none that was taken out; what was chosen and written for it before stays. */
function withGifts(priced: readonly CartItem[], results: readonly PromotionResult[], { lines: before, declinedGifts }: Sale): readonly CartItem[] {
  const lines = [...priced];
  for (const gift of results.flatMap(({ giftItems }) => giftItems)) {
    if (declinedGifts.includes(gift.product.id!) || lines.some(({ isGift, product }) => isGift && product.id === gift.product.id)) continue;
    const given = before.find(({ id }) => id === gift.id);
    lines.push(given ? asWanted(gift, given) : gift);
  }
  return lines;
}

const asWanted = (gift: CartItem, { price, note, flavorExtra, flavorItemIds, flavorSpec, flavorPractice }: CartItem): CartItem => ({ ...gift, price, note, flavorExtra, flavorItemIds, flavorSpec, flavorPractice });

/** Takes out what members, activities and sets had made of the price. */
function atPrice(line: CartItem, unit: number): CartItem {
  const price = Money.centsToYuan(Math.max(0, Money.yuanToCents(unit)));
  return { ...line, price, subtotal: CartItem.subtotalOf(price, line.quantity, 1), discount: 1, promotionName: null, isPromotionLocked: false };
}

/** Plain pieces of one product are one line, and what a set had taken goes back to its line. */
function joinPieces(lines: readonly CartItem[]): readonly CartItem[] {
  const joined: CartItem[] = [];
  const places = new Map<number, number>();
  for (const line of lines) {
    const product = isPlain(line) ? line.product.id : null;
    const place = (product ? places.get(product) : undefined) ?? originOf(line, joined);
    if (place !== undefined) {
      joined[place] = CartItem.copyWith(joined[place]!, { quantity: joined[place]!.quantity + line.quantity });
      continue;
    }
    if (product) places.set(product, joined.length);
    joined.push(line);
  }
  return joined;
}

/** Where the line stands that a set has taken this piece from; nowhere once one of the two was changed by itself. */
function originOf(piece: CartItem, lines: readonly CartItem[]): number | undefined {
  if (!piece.id.endsWith(setPiece) || hasOwnPrice(piece)) return undefined;
  const place = lines.findIndex((line) => piece.id.startsWith(line.id + setPiece) && !hasOwnPrice(line) && isWantedAlike(line, piece));
  return place < 0 ? undefined : place;
}

/** The member's price or the activity's, whichever is lower; the member's when they are equal. */
function priceLine(line: CartItem, terms: MemberTerms | null, offer: PromotionResult | null, ids: ReadonlySet<string>): CartItem | CartItem[] {
  const share = offer?.shares.find(({ lineId }) => lineId === line.id);
  if (share && (offer!.activityType === 'combo' || offer!.activityType === 'package')) return takeIntoSet(line, share, offer!, terms, ids);
  const member = forMember(line, terms);
  const left = Money.yuanToCents(line.subtotal) - (share?.cents ?? 0);
  return share && left < Money.yuanToCents(member.subtotal) ? reduced(line, share.cents, offer!.description || offer!.activityName) : member;
}

function forMember(line: CartItem, terms: MemberTerms | null): CartItem {
  if (!terms) return line;
  const unit = unitPrice(line.product, terms, line.flavorExtra) + Math.max(0, line.flavorExtra);
  return unit + 0.001 < line.price ? atPrice(line, unit) : line;
}

function reduced(line: CartItem, off: number, promotionName: string): CartItem {
  const full = Money.yuanToCents(line.subtotal);
  const left = Math.max(0, full - off);
  return { ...line, subtotal: Money.centsToYuan(left), discount: full > 0 ? left / full : 1, promotionName };
}

/** The pieces that belong to the set stand beside the rest of their line. */
function takeIntoSet(line: CartItem, { quantity, cents }: LineShare, { activityName, description }: PromotionResult, terms: MemberTerms | null, ids: ReadonlySet<string>): CartItem[] {
  const rest = Math.round((line.quantity - quantity) * 1e6) / 1e6;
  let id = line.id + setPiece;
  // An earlier piece that the cashier has changed since keeps its name.
  while (ids.has(id)) id += setPiece;
  const taken = rest > 0 ? CartItem.copyWith({ ...line, id }, { quantity }) : line;
  const piece = { ...reduced(taken, cents, comboPrefix + (activityName || description)), isPromotionLocked: true };
  return rest > 0 ? [forMember(CartItem.copyWith(line, { quantity: rest }), terms), piece] : [piece];
}

/** Whoever draws a line sees by the object whether it has changed. */
function asBefore(lines: readonly CartItem[], before: readonly CartItem[]): readonly CartItem[] {
  const old = new Map(before.map((line) => [line.id, line]));
  return lines.map((line) => {
    const previous = old.get(line.id);
    return previous && (Object.keys(line) as (keyof CartItem)[]).every((name) => previous[name] === line[name]) ? previous : line;
  });
}
