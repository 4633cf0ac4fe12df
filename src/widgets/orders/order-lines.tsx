/*
 * Draws the lines of an order as a list with picture, name, tag, price and what was paid. The
 * caller's `fullPrice` gives the unit price before reductions, and `savingOf` turns it into the
 * crossed-out price and the saving. Products are looked up for their pictures alone; name, price
 * and unit come from the order line. The wording arrives in `texts`, so nothing is translated
 * here.
 */
import type { OrderItem } from '../../models/order';
import type { SoldProduct } from '../../services/orders/sold-products';
import { Money } from '../../utils/money';
import { shortNumber } from '../../utils/real-text';
import { SmartImage } from '../pictures/smart-image';
import { BoxIcon } from '../shell/icons';
import { savingOf } from './order-facts';
import { BagIcon, GiftIcon } from './order-icons';
import styles from './order-lines.module.css';

interface OrderLinesProps {
  lines: readonly OrderItem[];
  products: ReadonlyMap<number, SoldProduct>;
  texts: { title: string; count: string; gift: string; memberPrice: string };
  /** What a unit cost before anything was taken off it, in yuan. */
  fullPrice: (line: OrderItem) => number;
  /** Shows the unit price beside a saving too, and leaves out what was only noted for the kitchen or the customer. */
  isBrief?: boolean;
}

/** What was sold, as it was sold: refunds change nothing here. */
export function OrderLines({ lines, products, texts, fullPrice, isBrief = false }: OrderLinesProps) {
  return (
    <section className={styles.lines}>
      <header>
        <BagIcon size={20} />
        {texts.title}
        <small>{texts.count}</small>
      </header>
      {/* Another order is read from its beginning. */}
      <ul key={lines[0]?.id}>
        {lines.map((line) => {
          // A line shows at most one tag: gift comes before promotion, and promotion before member
          // price.
          const { isGift, isMemberPrice, promotionName, quantity, unit } = line;
          // Both are cents and go through `Money.display`, whereas `price` and `subtotal` are yuan
          // and go through `Money.format`.
          const { full, saved } = savingOf(line, fullPrice(line));
          const remarks = isBrief ? '' : line.remarks?.trim();
          // A single cent is no saving, since rounding alone can cause it: 2.5 kg at 4.00 make
          // 1000 cents, and a subtotal of 9.99 leaves 1.
          const isSaving = saved > 1;
          return (
            <li key={line.id}>
              <SmartImage image={products.get(line.productId)?.image} width={48} height={48} radius={8} errorView={<DefaultPicture isGift={isGift} />} />
              <div className={styles.what}>
                <b>
                  <span>{line.productName}</span>
                  {isGift && <i data-tag="gift">{texts.gift}</i>}
                </b>
                {remarks && <small className={styles.remarks}>{remarks}</small>}
                <p>
                  {!isGift && promotionName && <i data-tag="promotion">{promotionName}</i>}
                  {!isGift && !promotionName && isMemberPrice && <i data-tag="member">{texts.memberPrice}</i>}
                  {isSaving && (
                    <>
                      <s>¥{Money.display(full)}</s>
                      <em>-¥{Money.display(saved)}</em>
                    </>
                  )}
                  {(isBrief || !isSaving) && (
                    <span>
                      <span className={styles.price}>¥{Money.format(line.price)}</span> x{shortNumber(quantity)}
                      {!isBrief && unit}
                    </span>
                  )}
                </p>
              </div>
              <strong data-gift={isGift || undefined}>¥{Money.format(isGift ? 0 : line.subtotal)}</strong>
            </li>
          );
        })}
      </ul>
    </section>
  );
}

/**
 * Handed to `SmartImage` as its error view. `isGift || undefined` leaves the attribute out for
 * other goods, as React would write false as the text "false".
 */
const DefaultPicture = ({ isGift }: { isGift: boolean }) => (
  <span className={styles.picture} data-gift={isGift || undefined}>
    {isGift ? <GiftIcon size={24} /> : <BoxIcon size={24} />}
  </span>
);
