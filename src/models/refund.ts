import type { ChannelAnswer } from './channel-answer';

/** What one payment of an order gives back. */
export interface RefundStep {
  /** This step's own number: repeated under it, the money moves once. */
  no: string;
  /** The payment that gives back. */
  payOrderNo: string;
  /** Yuan. */
  amount: number;
  points: number;
  /** Handed out by the cashier instead of through the payment's own channel. */
  inCash: boolean;
  /** The member's figure before the step, where a lost answer is decided by it. */
  before: number | null;
  /** Null until it was tried. */
  answer: ChannelAnswer | null;
}

/** A part of an order's line that comes back. */
export interface RefundItem {
  /** The row of `order_items`. */
  orderItemId: number;
  productId: number;
  productName: string;
  quantity: number;
  /** Yuan. */
  amount: number;
  /** Whether the goods return to stock. */
  toStock: boolean;
}

export type RefundStatus = 'pending' | 'completed' | 'failed';

/** A refund, stored before any of its money moves. Amounts are in yuan. */
export interface Refund {
  id: number;
  refundNo: string;
  orderId: number;
  orderNo: string;
  amount: number;
  reason: string | null;
  items: readonly RefundItem[];
  steps: readonly RefundStep[];
  status: RefundStatus;
  createdAt: string;
}
