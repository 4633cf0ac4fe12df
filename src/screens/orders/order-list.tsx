/*
 * Lists the orders as cards and marks the one whose id is selected. The rows are the short
 * `ListedOrder` records; a tap passes only the id to `state.select`, which reads the whole order
 * for the detail beside the list.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { ListedOrder } from '../../services/orders/order-list';
import { Money } from '../../utils/money';
import { CardList } from '../../widgets/orders/card-list';
import { shortTime } from '../../widgets/orders/order-facts';
import { methodName, MethodSign, statusLook } from '../../widgets/orders/order-look';
import { ReceiptIcon } from '../../widgets/shell/icons';
import styles from './order-list.module.css';
import type { OrderManagementState } from './order-management-state';

export const OrderList = observer(function OrderList({ state }: { state: OrderManagementState }) {
  const empty = (
    <>
      <ReceiptIcon size={56} />
      {S('order_management.no_orders')}
    </>
  );
  // `filterNumber` goes up when the list is loaded anew for another tab, day or search, but not on
  // a plain reload. So `place` changes with the choice of what is listed and stays the same when
  // the same list is merely read again.
  return (
    <CardList rows={state.orders} empty={empty} place={state.filterNumber} color="#3b82f6" isSelected={({ id }) => id === state.selectedId} onChoose={({ id }) => void state.select(id)}>
      {card}
    </CardList>
  );
});

/** The number, the way it was paid and the amount; beside them the amount once more, how the order stands, and when it was made. */
function card({ orderNo, paymentMethod, status, refundAmount, finalAmount, createdAt }: ListedOrder) {
  const { name, color } = statusLook(status);
  const isRefunded = refundAmount > 0;
  // Compared in whole cents, so that fractions of a yuan cannot make a full refund look partial:
  // 12.34 against 12.34 is 1234 >= 1234. An order of 0 without a refund is whole by this test too,
  // which is why the tag also asks for `isRefunded`.
  const isWhole = Money.yuanToCents(refundAmount) >= Money.yuanToCents(finalAmount);
  const amount = Money.format(finalAmount);
  return (
    <div className={styles.order}>
      <b>{orderNo}</b>
      <strong>¥{amount}</strong>
      <span>
        <MethodSign method={paymentMethod} /> {methodName(paymentMethod)} {isRefunded && <i>{S('order_facts.refunded_short', { amount: Money.format(refundAmount) })}</i>}
      </span>
      <em style={{ color }}>
        {isRefunded && <i>{S(isWhole ? 'order_management.full_refund_tag' : 'order_management.partial_refund_tag')}</i>} {name}
      </em>
      <span dir="ltr">¥ {amount}</span>
      <time dir="ltr">{shortTime(createdAt)}</time>
    </div>
  );
}
