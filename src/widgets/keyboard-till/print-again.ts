/*
 * Gathers what a receipt needs besides the order itself, sends it to the printer and turns the
 * result into a message and a boolean. The caller needs to show no message of its own.
 */
import { S } from '../../l10n/localization-service';
import type { Order } from '../../models/order';
import { buyerOf } from '../../services/orders/buyer-of';
import { ESCPOSReceiptPrinter } from '../../services/printing/escpos-receipt-printer';
import { AuthService } from '../../services/session/auth-service';
import { shared } from '../../utils/registry';
import { tillMessages } from '../cart/till-messages';

/** The receipt of an order once more. Tells what became of it, and answers whether it was printed. */
export async function printAgain(order: Order): Promise<boolean> {
  // Balance and points come from the order's own fields, not from the member looked up below.
  const { orderNo, memberBalanceAfter: memberBalance, memberPointsAfter: memberPoints, pointsEarned: memberPointsEarned } = order;
  const cashierName = shared(AuthService).currentUser?.userName || '收银员';
  // Only the level is taken from the buyer; where there is none, the receipt gets undefined.
  const { level } = await buyerOf(order);
  const result = await shared(ESCPOSReceiptPrinter).printOrder(order, { cashierName, memberBalance, memberPoints, memberPointsEarned, memberLevel: level?.levelName });
  if (result.state === 'printed') return tillMessages.center(S('keyboard.reprinted', { number: orderNo }), 'green'), true;
  // Any result other than 'printed' and 'noPrinter' brings its own reason.
  const reason = result.state === 'noPrinter' ? S('keyboard.no_printer') : result.reason;
  return tillMessages.center(S('keyboard.reprint_failed', { reason }), 'red'), false;
}
