import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { CartItem } from '../../models/cart-item';
import type { ByActivityType } from '../../models/marketing-activity';
import type { Member } from '../../models/member';
import type { LineShare, PromotionType } from '../../models/promotion-result';
import { objectOf } from '../../utils/json';
import { Money } from '../../utils/money';
import { sum } from '../../utils/sum';
import { isWeightUnit } from '../../utils/weight-units';
import { unitPrice } from '../products/unit-price';
import { type Activity, countNames, productId, ruleCount, ruleList, ruleNumber, ruleRate } from './activity';

/** What an activity gives the lines that it is about. */
export interface Gain {
  shares: readonly LineShare[];
  description: string;
  /** Pieces bound into groups. */
  locked?: number;
  /** Whether the activity's cap holds for it. */
  capped?: boolean;
}

interface Offer {
  activity: Activity;
  /** Those whose price is still to be made. */
  lines: readonly CartItem[];
  member: Member | null;
  /** What pieces of a line cost without any activity, in cents. */
  apart: (line: CartItem, quantity: number) => number;
}

type Rule = (offer: Offer) => Gain | null;

/** The activities that join every other one. */
export type StackableType = 'full_reduction' | 'buy_gift';

/** The activities of which only the best counts. Goods for which a rule has no sense, such as groups of none, gain nothing. */
export const exclusiveTypes: ByActivityType<Rule, Exclude<PromotionType, StackableType>> = {
  discount: (offer) => reduceAll(offer, offer.activity.products.kind === 'all' ? 'marketing.dialog.store_discount_desc' : 'marketing.dialog.goods_discount_desc'),
  member_only: (offer) => (offer.member ? reduceAll(offer, 'marketing.dialog.member_exclusive_desc') : null),
  seckill: reduceNth,
  n_yuan_n_items: reduceNth,
  n_items_m_yuan: sellGroups,
  n_items_discount: reduceGroups,
  qty_wholesale: sellWholesale,
  combo: sellSet,
  package: sellSet,
};

/** 4.50 is 4.5, and 5.00 is 5. */
const plain = (yuan: number): string => String(Money.centsToYuan(Money.yuanToCents(yuan)));

/** What an option costs extra is paid in full. */
const unitCents = ({ product, flavorExtra }: CartItem): number => Money.yuanToCents(unitPrice(product, null, flavorExtra));
const valueCents = (line: CartItem, quantity = line.quantity): number => Money.subtotalCents(unitCents(line), quantity);

function gain(shares: readonly LineShare[], description: string, more: Partial<Gain> = {}): Gain | null {
  const given = shares.filter(({ cents }) => cents > 0);
  return given.length ? { shares: given, description, ...more } : null;
}

function reduceAll({ activity, lines }: Offer, text: TextKey): Gain | null {
  const rate = ruleRate(activity.rule);
  const total = Money.discountCents(sum(lines.map((line) => valueCents(line))), 1 - rate / 10);
  return gain(spread(total, lines.map((line) => ({ line, quantity: line.quantity, cents: valueCents(line) }))), S(text, { rate: rate.toFixed(1) }));
}

/** Counted goods of one product belong together, on however many lines they stand; each bag from the scale stands for itself. */
function byProduct(lines: readonly CartItem[]): CartItem[][] {
  const kinds = new Map<unknown, CartItem[]>();
  for (const line of lines) {
    const { id, isWeighed, unit } = line.product;
    const kind = id && isWeighed !== 1 && !isWeightUnit(unit ?? '') ? id : line;
    kinds.set(kind, [...(kinds.get(kind) ?? []), line]);
  }
  return [...kinds.values()];
}

const piecesOf = (lines: readonly CartItem[]): number => sum(lines, ({ quantity }) => quantity);

/** So many pieces, the dearest first. */
function dearest(lines: readonly CartItem[], pieces: number): Part[] {
  let left = pieces;
  return lines.toSorted((a, b) => unitCents(b) - unitCents(a)).flatMap((line) => {
    const quantity = Math.min(left, line.quantity);
    left -= quantity;
    return quantity > 0 ? { line, quantity, cents: valueCents(line, quantity) } : [];
  });
}

/** So many pieces, from one line that has them, else from as many as it takes. */
function take(lines: readonly CartItem[], pieces: number): Part[] {
  const whole = lines.find(({ quantity }) => quantity >= pieces);
  return dearest(whole ? [whole] : lines, pieces);
}

/** Every second piece for one yuan, and the like; a rule can hold several such offers. */
function reduceNth({ activity: { rule }, lines }: Offer): Gain | null {
  const single = { nth: ruleCount(rule, ['nthItem', 'nth_item', 'itemIndex', 'items'], 2), price: ruleNumber(rule, ['price', 'nthPrice', 'nth_price'], -1) };
  const entries = ruleList(rule, ['rules']).map((entry) => {
    const map = objectOf(entry) ?? {};
    return { nth: ruleCount(map, ['nth', 'nthItem', 'nth_item'], 2), price: ruleNumber(map, ['price'], -1) };
  });
  const offers = (entries.length ? entries : [single]).flatMap(({ nth, price }) => (nth && price >= 0 ? { nth, price } : []));
  const kinds = byProduct(lines);
  const given = offers.filter(({ nth }) => kinds.some((kind) => piecesOf(kind) >= nth));
  const last = given.at(-1);
  if (!last) return null;
  const shares = kinds.flatMap((kind) => {
    const groups = given.map(({ nth, price }) => ({ nth, price, count: Math.floor(piecesOf(kind) / nth + 1e-9) }));
    const cents = sum(groups, ({ price, count }) => sum(dearest(kind, count), ({ line, quantity }) => Math.max(0, unitCents(line) - Money.yuanToCents(price)) * quantity));
    const parts = take(kind, Math.max(...groups.map(({ nth, count }) => nth * count)));
    return spread(Math.min(cents, sum(parts, (part) => part.cents)), parts).map((share, index) => ({ ...share, quantity: parts[index]!.line.quantity }));
  });
  return gain(shares, S('marketing.dialog.nth_item_desc', { n: last.nth, price: plain(last.price) }));
}

