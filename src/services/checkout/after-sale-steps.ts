import type { DatabaseConnection } from '../../database/connection';
import type { Order } from '../../models/order';
import type { PaymentRecord, PendingPayment } from '../../models/payment-record';
import type { Sale } from '../../models/sale';
import { S } from '../../l10n/localization-service';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { Money } from '../../utils/money';
import { standingRounding } from '../cart/standing-rounding';
import { tellOfPurchase } from '../cloud-orders/tell-of-purchase';
import { LossPreventionService } from '../loss-prevention/loss-prevention-service';
import { OperationLogService } from '../logs/operation-log-service';
import { carryOutMoves } from '../members/money/carry-out-moves';
import { MemberTagService } from '../members/member-tag-service';
import { openDrawerForCash, printSaleReceipt } from '../printing/after-sale';
import { tell } from '../shell/notices';
import { speakOfPayment } from '../voice/till-voice';

/** What was sold, as it was when it was stored. */
export interface SoldSale {
  sale: Sale;
  order: Order;
  payments: readonly PaymentRecord[];
  /** What it brings to its member's account. */
  moves: readonly PendingPayment[];
  /** Whether its customer still stands at the till. */
  atTill: boolean;
  /** The file that it is stored in. Once that is closed, another merchant works here: the rest follows the next login there. */
  books: DatabaseConnection;
}

interface AfterSaleStep {
  name: string;
  run: (sold: SoldSale) => unknown;
}

/** What follows a stored sale, in this order. None of them can undo it, and none waits for another. */
const afterSaleSteps: AfterSaleStep[] = [
  { name: '会员账户', run: ({ moves, books }) => void carryOutMoves(moves, books) },
  { name: '钱箱', run: ({ atTill, payments }) => void (atTill && openDrawerForCash(payments)) },
  { name: '语音播报', run: speakOfPayment },
  // No step waits for a printer, nor for the labels that it still prints.
  { name: '防损核销', run: ({ sale, books }) => void shared(LossPreventionService).settleSale(sale, books) },
  { name: '小票', run: ({ order, sale }) => void printSaleReceipt(order, sale) },
  { name: '异常订单提示', run: ({ atTill }) => void (!atTill && tell(S('cashier.pending_order_confirmed'), { kind: 'success', topic: 'payment' })) },
  { name: '会员标签', run: ({ order }) => void (order.memberId !== null && shared(MemberTagService).autoTagMember(order.memberId)) },
  { name: '会员通知', run: ({ order, sale, payments }) => sale.member && tellOfPurchase(sale.member, order, payments) },
  { name: '操作日志', run: logSale },
];

/** Whatever a cashier rounds stands in the log by then; what the shop rounds for cash is a cashier's too. */
async function logSale({ order, sale: { rounding } }: SoldSale): Promise<void> {
  const log = shared(OperationLogService);
  const { finalAmount, roundingAmount } = order;
  if (roundingAmount && roundingAmount > 0 && rounding.by === 'shop' && standingRounding().cashOnly) await log.logRoundOff({ before: Money.centsToYuan(Money.yuanToCents(finalAmount) + Money.yuanToCents(roundingAmount)), after: finalAmount });
  await log.logCheckout(order);
}

export async function takeAfterSaleSteps(sold: SoldSale): Promise<void> {
  for (const { name, run } of afterSaleSteps) {
    if (!sold.books.isOpen) return;
    try {
      await run(sold);
    } catch (error) {
      debugLog(`⚠️ [结算] ${name}: ${String(error)}`);
    }
  }
}
