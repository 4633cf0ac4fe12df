import type { ChannelAnswer } from '../../models/channel-answer';
import type { PaymentRecord, Wallet } from '../../models/payment-record';
import type { RefundStep } from '../../models/refund';

export interface Charge {
  /** What the customer showed. It is sent once, and neither stored nor logged. */
  code: string;
  wallet: Wallet | null;
  /** The title that the customer reads. */
  subject: string;
}

/**
 * One way in which money reaches the till: an aggregator, the member's account, the cashier's hand. No call throws:
 * whatever goes wrong is an answer. A channel keeps nothing between calls, since the merchant can change.
 */
export interface PaymentChannel {
  charge(payment: PaymentRecord, charge?: Charge): Promise<ChannelAnswer>;
  /** Whether a charge may be sent again under its number, and takes the money once all the same. A code is charged once. */
  readonly repeatsCharge?: true;
  /** Only finds out; it never takes money. */
  query(payment: PaymentRecord): Promise<ChannelAnswer>;
  /** Closes a payment that is not final; only where the channel can. `done` once the channel says that nobody can pay it any more. */
  cancel?(payment: PaymentRecord): Promise<ChannelAnswer>;
  /** May be repeated: one number gives back once. After an undecided answer in `step`, a refusal proves nothing. */
  refund(payment: PaymentRecord, step: RefundStep): Promise<ChannelAnswer>;
  /** Asks about a refund; only where the channel can be asked. */
  queryRefund?(payment: PaymentRecord, step: RefundStep): Promise<ChannelAnswer>;
}