interface Part {
  line: CartItem;
  quantity: number;
  cents: number;
}

/** As many whole groups as there are, made of the dearest goods. */
function group(lines: readonly CartItem[], size: number): { groups: number; parts: Part[] } {
  const groups = Math.floor(piecesOf(lines) / size + 1e-9);
  return { groups, parts: dearest(lines, groups * size) };
}

function sellGroups({ activity: { rule }, lines }: Offer): Gain | null {
  const n = ruleCount(rule, countNames, 3);
  if (!n) return null;
  const price = ruleNumber(rule, ['totalPrice', 'total_price', 'price'], 10);
  const { groups, parts } = group(lines, n);
  const off = sum(parts.map(({ cents }) => cents)) - groups * Money.yuanToCents(price);
  return gain(spread(off, parts), `${S('marketing.dialog.n_items_m_yuan_desc', { n, m: plain(price) })}(${groups}${S('marketing.dialog.items_suffix')})`, { locked: n * groups, capped: false });
}

function reduceGroups({ activity: { rule }, lines }: Offer): Gain | null {
  const n = ruleCount(rule, countNames, 3);
  if (!n) return null;
  const rate = ruleRate(rule, 8.8);
  const { groups, parts } = group(lines, n);
  const off = Money.discountCents(sum(parts.map(({ cents }) => cents)), 1 - rate / 10);
  const text = S('marketing.dialog.n_items_discount_desc', { n, rate: rate.toFixed(1) });
  return gain(spread(off, parts), `${text}(${groups}${S('marketing.dialog.items_suffix')})`, { locked: n * groups, capped: false });
}

function sellWholesale({ activity: { rule }, lines }: Offer): Gain | null {
  const n = ruleCount(rule, ['minQuantity', 'min_quantity', 'minQty'], 10);
  const rulePrice = ruleNumber(rule, ['wholesalePrice', 'wholesale_price'], 0);
  if (!n || sum(lines.map(({ quantity }) => quantity)) < n) return null;
  const shares = lines.map((line) => {
    const price = Money.yuanToCents(line.product.wholesalePrice ?? rulePrice);
    const off = price > 0 && price < unitCents(line) ? valueCents(line) - Money.subtotalCents(price, line.quantity) : 0;
    return { lineId: line.id, quantity: line.quantity, cents: off };
  });
  return gain(shares, S('marketing.dialog.qty_wholesale_desc', { n }));
}

/** Some goods together for one price, once in a sale, and only where they cost more apart. */
function sellSet({ activity: { rule }, lines, apart }: Offer): Gain | null {
  const price = ruleNumber(rule, ['comboPrice', 'combo_price', 'packagePrice', 'price'], 0);
  const parts = price > 0 ? partsOfSet(rule, lines) : null;
  if (!parts?.length) return null;
  const priceCents = Money.yuanToCents(price);
  if (sum(parts.map(({ line, quantity }) => apart(line, quantity))) <= priceCents) return null;
  return gain(spread(sum(parts.map(({ cents }) => cents)) - priceCents, parts), S('marketing.dialog.set_price_desc', { price: plain(price) }));
}

/** Null while the set is not complete. */
function partsOfSet(rule: Activity['rule'], lines: readonly CartItem[]): Part[] | null {
  const named = ruleList(rule, ['comboProducts', 'products', 'selectedProducts']);
  if (named.length) {
    const wanted = new Map<number, number>();
    for (const entry of named) wanted.set(productId(entry), (wanted.get(productId(entry)) ?? 0) + ruleNumber(objectOf(entry) ?? {}, ['quantity'], 1));
    const kinds = byProduct(lines);
    const parts = [...wanted].map(([id, quantity]) => {
      const kind = kinds.find((each) => each[0]!.product.id === id && piecesOf(each) >= quantity);
      return kind ? take(kind, quantity) : [];
    });
    return parts.every(({ length }) => length > 0) ? parts.flat() : null;
  }
  const count = ruleCount(rule, ['comboCount', 'combo_count', 'itemCount'], 3);
  const whole = lines.filter(({ quantity }) => quantity >= 1).sort((a, b) => unitCents(b) - unitCents(a));
  return count && whole.length >= count ? whole.slice(0, count).map((line) => ({ line, quantity: 1, cents: unitCents(line) })) : null;
}

/** Shares a discount out by value, to the cent: what is left over goes to the dearest. */
function spread(off: number, parts: readonly Part[]): LineShare[] {
  const total = sum(parts.map(({ cents }) => cents));
  if (off <= 0 || total <= 0) return [];
  const shares = parts.map(({ line, quantity, cents }) => ({ lineId: line.id, quantity, cents: Math.floor((off * cents) / total) }));
  const dearest = parts.reduce((best, { cents }, index) => (cents > parts[best]!.cents ? index : best), 0);
  shares[dearest]!.cents += off - sum(shares.map(({ cents }) => cents));
  return shares;
}
