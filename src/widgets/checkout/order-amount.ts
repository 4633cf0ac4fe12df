import type { CartItem } from '../../models/cart-item';
import type { SaleAction } from '../../services/cart/sale-actions';
import type { SaleService } from '../../services/cart/sale-service';
import { OperationLogService } from '../../services/logs/operation-log-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { attemptChange } from '../cart/attempt-change';
import { DiscountDialog } from '../cart/dialogs/discount-dialog';
import { PriceModifyDialog } from '../cart/dialogs/price-modify-dialog';
import { tillMessages } from '../cart/till-messages';
import { notice } from '../shell/layers/confirm';
import { ask } from '../shell/layers/navigator';

const takesDiscount = ({ isGift, product }: CartItem): boolean => !isGift && product.allowDiscount !== 0;

const centsOf = (lines: readonly CartItem[]): number => lines.reduce((sum, { isGift, subtotal }) => sum + (isGift ? 0 : Money.yuanToCents(subtotal)), 0);

/** Tells why the order's amount may not be set by hand now. */
function mayChange(service: SaleService, action: SaleAction, what: { right: string; title: string; advice: string }): boolean {
  const refusal = service.refusal(action);
  if (refusal === 'right') tillMessages.center(`您没有"${what.right}"权限，请联系店长在商户后台开通`, 'orange');
  else if (refusal === 'paying') tillMessages.center('正在收款，请稍候', 'orange');
  else if (refusal === 'paid') void notice({ title: `已有付款记录，无法${what.title}`, content: `请先删除所有付款记录后再${what.advice}` });
  return refusal === null;
}

/** Never above what the activities leave: a discount raises nothing. */
function setAmount(service: SaleService, action: SaleAction, cents: number): boolean {
  const { goods, promotions } = service.totals;
  const most = service.sale.amount === null ? goods - promotions : goods;
  return attemptChange(() => service.change(action, (sale) => ({ ...sale, amount: Money.centsToYuan(Math.min(cents, most)) })));
}

/** Tenths of the goods that take a discount. */
export async function discountOrder(service: SaleService): Promise<void> {
  if (!mayChange(service, 'orderDiscount', { right: '折扣', title: '修改折扣', advice: '进行折扣操作' })) return;
  const { lines } = service.sale;
  const goods = centsOf(lines);
  const eligible = centsOf(lines.filter(takesDiscount));
  const discounted = await ask(DiscountDialog, { eligible, excluded: goods - eligible }, { dismissible: false });
  if (!discounted || !setAmount(service, 'orderDiscount', discounted)) return;
  const total = Money.centsToYuan(goods);
  if (discounted < goods) void shared(OperationLogService).logOrderDiscount({ discount: Money.centsToYuan(goods - discounted), rate: discounted / goods, total });
}

export async function changeOrderAmount(service: SaleService): Promise<void> {
  if (!mayChange(service, 'orderPrice', { right: '改价', title: '修改价格', advice: '进行改价操作' })) return;
  const goods = centsOf(service.sale.lines);
  const changed = await ask(PriceModifyDialog, { amount: goods }, { dismissible: false });
  if (changed && setAmount(service, 'orderPrice', changed)) void shared(OperationLogService).logOrderPriceChange({ newAmount: Money.centsToYuan(changed), oldAmount: Money.centsToYuan(goods) });
}

export const mayUseCoupon = (service: SaleService): boolean => mayChange(service, 'coupon', { right: '优惠券', title: '使用优惠券', advice: '选择优惠券' });
