/*
 * Joins the wait for a payment's result to the paying display, then hands what comes out to
 * `conclude`.
 */
import type { PendingPayment } from '../../models/payment-record';
import type { SaleService } from '../../services/cart/sale-service';
import { outcomeOf } from '../../services/checkout/pay-sale';
import { PendingPaymentService } from '../../services/payments/pending-payment-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { showPaying } from '../payments/show-paying';
import { conclude } from './conclude';

/** Shows a payment of the sale that is still on its way: after a restart too. */
export async function watchPayment(service: SaleService, { payOrderNo, method, amount }: PendingPayment): Promise<void> {
  const wait = async () => {
    const standing = await shared(PendingPaymentService).waitOn(payOrderNo, 'till');
    // A wait that ends without a standing counts as 'undone'; otherwise outcomeOf judges it
    // against the sale.
    return standing ? outcomeOf(service, standing) : ({ state: 'undone' } as const);
  };
  // The record holds yuan and the display takes cents: 12.5 becomes 1250.
  await conclude(service, await showPaying(service, { method, place: 'till', cents: Money.yuanToCents(amount) }, wait));
}
