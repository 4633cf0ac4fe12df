/*
 * Shows one stored order in a dialog without changing it. OrderDetails hands the number to load(),
 * which gathers the order, its products and its video clip into one result, so the dialog goes
 * from the wheel to the full content or to an error in a single step. The left column holds the
 * status and the goods, the right one the receipt. Both sides draw on the same small helpers for
 * the payment method, the refund and the amount due.
 */
import dayjs from 'dayjs';
import { useEffect, useState } from 'react';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { Order } from '../../models/order';
import { paymentName } from '../../models/payment-methods';
import type { VideoClip } from '../../models/video-clip';
import { VideoRecorderService } from '../../services/cameras/video-recorder-service';
import { type Discount, fullUnitPrice, priceOf } from '../../services/orders/order-price';
import { getOrderByNo } from '../../services/orders/order-queries';
import { type SoldProduct, soldProducts } from '../../services/orders/sold-products';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { PlayIcon, ReceiptIcon, UserIcon } from '../shell/icons';
import { ask } from '../shell/layers/navigator';
import { DiscountFigures } from './discount-figures';
import { ReceiptCard, StatusCard } from './order-card';
import styles from './order-detail-dialog.module.css';
import { paidOrOwed, partName, partsOf, serviceFacts } from './order-facts';
import { Figure, FigureBox } from './order-figures';
import { OrderLines } from './order-lines';
import { showVideoInfo } from './video-info-dialog';

/**
 * Empty at first, which shows the wheel. Later it holds either an error or an order with its
 * products and clip.
 */
interface Loaded {
  order?: Order;
  products?: ReadonlyMap<number, SoldProduct>;
  /**
   * null both where no clip was found and where the search for it failed; the receipt then has no
   * video button.
   */
  clip?: VideoClip | null;
  error?: string;
}

/** An order of the books, to be read only, wherever its number stands. */
export const OrderDetailDialog = {
  // The name is given explicitly, as the component itself is called OrderDetails.
  show: (orderNo: string): Promise<void> => ask(OrderDetails, { orderNo }, { name: 'OrderDetailDialog' }),
};

function OrderDetails({ orderNo }: { orderNo: string }) {
  const [{ order, products, clip, error }, setLoaded] = useState<Loaded>({});
  useEffect(() => {
    // An error comes in two ways: load() resolves with one when there is no such order, and
    // rejects when reading fails. Either result replaces the whole state, so an error doesn't
    // stand beside an order.
    load(orderNo).then(setLoaded, (error: unknown) => setLoaded({ error: `${S('order_detail.load_failed')}: ${errorText(error)}` }));
  }, [orderNo]);
  return (
    <DialogFrame title={`${S('order_detail.title')} - ${order?.orderNo ?? ''}`} icon={<ReceiptIcon size={26} />} width={1080} height={740}>
      {order && products ? (
        <div className={styles.columns}>
          <div className={styles.goods}>
            <Status order={order} />
            <Goods order={order} products={products} />
          </div>
          <Receipt order={order} clip={clip ?? null} />
        </div>
      ) : (
        <div className={styles.notice}>{error ?? <Wheel size={40} />}</div>
      )}
    </DialogFrame>
  );
}

async function load(orderNo: string): Promise<Loaded> {
  // An empty number isn't looked up at all and is treated like an order that doesn't exist.
  const order = orderNo ? await getOrderByNo(orderNo) : null;
  if (!order) return { error: S('order_detail.order_not_exist') };
  // Started before the products are awaited, so that both run side by side. The catch is attached
  // at once: a failed search for the clip must not hide the order, nor surface as an unhandled
  // rejection while the products are still on their way.
  const clip = shared(VideoRecorderService).getClipByOrderNo(order.orderNo).catch((error: unknown) => {
    debugLog(`⚠️ [录像查询] ${errorText(error)}`);
    return null;
  });
  // The products have no such catch. If they can't be read, load() rejects and the dialog shows
  // the error instead of the order.
  return { order, products: await soldProducts(order.items), clip: await clip };
}

/**
 * Keyed by plain strings, because an order may carry a status that isn't listed. Status then falls
 * back to the text for an unknown one, in grey.
 */
const statuses: Readonly<Record<string, [TextKey, string]>> = {
  paid: ['order_detail.status_paid', '#3B82F6'],
  refunded: ['order_detail.status_refunded', '#EF4444'],
  pending: ['order_detail.status_pending', '#F59E0B'],
  sorting_pending: ['sorting.waiting', '#F59E0B'],
  sorting_completed: ['sorting.picked', '#3B82F6'],
};

/**
 * "card" and "scan" share one text on purpose of this table, so the two read alike in the dialog.
 * `as const` keeps the values as literal keys instead of widening them to string.
 */
const ownNames = { wechat: 'order_detail.pay_wechat', card: 'order_detail.pay_unionpay', scan: 'order_detail.pay_unionpay', mixed: 'order_detail.pay_mixed' } as const;

const methodText = (method: string): string => paymentName(method, ownNames);

/**
 * Serves the status card and the refund box alike, so both call a refund full or partial by the
 * same test.
 */
const refundTag = (order: Order): string => S(Order.isFullRefund(order) ? 'order_detail.full_refund' : 'order_detail.partial_refund');

