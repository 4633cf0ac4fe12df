/*
 * Draws the sale in progress, from the search text down to the checkout. What belongs to the
 * screen, such as the scanned text and the card of the last order, comes in through `state`, while
 * the sale itself is read from the shared SaleService. A press on plus or minus goes through
 * service.change, which is given a function that makes the next sale from the present one. Lines
 * then draws the new list, and memo skips each line whose props stayed the same.
 */
import { observer } from 'mobx-react-lite';
import { memo, useEffect, useRef } from 'react';
import { S } from '../../l10n/localization-service';
import { CartItem } from '../../models/cart-item';
import { isWeighedProduct } from '../../services/cart/add-product';
import { changeQuantity } from '../../services/cart/cart-lines';
import { SaleService } from '../../services/cart/sale-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { attemptChange } from '../../widgets/cart/attempt-change';
import { CloseIcon } from '../../widgets/shell/icons';
import styles from './cart-panel.module.css';
import { CartActions } from './cart-actions';
import { CheckoutSection } from './checkout-section';
import { editLine, takeLineOut } from './edit-line';
import { MinusIcon, PlusIcon, SearchIcon, TrashIcon } from './icons';
import { LastOrderCard } from './last-order-card';
import { MemberRow } from './member-row';
import { PaidRow } from './paid-row';
import type { TouchTillState } from './touch-till-state';

/** The sale in progress: lines, member and what is due. */
export const CartPanel = observer(function CartPanel({ state }: { state: TouchTillState }) {
  // Of the observable state this frame reads only isLastOrderShown; the parts read the rest for
  // themselves, so a change to a line need not redraw the whole panel.
  return (
    <section className={styles.panel}>
      <div className={styles.header}>
        <span>{S('cashier.cart_header_name')}</span>
        <span>{S('common.quantity')}</span>
        <span>{S('common.subtotal')}</span>
      </div>
      <SearchField state={state} />
      <div className={styles.list}>
        <Lines />
        {state.isLastOrderShown && <LastOrderCard onClose={() => state.showLastOrder(false)} />}
      </div>
      <CartActions />
      <MemberRow />
      <PaidRow />
      <CheckoutSection />
    </section>
  );
});

/** Shows what was typed or scanned; the keys reach the till whatever is focused. */
const SearchField = observer(function SearchField({ state: { scan } }: { state: TouchTillState }) {
  // A plain span and not an input, so it takes no focus. It shows the hint while scan.text is
  // empty, and the clear button exists only when there is something to clear.
  return (
    <div className={styles.search}>
      <SearchIcon size={22} />
      <span className={scan.text ? styles.typed : styles.hint}>{scan.text || S('cashier.search_placeholder')}</span>
      {scan.text && (
        <button type="button" aria-label={S('common.clear')} onClick={() => scan.clear()}>
          <CloseIcon size={20} />
        </button>
      )}
    </div>
  );
});

const Lines = observer(function Lines() {
  const { sale, selectedLineId } = shared(SaleService);
  const view = useRef<HTMLOListElement>(null);
  // Runs after drawing, when the selected line is in the page and can be found by its
  // aria-current. It depends on the lines as well, since a line added or removed can move the
  // selected one out of sight. 'nearest' scrolls no further than needed, and not at all if the
  // line is in full view. With an empty cart there is no list, and `?.` ends it there.
  useEffect(() => {
    view.current?.querySelector('[aria-current=true]')?.scrollIntoView({ block: 'nearest' });
  }, [selectedLineId, sale.lines]);
  // Has to stay below the hooks: returning before useEffect would change the number of hooks
  // between an empty and a filled cart, which React does not allow.
  if (!sale.lines.length) return <p className={styles.empty}>{S('cashier.cart_empty_hint')}</p>;
  // Keyed by the line's id and not by its place, so a row stays with its line when one above it is
  // taken out.
  return (
    <ol ref={view} className={styles.lines}>
      {sale.lines.map((line, index) => (
        <Line key={line.id} line={line} number={index + 1} selected={line.id === selectedLineId} />
      ))}
    </ol>
  );
});

interface LineProps {
  line: CartItem;
  /**
   * The place in the list, counted from 1; it changes when a line above is removed.
   */
  number: number;
  selected: boolean;
}

/**
 * Redraws when one of its props is another value, and is no observer. A change to a line must
 * therefore arrive as a new object; one made inside the old object would not show.
 */
const Line = memo(function Line({ line, number, selected }: LineProps) {
  const { id, product, quantity, price, subtotal, isGift, isPriceModified, promotionName, note } = line;
  const retail = CartItem.retailCents(line);
  // In cents: a retail price of 1000 and a subtotal of 8.5 yuan give 1000 - 850 = 150 saved. A
  // gift counts as 0 and so gets no saving row, and neither does a line that costs more than
  // retail, where the result is negative.
  const saved = isGift ? 0 : retail - Money.yuanToCents(subtotal);
  const service = shared(SaleService);
  // `next` is the quantity wanted, not a step: plus on 2 asks for 3, and minus on 1 asks for 0,
  // which is passed to changeQuantity as it is. The line is looked up by id in the sale as it
  // stands when the change is made, and the sale is copied, not altered in place.
  const setQuantity = (next: number) => attemptChange(() => service.change('changeLine', (sale) => ({ ...sale, lines: changeQuantity(sale.lines, id, next) })));
  // A click anywhere on the line opens its editor, so the controls inside have to stop theirs from
  // rising; the quantity box does so for the number between its buttons too. A saving is named
  // after the promotion if there is one, otherwise by whether the price was changed by hand. A
  // weighed product shows three decimals, 0.5 as 0.500, and others lose their fraction.
  return (
    <li className={styles.line} aria-current={selected} onClick={() => void editLine(line)}>
      <div className={styles.first}>
        <span className={styles.name}>
          <b>{number}.</b> {product.name}
          {line.isWeighed && <em className={styles.weighed}> {S('cashier.edit_dialog.weigh_badge')}</em>}
          {isGift && <em className={styles.gift}> {S('cashier.gift')}</em>}
        </span>
        <button
          type="button"
          className={styles.remove}
          title={S('common.delete')}
          onClick={(event) => {
            // Otherwise the click would reach the list item as well and open the editor for the
            // line being taken out.
            event.stopPropagation();
            takeLineOut(line);
          }}
        >
          <TrashIcon size={22} />
        </button>
      </div>
      {saved > 0 && (
        <div className={styles.saving}>
          <span>{promotionName ?? (isPriceModified ? '优惠' : '会员价')}</span>
          <s>￥{Money.display(retail)}</s>
          <b>-￥{Money.display(saved)}</b>
        </div>
      )}
      <div className={styles.second}>
        <span className={styles.price}>
          ￥{Money.format(price)}/{product.unit ?? '个'}
        </span>
        <span className={styles.quantity} onClick={(event) => event.stopPropagation()}>
          <button type="button" aria-label="-" onClick={() => setQuantity(quantity - 1)}>
            <MinusIcon size={20} />
          </button>
          <b>{isWeighedProduct(product) ? quantity.toFixed(3) : Math.trunc(quantity)}</b>
          <button type="button" aria-label="+" onClick={() => setQuantity(quantity + 1)}>
            <PlusIcon size={20} />
          </button>
        </span>
        <span className={saved > 0 ? styles.reduced : styles.subtotal}>￥{Money.format(isGift ? 0 : subtotal)}</span>
      </div>
      {note && <div className={styles.note}>{note}</div>}
    </li>
  );
});
