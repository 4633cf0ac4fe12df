import type { MemberMove } from '../../../models/member-move';
import type { PendingPayment, Waiting } from '../../../models/payment-record';

type Moved = Partial<MemberMove> & Pick<MemberMove, 'kind' | 'cardNo' | 'amount'>;

/** A move that nobody pays for, as a payment of 0: stored first, and repeated until the server has answered. */
export const freeMove = (payOrderNo: string, waits: Waiting, move: Moved): Omit<PendingPayment, 'id' | 'createdAt'> => ({
  payOrderNo,
  method: 'cash',
  amount: 0,
  channel: null,
  transactionId: null,
  sxfUuid: null,
  memberCardNo: move.cardNo,
  pointsUsed: null,
  status: 'paid',
  reason: '',
  purpose: { kind: 'member', move: { bonus: 0, packageId: null, orderNo: null, paidBy: null, remark: null, ...move }, waits },
  wallet: null,
  taken: true,
  message: '',
});
