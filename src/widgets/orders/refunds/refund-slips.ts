import { chinesePaymentName } from '../../../models/payment-methods';
import { dateTime } from '../../../models/read-json';
import type { Refund } from '../../../models/refund';
import { waysOf } from '../../../services/orders/refunds/refund-plan';
import { printRefundSlip } from '../../../services/printing/after-sale';
import { ESCPOSReceiptPrinter } from '../../../services/printing/escpos-receipt-printer';
import type { RefundReceipt } from '../../../services/printing/refund-receipt';
import { shared } from '../../../utils/registry';
import { wayText } from './refund-look';

/** The slip that follows a refund. One that fails can be printed from the list of refunds. */
export const printNewRefund = (refund: Refund): Promise<void> => printRefundSlip(slipOf(refund));

/** A refund from the list once more. Answers whether it was printed. */
export const printStoredRefund = (refund: Refund): Promise<boolean> => shared(ESCPOSReceiptPrinter).printRefundReceipt(slipOf(refund));

/** In Chinese, as all paper. */
function slipOf({ orderNo, amount, items, operatorName, method, type, steps, createdAt }: Refund): RefundReceipt {
  return {
    operatorName: operatorName || '系统',
    items: items.length ? items.map(({ productName, quantity, amount }) => ({ productName, quantity, amount })) : [{ productName: '退款商品', quantity: 1, amount }],
    orderNo,
    time: dateTime(createdAt),
    amount,
    ways: steps?.length ? waysOf(steps).map((way) => wayText(way, chinesePaymentName)) : [method === 'cash' ? '现金退款' : '原路退回'],
    type: type === 'full' ? '全额退款' : '部分退款',
  };
}
