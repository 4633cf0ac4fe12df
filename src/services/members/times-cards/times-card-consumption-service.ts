import { purchaseTimesCard } from './purchase-times-card';
import { spendTimesCard } from './use-times-card';

/** The times cards of members: each is sold once, and each use taken once. */
export class TimesCardConsumptionService {
  readonly purchaseTimesCard = purchaseTimesCard;
  readonly useTimesCard = spendTimesCard;
}
