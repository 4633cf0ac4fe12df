import * as amounts from '../../services/cart/order-amount';
import type { SaleAction } from '../../services/cart/sale-actions';
import type { SaleService } from '../../services/cart/sale-service';
import { attemptChange } from '../cart/attempt-change';
import { DiscountDialog } from '../cart/dialogs/discount-dialog';
import { PriceModifyDialog } from '../cart/dialogs/price-modify-dialog';
import { tillMessages } from '../cart/till-messages';
import { notice } from '../shell/layers/confirm';
import { ask } from '../shell/layers/navigator';

/** Tells why the order's amount may not be set by hand now. */
function mayChange(service: SaleService, action: SaleAction, what: { right: string; title: string; advice: string }): boolean {
  const refusal = service.refusal(action);
  if (refusal === 'right') tillMessages.center(`您没有"${what.right}"权限，请联系店长在商户后台开通`, 'orange');
  else if (refusal === 'paying') tillMessages.center('正在收款，请稍候', 'orange');
  else if (refusal === 'paid') void notice({ title: `已有付款记录，无法${what.title}`, content: `请先删除所有付款记录后再${what.advice}` });
  return refusal === null;
}

/** Tenths of the goods that take a discount. */
export async function discountOrder(service: SaleService): Promise<void> {
  if (!mayChange(service, 'orderDiscount', { right: '折扣', title: '修改折扣', advice: '进行折扣操作' })) return;
  const { goods, eligible } = amounts.goodsOf(service);
  const discounted = await ask(DiscountDialog, { eligible, excluded: goods - eligible }, { dismissible: false });
  if (discounted) attemptChange(() => amounts.discountOrder(service, discounted));
}

export async function changeOrderAmount(service: SaleService): Promise<void> {
  if (!mayChange(service, 'orderPrice', { right: '改价', title: '修改价格', advice: '进行改价操作' })) return;
  const changed = await ask(PriceModifyDialog, { amount: amounts.goodsOf(service).goods }, { dismissible: false });
  if (changed) attemptChange(() => amounts.changeOrderAmount(service, changed));
}

export const mayUseCoupon = (service: SaleService): boolean => mayChange(service, 'coupon', { right: '优惠券', title: '使用优惠券', advice: '选择优惠券' });
