import type { Order, OrderItem } from '../../../models/order';
import { movedBy } from '../../../models/payment-methods';
import type { PaymentMethod, PaymentRecord } from '../../../models/payment-record';
import type { OrderRefundStep, Refund, RefundItem } from '../../../models/refund';
import { Money } from '../../../utils/money';
import { sum } from '../../../utils/sum';
import { roundStock } from '../../sync/unsent-stock';

/** What the cashier wants to give back. */
export interface RefundWish {
  /** "full": all that is left of the order; the lines only say which goods return to stock. */
  type: Refund['type'];
  lines: readonly WishedLine[];
  /** All money from the drawer, whatever it was paid with. */
  inCash: boolean;
}

export interface WishedLine {
  /** The row of `order_items`. */
  orderItemId: number;
  quantity: number;
  /** Yuan that the cashier set; never more than the goods are worth. */
  amount?: number | null;
  toStock: boolean;
}

/**
 * - nothing: no money is left to give back for this
 * - too much: more than is left of the order's amount
 * - too many: more of a line than is left of it
 * - only whole: the cashier has changed the price of the whole order, so that its lines have none
 */
export type RefundRefusal = 'nothing' | 'too much' | 'too many' | 'only whole';

export type PlannedStep = Omit<OrderRefundStep, 'no' | 'answer'>;

export interface RefundPlan extends Pick<Refund, 'type' | 'method' | 'amount' | 'items'> {
  steps: readonly PlannedStep[];
  /** Why it cannot be carried out. */
  refusal: RefundRefusal | null;
}

/** Who gets what back. The dialog shows this plan, and `RefundService` carries out the same one. */
export function planRefund(order: Order, payments: readonly PaymentRecord[], earlierRefunds: readonly Refund[], wish: RefundWish): RefundPlan {
  const earlier = earlierRefunds.filter(({ status }) => status === 'completed');
  const left = leftOfPayments(payments, earlier);
  const available = leftOfOrder(order, payments, earlier);
  const { items, refusal } = wish.type === 'full' ? wholeRest(order, earlier, wish, available) : someLines(order, earlier, wish);
  const cents = wish.type === 'full' ? available : sum(items, ({ amount }) => Money.yuanToCents(amount));
  const isWhole = wish.type === 'full' && !earlier.length && cents === Money.yuanToCents(order.finalAmount);
  const steps = takeBack(left, Math.min(cents, available)).map((step) => ({ ...step, inCash: wish.inCash && isMoney(step) }));
  return {
    type: isWhole ? 'full' : 'partial',
    method: methodOf(steps, payments),
    amount: Money.centsToYuan(cents),
    items,
    steps,
    refusal: refusal ?? (cents <= 0 ? 'nothing' : cents > available ? 'too much' : null),
  };
}

/** Notes and cards go from hand to hand. */
export const isByHand = ({ method, inCash }: PlannedStep): boolean => inCash || movedBy(method) === 'hand';

/** Points and debts could not be handed out. */
const isMoney = ({ method }: Pick<OrderRefundStep, 'method'>): boolean => method !== 'points' && method !== 'credit';

/** Whether the cashier can hand out a part that does not go back the way it came: also for a debt that was paid back since. */
export const canBeCash = (step: OrderRefundStep): boolean => isMoney(step) || (step.method === 'credit' && step.answer?.state === 'refused' && !!step.answer.byFigures);

/** A part that was refused is handed out instead. Of a debt that was paid back in part, the rest falls first: nobody who still owes it takes it home. */
export function handedOut(step: OrderRefundStep, debt: number): OrderRefundStep[] {
  const amount = Money.yuanToCents(step.amount);
  const owed = step.method === 'credit' ? Math.max(0, Math.min(amount, Money.yuanToCents(debt))) : 0;
  const parts: OrderRefundStep[] = [
    { ...step, no: `${step.no}_owed`, amount: Money.centsToYuan(owed), answer: null },
    { ...step, amount: Money.centsToYuan(amount - owed), inCash: true, answer: null },
  ];
  return owed ? parts.filter((part) => part.amount > 0) : parts.slice(1);
}

