import type { CartItem } from '../../models/cart-item';
import { CartItem as Line, manualGift } from '../../models/cart-item';
import type { MemberCoupon } from '../../models/member-coupon';
import { Order, OrderItem } from '../../models/order';
import { type CountedMethod, countedAs } from '../../models/payment-methods';
import type { PaymentMethod, PaymentRecord } from '../../models/payment-record';
import type { PromotionResult } from '../../models/promotion-result';
import type { Sale } from '../../models/sale';
import { S } from '../../l10n/localization-service';
import { Money } from '../../utils/money';
import { sum } from '../../utils/sum';
import { isMemberPrice } from '../cart/member-price';
import { storedUnit } from '../cart/sold-unit';
import { listPriceOf } from '../cart/till-rules';
import { isOffOrder, type Totals, totalsOf } from '../cart/totals';
import { coveredCents } from '../orders/order-payments';

/** What an order says besides the sale and its payments. */
export interface OrderFacts {
  orderNo: string;
  merchantId: number;
  cashierId: number;
  cashierName: string;
  storeName: string;
  dailySerial: number | null;
  pointsEarned: number;
}

/** The order that a paid sale becomes: each line as it was charged, and each payment under its method. */
export function orderOfSale(sale: Sale, payments: readonly PaymentRecord[], facts: OrderFacts): Order {
  const totals = totalsOf(sale, payments);
  const paid = amountsByMethod(payments, totals.due);
  const points = payments.reduce((sum, { method, pointsUsed }) => sum + (method === 'points' ? (pointsUsed ?? 0) : 0), 0);
  const worths = paidForLines(sale, totals.due);
  const items = sale.lines.map((line, index) => orderItem(sale, line, worths[index]!));
  const coupon = sale.coupon && isUsed(sale.coupon, totals) ? sale.coupon : null;
  const method = methodOf(payments);
  // Its customer has paid nothing yet.
  const isOnCredit = method === 'credit';
  const yuan = Money.centsToYuan;
  return Order.create({
    orderNo: facts.orderNo,
    merchantId: facts.merchantId,
    memberId: sale.member?.id ?? null,
    memberNo: sale.member?.memberNo ?? null,
    memberName: sale.member?.name ?? null,
    memberPhone: sale.member?.phone ?? null,
    storeName: facts.storeName || S('dialogs.checkout.default_store_name'),
    totalAmount: yuan(totals.goods),
    discountAmount: yuan(Math.max(0, totals.goods - totals.due)),
    finalAmount: yuan(totals.due),
    paidAmount: isOnCredit ? 0 : yuan(totals.paid),
    changeAmount: yuan(Math.max(0, -totals.left)),
    paymentMethod: method,
    status: isOnCredit ? 'pending' : 'paid',
    items,
    employeeId: facts.cashierId,
    employeeName: facts.cashierName,
    cashAmount: yuan(paid.cash),
    wechatAmount: yuan(paid.wechat),
    alipayAmount: yuan(paid.alipay),
    scanAmount: yuan(paid.scan),
    memberCardAmount: yuan(paid.balance),
    bankCodeAmount: yuan(paid.bank),
    roundingAmount: yuan(totals.rounding),
    manualDiscount: 0,
    memberDiscount: yuan(savedBy(sale.lines.filter((_, index) => items[index]!.isMemberPrice))),
    ...activitiesOf(sale, items, totals),
    couponDiscount: yuan(totals.coupon),
    couponId: coupon?.id ?? null,
    couponCode: coupon?.name ?? null,
    remarks: [...new Set(payments.flatMap(({ remark }) => remark || []))].join('，') || null,
    pointsEarned: facts.pointsEarned,
    pointsUsed: points > 0 ? Math.trunc(points) : null,
    pointsDiscount: paid.points > 0 ? yuan(paid.points) : null,
    ...channelOf(payments),
    memberBalanceAfter: sale.member?.balance ?? null,
    memberPointsAfter: sale.member && sale.member.points + facts.pointsEarned,
    dailySerial: facts.dailySerial,
  });
}

/** One that gives money stays its member's where it took nothing off, as below its minimum. */
const isUsed = ({ type }: MemberCoupon, { coupon }: Totals): boolean => coupon > 0 || !(type === 'cash' || type === 'discount');

/** One word for how it was paid; "mixed" where it was paid in several ways. */
function methodOf(payments: readonly PaymentRecord[]): PaymentMethod | 'mixed' {
  const methods = new Set(payments.map(({ method }) => method));
  return methods.size > 1 ? 'mixed' : (payments[0]?.method ?? 'cash');
}

