/*
 * Lays out an order's receipt as labelled figures: number, time and cashier, then payment, price
 * and discounts, then member and refunds, and last the amount paid or owed. The figures come from
 * helpers such as `priceOf`, `partsOf` and `paidOrOwed`, and the components here mostly format
 * what those answer. Parts that do not apply are left out, so an order without a member, change or
 * refunds gives a shorter card.
 */
import dayjs from 'dayjs';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Order } from '../../models/order';
import { paymentName } from '../../models/payment-methods';
import type { Refund } from '../../models/refund';
import { type Discount, priceOf } from '../../services/orders/order-price';
import { Money } from '../../utils/money';
import { DiscountFigures } from '../../widgets/orders/discount-figures';
import { ReceiptCard } from '../../widgets/orders/order-card';
import { paidOrOwed, partsOf, serviceFacts } from '../../widgets/orders/order-facts';
import { Figure, FigureBox, PriceChange } from '../../widgets/orders/order-figures';
import { methodName, MethodSign } from '../../widgets/orders/order-look';
import { refundTime } from '../../widgets/orders/refunds/refund-look';
import { UndoIcon, UserIcon } from '../../widgets/shell/icons';

/**
 * The `Record` over all kinds makes the type check fail when a kind of discount is added without a
 * name. It holds the keys of texts and not the texts, so nothing is translated while the module
 * loads.
 */
const discountNames: Readonly<Record<Discount['kind'], TextKey>> = {
  member: 'order_management.member_price',
  activity: 'order_management.marketing_activity',
  coupon: 'order_management.coupon',
  gift: 'order_management.gift',
  points: 'order_management.points_deduct',
  manual: 'order_management.manual_discount',
  price: 'order_management.order_price_change',
  rounding: 'order_management.rounding',
  total: 'order_management.discount_total',
};

/** What the receipt of an order says beside its goods, and what came back of it since. */
export function ReceiptFacts({ order, refunds }: { order: Order; refunds: readonly Refund[] }) {
  const { createdAt, changeAmount } = order;
  const price = priceOf(order);
  // One answer gives the label, the amount and whether it is owed, so the look of the last box and
  // its words cannot disagree.
  const due = paidOrOwed(order, 'order_management.actual_amount');
  // A missing time or cashier shows as '-'. The time is isolated as left-to-right, so that its
  // digits keep their order in a right-to-left language. The payment label loses its full-width
  // colon here, wherever its text has one.
  return (
    <ReceiptCard title={S('order_management.receipt_info')}>
      <Figure label={S('order_management.order_no')}>{order.orderNo}</Figure>
      <Figure label={S('order_management.order_time')}><bdi dir="ltr">{createdAt ? dayjs(createdAt).format('YYYY-MM-DD HH:mm:ss') : '-'}</bdi></Figure>
      <Figure label={S('order_management.cashier')}>{inOwnWords(order.employeeName ?? '-')}</Figure>
      {serviceFacts(order).map(([label, value]) => (
        <Figure key={label} label={label}>
          {value}
        </Figure>
      ))}
      <hr />
      <Figure label={S('order_management.payment_method_label').replaceAll('：', '')}>{methodName(order.paymentMethod)}</Figure>
      {partsOf(order).map(([part, amount]) => (
        <Figure key={part} kind="part" icon={<MethodSign method={part} size={16} />} label={paymentName(part)}>
          ¥{Money.format(amount)}
        </Figure>
      ))}
      <Figure label={<>{S('order_management.original_price')} <PriceChange by={order.priceAdjustment} /></>}>¥{Money.format(price.full)}</Figure>
      <DiscountFigures price={price} names={discountNames} sumName="order_management.discount_sum" />
      {changeAmount > 0 && (
        <Figure label={S('order_management.change')} color="var(--warning)">
          ¥{Money.format(changeAmount)}
        </Figure>
      )}
      {order.memberId !== null && <MemberFacts order={order} />}
      <RefundSummary refunds={refunds} />
      <FigureBox kind={due.isOwed ? 'owed' : 'paid'}>
        <Figure label={due.label}>{due.amount}</Figure>
      </FigureBox>
    </ReceiptCard>
  );
}

/**
 * Each figure needs something to show: an empty or missing text, and an amount that is null or 0,
 * leave it out. The `!` marks rest on the `> 0` tests before them, which the type check does not
 * carry over through `??`.
 */
function MemberFacts({ order: { memberPhone, memberName, pointsEarned, pointsUsed, memberCardAmount } }: { order: Order }) {
  // Whole points are shown without decimals and others with two: 12 stays 12, and 12.5 becomes
  // 12.50.
  const points = (amount: number): string => (Number.isInteger(amount) ? String(amount) : amount.toFixed(2));
  return (
    <FigureBox kind="member" title={<><UserIcon size={18} />{S('order_management.member_info')}</>}>
      {memberPhone && <Figure label={S('order_management.phone')}>{memberPhone}</Figure>}
      {memberName && <Figure label={S('order_management.name')}>{memberName}</Figure>}
      {(pointsEarned ?? 0) > 0 && <Figure label={S('order_management.points_earned')}>+{points(pointsEarned!)}</Figure>}
      {(pointsUsed ?? 0) > 0 && <Figure label={S('order_management.points_used')}>-{pointsUsed}</Figure>}
      {(memberCardAmount ?? 0) > 0 && <Figure label={S('order_management.member_card_pay')}>¥{Money.format(memberCardAmount!)}</Figure>}
    </FigureBox>
  );
}

/** The newest three; one whose money is still under way is told apart. */
function RefundSummary({ refunds }: { refunds: readonly Refund[] }) {
  const completed = refunds.filter(({ status }) => status === 'completed');
  // Only the first pending refund gets a line, and it enters neither the count in the title nor
  // the total. Refunds of any further status do not appear.
  const pending = refunds.find(({ status }) => status === 'pending');
  if (!completed.length && !pending) return null;
  // The refunds come newest first, so the slice takes the latest three, while the count and the
  // total cover all completed ones: five refunds of 1.00 give three lines above a total of 5.00.
  // The sum is made in cents, because 0.1 + 0.2 in yuan is not exactly 0.3, whereas 10 + 20 is 30.
  // `Money.display` takes those cents; `Money.format` takes yuan.
  return (
    <FigureBox kind="refund" title={<><UndoIcon size={18} />{S('order_facts.refunds', { count: completed.length })}</>}>
      {pending && (
        <Figure kind="part" label={S('order_management.refund_open')}>
          ¥{Money.format(pending.amount)}
        </Figure>
      )}
      {completed.slice(0, 3).map(({ id, createdAt, amount }) => (
        <Figure key={id} kind="part" label={<bdi dir="ltr">{refundTime(createdAt)}</bdi>}>
          -¥{Money.format(amount)}
        </Figure>
      ))}
      {completed.length > 0 && (
        <>
          <hr />
          <Figure label={S('order_management.total_refund')}>-¥{Money.display(completed.reduce((cents, { amount }) => cents + Money.yuanToCents(amount), 0))}</Figure>
        </>
      )}
    </FigureBox>
  );
}
