import { methodOfWallet } from '../../models/payment-methods';
import { walletOf } from '../../services/cart/scanned-code';
import { newMoveNo } from '../../services/members/money/member-figures';
import { outcomeOfRecharge, type Recharge, type RechargeOutcome } from '../../services/members/money/recharge';
import { Money } from '../../utils/money';
import { showTaking } from '../payments/show-taking';
import type { QuickRechargeState } from './quick-recharge-state';

/** Takes a recharge with its payment's dialog above everything, until nobody has to wait for it any longer. */
export function takeRecharge(state: QuickRechargeState, wanted: Recharge, code?: string): Promise<RechargeOutcome | null> {
  const payOrderNo = newMoveNo('RC');
  const method = code ? methodOfWallet(walletOf(code)) : 'cash';
  return showTaking({ payOrderNo, method, cents: Money.yuanToCents(wanted.amount) }, () => state.take(wanted, payOrderNo, code), (payment) => outcomeOfRecharge(wanted, payment));
}
