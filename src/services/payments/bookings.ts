import { database } from '../../database/database-helper';
import { CartItem } from '../../models/cart-item';
import type { PendingPayment, Purpose } from '../../models/payment-record';
import { readList } from '../../models/read-json';
import { Sale } from '../../models/sale';
import { debugLog } from '../../utils/debug-logger';
import { parseJson } from '../../utils/json';
import { S } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { tell } from '../shell/notices';
import { saleInHand } from '../cart/sale-service';
import { SaleStore } from '../cart/sale-store';
import { totalsOf } from '../cart/totals';
import { settleSale } from '../checkout/settle-sale';
import { isOpen, OpenPayments } from './open-payments';

/** What each purpose becomes once it is paid. What cannot be booked now stays "paid", and is tried again. */
const bookings: { readonly [Kind in Purpose['kind']]: (payment: PendingPayment, purpose: Extract<Purpose, { kind: Kind }>) => Promise<unknown> } = {
  sale: (payment, { saleId }) => bookSale(payment, saleId),
  goods: (payment, { cartItems }) => settleSale(saleOfGoods(payment, cartItems), [payment]),
  timesCard: async () => undefined,
  member: async () => undefined,
};

export async function book(payment: PendingPayment): Promise<void> {
  const { purpose } = payment;
  await (bookings[purpose.kind] as (payment: PendingPayment, purpose: Purpose) => Promise<unknown>)(payment, purpose);
}

/** A sale becomes an order when its payments cover it and none of them is undecided. */
async function bookSale(payment: PendingPayment, saleId: string): Promise<void> {
  const sale = saleInHand(saleId) ?? (await shared(SaleStore).find(saleId));
  if (!sale) return bookOrphan(payment);
  const payments = shared(OpenPayments).ofSale(saleId);
  if (payments.some(isOpen) || totalsOf(sale, payments).left > 0) return;
  await settleSale(sale, payments);
}

/** Money that was waited for does not come: the sale that was set aside for it is held again, to be paid otherwise. */
export async function bookNothing({ purpose }: PendingPayment): Promise<void> {
  if (purpose.kind !== 'sale' || !(await shared(SaleStore).holdAgain(purpose.saleId))) return;
  tell(S('cashier.pending_order_failed'), { kind: 'error', topic: 'payment' });
}

/** Its sale has left the till: as an order that holds it, or else somebody has to give the money back. */
async function bookOrphan({ payOrderNo }: PendingPayment): Promise<void> {
  const [held] = await database().query('SELECT 1 FROM payment_records WHERE pay_order_no = ? LIMIT 1', [payOrderNo]);
  if (held) await shared(OpenPayments).change(payOrderNo, () => ({ status: 'confirmed' }));
  else await shared(OpenPayments).change(payOrderNo, ({ reason }) => ({ reason: reason || '订单保存失败' }));
}

function saleOfGoods(payment: PendingPayment, cartItems: string): Sale {
  let lines: CartItem[] = [];
  try {
    lines = readList(parseJson(cartItems), CartItem.fromJson, '购物车商品');
  } catch (error) {
    debugLog(`⚠️ 解析购物车数据失败: ${String(error)}`);
  }
  return { ...Sale.begin('touch'), id: payment.payOrderNo, lines, amount: payment.amount };
}
