import type { MemberMove } from '../../../models/member-move';
import { S } from '../../../l10n/localization-service';
import { isOpen } from '../../payments/open-payments';
import { takeForMember } from '../take-for-member';
import type { AdjustmentResult } from './adjustments';
import { newMoveNo } from './member-figures';

/**
 * A member pays debts back, in yuan: the cashier has seen the money, by whatever method it came. What the server refuses
 * is handed back.
 */
export async function recordRepaymentByNo(amount: number, cardNo: string, paymentMethod: string, remark: string): Promise<AdjustmentResult> {
  const move: MemberMove = { kind: 'repayment', cardNo, amount, bonus: 0, packageId: null, orderNo: null, paidBy: paymentMethod, remark };
  // Only cash lies in the drawer until it is booked.
  const received = { amount, method: paymentMethod === 'cash' ? 'cash' : 'other', channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null } as const;
  const payment = await takeForMember({ ...received, payOrderNo: newMoveNo('HK'), purpose: { kind: 'member', move, waits: 'staff' } }, 'till');
  if (payment.status === 'confirmed') return { success: true, message: S('members.repaid') };
  // Where the login has ended meanwhile, the payment says nothing of it.
  return { success: false, message: payment.message || S('members.move_unconfirmed'), isUndecided: isOpen(payment) || payment.status === 'paid' };
}
