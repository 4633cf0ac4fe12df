import type { Sale } from '../../models/sale';
import { priceLines } from '../../services/cart/price-lines';
import type { SaleService } from '../../services/cart/sale-service';
import { type HeldSale, SaleStore } from '../../services/cart/sale-store';
import { totalsOf } from '../../services/cart/totals';
import { type Released, releasePayments, returnPayments } from '../../services/checkout/release-payments';
import { OperationLogService } from '../../services/logs/operation-log-service';
import { OpenPayments } from '../../services/payments/open-payments';
import { PromotionCalculatorService } from '../../services/promotions/promotion-calculator-service';
import { PermissionService } from '../../services/session/permission-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { notice } from '../shell/layers/confirm';
import { tillMessages } from './till-messages';

// Each answers whether it was done; why not has been told by then.

/** A held sale keeps its goods; members come back with their card. */
export async function holdSale(service: SaleService): Promise<boolean> {
  if (!shared(PermissionService).canHoldOrder) return tillMessages.noPermission('挂单'), false;
  if (!(await giveBack(service))) return false;
  const { id } = service.sale;
  let sale: Sale;
  do {
    ({ sale } = service);
    // What waits to be written as the sale at the till must not come after it.
    await service.save();
    await shared(SaleStore).save(priceLines({ ...sale, member: null, level: null, coupon: null }, shared(PromotionCalculatorService)), 'held');
    if (service.sale.id !== id) return false;
  } while (service.sale !== sale);
  service.begin();
  void shared(OperationLogService).logSuspend(sale.lines.length, amountOf(sale));
  return true;
}

/** Goes on with a held sale. What is in the cart meanwhile is held in its turn. */
export async function recallSale(service: SaleService, held: Sale): Promise<boolean> {
  if (!(await (service.isEmpty ? giveBack(service) : holdSale(service)))) return false;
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

/** Held sales that nobody comes back for. A part of one may have been paid before it was held. */
export async function forgetHeld(gone: readonly HeldSale[]): Promise<void> {
  for (const { sale } of gone) if (await tellReturned(await returnPayments(shared(OpenPayments).ofSale(sale.id)))) await shared(SaleStore).removeAll([sale.id]);
}

/** What was paid for the cart goes back before the cart goes. */
async function giveBack(service: SaleService): Promise<boolean> {
  if (service.storing || service.preparing) return tillMessages.center('正在收款，请稍候', 'orange'), false;
  return tellReturned(await releasePayments(service));
}

async function tellReturned({ cash, kept }: Released): Promise<boolean> {
  if (cash > 0) await notice({ title: `请退还现金￥${Money.display(cash)}` });
  if (kept.length) tillMessages.error('付款退还失败，购物车已保留');
  return kept.length === 0;
}

const amountOf = (sale: Sale): number => Money.centsToYuan(totalsOf(sale, []).goods);
