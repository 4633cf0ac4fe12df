/*
 * Fills the till's tables with one member's card movements, debts, orders and refunds, and checks
 * what getMemberTransactions merges out of them. Both tests begin with openBooks, which starts the
 * till and chooses the merchant before a row goes in.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import { getMemberTransactions } from './member-statement';

const owner = { merchant_id: 100001, member_id: 7 };

async function openBooks() {
  await startTill();
  await database().switchToMerchant('100001');
  const card = (source_no: string | null, change_type: string, amount_change: number, created_at: string, id?: number) =>
    database().insert('balance_details', { ...owner, ...(id && { id }), change_type, amount_type: 'principal', amount_change, balance_before: 0, balance_after: 0, source_type: 'order', source_no, created_at });
  const debt = (order_no: string, type: string, amount: number, created_at: string) => database().insert('member_transactions', { ...owner, order_no, type, amount, created_at });
  return { card, debt };
}

test('each cent that a customer paid, owed or got back stands in the statement once', async () => {
  const { card, debt } = await openBooks();
  const at = (hour: number): string => `2026-12-24T${String(hour).padStart(2, '0')}:00:00.000`;
  const order = async (order_no: string, hour: number, figures: object, ...numbers: string[]) => {
    // Orders keep seconds where the other tables keep text, so the statement must bring both to
    // one scale before sorting.
    const id = await database().insert('orders', { ...owner, order_no, payment_status: 'paid', created_at: new Date(at(hour)).getTime() / 1000, ...figures });
    // The statement reads only pay_order_no here, to find credit booked under a payment's number;
    // the amount of 1 plays no part.
    for (const pay_order_no of numbers) await database().insert('payment_records', { merchant_id: 100001, order_id: id, payment_no: pay_order_no, payment_method: 'cash', amount: 1, pay_order_no });
  };
  const refund = (refund_no: string, hour: number, refund_amount: number, steps: object[] | null, more = {}) =>
    database().insert('refunds', { ...owner, order_id: 1, refund_no, operator_id: 1, refund_amount, refund_status: 'completed', refund_steps: steps && JSON.stringify(steps), created_at: at(hour), ...more });

  // Paid in cash and then from the card, in part given back to both.
  await order('A1', 1, { final_amount: 100, member_card_amount: 30 }, 'A1', 'P2');
  // The order itself then shows 100 - 30 = 70.
  await card('P2', 'consume', -30, at(1));
  await refund('RF1', 2, 35, [{ method: 'balance', amount: 30, inCash: false }, { method: 'cash', amount: 5.5, inCash: false }]);
  await card('RF1', 'refund', 30, at(2));
  // Small change went onto the card.
  await order('A3', 3, { final_amount: 9.6 }, 'A3');
  await card('A3', 'recharge', 0.4, at(3));
  // On credit, a part returned, the rest paid since. The server has sent back what it was told.
  await order('A4', 4, { final_amount: 80 }, 'P4');
  await debt('P4', 'credit', 80, at(4));
  // Both rows share the key "credit P4", so one is listed. The order counts the largest amount per
  // number, 80 and not 160, and with 80 - 80 = 0 gets no line.
  await debt('P4', 'credit', 80, at(4).replace('T', ' '));
  await debt('RF5_1', 'repayment', 20, at(5));
  await refund('RF5', 5, 20, [{ method: 'credit', amount: 20, inCash: false }]);
  await debt('A4', 'repayment', 60, at(6));
  // Without steps, what was handed back is 12 - 2 = 10.
  await refund('RF7', 7, 12, null, { member_card_refund: 2 });
  const entries = await getMemberTransactions(7);
  // Entries of the same hour keep the order of the sources: card, debt, order, refund.
  expect(entries.map(({ type, amount, source_no }) => `${source_no} ${type} ${amount}`)).toEqual([
    'RF7 refund 10', 'A4 repayment 60', 'RF5_1 repayment 20', 'P4 credit 80', 'A3 recharge 0.4', 'A3 consume 9.6', 'RF1 refund 30', 'RF1 refund 5.5', 'P2 consume -30', 'A1 consume 70',
  ]);
});

test('what the office has booked is not hidden behind what was booked here', async () => {
  const { card } = await openBooks();
  // More rows than the 100 read per source, all with ids far above 44: chosen by id, the office's
  // later entry would never be read.
  for (let index = 0; index < 110; index++) await card(`N${index}`, 'recharge', 1, '2026-12-23T10:00:00.000', 1_000_000_000 + index);
  await card(null, 'recharge', 5, '2026-12-23 11:00:00', 44);
  expect(await getMemberTransactions(7)).toMatchObject({ 0: { amount: 5 }, length: 50 });
});
