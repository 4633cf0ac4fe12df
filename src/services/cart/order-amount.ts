import type { CartItem } from '../../models/cart-item';
import type { Rounding } from '../../models/sale';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { OperationLogService } from '../logs/operation-log-service';
import type { SaleAction } from './sale-actions';
import type { SaleService } from './sale-service';
import { totalsOf } from './totals';

const takesDiscount = ({ isGift, product }: CartItem): boolean => !isGift && product.allowDiscount !== 0;

const centsOf = (lines: readonly CartItem[]): number => lines.reduce((sum, { isGift, subtotal }) => sum + (isGift ? 0 : Money.yuanToCents(subtotal)), 0);

/** Cents of the goods, and of those among them that take a discount. */
export const goodsOf = ({ sale: { lines } }: SaleService): { goods: number; eligible: number } => ({ goods: centsOf(lines), eligible: centsOf(lines.filter(takesDiscount)) });

/** Answers whether one is set: not where the activities leave no more anyway. */
function setAmount(service: SaleService, action: SaleAction, cents: number): boolean {
  service.change(action, (sale) => ({ ...sale, amount: Money.centsToYuan(cents) }));
  return service.sale.amount !== null;
}

/** The goods for this much, in cents, as a discount. Throws `SaleRefused` where the cashier may not; false where the activities leave no more anyway. */
export function discountOrder(service: SaleService, discounted: number): boolean {
  const { goods } = goodsOf(service);
  if (!setAmount(service, 'orderDiscount', discounted)) return false;
  void shared(OperationLogService).logOrderDiscount({ discount: Money.centsToYuan(goods - discounted), rate: discounted / goods, total: Money.centsToYuan(goods) });
  return true;
}

/** The same, as a price that was agreed. */
export function changeOrderAmount(service: SaleService, changed: number): boolean {
  const { goods } = goodsOf(service);
  if (!setAmount(service, 'orderPrice', changed)) return false;
  void shared(OperationLogService).logOrderPriceChange({ newAmount: Money.centsToYuan(changed), oldAmount: Money.centsToYuan(goods) });
  return true;
}

/** Drops the small change of this sale. */
export function roundOrder(service: SaleService, mode: Rounding['mode']): void {
  const before = totalsOf({ ...service.sale, rounding: { mode: 'none', by: 'cashier' } }, []).due;
  service.change('round', (sale) => ({ ...sale, rounding: { mode, by: 'cashier' } }));
  const after = service.totals.due;
  if (after < before) void shared(OperationLogService).logRoundOff({ before: Money.centsToYuan(before), after: Money.centsToYuan(after) });
}
