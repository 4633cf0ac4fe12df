import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { paymentName } from '../../models/payment-methods';
import type { PaymentMethod, PendingPayment } from '../../models/payment-record';
import type { ChannelKey } from '../../services/payments/channel-configs';
import { type ChargingPlace, paymentWaits } from '../../services/payments/channel-times';
import { isOpen } from '../../services/payments/open-payments';
import { PendingPaymentService } from '../../services/payments/pending-payment-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { ClockIcon } from '../shell/icons';
import type { DialogProps } from '../shell/layers/navigator';
import { MessageBar } from '../shell/messages/message-bar';
import styles from './payment-dialog.module.css';
import { lookOf } from './payment-look';

export interface PaymentDialogProps {
  /** The payment as it stands; none while it is being prepared, and once it has left the list. */
  find: () => PendingPayment | undefined;
  method: PaymentMethod;
  cents: number;
  place: ChargingPlace;
  /** What it is for leaves the till with it; absent where it cannot. */
  setAside?: (payment: PendingPayment) => Promise<void>;
}

/** Milliseconds for which a channel may take its time before the cashier can do without its answer. */
const patience = 8000;

/**
 * One payment, from its request until nobody has to wait for it any longer. While the customer confirms, or the channel
 * takes too long to answer, the cashier may give up; after waiting in vain, decide what becomes of it.
 */
export const PaymentDialog = observer(function PaymentDialog({ find, method: expected, cents, place, setAside, close }: PaymentDialogProps & DialogProps<void>) {
  const payment = find();
  const method = payment?.method ?? expected;
  const { color, Icon } = lookOf(method);
  const [isLong, setLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLong(true), patience);
    return () => clearTimeout(timer);
  }, []);
  const question = payment && shared(PendingPaymentService).questions.get(payment.payOrderNo);
  const isUnconfirmed = !!payment && shared(PendingPaymentService).unconfirmed.has(payment.payOrderNo);
  useEffect(() => {
    let wasOpen = false;
    return reaction(
      () => !!find() && isOpen(find()!),
      (isNowOpen) => {
        if (wasOpen && !isNowOpen) close();
        wasOpen = isNowOpen;
      },
      { fireImmediately: true },
    );
  }, [find, close]);
  if (payment?.status === 'pending') return <InVain payment={payment} place={place} setAside={setAside} close={close} />;
  return (
    <section className={styles.card} style={{ '--channel': color } as object}>
      <span className={styles.sign}>
        <Icon size={44} />
      </span>
      <h2>{paymentName(method)}</h2>
      <b className={styles.amount}>¥{Money.display(cents)}</b>
      <Wheel size={36} />
      <p role="status">
        {S(isUnconfirmed ? 'checkout.waiting_password' : 'payments.please_wait')}
        {question && ` (${question}/${paymentWaits(payment.channel as ChannelKey, place).length})`}
      </p>
      {payment && (question || isLong) && (
        <TouchButton wide onClick={() => giveUp(payment)}>
          {S('payments.cancel')}
        </TouchButton>
      )}
    </section>
  );
});

/** With a payment company, the customer can confirm at this very moment. */
async function giveUp({ payOrderNo, channel }: PendingPayment): Promise<void> {
  const isFree = await shared(PendingPaymentService).undo(payOrderNo);
  if (isFree && channel) MessageBar.show(S('payments.may_still_come'));
}

/** Nobody can say whether the customer has paid. */
function InVain({ payment, place, setAside, close }: Pick<PaymentDialogProps, 'place' | 'setAside'> & { payment: PendingPayment } & DialogProps<void>) {
  const { payOrderNo } = payment;
  const payments = shared(PendingPaymentService);
  return (
    <section className={styles.card} data-vain>
      <span className={styles.sign}>
        <ClockIcon size={44} />
      </span>
      <h2>{S('payments.too_late')}</h2>
      <p>
        <b>{S('payments.no_result')}</b>
      </p>
      {payment.channel && <p>{S('checkout.look_at_phone')}</p>}
      <small>{S('payments.order_number', { number: payOrderNo })}</small>
      <div className={styles.choices}>
        <TouchButton kind="primary" onClick={() => void payments.waitOn(payOrderNo, place)}>
          {S('payments.wait_on')}
        </TouchButton>
        <TouchButton kind="danger" onClick={() => giveUp(payment)}>
          {S('payments.cancel')}
        </TouchButton>
        {setAside && (
          <TouchButton onClick={() => setAside(payment).then(() => close())}>
            {S('checkout.put_aside')}
          </TouchButton>
        )}
      </div>
    </section>
  );
}
