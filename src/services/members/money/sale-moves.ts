import { database } from '../../../database/database-helper';
import type { Order } from '../../../models/order';
import type { PaymentRecord, PendingPayment } from '../../../models/payment-record';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { setting } from '../../shell/stored-settings';
import { NetworkManager } from '../../sync/network-manager';
import { freeMove } from './free-move';

/** By these words the member's records know it, whatever the language of the till. */
export const keptChange = '零钱转存';

const depositNo = (orderNo: string): string => `CD${orderNo}`;

/**
 * What a sale brings to its member's account: the points that it earned, and the small change that the member leaves
 * there, where its till does that. To be stored with the order, and carried out afterwards.
 */
export function movesOfSale(order: Order, payments: readonly PaymentRecord[], { changeToCard }: { changeToCard: boolean }): Omit<PendingPayment, 'id' | 'createdAt'>[] {
  const { memberNo, orderNo, pointsEarned, changeAmount } = order;
  if (!memberNo) return [];
  const moves: Omit<PendingPayment, 'id' | 'createdAt'>[] = [];
  if (pointsEarned) moves.push(freeMove(`JF${orderNo}`, 'nobody', { kind: 'earned', cardNo: memberNo, amount: pointsEarned, orderNo }));
  const coins = Money.yuanToCents(changeAmount) % 100;
  const keepsCoins = changeToCard && setting('change_to_balance_enabled') && shared(NetworkManager).isOnline;
  if (coins > 0 && keepsCoins && payments.some(({ method }) => method === 'cash')) {
    moves.push(freeMove(depositNo(orderNo), 'customer', { kind: 'change', cardNo: memberNo, amount: Money.centsToYuan(coins), orderNo, remark: keptChange }));
  }
  return moves;
}

/** Cents of change that go to the card and not from hand to hand. */
export const depositIn = (moves: readonly Pick<PendingPayment, 'purpose'>[]): number =>
  moves.reduce((sum, { purpose }) => sum + (purpose.kind === 'member' && purpose.move.kind === 'change' ? Money.yuanToCents(purpose.move.amount) : 0), 0);

/** The same of a stored order, whose receipt can be printed at any time, in yuan; `refused` is what the card did not take, and was handed out. */
export async function depositOf({ orderNo, memberNo, changeAmount }: Order): Promise<{ kept: number; refused: number }> {
  const none = { kept: 0, refused: 0 };
  if (!memberNo || Money.yuanToCents(changeAmount) % 100 === 0) return none;
  const no = depositNo(orderNo);
  // It is among the payments until the card has it, or for good where that was refused.
  const [deposit] = await database().query<{ yuan: number; isKept: number }>(
    `SELECT purpose ->> '$.move.amount' AS yuan, status IN ('paid', 'confirmed') AS isKept FROM pending_payments WHERE order_no = ?
     UNION ALL SELECT move ->> 'amount', state IN ('sent', 'done') FROM member_moves WHERE move_no = ? AND kind = 'change' LIMIT 1`,
    [no, no],
  );
  return deposit ? { ...none, [deposit.isKept ? 'kept' : 'refused']: deposit.yuan } : none;
}
