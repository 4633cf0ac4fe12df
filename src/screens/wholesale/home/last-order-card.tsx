/*
 * Draws a card for the service's last order: its number, kinds, method and amount, with buttons to
 * close it and to print the receipt. It holds no state of its own. Whether it is on screen is
 * decided by the parent through onClose, and what it shows comes from the service.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { paymentName } from '../../../models/payment-methods';
import type { SaleService } from '../../../services/cart/sale-service';
import { buyerOf } from '../../../services/orders/buyer-of';
import { printReceipt } from '../../../services/printing/after-sale';
import { Money } from '../../../utils/money';
import { IconButton } from '../../../widgets/kit/icon-button';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { lookOf } from '../../../widgets/payments/payment-look';
import { CloseIcon, PrinterIcon, ReceiptIcon } from '../../../widgets/shell/icons';
import styles from './last-order-card.module.css';

/** What the last customer has paid, or owes, until the next one's goods come. */
export const LastOrderCard = observer(function LastOrderCard({ service, onClose }: { service: SaleService; onClose: () => void }) {
  // The change is kept by the service beside the order and is not part of it, so the two have to
  // be read together.
  const { lastOrder: order, lastChange } = service;
  // The service may have no last order, and then nothing is drawn whatever the parent's flag says.
  if (!order) return null;
  const { orderNo, items, paymentMethod, finalAmount } = order;
  // Credit changes three things: the title, the label of the amount, and the change, which is left
  // out because no money was handed over.
  const isOnCredit = paymentMethod === 'credit';
  const { Icon, color } = lookOf(paymentMethod);
  // The buyer is looked up when the print button is pressed and not when the card appears, and the
  // receipt waits for that answer.
  return (
    <section className={styles.card} data-credit={isOnCredit || undefined}>
      <header>
        <ReceiptIcon size={22} />
        <h2>{S(isOnCredit ? 'wholesale.last_order_on_credit' : 'wholesale.last_order')}</h2>
        <IconButton aria-label={S('common.close')} onClick={onClose}>
          <CloseIcon size={24} />
        </IconButton>
      </header>
      <p>
        <bdi dir="ltr">{orderNo}</bdi>
        <span>{S('wholesale.kinds', { count: items.length })}</span>
      </p>
      <p>
        <span style={{ color }}>
          <Icon size={22} />
        </span>
        {S('wholesale.paid_by', { method: paymentName(paymentMethod) })}
      </p>
      <div className={styles.amounts}>
        <div>
          {S(isOnCredit ? 'common.on_credit' : 'wholesale.received')}
          <b>¥{Money.format(finalAmount)}</b>
        </div>
        {!isOnCredit && (
          <div data-change>
            {S('checkout.change_label')}
            <b>¥{Money.display(lastChange)}</b>
          </div>
        )}
      </div>
      <footer>
        <TouchButton kind="softDanger" onClick={onClose}>
          {S('common.close')}
        </TouchButton>
        <TouchButton kind="primary" icon={<PrinterIcon size={20} />} onClick={async () => printReceipt(order, await buyerOf(order))}>
          {S('cashier.last_order.print_receipt')}
        </TouchButton>
      </footer>
    </section>
  );
});
