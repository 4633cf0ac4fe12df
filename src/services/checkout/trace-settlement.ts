import type { Order } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import type { Sale } from '../../models/sale';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { totalsOf } from '../cart/totals';
import { CheckoutLogger } from '../logs/checkout-logger';

const notStored = '订单保存失败';

/** Writes down what is settled, with which payments, and how it ends. What breaks off has stored nothing, and can be tried again. */
export async function traced(sale: Sale, payments: readonly PaymentRecord[], settle: () => Promise<Order | null>): Promise<Order | null> {
  const log = shared(CheckoutLogger);
  const { goods, due, paid } = totalsOf(sale, payments);
  const yuan = Money.centsToYuan;
  log.startCheckout(`TEMP_${Date.now()}`);
  log.orderInfo({ total: yuan(goods), receivable: yuan(due), paid: yuan(paid), count: sale.lines.length, memberId: sale.member?.id, memberName: sale.member?.name });
  for (const { method, amount, transactionId, payOrderNo } of payments) log.payment(method, amount, `transactionId=${transactionId}, payOrderNo=${payOrderNo || null}`);
  log.database('开始保存订单', { table: 'orders' });
  try {
    const order = await settle();
    if (order) log.step('订单保存成功，开始后续处理');
    log.complete(order ? `orderNo=${order.orderNo}` : notStored, order !== null);
    return order;
  } catch (error) {
    log.error(`提交订单异常: ${errorText(error)}`, (error as Error).stack);
    log.complete(errorText(error), false);
    debugLog(`❌ [结算] ${errorText(error)}`);
    return null;
  }
}
