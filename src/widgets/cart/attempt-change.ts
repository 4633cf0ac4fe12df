import { S } from '../../l10n/localization-service';
import { paymentName } from '../../models/payment-methods';
import { ruleOf } from '../../services/cart/sale-actions';
import { SaleRefused } from '../../services/cart/sale-service';
import { tillMessages } from './till-messages';

/** Runs what changes the sale, and tells the cashier when it is refused. Answers whether it was done. */
export function attemptChange(change: () => void): boolean {
  try {
    change();
    return true;
  } catch (error) {
    return tellRefusal(error);
  }
}

/** The same for what takes its time, and says itself whether it was done. */
export async function attempt(change: () => Promise<boolean>): Promise<boolean> {
  try {
    return await change();
  } catch (error) {
    return tellRefusal(error);
  }
}

/** Any other failure is no refusal, and goes on. */
export function tellRefusal(error: unknown): false {
  if (!(error instanceof SaleRefused)) throw error;
  const { reason, action, payment } = error;
  if (reason === 'right') tillMessages.noPermission(ruleOf(action).right?.name ?? 'rights.sell');
  else if (reason === 'prepaid') tillMessages.center(S('coupons.only_removed'), 'orange');
  else if (payment) tillMessages.error(S('checkout.give_back_first', { method: paymentName(payment.method), amount: payment.amount.toFixed(2) }));
  else tillMessages.center(S(reason === 'paying' ? 'cashier.paying_wait' : 'cashier.paid_no_change'), 'orange');
  return false;
}
