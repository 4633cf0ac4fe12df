import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { CartItem } from '../../models/cart-item';
import type { Member } from '../../models/member';
import type { LineShare } from '../../models/promotion-result';
import { objectOf } from '../../utils/json';
import { Money } from '../../utils/money';
import { sum } from '../../utils/sum';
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

/** The activities of which only the best counts. Goods for which a rule has no sense, such as groups of none, gain nothing. */
export const exclusiveTypes: Readonly<Record<string, Rule>> = {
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

const unitCents = ({ product }: CartItem): number => Money.yuanToCents(product.price);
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

/** Every second piece for one yuan, and the like; a rule can hold several such offers. */
function reduceNth({ activity: { rule }, lines }: Offer): Gain | null {
  const single = { nth: ruleCount(rule, ['nthItem', 'nth_item', 'itemIndex', 'items'], 2), price: ruleNumber(rule, ['price', 'nthPrice', 'nth_price'], -1) };
  const entries = ruleList(rule, ['rules']).map((entry) => {
    const map = objectOf(entry) ?? {};
    return { nth: ruleCount(map, ['nth', 'nthItem', 'nth_item'], 2), price: ruleNumber(map, ['price'], -1) };
  });
  const offers = (entries.length ? entries : [single]).flatMap(({ nth, price }) => (nth && price >= 0 ? { nth, price } : []));
  const given = offers.filter(({ nth }) => lines.some(({ quantity }) => quantity >= nth));
  const cents = (line: CartItem): number => sum(given.map(({ nth, price }) => Math.max(0, unitCents(line) - Money.yuanToCents(price)) * Math.floor(line.quantity / nth)));
  const last = given.at(-1);
  if (!last) return null;
  const shares = lines.map((line) => ({ lineId: line.id, quantity: line.quantity, cents: Math.min(valueCents(line), cents(line)) }));
  return gain(shares, S('marketing.dialog.nth_item_desc', { n: last.nth, price: plain(last.price) }));
}

interface Part {
  line: CartItem;
  quantity: number;
  cents: number;
}

/** As many whole groups as there are, made of the dearest goods. */
function group(lines: readonly CartItem[], size: number): { groups: number; parts: Part[] } {
  const groups = Math.floor(sum(lines.map(({ quantity }) => quantity)) / size + 1e-9);
  let left = groups * size;
  const parts: Part[] = [];
  for (const line of [...lines].sort((a, b) => unitCents(b) - unitCents(a))) {
    const quantity = Math.min(left, line.quantity);
    if (quantity <= 0) break;
    parts.push({ line, quantity, cents: valueCents(line, quantity) });
    left -= quantity;
  }
  return { groups, parts };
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
    const parts = [...wanted].map(([id, quantity]): Part | null => {
      const line = lines.find(({ product, quantity: held }) => product.id === id && held >= quantity);
      return line ? { line, quantity, cents: valueCents(line, quantity) } : null;
    });
    return parts.some((part) => !part) ? null : (parts as Part[]);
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
