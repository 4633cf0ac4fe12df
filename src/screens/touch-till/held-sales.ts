/*
 * Carts are put aside, taken up again or cleared here. Holding and clearing both go through
 * giveBack first, so that a cart does not vanish while payments for it remain; recalling holds the
 * present cart before it begins the chosen one. The work is done on the shared SaleService, with
 * held sales kept in SaleStore.
 */
import { S } from '../../l10n/localization-service';
import type { Sale } from '../../models/sale';
import { SaleService } from '../../services/cart/sale-service';
import { type HeldSale, SaleStore } from '../../services/cart/sale-store';
import { totalsOf } from '../../services/cart/totals';
import { releasePayments } from '../../services/checkout/release-payments';
import { OperationLogService } from '../../services/logs/operation-log-service';
import { PermissionService } from '../../services/session/permission-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { HeldSalesDialog, type HeldSalesDialogProps } from '../../widgets/cart/held-sales-dialog';
import { tillMessages } from '../../widgets/cart/till-messages';
import { notice } from '../../widgets/shell/confirm';
import { ask } from '../../widgets/shell/navigator';

/** A held sale keeps its goods; members come back with their card. */
export async function holdCart(): Promise<void> {
  const service = shared(SaleService);
  if (!shared(PermissionService).canHoldOrder) return tillMessages.noPermission('挂单');
  if (service.isEmpty) return tillMessages.error(S('cashier.cart_empty'));
  if (!(await giveBack(service))) return;
  // The store gets a copy without member, level and coupon. It has to be saved before begin()
  // replaces the sale, and the log line needs the old sale too.
  await shared(SaleStore).save({ ...service.sale, member: null, level: null, coupon: null }, 'held');
  void shared(OperationLogService).logSuspend(service.sale.lines.length, amountOf(service.sale));
  service.begin();
}

/** What is in the cart meanwhile is held in its turn. */
export async function recallCart(): Promise<void> {
  if (!shared(PermissionService).canRecallOrder) return tillMessages.noPermission('取单');
  const store = shared(SaleStore);
  const held = await store.held('touch');
  if (!held.length) return;
  const chosen = await ask<HeldSalesDialogProps, HeldSale>(HeldSalesDialog, { held, onDelete: (gone) => store.removeAll(gone.map(({ sale }) => sale.id)) });
  if (!chosen) return;
  const service = shared(SaleService);
  if (!service.isEmpty) await holdCart();
  // holdCart can give up, for want of the right or because a payment could not be returned, and it
  // does not answer whether it did. A cart that is still filled is the sign, and the chosen sale
  // then stays held.
  if (!service.isEmpty) return;
  service.begin(chosen.sale);
  await service.save();
  void shared(OperationLogService).logResume(chosen.sale.lines.length, amountOf(chosen.sale));
}

export async function clearCart(): Promise<void> {
  const service = shared(SaleService);
  if (!(await giveBack(service))) return;
  // An empty cart is begun anew as well, but leaves no entry in the log.
  if (!service.isEmpty) void shared(OperationLogService).logCartClear(service.sale.lines.length, amountOf(service.sale));
  service.begin();
}

/** What was paid for the cart goes back before the cart goes. Answers whether it did. */
async function giveBack(service: SaleService): Promise<boolean> {
  // While money is being taken, the payments are not settled enough to be released; the comma
  // expression shows the message and answers false.
  if (service.storing || service.preparing) return tillMessages.center('正在收款，请稍候', 'orange'), false;
  const { cash, kept } = await releasePayments(service);
  if (cash > 0) await notice({ title: `请退还现金￥${Money.display(cash)}` });
  // If one of two payments cannot be returned, kept has one entry and the answer is false, so the
  // callers leave the cart alone. Cash that was released has been announced by then.
  if (kept.length) tillMessages.error('付款退还失败，购物车已保留');
  return kept.length === 0;
}

const amountOf = (sale: Sale): number => Money.centsToYuan(totalsOf(sale, []).goods);
