import type { PaymentRecord } from '../../models/payment-record';
import { Money } from '../../utils/money';
import type { SaleService } from '../cart/sale-service';
import { settleSale } from './settle-sale';

/** "settled": the order is stored. "part": more is due. "failed": nothing was stored, and the sale stays as it is. */
export type PayOutcome = 'settled' | 'part' | 'failed';

/** Cash that completes a sale goes straight into its order. */
export async function payInCash(service: SaleService, cents: number): Promise<PayOutcome> {
  const { sale, payments } = service;
  const cash: PaymentRecord = {
    payOrderNo: '',
    method: 'cash',
    amount: Money.centsToYuan(cents),
    channel: null,
    transactionId: null,
    sxfUuid: null,
    memberCardNo: null,
    pointsUsed: null,
  };
  return (await settleSale(sale, [...payments, cash])) ? 'settled' : 'failed';
}
