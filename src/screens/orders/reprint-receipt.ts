import type { Order } from '../../models/order';
import { MemberLevelService } from '../../services/members/terms/member-level-service';
import { MemberService } from '../../services/members/member-service';
import { ESCPOSReceiptPrinter } from '../../services/printing/escpos-receipt-printer';
import { PageStateService } from '../../services/shell/page-state-service';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { ToastUtils } from '../../widgets/shell/messages/toast-utils';

/** The receipt of a sale once more; what the member had left then stands on it, as far as the order knows. */
export async function reprintReceipt(order: Order): Promise<void> {
  const tell = await print(order).then(
    (isPrinted) => (isPrinted ? ToastUtils.showPrintSuccess : ToastUtils.showPrintFailed),
    (error: unknown) => {
      debugLog(`❌ 打印小票异常: ${String(error)}`);
      return () => ToastUtils.showPrintFailed('打印异常');
    },
  );
  // Whoever sells by now is not disturbed.
  if (shared(PageStateService).currentPage === '订单') tell();
}

async function print(order: Order): Promise<boolean> {
  const member = order.memberId === null ? null : await shared(MemberService).getMemberById(order.memberId);
  const level = member?.levelId ? await shared(MemberLevelService).getMemberLevelById(member.levelId) : null;
  return shared(ESCPOSReceiptPrinter).printCheckoutReceipt(order.employeeName, order, {
    memberPoints: order.memberPointsAfter ?? member?.points,
    memberPointsEarned: order.pointsEarned,
    memberBalance: order.memberBalanceAfter ?? member?.balance,
    memberLevel: level?.levelName,
  });
}
