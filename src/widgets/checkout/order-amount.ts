/*
 * Guards and applies changes that the cashier makes by hand to what an order costs. Each change
 * first asks the service whether it is refused and tells the cashier why; only then does a dialog
 * ask for the new figure, which is set in cents. The coupon section uses the same check before it
 * opens its own dialog or removes a coupon.
 */
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import * as amounts from '../../services/cart/order-amount';
import type { SaleAction } from '../../services/cart/sale-actions';
import type { SaleService } from '../../services/cart/sale-service';
import { Money } from '../../utils/money';
import { attemptChange } from '../cart/attempt-change';
import { DiscountDialog } from '../cart/dialogs/discount-dialog';
import { PriceModifyDialog } from '../cart/dialogs/price-modify-dialog';
import { tillMessages } from '../cart/till-messages';
import { notice } from '../shell/layers/confirm';
import { ask } from '../shell/layers/navigator';

/** Tells why the order's amount may not be set by hand now. */
function mayChange(service: SaleService, action: SaleAction, what: { right: TextKey; title: TextKey; advice: TextKey }): boolean {
  const refusal = service.refusal(action);
  if (refusal === 'right') tillMessages.center(S('rights.ask_manager', { right: S(what.right) }), 'orange');
  else if (refusal === 'paying') tillMessages.center(S('cashier.paying_wait'), 'orange');
  else if (refusal === 'paid') void notice({ title: S(what.title), content: S(what.advice) });
  // A refusal other than the three above still blocks the change, but without a message.
  return refusal === null;
}

/** Tells the cashier where the activities take more off than was agreed. */
function setAmount(service: SaleService, cents: number, set: typeof amounts.changeOrderAmount): void {
  attemptChange(() => {
    if (set(service, cents)) return;
    // Read after the attempt. With goods of 10000 and promotions of 1500 cents, 8500 are left; if
    // 9000 were agreed, the cashier is told 85.00. Where the activities leave enough, no message
    // appears.
    const { goods, promotions } = service.totals;
    if (goods - promotions < cents) tillMessages.center(S('checkout.activities_leave_less', { amount: Money.display(goods - promotions) }), 'orange');
  });
}

/** Tenths of the goods that take a discount. */
export async function discountOrder(service: SaleService): Promise<void> {
  if (!mayChange(service, 'orderDiscount', { right: 'rights.discount_order', title: 'checkout.discount_is_paid', advice: 'checkout.remove_before_discount' })) return;
  const { goods, eligible } = amounts.goodsOf(service);
  // With goods of 10000 cents of which 8000 take a discount, the dialog gets 8000 as eligible and
  // 2000 as excluded.
  const discounted = await ask(DiscountDialog, { eligible, excluded: goods - eligible });
  if (discounted) setAmount(service, discounted, amounts.discountOrder);
}

export async function changeOrderAmount(service: SaleService): Promise<void> {
  if (!mayChange(service, 'orderPrice', { right: 'rights.change_price', title: 'checkout.price_is_paid', advice: 'checkout.remove_before_price' })) return;
  const changed = await ask(PriceModifyDialog, { amount: amounts.goodsOf(service).goods });
  // Both a closed dialog and an amount of 0 end here without a change.
  if (changed) setAmount(service, changed, amounts.changeOrderAmount);
}

export const mayUseCoupon = (service: SaleService): boolean => mayChange(service, 'coupon', { right: 'rights.coupon', title: 'checkout.coupon_is_paid', advice: 'checkout.remove_before_coupon' });
