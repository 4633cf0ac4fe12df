import { Money } from '../utils/money';
import { Product } from './product';
import { flag, integer, type JsonRecord, real, text } from './read-json';

/** One line of a sale. It never changes: whoever changes a line puts a new one in its place. Amounts are in yuan. */
export interface CartItem {
  /** Names the line through every change of it and every restart: the pieces that a set has taken from a line find it by this. */
  readonly id: string;
  readonly product: Product;
  /** Pieces; for weighed goods the weight in the product's own unit. */
  readonly quantity: number;
  /** What one unit is charged at, paid options included. */
  readonly price: number;
  readonly subtotal: number;
  readonly note: string | null;
  readonly isWeighed: boolean;
  readonly isGift: boolean;
  /** What the line costs of its unit prices: 0.9 takes a tenth off. 1 where the unit price already holds the reduction. */
  readonly discount: number;
  /** The activity, or the act of the cashier, that made the price. */
  readonly promotionName: string | null;
  /** Came with its price or belongs to a set: nothing prices it anew. */
  readonly isPromotionLocked: boolean;
  /** The cashier set the price. */
  readonly isPriceModified: boolean;
  /** What the chosen options add to the unit price. */
  readonly flavorExtra: number;
  readonly flavorItemIds: readonly number[];
  readonly flavorSpec: string | null;
  readonly flavorPractice: string | null;
  /** The number on the label of this very piece; null where it is one like any other. */
  readonly traceNo: string | null;
}

/** The name that marks what the cashier gave away: such a gift stays when those of activities go. */
export const manualGift = '手动赠送';
/** Begins the name of a set's lines. */
export const comboPrefix = '组合:';

type Needed = 'product' | 'quantity' | 'price' | 'subtotal';

interface Changes extends Partial<Omit<CartItem, 'id' | 'product' | 'isWeighed' | 'isPromotionLocked' | 'note' | 'flavorSpec' | 'flavorPractice' | 'traceNo'>> {
  note?: string | null;
  flavorSpec?: string | null;
  flavorPractice?: string | null;
  /** Drops the note and the texts of the chosen options. */
  clearNote?: boolean;
  /** Takes the option texts as they are given, also where none are. */
  overwriteFlavorText?: boolean;
}

let lastId = 0;
/** Unique on this till. */
export const newLineId = (): string => `${Date.now().toString(36)}-${(++lastId).toString(36)}`;

function create(values: Partial<CartItem> & Pick<CartItem, Needed>): CartItem {
  const line: CartItem = {
    id: values.id ?? newLineId(),
    product: values.product,
    quantity: values.quantity,
    price: values.price,
    subtotal: values.subtotal,
    note: values.note ?? null,
    isWeighed: values.isWeighed ?? values.product.isWeighed === 1,
    isGift: values.isGift ?? false,
    discount: values.discount ?? 1,
    promotionName: values.promotionName ?? null,
    isPromotionLocked: values.isPromotionLocked ?? false,
    isPriceModified: values.isPriceModified ?? false,
    flavorExtra: values.flavorExtra ?? 0,
    flavorItemIds: values.flavorItemIds ?? [],
    flavorSpec: values.flavorSpec ?? null,
    flavorPractice: values.flavorPractice ?? null,
    traceNo: values.traceNo ?? null,
  };
  return { ...line, discount: normalized(line) };
}

/** A unit price below retail already holds the reduction: it must not be taken off twice. An option that makes goods cheaper is none. */
function normalized({ isGift, discount, price, product, flavorExtra }: Pick<CartItem, 'isGift' | 'discount' | 'price' | 'product' | 'flavorExtra'>): number {
  if (isGift || discount >= 1) return discount;
  return Money.yuanToCents(price) < Money.yuanToCents(product.price) + Math.min(0, Money.yuanToCents(flavorExtra)) ? 1 : discount;
}

/** What a line costs by its unit price and its discount. */
function subtotalOf(price: number, quantity: number, discount: number): number {
  return Money.centsToYuan(Money.discountCents(Money.subtotalCents(Money.yuanToCents(price), quantity), discount));
}

