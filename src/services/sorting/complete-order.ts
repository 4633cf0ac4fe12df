import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import type { Order } from '../../models/order';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { OrderService } from '../orders/order-service';
import { writeSortingLog } from '../orders/sorting-orders';
import { ESCPOSReceiptPrinter } from '../printing/escpos-receipt-printer';
import { AuthService } from '../session/auth-service';
import { tell } from '../shell/notices';
import { markMallOrderPicked } from './mall-orders';
import { isWeighedLine, judgeWeight, quantityText, worthOf } from './order-lines';
import type { OrderToSort } from './orders-to-sort';
import { type PickedOrder, pickedSlip } from './picked-slip';
import type { Recorded } from './sorting-run';

/** The goods of an order are picked. False where that could not be stored: then it still waits. */
export async function completeOrder({ order, mall }: Pick<OrderToSort, 'order' | 'mall'>, recorded: Recorded): Promise<boolean> {
  if (!(await storePicked(order))) return false;
  // The only place that keeps the quantities.
  void writeSortingLog(`分拣完成: ${order.orderNo} ${order.items.map((line, place) => `${line.productName} ${quantityText(line, recorded.get(place) ?? 0)}`).join('、')}`);
  tellOfMissing(order, recorded);
  void print({ order, mall, recorded, picker: shared(AuthService).currentEmployeeId ?? '未知', pickedAt: new Date() });
  return true;
}

/** Other tills hear of it from the server. What lies in the mini-program alone is remembered by its number. */
async function storePicked({ id, orderNo }: Order): Promise<boolean> {
  const hasRow = await shared(OrderService).updateOrderStatus(orderNo);
  if (id !== null) return hasRow;
  // It can have got a row meanwhile, or one without its goods.
  const isQueued = hasRow || (await database().addToSyncQueue('orders', 0, 'UPDATE_STATUS', { order_no: orderNo, payment_status: 'sorting_completed' })) > 0;
  return isQueued && markMallOrderPicked(orderNo);
}

/** Whoever has paid beforehand has also paid for what was not there. */
function tellOfMissing({ orderNo, memberName, paidAmount, items }: Order, recorded: Recorded): void {
  const paid = Money.yuanToCents(paidAmount);
  if (paid <= 0) return;
  const prices = items.map((line) => worthOf(line, line.quantity));
  const shares = Money.spread(Math.min(paid, prices.reduce((sum, cents) => sum + cents, 0)), prices);
  const missing = items.flatMap((line, place) => {
    const quantity = recorded.get(place) ?? 0;
    const isShort = quantity <= 0 || (isWeighedLine(line) ? judgeWeight(line, quantity).state === 'short' : quantity < line.quantity);
    const left = line.quantity - quantity;
    return isShort ? [{ text: `${line.productName} ${quantityText(line, left)}`, cents: Money.subtotalCents(shares[place]! / line.quantity, left) }] : [];
  });
  if (!missing.length) return;
  const amount = Money.display(missing.reduce((sum, { cents }) => sum + cents, 0));
  const told = { no: orderNo, name: memberName || S('checkout.guest'), lines: missing.map(({ text }) => text).join('、'), amount };
  tell(S('sorting.paid_short', told), { kind: 'warning', topic: `missing ${orderNo}`, action: { text: S('common.got_it'), run: () => undefined } });
}

async function print(picked: PickedOrder): Promise<void> {
  const { orderNo } = picked.order;
  const { state } = await shared(ESCPOSReceiptPrinter).printSlip((printer) => pickedSlip(picked, printer));
  if (state !== 'printed') tell(S('sorting.slip_not_printed', { no: orderNo }), { kind: 'warning', topic: `slip ${orderNo}`, action: { text: S('wholesale.print_slip'), run: () => print(picked) } });
}
