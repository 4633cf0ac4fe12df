import { S } from '../../l10n/localization-service';
import { SaleService } from '../../services/cart/sale-service';
import { completeSale, payInCash } from '../../services/checkout/pay-sale';
import { isOpen } from '../../services/payments/open-payments';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import { LookUps } from '../../widgets/cart/look-ups';
import { tillMessages } from '../../widgets/cart/till-messages';
import { CheckoutDialog, type CheckoutDialogProps } from '../../widgets/checkout/checkout-dialog';
import { conclude } from '../../widgets/checkout/conclude';
import { watchPayment } from '../../widgets/checkout/watch-payment';
import { ask, navigator } from '../../widgets/shell/navigator';

let isOpening = false;

interface Opening extends Omit<CheckoutDialogProps, 'service'> {
  /** Settles what is due in cash, without a dialog. */
  inCash?: boolean;
}

/** Takes the money for what is in the cart; one at a time, whatever was tapped or typed twice. */
export async function openCheckout({ inCash = false, ...opening }: Opening = {}): Promise<void> {
  const service = shared(SaleService);
  const { isRunning, whenReady } = shared(LookUps);
  if (isOpening) return;
  if (service.isEmpty && !isRunning()) return tillMessages.error(S('cashier.cart_empty'));
  if (!shared(PermissionService).hasPosPermission('cashier', 'process_sale')) return tillMessages.noPermission('处理销售');
  isOpening = true;
  try {
    await whenReady();
    // What was looked up can have a question of its own.
    if (service.isEmpty || navigator().top?.kind === 'dialog') return;
    const open = service.payments.find(isOpen);
    if (open) return await watchPayment(service, open);
    // What was paid before counts: it has to be seen.
    if (!inCash || service.payments.length) return void (await ask(CheckoutDialog, { service, ...opening }, { dismissible: false }));
    service.payWith('cash');
    const { left } = service.totals;
    await conclude(service, left > 0 ? await payInCash(service, left) : await completeSale(service));
  } finally {
    isOpening = false;
  }
}
