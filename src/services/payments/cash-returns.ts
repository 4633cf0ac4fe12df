import { database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import type { PendingPayment } from '../../models/payment-record';
import { epochSeconds } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { cashOwed, isByHand, OpenPayments } from './open-payments';

const handedBack = '已退现金';

/** The drawer lacks what the channel has too much. Dated within the transaction: a handover must not pass in between. */
async function noteReturn(txn: Executor, payment: PendingPayment): Promise<void> {
  const { purpose, payOrderNo } = payment;
  const pay_order_no = purpose.kind === 'refund' ? purpose.payOrderNo : payOrderNo;
  // Of money that a cashier has only seen, the move tells how it came.
  const method = (purpose.kind === 'member' && purpose.move.paidBy) || payment.method;
  if (method !== 'cash' && cashOwed(payment) > 0) await txn.insert('cash_returns', { pay_order_no, method, amount: cashOwed(payment), created_at: epochSeconds() });
}

/** Ends a payment that a person has settled; null where it had ended before. */
export const endByHand = (payOrderNo: string): Promise<PendingPayment | null> =>
  shared(OpenPayments).change(payOrderNo, (payment) => ({ status: 'cancelled', message: cashOwed(payment) > 0 ? handedBack : payment.taken ? '已核实' : '已核实未付款' }), noteReturn);

/**
 * Cash was handed out for a payment that its channel has given back in the same moment: the drawer lacks it, and the channel
 * holds nothing for it. Answers the number of the entry; null where the money went back only once.
 */
export async function noteGivenTwice(payOrderNo: string): Promise<number | null> {
  const payment = shared(OpenPayments).find(payOrderNo);
  if (payment?.status !== 'cancelled' || !payment.taken || isByHand(payment) || payment.message === handedBack) return null;
  return database().transaction('cash given twice', async (txn) => {
    const known = await txn.query('SELECT 1 FROM cash_returns WHERE pay_order_no = ?', [payOrderNo]);
    return known.length ? null : txn.insert('cash_returns', { pay_order_no: payOrderNo, method: 'cash', amount: cashOwed(payment), created_at: epochSeconds() });
  });
}

/** The customer has given such cash back. Where a handover has counted it as missing, the next one counts it as found. */
export const noteTakenBack = (id: number): Promise<unknown> =>
  database().transaction('cash taken back', async (txn) => {
    if (await txn.delete('cash_returns', 'id = ? AND shift_id IS NULL', [id])) return;
    const [{ pay_order_no, amount } = {}] = await txn.query<{ pay_order_no: string; amount: number }>('SELECT pay_order_no, amount FROM cash_returns WHERE id = ?', [id]);
    if (amount) await txn.insert('cash_returns', { pay_order_no: pay_order_no!, method: 'cash', amount: -amount, created_at: epochSeconds() });
  });
