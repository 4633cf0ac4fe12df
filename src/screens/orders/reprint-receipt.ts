import { S } from '../../l10n/localization-service';
import type { Order } from '../../models/order';
import { buyerOf } from '../../services/orders/buyer-of';
import { ESCPOSReceiptPrinter } from '../../services/printing/escpos-receipt-printer';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { ToastUtils } from '../../widgets/shell/messages/toast-utils';

/** The receipt of a sale once more; what the member had left then stands on it, as far as the order knows. */
export async function reprintReceipt(order: Order, page: { isShown: boolean }): Promise<void> {
  const tell = await print(order).then(
    (isPrinted) => (isPrinted ? ToastUtils.showPrintSuccess : ToastUtils.showPrintFailed),
    (error: unknown) => {
      debugLog(`❌ 打印小票异常: ${String(error)}`);
      return () => ToastUtils.showPrintFailed(S('shell.print_trouble'));
    },
  );
  // Whoever sells by now is not disturbed.
  if (page.isShown) tell();
}

async function print(order: Order): Promise<boolean> {
  const { member, level } = await buyerOf(order);
  return shared(ESCPOSReceiptPrinter).printCheckoutReceipt(order.employeeName, order, {
    memberPoints: order.memberPointsAfter ?? member?.points,
    memberPointsEarned: order.pointsEarned,
    memberBalance: order.memberBalanceAfter ?? member?.balance,
    memberLevel: level?.levelName,
  });
}
