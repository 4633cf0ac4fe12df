import type { MemberMove } from '../../../models/member-move';
import { S } from '../../../l10n/localization-service';
import type { AdjustmentResult } from './adjustments';
import { newMoveNo } from './member-figures';
import { takeForMember } from '../take-for-member';

/**
 * A member pays debts back, in yuan: the cashier has seen the money, by whatever method it came. What the server refuses
 * is handed back.
 */
export async function recordRepaymentByNo(amount: number, cardNo: string, paymentMethod: string, remark: string): Promise<AdjustmentResult> {
  const move: MemberMove = { kind: 'repayment', cardNo, amount, bonus: 0, packageId: null, orderNo: null, paidBy: paymentMethod, remark };
  const received = { amount, method: 'cash', channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null } as const;
  const { status, message } = await takeForMember({ ...received, payOrderNo: newMoveNo('HK'), purpose: { kind: 'member', move } }, 'till');
  return status === 'confirmed' ? { success: true, message: S('members.repaid') } : { success: false, message, isUndecided: status === 'paid' };
}
