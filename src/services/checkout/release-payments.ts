import type { PendingPayment } from '../../models/payment-record';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import type { SaleService } from '../cart/sale-service';
import { OpenPayments } from '../payments/open-payments';
import { PendingPaymentService } from '../payments/pending-payment-service';

export interface Released {
  /** Cents that the cashier hands back from the drawer. */
  cash: number;
  /** Cents that are back on a member's card. */
  toCard: number;
  /** Those that could not be given back: they stay with the sale, and count. */
  kept: readonly PendingPayment[];
}

/** Gives back what was taken for the sale at a till, each in the way it was paid. Nothing changes the sale meanwhile. */
export async function releasePayments(service: SaleService, payments: readonly PendingPayment[] = service.payments): Promise<Released> {
  if (service.storing || service.preparing) return { cash: 0, toCard: 0, kept: payments };
  service.preparing = true;
  try {
    return await undoAll(payments, true);
  } finally {
    service.preparing = false;
  }
}

/** The same for a sale that stands at no till. Its customer has gone: cash is on the list of payments until it was handed back. */
export const returnPayments = (payments: readonly PendingPayment[]): Promise<Released> => undoAll(payments, false);

async function undoAll(payments: readonly PendingPayment[], isCustomerHere: boolean): Promise<Released> {
  let [cash, toCard] = [0, 0];
  const kept: PendingPayment[] = [];
  for (const payment of payments) {
    const { payOrderNo, method, memberCardNo, amount, taken } = payment;
    const isFree = await shared(PendingPaymentService).undo(payOrderNo, { isCustomerHere });
    // Cash that is still to be handed back is on the list of payments, and would go out twice.
    const isBack = isFree && shared(OpenPayments).find(payOrderNo)?.status !== 'returning';
    if (!isFree) kept.push(payment);
    else if (isBack && method === 'cash') cash += Money.yuanToCents(amount);
    else if (isBack && taken && memberCardNo) toCard += Money.yuanToCents(amount);
  }
  return { cash, toCard, kept };
}

/** Those that belong to the sale's member: they go when the member goes. */
export const ofMember = ({ payments }: SaleService): PendingPayment[] => payments.filter(({ memberCardNo }) => memberCardNo);
