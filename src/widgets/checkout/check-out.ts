import type { SaleService } from '../../services/cart/sale-service';
import { payInCash } from '../../services/checkout/pay-sale';
import { isOpen } from '../../services/payments/open-payments';
import { lookUpsOf } from '../cart/look-ups';
import { tillMessages } from '../cart/till-messages';
import { ask } from '../shell/layers/navigator';
import { CheckoutDialog, type CheckoutDialogProps } from './checkout-dialog';
import { conclude } from './conclude';
import { isMoneyWaiting, readyToPay } from './ready-to-pay';
import { watchPayment } from './watch-payment';

interface Coming {
  service: SaleService;
  /** Whether it is cash that still waits. */
  givesWay: boolean;
  /** The last key that chose how to pay, before there was a dialog to take it. */
  methodKey?: string;
}

/** They open a dialog of their own. */
const cardKeys = new Set(['F3', 'F4']);

let coming: Coming | null = null;

/** Whether a till's checkout is about to open, or open: what its cashier types is meant for that. */
export const isOpening = (service: SaleService): boolean => coming?.service === service;

/** For the keys that choose in the checkout how to pay, where that is still on its way: it takes the last one once it opens. */
export function noteMethodKey({ key }: Pick<KeyboardEvent, 'key'>): void {
  if (coming && /^F[1-4]$/.test(key)) coming.methodKey = key;
}

export interface Opening extends Omit<CheckoutDialogProps, 'service' | 'methodKey'> {
  /** In cash, without a dialog: any other way to pay takes its place while it waits. */
  inCash?: boolean;
  /** Takes the money in the till's own way, in the place of the dialog. */
  take?: () => Promise<unknown>;
}

/** Takes the money for what is in a cart, once all that was scanned is in it; one at a time, whatever was tapped or typed twice. */
export async function checkOut(service: SaleService, { inCash = false, take, ...opening }: Opening = {}): Promise<void> {
  const lookUps = lookUpsOf(service);
  if ((coming && (inCash || !coming.givesWay)) || (service.isEmpty && !lookUps.isRunning)) return;
  if (!service.isAllowed('pay')) return tillMessages.noPermission('rights.sell');
  const mine: Coming = { service, givesWay: inCash };
  coming = mine;
  try {
    if (!(await (inCash ? readyToPay(service) : lookUps.whenReady())) || service.isEmpty || coming !== mine) return;
    mine.givesWay = false;
    const open = service.payments.find(isOpen);
    if (open) return await watchPayment(service, open);
    if (take) return void (await take());
    // What was paid before counts, and for free goods nobody hands over cash: both have to be seen.
    if (!inCash || service.payments.length || service.totals.due === 0) {
      // No card is asked for in front of a code that was shown meanwhile, and pays.
      const isLate = isMoneyWaiting(service) && cardKeys.has(mine.methodKey ?? '');
      return void (await ask(CheckoutDialog, { service, ...opening, methodKey: isLate ? undefined : mine.methodKey }, { dismissible: false }));
    }
    service.payWith('cash');
    // Whoever pays otherwise after all is not charged as for cash.
    if (!(await conclude(service, await payInCash(service, service.totals.left)))) service.leaveCheckout();
  } finally {
    if (coming === mine) coming = null;
  }
}
