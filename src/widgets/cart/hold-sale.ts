import type { Sale } from '../../models/sale';
import type { SaleService } from '../../services/cart/sale-service';
import { SaleStore } from '../../services/cart/sale-store';
import { totalsOf } from '../../services/cart/totals';
import { releasePayments } from '../../services/checkout/release-payments';
import { OperationLogService } from '../../services/logs/operation-log-service';
import { PermissionService } from '../../services/session/permission-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { notice } from '../shell/confirm';
import { tillMessages } from './till-messages';

// Each answers whether it was done; why not has been told by then.

/** A held sale keeps its goods; members come back with their card. */
export async function holdSale(service: SaleService): Promise<boolean> {
  if (!shared(PermissionService).canHoldOrder) return tillMessages.noPermission('挂单'), false;
  if (!(await giveBack(service))) return false;
  await shared(SaleStore).save({ ...service.sale, member: null, level: null, coupon: null }, 'held');
  void shared(OperationLogService).logSuspend(service.sale.lines.length, amountOf(service.sale));
  service.begin();
  return true;
}

/** Goes on with a held sale. What is in the cart meanwhile is held in its turn. */
export async function recallSale(service: SaleService, held: Sale): Promise<boolean> {
  if (!service.isEmpty && !(await holdSale(service))) return false;
  service.begin(held);
  await service.save();
  void shared(OperationLogService).logResume(held.lines.length, amountOf(held));
  return true;
}

export async function clearSale(service: SaleService): Promise<boolean> {
  if (!(await giveBack(service))) return false;
  if (!service.isEmpty) void shared(OperationLogService).logCartClear(service.sale.lines.length, amountOf(service.sale));
  service.begin();
  return true;
}

/** What was paid for the cart goes back before the cart goes. */
async function giveBack(service: SaleService): Promise<boolean> {
  if (service.storing || service.preparing) return tillMessages.center('正在收款，请稍候', 'orange'), false;
  const { cash, kept } = await releasePayments(service);
  if (cash > 0) await notice({ title: `请退还现金￥${Money.display(cash)}` });
  if (kept.length) tillMessages.error('付款退还失败，购物车已保留');
  return kept.length === 0;
}

const amountOf = (sale: Sale): number => Money.centsToYuan(totalsOf(sale, []).goods);