/** How the money goes, in a word for the books and the server: slips and lists name each way. */
export function methodOf(steps: readonly PlannedStep[], payments: readonly PaymentRecord[]): Refund['method'] {
  const money = steps.filter((step) => step.inCash || isMoney(step));
  if (money.some(({ inCash }) => inCash) && money.every(isCash)) return 'cash';
  const isOnCard = payments.every(({ method, amount }) => method === 'balance' || amount <= 0);
  return money.length && isOnCard ? 'balance' : 'original';
}

const isCash = ({ method, inCash }: PlannedStep): boolean => inCash || method === 'cash';

/** What goes back one way, or is handed out. */
export interface RefundWay {
  method: PaymentMethod;
  /** Yuan. */
  amount: number;
  points: number;
}

/** How a refund that is in the books went, way by way. What a channel had accepted and refused afterwards is handed out. */
export function waysOf(steps: readonly OrderRefundStep[]): RefundWay[] {
  const ways = new Map<PaymentMethod, RefundWay>();
  for (const step of steps) {
    const method = isCash(step) || step.answer?.state === 'refused' ? 'cash' : step.method;
    const { amount, points } = ways.get(method) ?? { amount: 0, points: 0 };
    ways.set(method, { method, amount: Money.centsToYuan(Money.yuanToCents(amount) + Money.yuanToCents(step.amount)), points: points + step.points });
  }
  return [...ways.values()];
}

/** What goes back to the member's balance, in yuan. */
export const toBalance = (steps: readonly PlannedStep[]): number =>
  Money.centsToYuan(sum(steps, ({ method, inCash, amount }) => (method === 'balance' && !inCash ? Money.yuanToCents(amount) : 0)));

/** What the cashier hands out, in yuan. */
export const toHandOut = (steps: readonly PlannedStep[]): number =>
  Money.centsToYuan(sum(steps, (step) => (isCash(step) ? Money.yuanToCents(step.amount) : 0)));

/** What can still be given back of an order, in cents: never more than was received for it. */
export function leftOfOrder(order: Order, payments: readonly PaymentRecord[], earlier: readonly Refund[]): number {
  const refunded = Math.max(Money.yuanToCents(order.refundAmount ?? 0), sum(earlier.filter(({ status }) => status === 'completed'), ({ amount }) => Money.yuanToCents(amount)));
  const received = sum(leftOfPayments(payments, earlier), ({ cents }) => cents);
  return Math.max(0, Math.min(Money.yuanToCents(order.finalAmount) - refunded, received));
}

/** Whether an order can only be refunded as a whole. */
export const isOnlyWhole = ({ priceAdjustment, manualDiscount, roundingAmount }: Order): boolean => !!priceAdjustment || (manualDiscount ?? 0) > 0 || (roundingAmount ?? 0) > 0;

/** How much of each line was refunded, by the row of `order_items`. Older refunds name only the product: its lines share them. */
export function refundedQuantities(lines: readonly OrderItem[], refunds: readonly Refund[]): Map<number, number> {
  const refunded = new Map<number, number>();
  const leftOf = ({ id, quantity }: OrderItem): number => roundStock(quantity - (refunded.get(id!) ?? 0));
  const add = ({ id }: OrderItem, quantity: number): void => void refunded.set(id!, roundStock((refunded.get(id!) ?? 0) + quantity));
  for (const { items } of refunds.filter(({ status }) => status === 'completed')) {
    for (const { orderItemId, productId, quantity } of items) {
      const line = lines.find(({ id }) => id === orderItemId);
      if (line) {
        add(line, quantity);
        continue;
      }
      let rest = quantity;
      for (const other of lines.filter((other) => other.productId === productId)) {
        const part = Math.min(rest, leftOf(other));
        add(other, part);
        rest -= part;
      }
    }
  }
  return refunded;
}

