import type { Executor } from '../../../database/executor';
import { movedBy } from '../../../models/payment-methods';
import type { OrderRefundStep, Refund } from '../../../models/refund';
import { shared } from '../../../utils/registry';
import { uniqueNumber } from '../../../utils/unique-number';
import { AuthService } from '../../session/auth-service';
import { isBeingSettled } from '../credit-orders';
import { OrderNumberGenerator } from '../order-number-generator';
import { isByHand, type PlannedStep, planRefund, type RefundRefusal, type RefundWish, toBalance } from './refund-plan';
import { refundBasis, storeRefund } from './refund-store';

/** "being settled": its debt may have been paid already, and that has to be finished first. */
export type RefundImpossible = RefundRefusal | 'being settled';

/**
 * Stores what will go where, each part under a number of its own, before any of it moves; more than is left is refused
 * here and never afterwards. An order that is being refunded already is answered with that refund.
 */
export async function beginRefund(txn: Executor, orderId: number, wish: RefundWish): Promise<Refund | RefundImpossible> {
  const { order, payments, refunds } = await refundBasis(txn, orderId);
  const pending = refunds.find(({ status, steps }) => status === 'pending' && steps);
  if (pending) return pending;
  const { refusal, steps: planned, ...plan } = planRefund(order, payments, refunds, wish);
  if (refusal) return refusal;
  if (order.status === 'pending' && planned.some(({ method }) => method === 'credit') && (await isBeingSettled(txn, order.orderNo))) return 'being settled';
  const refundNo = uniqueNumber('RF');
  const steps = numbered(planned, refundNo);
  const { operatorNumber, currentUser } = shared(AuthService);
  const operator = { operatorId: operatorNumber, operatorName: currentUser?.userName || '系统' };
  const pointsRefund = steps.reduce((sum, { points }) => sum + points, 0);
  return storeRefund(txn, { ...plan, ...operator, refundNo, orderId, orderNo: order.orderNo, steps, status: 'pending', memberCardRefund: toBalance(steps), pointsRefund }, order.memberId);
}

/** Whoever can refuse comes first, and the cashier's hand last. The refund's own number names what goes to the member. */
function numbered(steps: readonly PlannedStep[], refundNo: string): OrderRefundStep[] {
  const place = (step: PlannedStep): number => (isByHand(step) ? 2 : movedBy(step.method) === 'account' ? 1 : 0);
  const ordered = steps.toSorted((one, other) => place(one) - place(other));
  const ofBalance = ordered.findIndex(({ method }) => method === 'balance');
  return ordered.map((step, index) => {
    const ofMember = index === ofBalance ? refundNo : `${refundNo}_${index + 1}`;
    return { ...step, no: movedBy(step.method) === 'account' ? ofMember : `R${shared(OrderNumberGenerator).generate()}`, answer: null };
  });
}
