/*
 * Shows the order that was just paid, with its number, cashier, amount received and change, so
 * that the change can be handed out and a receipt printed. The order and the change come from the
 * shared sale service, and whether the card is mounted is decided by the parent. Closing only
 * calls back to that parent; nothing in the order is altered here.
 */
import { observer } from 'mobx-react-lite';
import { inOwnWords } from '../../../l10n/known-phrases';
import { S } from '../../../l10n/localization-service';
import { SaleService } from '../../../services/cart/sale-service';
import { buyerOf } from '../../../services/orders/buyer-of';
import { printReceipt } from '../../../services/printing/after-sale';
import { Responsive, ScreenSize } from '../../../theme/responsive';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { CloseIcon, PrinterIcon, ReceiptIcon } from '../../../widgets/shell/icons';
import styles from './last-order-card.module.css';

/** Below this the buttons under the list would cover what there is to hand out; on narrow screens the top bar can take a second row. */
const lowScreen = (width: number): number => (width < 1200 ? 800 : 650);

/** What the customer who just paid gets back, until the next one's goods come. */
export const LastOrderCard = observer(function LastOrderCard({ onClose }: { onClose: () => void }) {
  const { lastOrder: order, lastChange } = shared(SaleService);
  // Being asked to show is not enough: while the service holds no last order, the card draws
  // nothing.
  if (!order) return null;
  const { width, height } = shared(ScreenSize);
  // Any arrangement but 'row' counts as low. In a row the width picks the limit: 1024 by 768 is
  // low, since 768 is under 800, but 1280 by 720 is not, since its limit is 650.
  const isLow = Responsive.arrangement !== 'row' || height < lowScreen(width);
  // The two amounts differ in unit: finalAmount is in yuan and goes through Money.format, while
  // lastChange is in cents and goes through Money.display. The products figure counts the order's
  // entries, not their quantities. Printing waits for buyerOf, because the receipt takes the buyer
  // as well.
  return (
    <section className={styles.card} data-low={isLow || undefined}>
      <h2>
        <ReceiptIcon size={22} />
        {S('cashier.last_order.title')}
      </h2>
      <dl>
        <dt>{S('cashier.last_order.order_no')}</dt>
        <dd>{order.orderNo}</dd>
        <dt>{S('cashier.last_order.products')}</dt>
        <dd>{order.items.length}</dd>
        <dt>{S('cashier.last_order.cashier')}</dt>
        <dd>{inOwnWords(order.employeeName ?? S('cashier.last_order.unknown'))}</dd>
        <dt>{S('cashier.last_order.guide')}</dt>
        <dd>{S('cashier.last_order.none')}</dd>
      </dl>
      <div className={styles.amounts}>
        <p>
          {S('cashier.last_order.actual_received')}
          <b className={styles.received}>{Money.format(order.finalAmount)}</b>
        </p>
        <p>
          {S('cashier.last_order.change')}
          <b className={styles.change}>{Money.display(lastChange)}</b>
        </p>
      </div>
      <footer>
        <button type="button" onClick={onClose}>
          <CloseIcon size={20} />
          {S('cashier.last_order.close')}
        </button>
        <button type="button" className={styles.print} onClick={() => void buyerOf(order).then((buyer) => printReceipt(order, buyer))}>
          <PrinterIcon size={20} />
          {S('cashier.last_order.print_receipt')}
        </button>
      </footer>
    </section>
  );
});