/** What the customer paid for each line, in cents. */
export function lineWorths(order: Order): number[] {
  const paid = order.items.flatMap(({ paidAmount }) => (paidAmount === null ? [] : Money.yuanToCents(paidAmount)));
  return paid.length === order.items.length ? paid : estimatedWorths(order);
}

/**
 * Older orders don't tell: a line's subtotal less its share of what was taken off the whole order. An activity counts for
 * the lines that bear its name, everything else for all.
 */
function estimatedWorths(order: Order): number[] {
  const charged = order.items.map(({ isGift, subtotal }) => (isGift ? 0 : Money.yuanToCents(subtotal)));
  const off = Math.max(0, sum(charged) - Money.yuanToCents(order.finalAmount));
  const forAll = sum([order.couponDiscount, order.roundingAmount, order.manualDiscount, order.priceAdjustment], (yuan) => Math.abs(Money.yuanToCents(yuan ?? 0)));
  const own = charged.map((cents, index) => (order.items[index]!.promotionName ? cents : 0));
  const byActivities = Math.max(0, Math.min(off - forAll, Money.yuanToCents(order.activityDiscount ?? 0), sum(own)));
  const reduced = less(charged, Money.spread(byActivities, own));
  return less(reduced, Money.spread(off - byActivities, reduced));
}

type Lines = Pick<RefundPlan, 'items' | 'refusal'>;

function wholeRest(order: Order, earlier: readonly Refund[], { lines }: RefundWish, available: number): Lines {
  const refunded = refundedQuantities(order.items, earlier);
  const kept = new Set(lines.filter(({ toStock }) => !toStock).map(({ orderItemId }) => orderItemId));
  const worths = lineWorths(order);
  const rests = order.items.map((line, index) => {
    const quantity = roundStock(line.quantity - (refunded.get(line.id!) ?? 0));
    return { line, quantity, worth: worthOf(line, worths[index]!, line.quantity - quantity, quantity) };
  });
  const open = rests.filter(({ quantity }) => quantity > 0);
  const amounts = Money.spread(available, open.map(({ worth }) => worth));
  return { items: open.map(({ line, quantity }, index) => itemOf(line, quantity, amounts[index]!, !kept.has(line.id!))), refusal: null };
}

function someLines(order: Order, earlier: readonly Refund[], wish: RefundWish): Lines {
  const refunded = refundedQuantities(order.items, earlier);
  const worths = lineWorths(order);
  let refusal: RefundRefusal | null = isOnlyWhole(order) ? 'only whole' : null;
  const items = wish.lines.flatMap(({ orderItemId, quantity, amount, toStock }) => {
    const index = order.items.findIndex(({ id }) => id === orderItemId);
    const line = order.items[index];
    const before = refunded.get(orderItemId) ?? 0;
    if (!line || quantity > roundStock(line.quantity - before)) refusal ??= 'too many';
    if (!line || quantity <= 0) return [];
    const worth = worthOf(line, worths[index]!, before, quantity);
    refunded.set(orderItemId, before + quantity);
    return [itemOf(line, quantity, amount == null ? worth : Math.max(0, Math.min(worth, Money.yuanToCents(amount))), toStock)];
  });
  return { items, refusal };
}

/** The parts of a line add up to the whole, however it is divided. */
function worthOf({ quantity: all }: OrderItem, worth: number, before: number, quantity: number): number {
  const upTo = (part: number): number => Math.round((worth * Math.min(part, all)) / all);
  return all > 0 ? upTo(before + quantity) - upTo(before) : 0;
}

const itemOf = ({ id, productId, productName }: OrderItem, quantity: number, cents: number, toStock: boolean): RefundItem => ({
  orderItemId: id,
  productId,
  productName,
  quantity,
  amount: Money.centsToYuan(cents),
  toStock,
});

