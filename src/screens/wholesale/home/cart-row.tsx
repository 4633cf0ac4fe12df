/*
 * Draws one line of the cart with its number, name, price for one unit, quantity and amount. It
 * keeps no state: a tap hands the line to editLine and a swipe to takeLinesOut, and both work on
 * the service.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { CartItem } from '../../../models/cart-item';
import type { SaleService } from '../../../services/cart/sale-service';
import { soldUnit } from '../../../services/cart/sold-unit';
import { Money } from '../../../utils/money';
import { shortNumber } from '../../../utils/real-text';
import { editLine, takeLinesOut } from '../../../widgets/cart/edit-line';
import { SwipeOut } from '../../../widgets/cart/swipe-out';
import styles from './cart-row.module.css';

/** A weight keeps one decimal, and as many more as it needs. Half a box is one too. */
const quantityText = ({ isWeighed, quantity }: CartItem): string => (isWeighed ? quantity.toFixed(3).replace(/0{1,2}$/, '') : shortNumber(quantity));

interface CartRowProps {
  service: SaleService;
  line: CartItem;
  /**
   * The place in the cart counted from 1, not an id; it shifts when an earlier line goes.
   */
  number: number;
  isSelected: boolean;
}

/** A tap changes it, a swipe takes it out. */
export const CartRow = observer(function CartRow({ service, line, number, isSelected }: CartRowProps) {
  // The unit price has the discount in it already, being the subtotal of a quantity of 1. A gift
  // keeps that price but amounts to 0. A weight of 2 becomes 2.000 and then 2.0, while 1.25
  // becomes 1.25.
  const { product, price, discount, subtotal, isGift } = line;
  return (
    <SwipeOut className={styles.row} data-gift={isGift || undefined} aria-current={isSelected} onClick={() => void editLine(service, line)} onOut={() => takeLinesOut(service, [line])}>
      <span className={styles.number}>{number}</span>
      <span className={styles.name} data-goods-name>
        {isGift && <em>{S('cashier.gift')}</em>}
        {product.name}
      </span>
      <span className={styles.price}>{`¥${Money.format(CartItem.subtotalOf(price, 1, discount))}/${soldUnit(product)}`}</span>
      <span className={styles.quantity}>{`×${quantityText(line)}`}</span>
      <b className={styles.amount}>{`¥${Money.format(isGift ? 0 : subtotal)}`}</b>
    </SwipeOut>
  );
});
