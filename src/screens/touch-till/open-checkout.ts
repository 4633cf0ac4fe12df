import { S } from '../../l10n/localization-service';
import { SaleService } from '../../services/cart/sale-service';
import { payInCash } from '../../services/checkout/pay-sale';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import { CheckoutDialog } from '../../widgets/checkout/checkout-dialog';
import { tillMessages } from '../../widgets/cart/till-messages';
import { ask } from '../../widgets/shell/navigator';

let isOpen = false;

/** Takes the money for what is in the cart; one at a time, whatever was tapped or typed twice. */
export async function openCheckout({ inCash = false } = {}): Promise<void> {
  const service = shared(SaleService);
  if (isOpen) return;
  if (service.isEmpty) return tillMessages.error(S('cashier.cart_empty'));
  if (!shared(PermissionService).hasPosPermission('cashier', 'process_sale')) return tillMessages.noPermission('处理销售');
  isOpen = true;
  try {
    // What was paid before counts: it has to be seen.
    if (inCash && !service.payments.length && service.totals.due > 0) {
      if ((await payInCash(service, service.totals.left)) === 'failed') tillMessages.error('订单保存失败，请检查数据库或联系管理员');
    } else {
      await ask(CheckoutDialog, { service }, { dismissible: false });
    }
  } finally {
    isOpen = false;
  }
}
