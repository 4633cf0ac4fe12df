import { CartItem, manualGift } from '../../models/cart-item';
import { Money } from '../../utils/money';
import type { SaleAction } from './sale-actions';

/** What a cashier can do to a single line, beside removing it. */
export type LineChange = { kind: 'price' | 'quantity' | 'subtotal' | 'discount'; value: number } | { kind: 'gift'; value: boolean };

export const actionOf = ({ kind }: LineChange): SaleAction =>
  ({ price: 'changePrice', subtotal: 'changePrice', quantity: 'changeLine', discount: 'discountLine', gift: 'giveLine' } as const)[kind];

export function changeLine(line: CartItem, change: LineChange): CartItem {
  const { price: retail } = line.product;
  switch (change.kind) {
    case 'price':
      return CartItem.copyWith(line, { price: change.value, discount: 1, isPriceModified: true });
    case 'quantity':
      return CartItem.copyWith(line, { quantity: change.value });
    case 'subtotal':
      return CartItem.copyWith(line, { price: change.value / line.quantity, subtotal: change.value, discount: 1, isPriceModified: true });
    case 'discount':
      return CartItem.copyWith(line, { price: retail, discount: change.value / 100, isPriceModified: true });
    case 'gift':
      if (change.value) return CartItem.copyWith(line, { isGift: true, price: 0, subtotal: 0, discount: 0, promotionName: manualGift });
      return { ...CartItem.copyWith(line, { isGift: false, price: retail, discount: 1, subtotal: Money.centsToYuan(Money.subtotalCents(Money.yuanToCents(retail), line.quantity)) }), promotionName: null };
  }
}
