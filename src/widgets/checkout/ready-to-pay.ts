import type { SaleService } from '../../services/cart/sale-service';
import { lookUpsOf } from '../cart/look-ups';
import { memberOnTheWay } from '../members/choose-member';

interface Wish {
  service: SaleService;
}

let latest: Wish | null = null;

/** Whether money waits at a till until it can be taken: cash, or a payment code that was scanned. */
export const isMoneyWaiting = (service: SaleService): boolean => latest?.service === service;

/**
 * Waits until money can be taken at once: what was scanned is in the cart, and whoever was chosen is on it. False where
 * nobody came, the cart has gone, or it is to be paid otherwise by now: only the latest wish counts.
 */
export async function readyToPay(service: SaleService): Promise<boolean> {
  const mine: Wish = { service };
  latest = mine;
  try {
    return (await memberOnTheWay(service)) !== false && (await lookUpsOf(service).whenReady()) && latest === mine;
  } finally {
    if (latest === mine) latest = null;
  }
}
