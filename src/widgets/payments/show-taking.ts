import { when } from 'mobx';
import type { PaymentMethod, PendingPayment } from '../../models/payment-record';
import { isOpen, OpenPayments } from '../../services/payments/open-payments';
import { PendingPaymentService } from '../../services/payments/pending-payment-service';
import { shared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { PaymentDialog } from './payment-dialog';
import { showPreparing } from './show-paying';

/** How long a payment that has come is watched until it is booked. */
const bookedWithin = 10_000;

interface Taking {
  payOrderNo: string;
  method: PaymentMethod;
  cents: number;
}

interface Undecided {
  state: 'open';
  payment: PendingPayment;
}

/**
 * Takes a payment that is for no sale with its dialog above everything, until nobody has to wait for it any longer.
 * `outcomeOf` says what it means as it stands by then. Null where `take` did not begin.
 */
export async function showTaking<Ended extends { state: 'done' | 'refused' }>(
  { payOrderNo, method, cents }: Taking,
  take: () => Promise<Ended | Undecided | null>,
  outcomeOf: (payment: PendingPayment) => Promise<Ended | Undecided>,
): Promise<Ended | Undecided | null> {
  const find = (): PendingPayment | undefined => shared(OpenPayments).find(payOrderNo);
  const setAside = (): Promise<void> => shared(PendingPaymentService).setAside(payOrderNo);
  const dialog = navigator().openDialog(PaymentDialog, { find, method, cents, place: 'panel' as const, setAside }, { dismissible: false });
  const isWaiting = (): boolean => !!find() && isOpen(find()!);
  const outcome = await take().finally(() => {
    if (!isWaiting()) dialog.close();
  });
  if (outcome?.state !== 'open') return outcome;
  await dialog.result;
  // A second tap meanwhile would have it booked once more.
  await showPreparing({ method, place: 'panel', cents }, () => when(() => find()?.status !== 'paid', { timeout: bookedWithin }).catch(() => undefined));
  const standing = await outcomeOf(find() ?? { ...outcome.payment, status: 'confirmed' });
  // Whatever is still undecided stays on the list of payments.
  if (standing.state === 'open') await setAside();
  return standing;
}
