/*
 * Offers three ways out when a paid sale could not be stored: store it again, release its
 * payments, or put it aside. Each way does its work on the service first and closes the dialog
 * last, with the choice that tells the caller how it ended.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { SaleService } from '../../services/cart/sale-service';
import { completeSale } from '../../services/checkout/pay-sale';
import { releasePayments } from '../../services/checkout/release-payments';
import { PendingPaymentService } from '../../services/payments/pending-payment-service';
import { shared } from '../../utils/registry';
import { tillMessages } from '../cart/till-messages';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { WarningIcon } from '../shell/icons';
import type { DialogProps } from '../shell/layers/navigator';

/** "settled": stored after all. "again": the codes were given back, to be paid anew. "aside": stored later. */
export type SettleFailedChoice = 'settled' | 'again' | 'aside';

/** The customer has paid, and the order is not stored. */
export const SettleFailedDialog = observer(function SettleFailedDialog({ service, reason, close }: { service: SaleService; reason: string } & DialogProps<SettleFailedChoice>) {
  // Only 'settled' closes the dialog. 'notStored' shows its message and leaves the three choices
  // open for another try.
  const again = async () => {
    const outcome = await completeSale(service);
    if (outcome.state === 'settled') close('settled');
    else if (outcome.state === 'notStored') tillMessages.error(outcome.message);
  };
  const payAnew = async () => {
    // Payments without a channel are left out of the release; those that come back in `kept` are
    // named by their payOrderNo.
    const { kept } = await releasePayments(service, service.payments.filter(({ channel }) => channel));
    if (kept.length) tillMessages.error(`${S('checkout.not_refunded')}: ${kept.map(({ payOrderNo }) => payOrderNo).join(', ')}`);
    close('again');
  };
  const setAside = async () => {
    // The list is taken before the sale is set aside, so the marking below does not depend on what
    // service.payments holds afterwards.
    const { payments } = service;
    await service.setAside();
    // One rejected mark skips the message and the close, so the dialog stays open.
    await Promise.all(payments.map(({ payOrderNo }) => shared(PendingPaymentService).setAside(payOrderNo, '订单保存失败')));
    tillMessages.center(S('checkout.set_aside'), 'orange');
    close('aside');
  };
  const actions = (
    <>
      <TouchButton onClick={setAside}>{S('checkout.put_aside')}</TouchButton>
      <TouchButton onClick={payAnew}>{S('checkout.pay_anew')}</TouchButton>
      <TouchButton kind="primary" onClick={again}>
        {S('checkout.try_anew')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('checkout.settle_trouble')} icon={<WarningIcon size={28} />} actions={actions} onConfirm={() => void again()}>
      <p>
        <b>{S('checkout.look_at_phone')}</b>
      </p>
      <p>{S('checkout.reason', { reason })}</p>
    </DialogFrame>
  );
});