/** What a payment can still give back. */
interface Left {
  payment: PaymentRecord;
  cents: number;
  points: number;
}

function leftOfPayments(payments: readonly PaymentRecord[], earlier: readonly Refund[]): Left[] {
  const left = payments.map((payment): Left => ({ payment, cents: Money.yuanToCents(payment.amount), points: payment.method === 'points' ? (payment.pointsUsed ?? 0) : 0 }));
  const give = (step: Pick<PlannedStep, 'payOrderNo' | 'amount' | 'points'>): void => {
    const from = left.find(({ payment }) => payment.payOrderNo === step.payOrderNo);
    if (!from) return;
    from.cents = Math.max(0, from.cents - Money.yuanToCents(step.amount));
    from.points = Math.max(0, from.points - step.points);
  };
  for (const { steps, amount, pointsRefund } of earlier.filter(({ status }) => status === 'completed')) {
    if (steps) {
      steps.forEach(give);
      continue;
    }
    // These gave points back on top of the money that the points had paid for.
    takeMoney(left.filter(({ payment }) => payment.method !== 'points'), Money.yuanToCents(amount)).forEach(give);
    let points = pointsRefund;
    for (const from of left) {
      const part = Math.min(points, from.points);
      from.points -= part;
      points -= part;
    }
  }
  return left;
}

/** Points first, by their share of the order; then the member's balance; the rest from the others in proportion to what is left of them. */
function takeBack(left: readonly Left[], cents: number): PlannedStep[] {
  const byPoints = left.filter(({ payment }) => payment.method === 'points');
  const others = left.filter(({ payment }) => payment.method !== 'points');
  const [pointsLeft, othersLeft] = [sum(byPoints, centsOf), sum(others, centsOf)];
  const paid = sum(left, paidCents);
  // Counted from the beginning, so that roundings never add up: whoever gets all back gets all points back.
  const progress = paid > 0 ? (paid - pointsLeft - othersLeft + cents) / paid : 0;
  const share = Math.round(sum(byPoints, paidCents) * progress) - (sum(byPoints, paidCents) - pointsLeft);
  const inPoints = Math.max(0, cents - othersLeft, Math.min(share, pointsLeft, cents));
  const steps = inTurn(byPoints, inPoints).map((part, index): PlannedStep => {
    const { payment, points } = byPoints[index]!;
    const used = payment.pointsUsed ?? 0;
    return { ...stepOf(payment, part), points: Math.max(0, Math.min(points, Math.round(used * progress) - (used - points))) };
  });
  return [...steps, ...takeMoney(others, cents - inPoints)].filter(({ amount, points }) => amount > 0 || points > 0);
}

function takeMoney(left: readonly Left[], cents: number): PlannedStep[] {
  const balances = left.filter(({ payment }) => payment.method === 'balance');
  const others = left.filter(({ payment }) => payment.method !== 'balance');
  const fromBalance = inTurn(balances, cents);
  const rest = Math.min(cents - sum(fromBalance), sum(others, centsOf));
  const fromOthers = Money.spread(rest, others.map(centsOf));
  return [...balances.map(({ payment }, index) => stepOf(payment, fromBalance[index]!)), ...others.map(({ payment }, index) => stepOf(payment, fromOthers[index]!))];
}

const stepOf = ({ payOrderNo, method }: PaymentRecord, cents: number): PlannedStep => ({ payOrderNo, method, amount: Money.centsToYuan(cents), points: 0, inCash: false });

const centsOf = ({ cents }: Left): number => cents;
const paidCents = ({ payment }: Left): number => Money.yuanToCents(payment.amount);

/** Each gives all that it can before the next does. */
function inTurn(left: readonly Left[], cents: number): number[] {
  let rest = cents;
  return left.map((from) => {
    const part = Math.min(rest, from.cents);
    rest -= part;
    return part;
  });
}

const less = (amounts: readonly number[], parts: readonly number[]): number[] => amounts.map((cents, index) => cents - parts[index]!);
