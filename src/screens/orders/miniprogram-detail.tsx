/*
 * Draws one order with its status, payment, goods and further facts, or a hint to choose one while
 * there is none. The facts are gathered first as pairs of label and value, and the drawing leaves
 * out pairs without a value. Optional facts thus need no condition of their own in the markup.
 * Names for status and payment method come from miniprogram-look, as they do on the cards of the
 * list.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { MiniprogramOrder } from '../../models/miniprogram-order';
import { Money } from '../../utils/money';
import { shortNumber } from '../../utils/real-text';
import { shortTime } from '../../widgets/orders/order-facts';
import { BagIcon } from '../../widgets/orders/order-icons';
import styles from './miniprogram-detail.module.css';
import { miniprogramMethod, miniprogramStatus } from './miniprogram-look';
import detail from './order-detail.module.css';

/**
 * The isolated left-to-right run keeps the digits of a time in order inside right-to-left text. It
 * returns an element even for null, so a time that should vanish when missing has to be checked
 * before the call.
 */
const timeOf = (time: Date | null) => <bdi dir="ltr">{shortTime(time)}</bdi>;

/** An order of the mini-program, to be read only. */
export const MiniprogramDetail = observer(function MiniprogramDetail({ order }: { order: MiniprogramOrder | null }) {
  // Comes before any field is read; from here on the order is known to be there.
  if (!order) {
    return (
      <div className={detail.nothing}>
        <BagIcon size={72} />
        {S('order_management.select_miniprogram_order')}
      </div>
    );
  }
  // Formatted once for both the header and the footer, so the two cannot differ.
  const amount = `¥${Money.format(order.payAmount)}`;
  const { memberName, memberPhone, paidAt, verifiedAt } = order;
  // Null, undefined and empty text drop out below together with their label. An order not yet paid
  // gives null for its pay time and shows no such line, while the order time is an element and is
  // shown in any case. So is the pickup code. The member needs a phone to appear; a missing name
  // becomes empty text rather than the word null.
  const facts: readonly [TextKey, ReactNode][] = [
    ['order_management.order_no', order.orderNo],
    ['order_management.pickup_code', <b key="code">{order.pickupCode}</b>],
    ['order_management.order_time', timeOf(order.createdAt)],
    ['order_management.pay_time', paidAt && timeOf(paidAt)],
    ['order_management.verify_time', verifiedAt && timeOf(verifiedAt)],
    ['order_management.verify_by', order.verifiedBy],
    ['order_management.member', memberPhone && `${memberName ?? ''} ${memberPhone}`],
    ['order_management.remark', order.buyerRemark],
  ];
  // The count beside the heading is that of the item lines, not of the pieces: one line of x3 and
  // one of x1 count as 2.
  return (
    <article className={styles.order}>
      <header>
        <BagIcon size={40} />
        <div>
          <h2>{miniprogramStatus(order.status).name}</h2>
          {S('order_management.payment_method_label')}
          {miniprogramMethod(order)}
        </div>
        <div className={styles.paid}>
          {S('order_management.payment_amount')}
          <strong>{amount}</strong>
        </div>
      </header>
      <div className={styles.body}>
        <h3>
          {S('order_management.product_info')}
          <small>{S('order_management.total_items', { count: order.items.length })}</small>
        </h3>
        {order.items.map(({ id, productName, quantity, totalAmount }) => (
          <p key={id} className={styles.item}>
            <span>{productName}</span>x{shortNumber(quantity)}
            <b>¥{Money.format(totalAmount)}</b>
          </p>
        ))}
        <h3>{S('order_management.order_info')}</h3>
        <dl>
          {facts.map(([label, value]) =>
            value ? (
              <div key={label}>
                <dt>{S(label)}</dt>
                <dd>{value}</dd>
              </div>
            ) : null,
          )}
        </dl>
      </div>
      <footer>
        {S('order_management.actual_amount')}
        <strong>{amount}</strong>
      </footer>
    </article>
  );
});
