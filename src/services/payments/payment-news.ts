import { database } from '../../database/database-helper';
import type { PaymentStatus } from '../../models/payment-record';
import { text } from '../../models/read-json';
import { shared } from '../../utils/registry';
import { OpenPayments } from './open-payments';

/** How a payment stands, for whoever has asked about it or decided something. */
export interface PaymentNews {
  /** "confirmed" also for one that has left the list with its booking. */
  status: PaymentStatus;
  /** The number of the order that holds it. */
  orderNo: string | null;
  /** The money had come. */
  taken: boolean;
  /** What the other side said last. */
  message: string;
}

export async function newsOf(payOrderNo: string): Promise<PaymentNews> {
  const { status = 'confirmed', taken = true, message = '' } = shared(OpenPayments).find(payOrderNo) ?? {};
  return { status, taken, message, orderNo: status === 'confirmed' ? await orderHolding(payOrderNo) : null };
}

async function orderHolding(payOrderNo: string): Promise<string | null> {
  const [order] = await database().query('SELECT order_no FROM orders WHERE id = (SELECT order_id FROM payment_records WHERE pay_order_no = ? LIMIT 1)', [payOrderNo]);
  return text(order?.order_no);
}
