import type { Row } from '../../demo/records';
import type { MemberMove } from '../../src/models/member-move';
import type { OrderRefundStep } from '../../src/models/refund';

export const cents = (yuan: unknown): number => Math.round(Number(yuan ?? 0) * 100);

/** Amounts in cents, by the number of a payment or of a card. */
export class Account {
  private readonly amounts = new Map<string, number>();

  add(key: unknown, amount: number): void {
    this.amounts.set(String(key), this.of(key) + amount);
  }

  of(key: unknown): number {
    return this.amounts.get(String(key)) ?? 0;
  }
}

/** What a till has written down of other people's money: in their wallets, and on their cards since the first day. */
export async function readBooks(query: <R extends object = Row>(sql: string) => Promise<R[]>) {
  const [taken, balance, points, debt] = [new Account(), new Account(), new Account(), new Account()];
  const payments = await query('SELECT * FROM payment_records WHERE pay_order_no IS NOT NULL');
  const refunds = await query<{ order_id: number; refund_amount: number; refund_steps: string }>("SELECT * FROM refunds WHERE refund_status = 'completed'");
  const orders = await query('SELECT * FROM orders');
  const move = (method: unknown, card: unknown, amount: number, used: number): void => {
    if (method === 'balance') balance.add(card, -amount);
    if (method === 'points') points.add(card, -used);
    if (method === 'credit') debt.add(card, amount);
  };
  for (const { pay_order_no, payment_method, member_card_no, amount, points_used } of payments) {
    taken.add(pay_order_no, cents(amount));
    move(payment_method, member_card_no, cents(amount), cents(points_used));
  }
  for (const step of refunds.flatMap(({ refund_steps }) => JSON.parse(refund_steps) as OrderRefundStep[])) {
    if (step.inCash) continue;
    taken.add(step.payOrderNo, -cents(step.amount));
    move(step.method, payments.find(({ pay_order_no }) => pay_order_no === step.payOrderNo)?.member_card_no, -cents(step.amount), -cents(step.points));
  }
  for (const { move_no, kind, card_no, ...sent } of await query("SELECT * FROM member_moves WHERE state = 'done'")) {
    const { amount, bonus } = JSON.parse(String(sent.move)) as MemberMove;
    if (kind === 'recharge') taken.add(move_no, cents(amount));
    if (kind === 'recharge' || kind === 'change') balance.add(card_no, cents(amount) + cents(bonus));
    if (kind === 'repayment' && String(move_no).startsWith('HK')) debt.add(card_no, -cents(amount));
  }
  // The channel keeps what the cashier has given back, but for cash that went out on top of its refund.
  for (const { pay_order_no, amount } of await query("SELECT * FROM cash_returns WHERE method <> 'cash'")) taken.add(pay_order_no, cents(amount));
  for (const { member_no, points_earned } of orders) points.add(member_no, cents(points_earned));
  return { taken, balance, points, debt, payments, refunds, orders };
}