/** In cents, each payment as far as it covers what was due. */
function amountsByMethod(payments: readonly PaymentRecord[], due: number): Record<CountedMethod, number> {
  const amounts = { cash: 0, wechat: 0, alipay: 0, scan: 0, balance: 0, points: 0, bank: 0 };
  const covered = coveredCents(payments, due);
  for (const [index, { method }] of payments.entries()) {
    const counted = countedAs(method);
    if (counted) amounts[counted] += covered[index]!;
  }
  return amounts;
}

/** An amount set by hand for the whole order takes the place of what activities take off it. */
export const activitiesThatCount = (sale: Sale): readonly PromotionResult[] =>
  sale.amount === null ? sale.promotions : sale.promotions.filter((promotion) => !isOffOrder(sale, promotion));

/**
 * What was paid for each line, in whole cents that add up to what was due: the lines that an activity is about bear what it
 * took off the order, and all of them, by their value, what was changed for all.
 */
export function paidForLines(sale: Sale, due: number): number[] {
  let worths = sale.lines.map(({ isGift, subtotal }) => (isGift ? 0 : Money.yuanToCents(subtotal)));
  for (const promotion of activitiesThatCount(sale)) {
    const { discountAmount, productIds } = promotion;
    if (!isOffOrder(sale, promotion)) continue;
    const own = worths.map((cents, index) => (productIds.includes(sale.lines[index]!.product.id!) ? cents : 0));
    const off = Money.spread(Math.min(Money.yuanToCents(discountAmount), sum(own)), own);
    worths = worths.map((cents, index) => cents - off[index]!);
  }
  // Goods that cost nothing can still have been sold for an amount set by hand.
  const weights = [worths, sale.lines.map(Line.retailCents)].find((cents) => sum(cents) > 0) ?? worths.map(() => 1);
  return Money.spread(due, weights);
}

function orderItem(sale: Sale, line: CartItem, paidCents: number): OrderItem {
  const { product, price, quantity, isGift } = line;
  if (product.id === null) throw new Error(`没有商品编号: ${product.name}`);
  const promotionName = line.promotionName || (activitiesThatCount(sale).find(({ productIds }) => productIds.includes(product.id!)) ?? null)?.description || line.promotionName;
  const isForMember = isMemberPrice(sale, line);
  const listPrice = listPriceOf(sale.till, product);
  const fullCents = Money.subtotalCents(Money.yuanToCents(price), quantity);
  return OrderItem.create({
    productId: product.id,
    productName: product.name,
    price,
    quantity,
    subtotal: line.subtotal,
    barcode: product.barcode,
    pluCode: product.pluCode,
    unit: storedUnit(product),
    originalPrice: product.price,
    listPrice,
    discount: line.discount === 1 ? null : Money.centsToYuan(Money.yuanToCents((fullCents * (1 - line.discount)) / 100)),
    isGift,
    isMemberPrice: isForMember,
    hasDiscount: !isGift && !isForMember && listPrice > price,
    promotionName: isForMember ? null : promotionName,
    remarks: line.note,
    paidAmount: Money.centsToYuan(paidCents),
  });
}

/** What lines cost less than their goods, in cents. */
const savedBy = (lines: readonly CartItem[]): number => sum(lines.map((line) => Line.retailCents(line) - (line.isGift ? 0 : Money.yuanToCents(line.subtotal))));

/** What the cashier has changed or given away is no activity's. */
function activitiesOf(sale: Sale, items: readonly OrderItem[], { promotions: offWhole }: Totals): Pick<Order, 'activityDiscount' | 'activityName'> {
  const names = new Set(items.flatMap(({ promotionName }) => (promotionName === manualGift ? [] : promotionName || [])));
  for (const promotion of activitiesThatCount(sale)) {
    const { activityName, description, discountAmount, giftItems } = promotion;
    if ((isOffOrder(sale, promotion) && discountAmount > 0) || giftItems.length > 0) names.add(`${activityName}(${description})`);
  }
  const reduced = sale.lines.filter(({ promotionName, isPriceModified }) => promotionName && promotionName !== manualGift && !isPriceModified);
  const cents = savedBy(reduced) + (sale.amount === null ? offWhole : 0);
  return { activityDiscount: Money.centsToYuan(cents), activityName: [...names].join(', ') || null };
}

/** The first payment that a channel took; an order has room for one, its payments keep each their own. */
function channelOf(payments: readonly PaymentRecord[]): Pick<Order, 'transactionId' | 'sxfUuid' | 'paymentChannel'> {
  const taken = payments.find(({ channel, transactionId }) => channel && transactionId) ?? payments.find(({ channel }) => channel);
  return { transactionId: taken?.transactionId ?? null, sxfUuid: taken?.sxfUuid ?? null, paymentChannel: taken?.channel ?? null };
}
