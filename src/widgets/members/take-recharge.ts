import { when } from 'mobx';
import { methodOfWallet } from '../../models/payment-methods';
import type { PendingPayment } from '../../models/payment-record';
import { walletOf } from '../../services/cart/scanned-code';
import { newMoveNo } from '../../services/members/money/member-figures';
import { outcomeOfRecharge, type Recharge, type RechargeOutcome } from '../../services/members/money/recharge';
import { isOpen, OpenPayments } from '../../services/payments/open-payments';
import { PendingPaymentService } from '../../services/payments/pending-payment-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { PaymentDialog } from '../payments/payment-dialog';
import { navigator } from '../shell/layers/navigator';
import type { QuickRechargeState } from './quick-recharge-state';

/** How long a payment that has come is watched until it stands on the card. */
const bookedWithin = 10_000;

/** Takes a recharge with its payment's dialog above everything, until nobody has to wait for it any longer. */
export async function takeRecharge(state: QuickRechargeState, wanted: Recharge, code?: string): Promise<RechargeOutcome | null> {
  const payOrderNo = newMoveNo('RC');
  const find = (): PendingPayment | undefined => shared(OpenPayments).find(payOrderNo);
  const setAside = (): Promise<void> => shared(PendingPaymentService).setAside(payOrderNo);
  const method = code ? methodOfWallet(walletOf(code)) : 'cash';
  const dialog = navigator().openDialog(PaymentDialog, { find, method, cents: Money.yuanToCents(wanted.amount), place: 'panel' as const, setAside }, { dismissible: false });
  const isWaiting = (): boolean => !!find() && isOpen(find()!);
  const outcome = await state.take(wanted, payOrderNo, code).finally(() => {
    if (!isWaiting()) dialog.close();
  });
  if (outcome?.state !== 'open') return outcome;
  await dialog.result;
  await when(() => find()?.status !== 'paid', { timeout: bookedWithin }).catch(() => undefined);
  const payment = find() ?? { ...outcome.payment, status: 'confirmed' as const };
  const standing = await outcomeOfRecharge(wanted, payment);
  // Whatever is still undecided stays on the list of payments.
  if (standing.state === 'open') await setAside();
  return standing;
}
