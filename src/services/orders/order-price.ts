import type { Order, OrderItem } from '../../models/order';
import { Money } from '../../utils/money';
import { sum } from '../../utils/sum';

/** What was taken off an order, or put on it. The amount is in yuan. */
export interface Discount {
  kind: 'member' | 'activity' | 'coupon' | 'gift' | 'points' | 'manual' | 'price' | 'rounding' | 'total';
  amount: number;
  /** What belongs to the name: an activity's name, a coupon's code. */
  note: string;
  /** The price of the order was raised. */
  isRise: boolean;
}

/** How the price of an order came about, in yuan: `full` less all that is listed is what was due. */
export interface OrderPrice {
  /** What the goods cost on the shelf. */
  full: number;
  /** In the order in which they are read. */
  discounts: readonly Discount[];
  /** What they come to together. */
  saved: number;
}

type Kind = [kind: Discount['kind'], cents: number, note?: string];

/** An order tells some kinds of what was taken off it; prices set by hand and gifts show in its lines alone. */
export function priceOf(order: Order): OrderPrice {
  const { items, activityName, couponCode, discountAmount } = order;
  const cents = (yuan: number | null): number => Money.yuanToCents(yuan ?? 0);
  const due = cents(order.finalAmount);
  const told: readonly Kind[] = [
    ['member', cents(order.memberDiscount)],
    ['activity', cents(order.activityDiscount), activityName ? `--${activityName}` : ''],
    ['coupon', cents(order.couponDiscount), couponCode ? `(${couponCode})` : ''],
    ['points', hasPointsPayment(order) ? 0 : cents(order.pointsDiscount)],
    ['manual', cents(order.manualDiscount)],
    ['price', -cents(order.priceAdjustment)],
    ['rounding', cents(order.roundingAmount)],
  ];
  const off = sum(told, ([, amount]) => amount);
  // Whatever was paid on top of a price, such as for options, was part of the full price.
  const full = Math.max(sum(items, shelfCents), cents(order.totalAmount), due + off);
  const untold = full - due - off;
  const gifts = Math.min(untold, sum(items, (line) => (line.isGift ? shelfCents(line) : 0)));
  const isUnexplained = discountAmount > 0 && gifts === 0 && told.every(([, amount]) => amount === 0);
  const rest: Kind = [isUnexplained ? 'total' : 'manual', untold - gifts];
  const kinds = [...told, ['gift', gifts] as Kind, rest];
  const discounts = readingOrder.flatMap((kind): Discount[] => {
    const own = kinds.filter(([name]) => name === kind);
    const amount = sum(own, ([, amount]) => amount);
    return amount === 0 ? [] : [{ kind, amount: Money.centsToYuan(Math.abs(amount)), note: own[0]?.[2] ?? '', isRise: amount < 0 }];
  });
  return { full: Money.centsToYuan(full), discounts, saved: Money.centsToYuan(full - due) };
}

const readingOrder = ['member', 'activity', 'coupon', 'gift', 'points', 'manual', 'price', 'rounding', 'total'] as const;

/** Points are a way to pay; orders from elsewhere can have them as a discount. */
const hasPointsPayment = ({ paymentMethod }: Order): boolean => paymentMethod === 'mixed' || paymentMethod === 'points';

/** What a unit cost before anything was taken off it, in yuan. */
export const fullUnitPrice = ({ listPrice, originalPrice, price }: OrderItem): number => Math.max(listPrice ?? originalPrice ?? 0, price);

const shelfCents = (line: OrderItem): number => Money.subtotalCents(Money.yuanToCents(fullUnitPrice(line)), line.quantity);
