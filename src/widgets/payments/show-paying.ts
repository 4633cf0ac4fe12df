import type { PaymentMethod } from '../../models/payment-record';
import type { SaleService } from '../../services/cart/sale-service';
import { outcomeOf, type PayOutcome } from '../../services/checkout/pay-sale';
import type { ChargingPlace } from '../../services/payments/channel-times';
import { isOpen, OpenPayments } from '../../services/payments/open-payments';
import { PendingPaymentService } from '../../services/payments/pending-payment-service';
import { shared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { PaymentDialog } from './payment-dialog';

interface Paying {
  method: PaymentMethod;
  place: ChargingPlace;
  cents?: number;
}

/** Lets nobody begin anything else while the server is asked whether, and how, a payment can be taken. */
export function showPreparing<Answer>({ method, place, cents }: Required<Paying>, prepare: () => Promise<Answer>): Promise<Answer> {
  const dialog = navigator().openDialog(PaymentDialog, { find: () => undefined, method, cents, place }, { dismissible: false });
  return prepare().finally(() => dialog.close());
}

/** Takes a payment for a sale with its dialog above everything, until nobody has to wait for it any longer. */
export async function showPaying(service: SaleService, { method, place, cents = service.totals.left }: Paying, pay: () => Promise<PayOutcome>): Promise<PayOutcome> {
  const saleId = service.sale.id;
  const find = () => shared(OpenPayments).ofSale(saleId).find(isOpen);
  // One that is on its way already is counted in what is paid.
  const completes = service.totals.left <= (find() ? 0 : cents);
  const setAside = completes
    ? async () => {
        const payment = find();
        if (!payment) return;
        await service.setAside();
        await shared(PendingPaymentService).setAside(payment.payOrderNo);
      }
    : undefined;
  const dialog = navigator().openDialog(PaymentDialog, { find, method, cents, place, setAside }, { dismissible: false });
  const outcome = await pay().finally(() => {
    if (!find()) dialog.close();
  });
  if (outcome.state !== 'open') return outcome;
  await dialog.result;
  const { payOrderNo } = outcome.payment;
  const standing = () => shared(OpenPayments).find(payOrderNo);
  // What is paid is being booked at this moment.
  if (service.sale.id === saleId && standing()?.status === 'paid') await shared(PendingPaymentService).atRest(payOrderNo);
  const payment = standing();
  if (!payment) return { state: 'settled' };
  const wasSetAside = isOpen(payment) || (payment.status === 'paid' && service.sale.id !== saleId);
  return wasSetAside ? outcome : outcomeOf(service, payment);
}
