/*
 * Shows one order in full, or a hint to choose one while none is in sight. The outer component
 * settles the nullable `inSight` and hands the order, its refunds and its goods to the inner one,
 * which can then take them apart in its parameters. The status and the goods are drawn at once;
 * the receipt facts and the buttons follow at a later stage.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { Order } from '../../models/order';
import { fullUnitPrice } from '../../services/orders/order-price';
import { Money } from '../../utils/money';
import { StatusCard } from '../../widgets/orders/order-card';
import { paidOrOwed } from '../../widgets/orders/order-facts';
import { OrderLines } from '../../widgets/orders/order-lines';
import { methodName, statusLook } from '../../widgets/orders/order-look';
import { useStage } from '../../widgets/kit/use-stage';
import { ReceiptIcon } from '../../widgets/shell/icons';
import { DetailActions } from './detail-actions';
import styles from './order-detail.module.css';
import type { OrderInSight, OrderManagementState } from './order-management-state';
import { ReceiptFacts } from './receipt-facts';

/** The chosen order: how it stands, its goods, its receipt, and what can be done with it. */
export const OrderDetail = observer(function OrderDetail({ state }: { state: OrderManagementState }) {
  // This asks for `inSight` and not for `selectedId`: the state sets the id first and fills
  // `inSight` only after the order, its refunds and its goods have been read. Until then the
  // former order, or this hint, stays on the screen.
  if (!state.inSight) {
    return (
      <div className={styles.nothing}>
        <ReceiptIcon size={72} />
        {S('order_management.select_order')}
      </div>
    );
  }
  return <Details state={state} inSight={state.inSight} />;
});

const Details = observer(function Details({ state, inSight: { order, refunds, products } }: { state: OrderManagementState; inSight: OrderInSight }) {
  const stage = useStage(1);
  const texts = {
    title: S('order_management.product_info'),
    count: S('order_management.total_items', { count: order.items.length }),
    gift: S('order_management.gift_tag'),
    memberPrice: S('order_management.member_price'),
  };
  return (
    <div className={styles.detail}>
      <Status order={order} />
      <div className={styles.columns}>
        <OrderLines lines={order.items} products={products} texts={texts} fullPrice={fullUnitPrice} />
        {stage > 0 && <ReceiptFacts order={order} refunds={refunds} />}
      </div>
      {stage > 0 && <DetailActions state={state} order={order} />}
    </div>
  );
});

function Status({ order }: { order: Order }) {
  const { status, paymentMethod, refundAmount } = order;
  // Worked out for every order, but used only when something came back: a `refundAmount` that is
  // missing or 0 gives `refund` as null, and neither the tag nor `isWhole` reaches the card.
  const isWhole = Order.isFullRefund(order);
  const tag = S(isWhole ? 'order_management.full_refund_tag' : 'order_management.partial_refund_tag');
  return (
    <StatusCard
      status={status}
      look={statusLook(status)}
      method={paymentMethod}
      methodText={S('order_facts.paid_by', { method: methodName(paymentMethod) })}
      due={paidOrOwed(order, 'order_management.paid_amount')}
      refund={(refundAmount ?? 0) > 0 ? { text: S('order_facts.refunded', { amount: Money.format(refundAmount!) }), tag, isWhole } : null}
    />
  );
}
