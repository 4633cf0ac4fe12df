import type { Member } from '../../models/member';
import type { SaleService } from '../../services/cart/sale-service';
import type { Opening } from '../checkout/check-out';

/** A till, as what is scanned there needs to know it. */
export interface Counter {
  service: SaleService;
  openCheckout: (opening?: Opening) => Promise<void>;
  /** Shows who has just paid from the card, and what is left on it. */
  showPayer?: (member: Member) => void;
}
