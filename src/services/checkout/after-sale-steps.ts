import type { Order } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import type { Sale } from '../../models/sale';
import { debugLog } from '../../utils/debug-logger';

/** What was sold, as it was when it was stored. */
export interface SoldSale {
  sale: Sale;
  order: Order;
  payments: readonly PaymentRecord[];
  /** Whether its customer still stands at the till. */
  atTill: boolean;
}

interface AfterSaleStep {
  name: string;
  run: (sold: SoldSale) => unknown;
}

/** What follows a stored sale, in this order. None of them can undo it, and none waits for another. */
export const afterSaleSteps: AfterSaleStep[] = [];

export async function takeAfterSaleSteps(sold: SoldSale): Promise<void> {
  for (const { name, run } of afterSaleSteps) {
    try {
      await run(sold);
    } catch (error) {
      debugLog(`⚠️ [结算] ${name}: ${String(error)}`);
    }
  }
}
