import type { SaleService } from '../../services/cart/sale-service';
import { isOpen } from '../../services/payments/open-payments';
import { PromotionCalculatorService } from '../../services/promotions/promotion-calculator-service';
import { shared } from '../../utils/registry';
import { lookUpsOf } from '../cart/look-ups';

/** Before the first customer: activities, and the sale that was at the till when it stopped, with the payment that was on its way. */
export async function startSelling(service: SaleService, checkOut: () => Promise<void>): Promise<void> {
  try {
    await shared(PromotionCalculatorService).load();
  } finally {
    await service.restore();
    if (service.payments.some(isOpen)) void lookUpsOf(service).whenFree(checkOut);
  }
}
