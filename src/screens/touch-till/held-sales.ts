import { S } from '../../l10n/localization-service';
import { SaleService } from '../../services/cart/sale-service';
import { SaleStore } from '../../services/cart/sale-store';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';

/** A held sale keeps its goods; members come back with their card. */
export async function holdCart(): Promise<void> {
  const service = shared(SaleService);
  if (!shared(PermissionService).canHoldOrder) return tillMessages.noPermission('挂单');
  if (service.isEmpty) return tillMessages.error(S('cashier.cart_empty'));
  await shared(SaleStore).save({ ...service.sale, member: null, level: null, coupon: null }, 'held');
  service.begin();
}

export async function recallCart(): Promise<void> {
  if (!shared(PermissionService).canRecallOrder) return tillMessages.noPermission('取单');
  const [first] = await shared(SaleStore).held('touch');
  if (!first) return tillMessages.info(S('cashier.cart_empty'));
  shared(SaleService).begin(first.sale);
}

export async function clearCart(): Promise<void> {
  shared(SaleService).begin();
}
