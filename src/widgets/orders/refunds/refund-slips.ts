import type { Refund, RefundItem } from '../../../models/refund';
import { printRefundSlip } from '../../../services/printing/after-sale';
import { ESCPOSReceiptPrinter } from '../../../services/printing/escpos-receipt-printer';
import { AuthService } from '../../../services/session/auth-service';
import { shared } from '../../../utils/registry';

/** The slip that follows a refund, in Chinese: printers know no Uyghur. One that fails can be printed from the list of refunds. */
export async function printNewRefund({ orderNo, amount, items, method, type }: Refund): Promise<void> {
  await printRefundSlip({
    operatorName: shared(AuthService).currentUser?.userName || '系统',
    items: items.map(slipLine),
    orderNo,
    amount,
    method: method === 'cash' ? '现金退款' : '原路退回',
    type: type === 'full' ? '全额退款' : '部分退款',
  });
}

/** A refund from the list once more. Answers whether it was printed. */
export function printStoredRefund({ orderNo, amount, items, operatorName, method, type }: Refund): Promise<boolean> {
  const lines = items.length ? items.map(slipLine) : [{ productName: '退款商品', quantity: 1, amount }];
  return shared(ESCPOSReceiptPrinter).printRefundReceipt({ operatorName: operatorName ?? '系统', items: lines, orderNo, amount, method, type });
}

const slipLine = ({ productName, quantity, amount }: RefundItem) => ({ productName, quantity, amount });
