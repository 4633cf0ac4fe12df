import { CartItem, manualGift, newLineId } from '../../models/cart-item';
import { Money } from '../../utils/money';
import { isActivityGift, isOfSet } from './cart-lines';
import type { SaleAction } from './sale-actions';

/** What a cashier can do to a single line, beside removing it. */
export type LineChange = { kind: 'price' | 'quantity' | 'subtotal' | 'discount'; value: number } | { kind: 'gift'; value: boolean };

export const actionOf = ({ kind }: LineChange): SaleAction =>
  ({ price: 'changePrice', subtotal: 'changePrice', quantity: 'changeLine', discount: 'discountLine', gift: 'giveLine' } as const)[kind];

export function changeLine(line: CartItem, change: LineChange): CartItem {
  const { price: retail } = line.product;
  switch (change.kind) {
    case 'price':
      return byHand(line, { price: change.value, discount: 1 });
    case 'quantity':
      return CartItem.copyWith(line, { quantity: change.value });
    case 'subtotal':
      return byHand(line, { price: change.value / line.quantity, subtotal: change.value, discount: 1 });
    case 'discount':
      return byHand(line, { price: Money.centsToYuan(Money.yuanToCents(retail) + Money.yuanToCents(line.flavorExtra)), discount: change.value / 100 });
    case 'gift':
      if (change.value) return CartItem.copyWith(outOfSet(line), { isGift: true, price: 0, subtotal: 0, discount: 0, promotionName: manualGift });
      // The activity gives its gift again, under its own name.
      return { ...CartItem.copyWith(line, { isGift: false, price: retail, discount: 1, isPriceModified: false }), id: isActivityGift(line) ? newLineId() : line.id, promotionName: null };
  }
}

/** No activity makes the price any longer. A gift costs nothing, whatever its unit price. */
function byHand(line: CartItem, price: Pick<CartItem, 'price' | 'discount'> & { subtotal?: number }): CartItem {
  if (line.isGift) return CartItem.copyWith(line, { price: price.price });
  return { ...CartItem.copyWith(outOfSet(line), { ...price, isPriceModified: true }), promotionName: null };
}

const outOfSet = (line: CartItem): CartItem => (isOfSet(line) ? { ...line, isPromotionLocked: false } : line);
