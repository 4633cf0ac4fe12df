import type { ChannelAnswer } from './channel-answer';
import type { PaymentMethod } from './payment-record';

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
  /** Null until it was tried. */
  answer: ChannelAnswer | null;
}

/** A step of an order's refund. */
export interface OrderRefundStep extends RefundStep {
  /** What the payment was made with. */
  method: PaymentMethod;
}

/** A part of an order's line that comes back. */
export interface RefundItem {
  /** The row of `order_items`; null in refunds from before the lines were named. */
  orderItemId: number | null;
  productId: number;
  productName: string;
  quantity: number;
  /** Yuan. */
  amount: number;
  /** Whether the goods return to stock. */
  toStock: boolean;
}

/** "failed" is one that was given up before any money moved. */
export type RefundStatus = 'pending' | 'completed' | 'failed';

/** How the money went: the way it came, all of it in cash, or all of it to the member's balance. */
export type RefundMethod = 'original' | 'cash' | 'balance';

/** A refund, stored before any of its money moves. Amounts are in yuan. */
export interface Refund {
  id: number;
  refundNo: string;
  orderId: number;
  orderNo: string;
  /** "full" gives back the whole order at once. */
  type: 'full' | 'partial';
  method: RefundMethod;
  amount: number;
  items: readonly RefundItem[];
  /** Null in refunds from before the payments were told apart. */
  steps: readonly OrderRefundStep[] | null;
  status: RefundStatus;
  /** What goes to the member's balance. */
  memberCardRefund: number;
  /** Points that come back. */
  pointsRefund: number;
  operatorId: number;
  operatorName: string | null;
  createdAt: string;
}
