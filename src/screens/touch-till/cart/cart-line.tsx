/*
 * Draws one cart line and hands taps on it to the editing functions. The whole line is a tap
 * target that opens the editor, and smaller targets lie inside it for the quantity, the plus and
 * minus steps and, without swiping, the removal. Each of those stops its click from rising, or the
 * outer targets would act too. The saving and its reason are worked out here from the line's own
 * prices, in whole cents, and shown only when something was saved.
 */
import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { S } from '../../../l10n/localization-service';
import { CartItem } from '../../../models/cart-item';
import { isWeighedProduct } from '../../../services/cart/add-product';
import { SaleService } from '../../../services/cart/sale-service';
import { soldUnit } from '../../../services/cart/sold-unit';
import { Money } from '../../../utils/money';
import { shortNumber } from '../../../utils/real-text';
import { shared } from '../../../utils/registry';
import { PlusIcon, TrashIcon } from '../../../widgets/shell/icons';
import styles from './cart-line.module.css';
import { editLine, stepQuantity, takeLinesOut } from '../../../widgets/cart/edit-line';
import { MinusIcon } from '../icons';
import { FittedText } from './fitted-text';
import { SwipeOut } from '../../../widgets/cart/swipe-out';

interface CartLineProps {
  line: CartItem;
  number: number;
  /**
   * Passed on as aria-current, so it marks the line for the style sheet and for screen readers
   * alike.
   */
  selected: boolean;
  /** Taken out by a swipe, where a button for it has no room. */
  swipes: boolean;
}

export const CartLine = observer(function CartLine({ line, number, selected, swipes }: CartLineProps) {
  const { product, quantity, price, subtotal, isGift, note } = line;
  const retail = CartItem.retailCents(line);
  // Both sides are in cents before they are subtracted, which keeps fractions of a cent out. A
  // retail of 1200 and a subtotal of 10.50 yuan give 1200 - 1050 = 150. A gift counts as no
  // saving, so it shows its badge and a subtotal of 0 instead of a struck-out price.
  const saved = isGift ? 0 : retail - Money.yuanToCents(subtotal);
  // Shared by the plain list item and the swiping one below, so that both open the same editor and
  // carry the same mark.
  const card = { className: styles.line, 'aria-current': selected, onClick: () => void editLine(shared(SaleService), line) };
  const step = (by: 1 | -1) => (event: MouseEvent) => {
    // The step buttons lie inside the quantity, which lies inside the line. Without this, one tap
    // on plus would also open the quantity editor and the line editor.
    event.stopPropagation();
    void stepQuantity(shared(SaleService), line, by);
  };
  const typeQuantity = (event: MouseEvent) => {
    // Keeps the line's own handler from opening a second editor without the preset field.
    event.stopPropagation();
    void editLine(shared(SaleService), line, 'quantity');
  };
  const content = (
    <>
      <div className={styles.first}>
        <span className={styles.name}>
          <span>{number}.</span> {product.name}
          {line.isWeighed && <em className={styles.weighed}> {S('cashier.edit_dialog.weigh_badge')}</em>}
          {isGift && <em className={styles.gift}> {S('cashier.gift')}</em>}
        </span>
        {!swipes && (
          <button
            type="button"
            className={styles.remove}
            title={S('common.delete')}
            onClick={(event) => {
              // The click would otherwise go on to the line and open an editor for what is just
              // being taken out.
              event.stopPropagation();
              takeLinesOut(shared(SaleService), [line]);
            }}
          >
            <TrashIcon size={22} />
          </button>
        )}
      </div>
      {saved > 0 && (
        <div className={styles.saving}>
          <span>{reasonOf(line)}</span>
          <s>¥{Money.display(retail)}</s>
          <b>-¥{Money.display(saved)}</b>
        </div>
      )}
      <div className={styles.second}>
        <FittedText className={styles.price} text={`¥${Money.format(price)}/${soldUnit(product)}`} />
        <span className={styles.quantity} onClick={typeQuantity}>
          <button type="button" aria-label="-" onClick={step(-1)}>
            <MinusIcon size={20} />
          </button>
          <FittedText className={styles.amount} text={isWeighedProduct(product) ? quantity.toFixed(3) : shortNumber(quantity)} />
          <button type="button" aria-label="+" onClick={step(1)}>
            <PlusIcon size={20} />
          </button>
        </span>
        <FittedText className={saved > 0 ? styles.reduced : styles.subtotal} text={`¥${Money.format(isGift ? 0 : subtotal)}`} />
      </div>
      {note && <div className={styles.note}>{note}</div>}
    </>
  );
  // Without swiping the content holds its own remove button; with it that button is left out and
  // onOut does the same removal.
  if (!swipes) return <li {...card}>{content}</li>;
  return (
    <SwipeOut {...card} onOut={() => takeLinesOut(shared(SaleService), [line])}>
      {content}
    </SwipeOut>
  );
});

/** Why a line costs less than the shelf says: nothing but a member's terms lowers the unit price itself. */
function reasonOf({ promotionName, isPriceModified, price, flavorExtra, product }: CartItem): string {
  // The flavor's extra charge is taken off first, so that the rest can be compared with the
  // product's own prices. A price of 9.00 with an extra of 1.00 leaves 800 cents.
  const unit = Money.yuanToCents(price) - Money.yuanToCents(flavorExtra);
  if (promotionName) return promotionName;
  // A changed price is an offer. So is a unit price that is not below the shelf price: the saving
  // must then come from the subtotal, not from the unit price.
  if (isPriceModified || unit >= Money.yuanToCents(product.price)) return S('cashier.reason_offer');
  // What is left has a lowered unit price. With 800 cents from above and a shelf price of 10.00, a
  // member price of 8.00 names the member price; one of 8.50, or null, names the member discount.
  return product.memberPrice !== null && Money.yuanToCents(product.memberPrice) === unit ? S('cashier.reason_member_price') : S('cashier.reason_member_discount');
}
