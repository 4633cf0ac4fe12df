import type { PendingPayment } from '../../models/payment-record';
import { currentTime } from '../../utils/clock';
import { shared } from '../../utils/registry';
import { saleInHand } from '../cart/sale-service';
import { NetworkManager } from '../sync/network-manager';
import { isByHand, isEnded, OpenPayments } from './open-payments';
import { PendingPaymentService } from './pending-payment-service';

/** Milliseconds in which most payments end by themselves. */
const firstMinute = 60_000;

/**
 * Whether a person must see a payment: whatever is open for more than a minute, and at once what waits for a person alone.
 * What counts for the sale at a till is seen there.
 */
function needsPerson(payment: PendingPayment): boolean {
  const { purpose, status, amount, createdAt, reason } = payment;
  if (isEnded(payment)) return false;
  // What somebody has seen here, or the channel would not give back, stays until it has ended.
  if (status === 'returning' && (isByHand(payment) || reason)) return true;
  if (purpose.kind === 'sale' && status !== 'returning' && saleInHand(purpose.saleId)) return false;
  // Points and small change wait for the server by themselves: a day without it would fill the list.
  if (amount === 0 && (!shared(NetworkManager).isOnline || shared(PendingPaymentService).isCatchingUp)) return false;
  return status === 'pending' || Math.abs(currentTime() - Date.parse(createdAt)) > firstMinute;
}

/** All that a person must see, the oldest first. */
export const paymentsToSee = (): PendingPayment[] => shared(OpenPayments).payments.filter(needsPerson);

/** "ask" the other side, "undo" it, "confirm" that the money was seen, "book" what is paid, "settle" by hand what must go back, "remove" what has ended. */
export type PaymentAction = 'ask' | 'undo' | 'confirm' | 'book' | 'settle' | 'remove';

/** What a person can do about a payment on the list. */
export function actionsFor(payment: PendingPayment): readonly PaymentAction[] {
  if (isEnded(payment)) return ['remove'];
  if (payment.status === 'returning') return isByHand(payment) ? ['settle'] : ['ask', 'settle'];
  return ['ask', 'undo', payment.status === 'paid' ? 'book' : 'confirm'];
}
