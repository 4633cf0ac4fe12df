import { CartItem, manualGift, newLineId } from '../../models/cart-item';
import { Money } from '../../utils/money';
import { isWeighedProduct } from './add-product';
import { changeQuantity, isActivityGift, isCut, isOfSet } from './cart-lines';
import type { SaleAction } from './sale-actions';
import { isPrepaid, surchargeOf } from './sell-coupon-goods';

/** How a product is wanted. */
export interface FlavorResult {
  spec: string | null;
  practice: string | null;
  extraPrice: number;
  itemIds: number[];
  note: string;
}

/** What a cashier can do to a single line, beside removing it. */
export type LineChange =
  | { kind: 'price' | 'quantity' | 'subtotal' | 'discount'; value: number }
  | { kind: 'gift'; value: boolean }
  | { kind: 'flavor'; value: FlavorResult };

const actions = { price: 'changePrice', subtotal: 'changePrice', quantity: 'changeLine', discount: 'discountLine', gift: 'giveLine', flavor: 'changeLine' } as const satisfies Record<LineChange['kind'], SaleAction>;

/** More of what the cashier gave away is given, too. A part of a piece costs a part of its price: who may sell it may change prices. */
export function actionOf({ product, quantity, promotionName }: CartItem, change: LineChange): SaleAction {
  if (change.kind === 'quantity' && promotionName === manualGift && change.value > quantity) return 'giveLine';
  const isPart = change.kind === 'quantity' && !Number.isInteger(change.value) && !isWeighedProduct(product) && !isCut(product);
  return isPart ? 'changePrice' : actions[change.kind];
}

/** `most` is what a unit costs at the most once it is discounted: where goods are sold below the retail price, a tenth off that can be more than they cost. */
export function changeLine(line: CartItem, change: LineChange, most: number | null = null): CartItem {
  const { price: retail } = line.product;
  switch (change.kind) {
    case 'price':
      return byHand(line, { price: change.value, discount: 1 });
    case 'quantity':
      return changeQuantity([line], line.id, change.value)[0]!;
    case 'subtotal':
      return byHand(line, { price: change.value / line.quantity, subtotal: change.value, discount: 1 });
    case 'discount': {
      const full = Math.max(0, Money.yuanToCents(retail) + Money.yuanToCents(line.flavorExtra));
      const isDearer = most !== null && Money.discountCents(full, change.value / 100) > Money.yuanToCents(most);
      return byHand(line, isDearer ? { price: most, discount: 1 } : { price: Money.centsToYuan(full), discount: change.value / 100 });
    }
    case 'gift':
      if (change.value) return CartItem.copyWith(outOfSet(line), { isGift: true, price: 0, subtotal: 0, discount: 0, promotionName: manualGift });
      // The activity gives its gift again, under its own name.
      return { ...CartItem.copyWith(line, { isGift: false, price: retail, discount: 1, isPriceModified: false }), id: isActivityGift(line) ? newLineId() : line.id, promotionName: null };
    case 'flavor':
      return withFlavor(line, change.value);
  }
}

/** No activity makes the price any longer. A gift costs nothing, whatever its unit price. */
function byHand(line: CartItem, price: Pick<CartItem, 'price' | 'discount'> & { subtotal?: number }): CartItem {
  if (line.isGift) return CartItem.copyWith(line, { price: price.price });
  return { ...CartItem.copyWith(outOfSet(line), { ...price, isPriceModified: true }), promotionName: null };
}

const outOfSet = (line: CartItem): CartItem => (isOfSet(line) ? { ...line, isPromotionLocked: false } : line);

/** The options chosen before are no longer paid. None makes goods cost less than nothing. */
function withFlavor(line: CartItem, { spec, practice, extraPrice, itemIds, note }: FlavorResult): CartItem {
  // By a price of nothing nobody can tell what coupon goods cost without their option.
  const plain = line.isPromotionLocked && !line.isPriceModified ? Money.yuanToCents(line.product.price) : Money.yuanToCents(line.price) - Money.yuanToCents(line.flavorExtra);
  const price = Money.centsToYuan(Math.max(0, plain + Money.yuanToCents(extraPrice)));
  const wanted = { ...line, flavorExtra: extraPrice, flavorItemIds: itemIds, flavorSpec: spec, flavorPractice: practice, note: note || null };
  return CartItem.copyWith(wanted, isPrepaid(line) ? { price, subtotal: surchargeOf(wanted) } : { price });
}
