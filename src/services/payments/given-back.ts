import type { ChannelAnswer } from '../../models/channel-answer';
import type { PendingPayment } from '../../models/payment-record';
import type { RefundStep } from '../../models/refund';
import type { PaymentChannel } from './payment-channel';

export const refundNoOf = ({ payOrderNo }: PendingPayment): string => `R${payOrderNo}`;

/**
 * Refunds of payments that no order holds, from their first request until the channel has said how they ended. Each has one
 * number, however often it is tried.
 */
export class GivenBack {
  /** "accepted": the channel is carrying it out, and is only asked from then on. */
  private readonly underWay = new Map<string, 'sent' | 'accepted'>();

  /** After a start: it may have been sent before. */
  expect({ payOrderNo }: PendingPayment): void {
    this.underWay.set(payOrderNo, 'sent');
  }

  /** Whether the money may reach the customer yet. */
  isUnderWay(payOrderNo: string): boolean {
    return this.underWay.has(payOrderNo);
  }

  /** Whether the customer has the money by now: it is only asked for, where the channel can be asked. */
  async hasArrived(channel: PaymentChannel, payment: PendingPayment): Promise<boolean> {
    const answer = this.isUnderWay(payment.payOrderNo) ? await channel.queryRefund?.(payment, this.stepOf(payment)) : undefined;
    return answer?.state === 'done' && !answer.underWay;
  }

  /** "done" with `underWay` where the channel has yet to say how it ended. */
  async try(channel: PaymentChannel, payment: PendingPayment): Promise<ChannelAnswer> {
    const { payOrderNo } = payment;
    const before = this.underWay.get(payOrderNo);
    const step = this.stepOf(payment);
    if (!before) this.underWay.set(payOrderNo, 'sent');
    const answer = await (before === 'accepted' && channel.queryRefund ? channel.queryRefund(payment, step) : channel.refund(payment, step));
    if (answer.state === 'refused' || (answer.state === 'done' && !(answer.underWay && channel.queryRefund))) {
      this.underWay.delete(payOrderNo);
      return answer.state === 'done' ? { state: 'done' } : answer;
    }
    if (answer.state === 'done') this.underWay.set(payOrderNo, 'accepted');
    // A channel that has lost what it had accepted is sent the same refund again.
    else if (answer.state === 'unknown' && answer.unheardOf) this.underWay.set(payOrderNo, 'sent');
    return answer;
  }

  private stepOf(payment: PendingPayment): RefundStep {
    const { payOrderNo, amount, pointsUsed } = payment;
    return { no: refundNoOf(payment), payOrderNo, amount, points: pointsUsed ?? 0, inCash: false, answer: this.isUnderWay(payOrderNo) ? { state: 'unknown', message: '' } : null };
  }
}