function needed(value: unknown, name: string): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) throw new TypeError(`a line without ${name}`);
  return value;
}

export const CartItem = {
  create,
  subtotalOf,

  /** What is left out or null stays as it was; the subtotal follows unless it is given. */
  copyWith(line: CartItem, changes: Changes): CartItem {
    const { clearNote = false, overwriteFlavorText = false } = changes;
    const price = changes.price ?? line.price;
    const quantity = changes.quantity ?? line.quantity;
    const isGift = changes.isGift ?? line.isGift;
    const flavorExtra = changes.flavorExtra ?? line.flavorExtra;
    const discount = normalized({ isGift, discount: changes.discount ?? line.discount, price, product: line.product, flavorExtra });
    const flavorText = (name: 'flavorSpec' | 'flavorPractice'): string | null => (clearNote ? null : overwriteFlavorText ? (changes[name] ?? null) : line[name]);
    return {
      ...line,
      price,
      quantity,
      isGift,
      discount,
      subtotal: changes.subtotal ?? subtotalOf(price, quantity, discount),
      note: clearNote ? null : (changes.note ?? line.note),
      promotionName: changes.promotionName ?? line.promotionName,
      isPriceModified: changes.isPriceModified ?? line.isPriceModified,
      flavorExtra,
      flavorItemIds: changes.flavorItemIds ?? line.flavorItemIds,
      flavorSpec: flavorText('flavorSpec'),
      flavorPractice: flavorText('flavorPractice'),
    };
  },

  toJson: (line: CartItem): Record<string, unknown> => ({
    id: line.id,
    product: Product.toJson(line.product),
    quantity: line.quantity,
    price: line.price,
    subtotal: line.subtotal,
    ...(line.note !== null && { note: line.note }),
    is_weighed: line.isWeighed,
    is_gift: line.isGift,
    discount: line.discount,
    ...(line.promotionName !== null && { promotion_name: line.promotionName }),
    is_promotion_locked: line.isPromotionLocked,
    is_price_modified: line.isPriceModified,
    ...(line.flavorExtra !== 0 && { flavor_extra: line.flavorExtra }),
    ...(line.flavorItemIds.length > 0 && { flavor_item_ids: line.flavorItemIds }),
    ...(line.flavorSpec !== null && { flavor_spec: line.flavorSpec }),
    ...(line.flavorPractice !== null && { flavor_practice: line.flavorPractice }),
    ...(line.traceNo !== null && { trace_no: line.traceNo }),
  }),

  /** Fails on a line without product, quantity or price: it must not be sold for nothing. */
  fromJson(map: JsonRecord): CartItem {
    if (typeof map.product !== 'object' || map.product === null) throw new TypeError('a line without product');
    return create({
      id: text(map.id) ?? newLineId(),
      product: Product.fromJson(map.product as JsonRecord),
      quantity: needed(map.quantity, 'quantity'),
      price: needed(map.price, 'price'),
      subtotal: needed(map.subtotal, 'subtotal'),
      note: text(map.note),
      isWeighed: flag(map.is_weighed),
      isGift: flag(map.is_gift),
      discount: real(map.discount) ?? 1,
      promotionName: text(map.promotion_name),
      isPromotionLocked: flag(map.is_promotion_locked),
      isPriceModified: flag(map.is_price_modified),
      flavorExtra: real(map.flavor_extra) ?? 0,
      flavorItemIds: (Array.isArray(map.flavor_item_ids) ? map.flavor_item_ids : []).map(integer).filter((id) => id !== null),
      flavorSpec: text(map.flavor_spec),
      flavorPractice: text(map.flavor_practice),
      traceNo: text(map.trace_no),
    });
  },

  /** What the goods of a line cost without member, activity or discount; paid options count. */
  retailCents: ({ product, flavorExtra, quantity }: CartItem): number => Money.subtotalCents(Math.max(0, Money.yuanToCents(product.price) + Money.yuanToCents(flavorExtra)), quantity),
};
