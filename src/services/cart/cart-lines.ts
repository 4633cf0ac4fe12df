import { CartItem, comboPrefix, manualGift } from '../../models/cart-item';
import type { Product } from '../../models/product';

type Lines = readonly CartItem[];

/** Prices are provisional here: every change of a sale is followed by `priceLines`. */
function newLine(product: Product, quantity: number, more: Partial<Pick<CartItem, 'isWeighed' | 'traceNo'>> = {}): CartItem {
  return CartItem.create({ product, quantity, price: product.price, subtotal: CartItem.subtotalOf(product.price, quantity, 1), ...more });
}

/** Whether further pieces of the same product may join the line: nothing was chosen, written or priced for it alone. */
export const isPlain = (line: CartItem): boolean => !hasOwnPrice(line) && isLikeAnyOther(line);

/** Whether nothing but the cashier, or what the line came with, decides its price. */
export const hasOwnPrice = (line: CartItem): boolean => line.isGift || line.isPriceModified || (line.isPromotionLocked && !isOfSet(line));

export const isOfSet = ({ isPromotionLocked, promotionName }: CartItem): boolean => isPromotionLocked && !!promotionName?.startsWith(comboPrefix);

export const isActivityGift = ({ isGift, promotionName }: CartItem): boolean => isGift && promotionName !== manualGift;

const lengthUnits: ReadonlySet<string | undefined> = new Set(['米', '尺', 'm']);

/** Each length is cut for itself. */
export const isCut = ({ unit }: Product): boolean => lengthUnits.has(unit?.toLowerCase());

/** Counted goods without options, a note or a number of their own. */
const isLikeAnyOther = ({ product, isWeighed, note, traceNo, flavorItemIds, flavorExtra, flavorSpec, flavorPractice }: CartItem): boolean =>
  !isWeighed && !isCut(product) && note === null && traceNo === null && flavorItemIds.length === 0 && flavorExtra === 0 && flavorSpec === null && flavorPractice === null;

/** Whether the same was chosen and written for both. */
export const isWantedAlike = (one: CartItem, other: CartItem): boolean => one.note === other.note && one.flavorExtra === other.flavorExtra && one.flavorSpec === other.flavorSpec && one.flavorPractice === other.flavorPractice;

const sameProduct = (line: CartItem, { id, barcode }: Product): boolean => (id ? line.product.id === id : !line.product.id && !!barcode && line.product.barcode === barcode);

export interface PieceOrigin {
  scanned?: boolean;
  /** The number on its label. */
  traceNo?: string | null;
}

/** One piece more; a scanned one also joins a line whose price the cashier set, a tapped one does not, and one with a number of its own none. */
export function addPiece(lines: Lines, product: Product, { scanned = false, traceNo = null }: PieceOrigin = {}): Lines {
  const joins = (line: CartItem): boolean => sameProduct(line, product) && (isPlain(line) || (scanned && line.isPriceModified && !line.isGift && isLikeAnyOther(line)));
  const found = product.isWeighed === 1 || traceNo ? undefined : lines.find(joins);
  // Its price can have changed since the last one was scanned.
  return found ? replaceLine(lines, found.id, (line) => CartItem.copyWith({ ...line, product }, { quantity: line.quantity + 1 })) : [...lines, newLine(product, 1, { traceNo })];
}

/** Weighed goods are always a line of their own. The weight is in the product's unit. */
export const addWeighed = (lines: Lines, product: Product, weight: number, traceNo: string | null = null): Lines => [...lines, newLine(product, weight, { isWeighed: true, traceNo })];

export function replaceLine(lines: Lines, id: string, change: (line: CartItem) => CartItem): Lines {
  return lines.map((line) => (line.id === id ? change(line) : line));
}

export const removeLine = (lines: Lines, id: string): Lines => lines.filter((line) => line.id !== id);

/** A weight keeps its decimals, not those of the computer. */
export const changeQuantity = (lines: Lines, id: string, quantity: number): Lines => replaceLine(lines, id, (line) => CartItem.copyWith(line, { quantity: Math.round(quantity * 1e6) / 1e6 }));
