import type { SaleService } from '../../services/cart/sale-service';
import { payInCash } from '../../services/checkout/pay-sale';
import { isOpen } from '../../services/payments/open-payments';
import { lookUpsOf } from '../cart/look-ups';
import { tillMessages } from '../cart/till-messages';
import { ask } from '../shell/layers/navigator';
import { CheckoutDialog, type CheckoutDialogProps } from './checkout-dialog';
import { conclude } from './conclude';
import { readyToPay } from './ready-to-pay';
import { watchPayment } from './watch-payment';

interface Coming {
  service: SaleService;
  /** Whether it is cash that still waits. */
  givesWay: boolean;
  /** Whether its cashier has chosen cash before there was a dialog to say so. */
  isCashChosen?: boolean;
}

let coming: Coming | null = null;

/** Whether a till's checkout is about to open, or open: what its cashier types is meant for that. */
export const isOpening = (service: SaleService): boolean => coming?.service === service;

/** For the keys that choose in the checkout how to pay, where that is still on its way: the last one counts. */
export function noteMethodKey({ key }: Pick<KeyboardEvent, 'key'>): void {
  if (coming && /^F[1-4]$/.test(key)) coming.isCashChosen = key === 'F2';
}

export interface Opening extends Omit<CheckoutDialogProps, 'service' | 'isCashChosen'> {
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
    if (!inCash || service.payments.length || service.totals.due === 0) return void (await ask(CheckoutDialog, { service, ...opening, isCashChosen: mine.isCashChosen }, { dismissible: false }));
    service.payWith('cash');
    // Whoever pays otherwise after all is not charged as for cash.
    if (!(await conclude(service, await payInCash(service, service.totals.left)))) service.leaveCheckout();
  } finally {
    if (coming === mine) coming = null;
  }
}
