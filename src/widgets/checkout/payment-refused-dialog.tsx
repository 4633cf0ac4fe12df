/*
 * Tells the cashier that a customer's code did not pay, and offers three ways on: close, see the
 * open payments, or scan another code. The dialog answers only with what was chosen; the function
 * that opens it shows the list itself and passes a new code to its caller for charging.
 */
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import { walletOf } from '../../services/cart/scanned-code';
import { TouchButton } from '../kit/touch-button';
import { ErrorIcon } from '../shell/icons';
import { refuseScan } from '../shell/keys/refuse-scan';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';

/**
 * Closing the dialog plainly gives neither of these, and tellPaymentRefused then returns null.
 */
type Answer = { next: 'list' } | { next: 'charge'; code: string };

function PaymentRefusedDialog({ message, close }: { message: string } & DialogProps<Answer>) {
  const actions = (
    <>
      <TouchButton onClick={() => close({ next: 'list' })}>{S('checkout.see_open_payments')}</TouchButton>
      <TouchButton kind="primary" onClick={() => close()}>
        {S('common.close')}
      </TouchButton>
    </>
  );
  // Only a code that belongs to a known wallet closes the dialog; other scans are refused and it
  // stays open.
  const takeScan = (code: string) => (walletOf(code) ? close({ next: 'charge', code }) : refuseScan());
  return (
    <DialogFrame title={S('cashier.payment_failed')} icon={<ErrorIcon size={28} />} actions={actions} onConfirm={() => close()} scans={takeScan}>
      {inOwnWords(message) || S('checkout.refused_and_listed')}
    </DialogFrame>
  );
}

/** Tells why a customer's code did not pay. Answers the code that the customer shows instead, to be charged at once. */
export async function tellPaymentRefused(message: string): Promise<string | null> {
  const answer = await ask(PaymentRefusedDialog, { message });
  if (answer?.next === 'charge') return answer.code;
  // The list's module is loaded only when it is wanted. The wait lasts until showPendingPayments
  // is done, and null then tells the caller that there is nothing to charge.
  if (answer?.next === 'list') await (await import('../payments/pending-payments-dialog')).showPendingPayments({ showsAll: true });
  return null;
}
