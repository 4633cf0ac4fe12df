/*
 * Draws the orders held by MiniprogramOrders as cards and hands a chosen one back to that store,
 * which keeps the selection. Rows come from its orders, loading and failure from its latest.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { MiniprogramOrder } from '../../models/miniprogram-order';
import { Money } from '../../utils/money';
import { FailureNotice } from '../../widgets/kit/notice';
import { CardList } from '../../widgets/orders/card-list';
import { shortTime } from '../../widgets/orders/order-facts';
import { BagIcon } from '../../widgets/orders/order-icons';
import { miniprogramMethod, MiniprogramSign, miniprogramStatus } from './miniprogram-look';
import type { MiniprogramOrders } from './miniprogram-orders';
import styles from './order-list.module.css';

export const MiniprogramList = observer(function MiniprogramList({ orders }: { orders: MiniprogramOrders }) {
  const { error, isLoading } = orders.latest;
  // The failure goes before the plain notice, so a load that failed is not told as a shop without
  // orders. Its retry is the store's own load.
  const empty = error ? (
    <FailureNotice error={error} retry={orders.load} />
  ) : (
    <>
      <BagIcon size={56} />
      {S('order_management.no_miniprogram_orders')}
    </>
  );
  // Loading is passed on only while there are no rows, so a reload over 100 listed orders does not
  // count as loading here. The selection is compared by id, so a card is still recognised when a
  // reload has brought a new object for the same order.
  return (
    <CardList rows={orders.orders} isLoading={isLoading && !orders.orders.length} empty={empty} color="#8b5cf6" isSelected={({ id }) => id === orders.selected?.id} onChoose={orders.select}>
      {card}
    </CardList>
  );
});

/**
 * Handed to CardList as a function, not used as a component, so it should hold no hooks. The
 * product names are joined into one line: two items named A and B read A、B.
 */
function card(order: MiniprogramOrder) {
  const { name, color } = miniprogramStatus(order.status);
  return (
    <div className={styles.order} data-kind="miniprogram">
      <b>{order.orderNo}</b>
      <strong>¥{Money.format(order.payAmount)}</strong>
      <span className={styles.coded}>
        <MiniprogramSign order={order} /> <small>{miniprogramMethod(order)}</small> <i>{S('order_facts.pickup_code', { code: order.pickupCode })}</i>
      </span>
      <em style={{ color }}>{name}</em>
      <span>{order.items.map(({ productName }) => productName).join('、')}</span>
      <time dir="ltr">{shortTime(order.createdAt)}</time>
    </div>
  );
}
