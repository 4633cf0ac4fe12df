import type { ChannelAnswer } from '../../../models/channel-answer';
import type { MemberMove, MoveKind } from '../../../models/member-move';
import type { PaymentRecord } from '../../../models/payment-record';
import type { RefundStep } from '../../../models/refund';
import { S } from '../../../l10n/localization-service';
import type { PaymentChannel } from '../../payments/payment-channel';
import { moveMemberMoney, withdrawMove } from './member-money';

const moveOf = (kind: MoveKind, { memberCardNo }: PaymentRecord, amount: number): MemberMove => ({
  kind,
  cardNo: memberCardNo ?? '',
  amount,
  bonus: 0,
  packageId: null,
  orderNo: null,
  paidBy: null,
  remark: null,
});

/** A member's account as a way to pay. `remarkOf`: what the member's statement says of it. */
function accountChannel(pays: MoveKind, givesBack: MoveKind, amountOf: (paid: PaymentRecord | RefundStep) => number, remarkOf?: (payment: PaymentRecord) => string): PaymentChannel {
  const moveFor = (payment: PaymentRecord): MemberMove => ({ ...moveOf(pays, payment, amountOf(payment)), remark: remarkOf?.(payment) ?? null });
  const cancel = (payment: PaymentRecord): Promise<ChannelAnswer> => withdrawMove(moveFor(payment), payment.payOrderNo);
  return {
    charge: (payment) => moveMemberMoney(moveFor(payment), payment.payOrderNo),
    repeatsCharge: true,
    async query(payment) {
      const answer = await cancel(payment);
      if (answer.state === 'refused') return { state: 'done' };
      return answer.state === 'done' ? { state: 'refused', message: S('members.not_charged') } : answer;
    },
    cancel,
    // A small part of a purchase can be worth less than one point.
    refund: async (payment, step) => (amountOf(step) > 0 ? moveMemberMoney(moveOf(givesBack, payment, amountOf(step)), step.no) : { state: 'done' }),
  };
}

export const balanceChannel = accountChannel('pay', 'refund', ({ amount }) => amount);

export const pointsChannel = accountChannel('points', 'pointsRefund', (paid) => ('points' in paid ? paid.points : (paid.pointsUsed ?? 0)));

/** Goods on credit: the member owes the amount, and owes it no more once the goods come back. */
export const creditChannel = accountChannel('credit', 'creditRefund', ({ amount }) => amount, ({ payOrderNo }) => `挂账销售 订单号:${payOrderNo}`);
