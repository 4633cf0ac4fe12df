/**
 * One change of a member's money or points, by what it is for. "pay", "points" and "credit" pay for a sale; "refund",
 * "pointsRefund" and "creditRefund" give that back. The figures of each kind stand in `services/members/money/member-moves.ts`.
 */
export type MoveKind = 'pay' | 'refund' | 'points' | 'pointsRefund' | 'recharge' | 'repayment' | 'credit' | 'creditRefund' | 'change' | 'earned' | 'adjustPrincipal' | 'adjustGift' | 'adjustPoints';

/** The figure of a card that a move changes. While one is undecided, no other move of that figure begins. */
export type MemberFigure = 'balance' | 'points' | 'debt';

export interface MemberMove {
  kind: MoveKind;
  cardNo: string;
  /** Yuan, or points for the kinds that move points; negative only where an adjustment takes away. */
  amount: number;
  /** Given on top of a recharge, in yuan. */
  bonus: number;
  /** The recharge package that was chosen. */
  packageId: number | null;
  /** The order that it belongs to. */
  orderNo: string | null;
  /** How the customer paid for it, where that matters to the books. */
  paidBy: string | null;
  remark: string | null;
  /** What of a repayment the customer owes, in yuan: less than its amount where the debt was corrected. */
  owed?: number;
  /** Who took the money of a recharge. */
  operatorId?: number;
}
