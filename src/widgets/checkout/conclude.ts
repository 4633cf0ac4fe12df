import { S } from '../../l10n/localization-service';
import { paymentName } from '../../models/payment-methods';
import type { PaymentRecord } from '../../models/payment-record';
import type { SaleService } from '../../services/cart/sale-service';
import type { PayOutcome } from '../../services/checkout/pay-sale';
import { speakOfPart } from '../../services/voice/till-voice';
import { Money } from '../../utils/money';
import { tillMessages } from '../cart/till-messages';
import { ask } from '../shell/layers/navigator';
import { SettleFailedDialog } from './settle-failed-dialog';

/** Tells the cashier how a payment ended. Answers whether the sale has left the till. */
export async function conclude(service: SaleService, outcome: PayOutcome): Promise<boolean> {
  switch (outcome.state) {
    case 'settled':
      return true;
    case 'open':
      tillMessages.center(S('checkout.set_aside'), 'orange');
      return true;
    case 'refused':
      tillMessages.error(S('checkout.payment_failed', { reason: outcome.message }));
      return false;
    case 'noChannel':
      tillMessages.error(S('checkout.payment_channel_not_configured'));
      return false;
    case 'busy':
      tillMessages.center(S('cashier.paying_wait'), 'orange');
      return false;
    case 'part':
      tillMessages.success(partPaid(outcome.payment, Money.display(service.totals.left)));
      speakOfPart(service.sale, outcome.payment);
      return false;
    case 'notStored': {
      // Cash that was to complete the sale is in the cashier's hand, and is counted with the next try.
      if (service.totals.left > 0 || !service.payments.some(({ channel }) => channel)) return tillMessages.error(outcome.message), false;
      const choice = await ask(SettleFailedDialog, { service, reason: outcome.message }, { dismissible: false });
      return choice === 'settled' || choice === 'aside';
    }
    case 'undone':
      return false;
  }
}

/** What a payment has brought, and what is left to pay. */
function partPaid({ method, amount }: PaymentRecord, left: string): string {
  const figures = { amount: amount.toFixed(2), left };
  return method === 'points' ? S('checkout.points_part_paid', figures) : S('checkout.part_paid', { name: paymentName(method, { balance: 'checkout.balance', scan: 'times_cards.pay_scan' }), ...figures });
}
