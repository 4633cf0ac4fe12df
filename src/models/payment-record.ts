import type { MemberMove } from './member-move';

/** What was paid with. Records from elsewhere may bring other words, which count as another kind of payment. */
export type PaymentMethod = 'cash' | 'wechat' | 'alipay' | 'unionpay' | 'dcep' | 'scan' | 'balance' | 'points' | 'credit' | 'bank' | 'other';

/** The wallet whose code the customer showed, as the channels name it. */
export type Wallet = 'WECHAT' | 'ALIPAY' | 'UNIONPAY' | 'DCEP';

/** One payment, as an order keeps it. The amount is in yuan. */
export interface PaymentRecord {
  /** The number under which the money was taken; no other payment ever has it. */
  payOrderNo: string;
  method: PaymentMethod;
  amount: number;
  /** The key of the aggregator that took it, such as "leshua"; null for money that no aggregator moves. */
  channel: string | null;
  /** The channel's own number of the payment. */
  transactionId: string | null;
  /** Suixingfu's further number of it. */
  sxfUuid: string | null;
  memberCardNo: string | null;
  pointsUsed: number | null;
  /** What the order says of it, such as that it rests on the cashier's word. */
  remark?: string | null;
}

export type PaymentStatus =
  /** Nobody knows yet whether the money has come. The customer stands at the till, which asks; it becomes any of the others. */
  | 'querying'
  /** Nobody knows either, and nobody waits any longer. The till asks on for a day; staff can confirm or undo it. */
  | 'pending'
  /** The money is ours, and stands in no book yet. The till books it until that succeeds: then "confirmed", else "returning". */
  | 'paid'
  /** It must not stay ours: what has come goes back, and so does what may still come. Ends as "cancelled". */
  | 'returning'
  /** The money is ours, and in the books. Nothing follows. */
  | 'confirmed'
  /** The other side has refused it: no money has moved, nor will. Nothing follows. */
  | 'failed'
  /** Closed before it was paid, or given back: nothing of it is ours. Nothing follows. */
  | 'cancelled';

/** What a payment is for: this is booked once it is paid. */
export type Purpose =
  | { kind: 'sale'; saleId: string }
  | { kind: 'member'; move: MemberMove; waits: Waiting }
  | { kind: 'timesCard'; sale: TimesCardSale }
  /** What the channel of an order's payment has refused to give back after all: the cashier hands it out. */
  | { kind: 'refund'; payOrderNo: string }
  /** From an earlier version of the till: the lines of a sale, as JSON. */
  | { kind: 'goods'; cartItems: string };

/** Who waits for a member's account to be changed: a customer for small change, staff with cash or a correction in hand, or nobody. */
export type Waiting = 'customer' | 'staff' | 'nobody';

/** A times card as it was agreed on, whatever becomes of its template. It bears the number of its payment. */
export interface TimesCardSale {
  memberId: number;
  memberNo: string | null;
  templateId: number;
  cardName: string;
  /** Uses. */
  times: number;
  soldAt: string;
  expiresAt: string | null;
  /** Epoch milliseconds at which the server was last asked for the card without an answer; null where it has not been, or has answered. */
  askedAt: number | null;
}

/** A payment under way, from before its request leaves until it is booked or given back. */
export interface PendingPayment extends PaymentRecord {
  id: number;
  status: PaymentStatus;
  /** Why it is on the list of abnormal orders; empty while nobody has to look at it. */
  reason: string;
  purpose: Purpose;
  wallet: Wallet | null;
  /** The other side has said that the money is ours. */
  taken: boolean;
  message: string;
  createdAt: string;
}