function Status({ order }: { order: Order }) {
  const { status, paymentMethod, refundAmount } = order;
  const [name, color] = statuses[status] ?? ['order_detail.status_unknown', '#6B7280'];
  // A missing amount counts as 0, and 0 means that there was no refund. The `refundAmount!` behind
  // the test relies on that.
  const refund = (refundAmount ?? 0) > 0 ? { text: `${S('order_detail.refunded')} ¥${Money.format(refundAmount!)}`, tag: refundTag(order), isWhole: Order.isFullRefund(order) } : null;
  return <StatusCard status={status} look={{ name: S(name), color }} method={paymentMethod} methodText={`${S('order_detail.payment_method')}：${methodText(paymentMethod)}`} due={paidOrOwed(order, 'order_detail.paid_amount')} refund={refund} />;
}

function Goods({ order: { items }, products }: { order: Order; products: ReadonlyMap<number, SoldProduct> }) {
  const texts = { title: S('order_detail.product_info'), count: S('order_detail.total_items', { count: items.length }), gift: S('order_detail.gift_tag'), memberPrice: S('order_detail.member_price_tag') };
  // The product's retail price stands in only where the line has no original price of its own.
  // With originalPrice null and a retailPrice of 12, 12 is shown; with an originalPrice of 10, the
  // left side is false and fullUnitPrice decides. It also decides where the product is missing or
  // its retail price is 0.
  return <OrderLines lines={items} products={products} texts={texts} fullPrice={(line) => (line.originalPrice === null && products.get(line.productId)?.retailPrice) || fullUnitPrice(line)} isBrief />;
}

/**
 * Passed to DiscountFigures as its wording. Each kind of discount needs an entry, or this won't
 * compile.
 */
const discountNames: Readonly<Record<Discount['kind'], TextKey>> = {
  member: 'order_detail.discount_member_price',
  activity: 'order_detail.discount_activity',
  coupon: 'order_detail.discount_coupon',
  gift: 'order_detail.discount_gift',
  points: 'order_detail.discount_points',
  manual: 'order_detail.discount_manual',
  price: 'order_detail.discount_price_change',
  rounding: 'order_detail.discount_rounding',
  total: 'order_detail.discount_total',
};

function Receipt({ order, clip }: { order: Order; clip: VideoClip | null }) {
  const { createdAt, refundAmount, refundReason, memberName, memberPhone, paymentMethod } = order;
  // The original price and the discounts below it come from this one result, so they belong to the
  // same reckoning.
  const price = priceOf(order);
  // The same helper as in Status, but with another label, so the amount can bear a different name
  // here. Its isOwed picks the look of the last box.
  const due = paidOrOwed(order, 'order_detail.actual_amount');
  // The boxes for a refund, a member and a video appear only where the order has them. memberId
  // alone decides on the member's box, so it stands even when name and phone are both missing. The
  // time is fixed to left-to-right, which keeps its parts in order within right-to-left text.
  return (
    <ReceiptCard title={S('order_detail.receipt_info')}>
      <Figure label={S('order_detail.order_no')}>{order.orderNo}</Figure>
      <Figure label={S('order_detail.order_time')}><bdi dir="ltr">{createdAt ? dayjs(createdAt).format('YYYY-MM-DD HH:mm') : '-'}</bdi></Figure>
      <Figure label={S('order_detail.cashier')}>{inOwnWords(order.employeeName ?? '-')}</Figure>
      {serviceFacts(order).map(([label, value]) => (
        <Figure key={label} label={label}>
          {value}
        </Figure>
      ))}
      <hr />
      <Figure label={S('order_detail.payment_method')}>{methodText(paymentMethod)}</Figure>
      {partsOf(order).map(([part, amount]) => (
        <Figure key={part} kind="part" label={partName(part)}>
          ¥{Money.format(amount)}
        </Figure>
      ))}
      <Figure label={S('order_detail.original_price')}>¥{Money.format(price.full)}</Figure>
      <DiscountFigures price={price} names={discountNames} sumName="order_detail.discount_sum" />
      <Figure label={S('order_detail.change')}>¥{Money.format(order.changeAmount)}</Figure>
      {(refundAmount ?? 0) > 0 && (
        <FigureBox kind="returned" title={refundTag(order)}>
          <Figure label={S('order_detail.refund_amount')}>¥{Money.format(refundAmount!)}</Figure>
          {refundReason && <Figure label={S('order_detail.refund_reason')}>{refundReason}</Figure>}
        </FigureBox>
      )}
      {order.memberId !== null && (
        <FigureBox kind="member" title={<><UserIcon size={18} />{S('order_detail.member_info')}</>}>
          {memberName && <Figure label={S('order_detail.member_name')}>{memberName}</Figure>}
          {memberPhone && <Figure label={S('order_detail.member_phone')}>{memberPhone}</Figure>}
        </FigureBox>
      )}
      <FigureBox kind={due.isOwed ? 'owed' : 'paid'}>
        <Figure label={due.label}>{due.amount}</Figure>
      </FigureBox>
      {clip && (
        <TouchButton wide kind="primary" className={styles.video} icon={<PlayIcon size={20} />} onClick={() => showVideoInfo(clip)}>
          {S('order_detail.view_video')}
        </TouchButton>
      )}
    </ReceiptCard>
  );
}
