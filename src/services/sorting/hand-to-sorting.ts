import type { Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import type { TellReleased } from '../cart/hold-sale';
import type { SaleService } from '../cart/sale-service';
import { SaleStore } from '../cart/sale-store';
import { totalsOf } from '../cart/totals';
import { paidForLines } from '../checkout/order-of-sale';
import { releasePayments } from '../checkout/release-payments';
import { OrderService } from '../orders/order-service';
import { ESCPOSReceiptPrinter, type PrintResult } from '../printing/escpos-receipt-printer';
import { AuthService } from '../session/auth-service';
import { type GoodsToPick, sortingSlip } from './sorting-slip';

/** "busy": its money moves, or it is being handed over already. "kept": what was paid for it could not be given back. */
export type HandedOver = { state: 'stored'; goods: GoodsToPick } | { state: 'busy' | 'kept' | 'failed' };

/**
 * Makes of the sale an order that is picked first, and paid for afterwards. In one transaction it is stored there and leaves
 * the till, whose next sale is anybody's.
 */
export async function handToSorting(service: SaleService, customer: NonNullable<Sale['member']>, tell: TellReleased): Promise<HandedOver> {
  if (service.refusal('clear')) return { state: 'busy' };
  const released = await releasePayments(service);
  await tell(released);
  if (released.kept.length) return { state: 'kept' };
  if (service.storing || service.isEmpty) return { state: 'busy' };
  const { sale } = service;
  const { currentMerchantId, currentEmployeeName } = shared(AuthService);
  // What was agreed for the whole order, or is taken off it, stands in its lines from now on.
  const total = totalsOf(sale, []).due;
  const shares = paidForLines(sale, total);
  const lines = sale.lines.map((line, index) => ({ ...line, subtotal: Money.centsToYuan(shares[index]!) }));
  service.storing = true;
  try {
    // What waits to be written must not bring it back afterwards.
    await service.saveChanges();
    const isStored = await shared(OrderService).saveSortingOrder({
      orderNo: `SORT-${Date.now()}`,
      merchantId: currentMerchantId ?? 0,
      memberId: customer.id,
      memberName: customer.name,
      memberPhone: customer.phone,
      items: lines,
      totalAmount: Money.centsToYuan(total),
      within: async (txn) => {
        if (!(await shared(SaleStore).remove(sale.id, txn))) throw new Error(`单据已不在收银台: ${sale.id}`);
      },
    });
    if (!isStored) return { state: 'failed' };
    service.begin();
    return { state: 'stored', goods: { seller: currentEmployeeName ?? '批发商城', customer, lines, total } };
  } finally {
    service.storing = false;
  }
}

export const printSortingSlip = (goods: GoodsToPick): Promise<PrintResult> => shared(ESCPOSReceiptPrinter).printSlip((printer) => sortingSlip(goods, printer));
