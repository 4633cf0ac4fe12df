/*
 * Draws the cart as column names above numbered lines, or a short text when there are none. The
 * selection is not kept here but in the sale service of the till: a tap passes the id of the line
 * to selectLine, the new selectedLineId comes back with the next drawing, and the effect then
 * scrolls that line into sight.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { S } from '../../l10n/localization-service';
import type { CartItem } from '../../models/cart-item';
import { Money } from '../../utils/money';
import { realText, toThousandths } from '../../utils/real-text';
import styles from './cart-table.module.css';
import type { KeyboardTillState } from './keyboard-till-state';
import { tagOf } from './line-tag';

/**
 * The cells in Line are written out by hand in this same order, so a column added or moved here
 * has to be added or moved there too. Each name also ends a text key: "price" is looked up as
 * "keyboard.column.price".
 */
const columns = ['number', 'barcode', 'name', 'quantity', 'retail', 'price', 'subtotal'] as const;

/** The goods, one line each. */
export const CartTable = observer(function CartTable({ state, fontSize }: { state: KeyboardTillState; fontSize: number }) {
  const { sale, selectedLineId, selectLine } = state.service;
  const list = useRef<HTMLOListElement>(null);
  useEffect(() => {
    // Finds the line by the aria-current that Line sets, so that attribute cannot go without
    // breaking the scrolling. "nearest" moves nothing when the line is in sight already. An empty
    // cart has no list, and the call is skipped.
    list.current?.querySelector('[aria-current=true]')?.scrollIntoView({ block: 'nearest' });
  }, [selectedLineId, sale.lines]);
  return (
    <section className={styles.table}>
      <div className={styles.head}>
        {columns.map((column) => (
          <span key={column}>{S(`keyboard.column.${column}`)}</span>
        ))}
      </div>
      {sale.lines.length ? (
        <ol ref={list} className={styles.lines} style={{ fontSize }}>
          {sale.lines.map((line, index) => (
            <Line key={line.id} line={line} number={index + 1} isSelected={line.id === selectedLineId} isForMember={sale.member !== null} onSelect={selectLine} />
          ))}
        </ol>
      ) : (
        <p className={styles.empty}>{S('keyboard.cart_empty')}</p>
      )}
    </section>
  );
});

interface LineProps {
  line: CartItem;
  /**
   * The place in the list, from 1: when the first line goes, the second becomes number 1.
   * Selection and React keys therefore go by the id.
   */
  number: number;
  isSelected: boolean;
  isForMember: boolean;
  onSelect: (id: string) => void;
}

const Line = observer(function Line({ line, number, isSelected, isForMember, onSelect }: LineProps) {
  // A gift keeps its own price and subtotal in the line; only the last two cells show 0 for it,
  // while the retail cell still shows the price of the product.
  const { id, product, quantity, price, subtotal, isGift } = line;
  const tag = tagOf(line, isForMember);
  return (
    <li className={styles.line} aria-current={isSelected} onClick={() => onSelect(id)}>
      <span>{number}</span>
      <span>{product.barcode || '-'}</span>
      <span>
        {product.name}
        {tag && <b style={{ color: tag.color }}> {tag.text}</b>}
      </span>
      <span>{realText(toThousandths(quantity))}</span>
      <span>¥{Money.format(product.price)}</span>
      <span style={{ color: tag?.color }}>¥{Money.format(isGift ? 0 : price)}</span>
      <span data-gift={isGift || undefined}>¥{Money.format(isGift ? 0 : subtotal)}</span>
    </li>
  );
});
