/*
 * Writes a move that the server has agreed to into the till's own tables: details of the balance,
 * recharges, points and the statement of debt. The exported functions come down to one shape, an
 * executor and a booked move, and some must first be given the type or part they write. Amounts
 * and balances come from the move and its figures before and after, so those must be settled
 * before anything is noted here. Nothing here updates the member's own record, and a failing
 * insert reaches the caller.
 */
import { database } from '../../../database/database-helper';
import type { Executor, Values } from '../../../database/executor';
import { storeChange } from '../../../database/store-change';
import { epochSeconds, localTimeText } from '../../../utils/local-time';
import { type Booked, plus, sourceOf } from './member-figures';

// What the till writes down of a move that the server has agreed to.

const owner = ({ move, memberId, phone }: Booked): Values => ({ merchant_id: database().currentMerchantIdStr ?? 0, member_id: memberId, member_no: move.cardNo, member_phone: phone });

/** One row of the history of balances; `to` is the balance once everything is done. */
async function noteBalance(txn: Executor, booked: Booked, type: 'principal' | 'gift', change: number, from: number, to: number, more: Values): Promise<void> {
  // A payment of 10 that a gift of 20 covers leaves no row for the principal. A manual correction
  // is written even when it changes nothing.
  if (change === 0 && more.source_type !== 'manual') return;
  const row = { ...owner(booked), amount_type: type, amount_change: change, balance_before: from, balance_after: to, ...more, created_at: localTimeText() };
  // Both types must say recharge: a row that only shares the change type is inserted directly,
  // without `storeChange`.
  if (more.change_type === 'recharge' && more.source_type === 'recharge') await storeChange(txn, 'balance_details', 'INSERT', row);
  else await txn.insert('balance_details', row);
}

export async function notePayment(txn: Executor, booked: Booked): Promise<void> {
  const { before, after } = booked;
  // The split is read from the figures, not from the amount: 30 paid from 100 and a gift of 20
  // gives -20 and -10.
  const [gift, principal] = [plus(after.gift, -before.gift), plus(after.principal, -before.principal)];
  const more = { change_type: 'consume', source_type: 'order', source_no: sourceOf(booked) };
  await noteBalance(txn, booked, 'gift', gift, before.total, after.total, { ...more, description: '消费扣减(赠送)-云端' });
  // Starts where the gift's row left off: with 120 before and 20 of gift used, it goes from 100 to
  // 90, while the gift's row goes from 120 to 90.
  await noteBalance(txn, booked, 'principal', principal, plus(before.total, gift), after.total, { ...more, description: '消费扣减(本金)-云端' });
}

export async function noteRecharge(txn: Executor, booked: Booked): Promise<void> {
  const { move, no, after } = booked;
  const { amount, bonus } = move;
  const now = epochSeconds();
  const { merchant_id, member_id } = owner(booked);
  const money = { recharge_amount: amount, bonus_amount: bonus, recharge_config_id: move.packageId, payment_method: move.paidBy ?? 'cash', payment_status: 'paid' };
  // Claims of its gifts go by this number, those of other tills too: by the clock, no two recharges of a member share one.
  const [free] = await txn.query<{ id: number }>('SELECT MAX(COALESCE(MAX(id), 0) + 1, ?) AS id FROM member_recharge_records', [now]);
  // The query has an aggregate and so yields a row from an empty table too, which is why `free`
  // can be relied on.
  await txn.insert('member_recharge_records', { id: free!.id, merchant_id, member_id, recharge_no: no, ...money, remark: move.remark ?? '', operator_id: move.operatorId ?? null, created_at: now, updated_at: now });
  const more = { change_type: 'recharge', source_type: 'recharge', source_no: no };
  // Counted back from the end: 99.5 and a bonus of 5 that lead to 204.6 start at 100.1. The bonus
  // below then starts at 199.6.
  await noteBalance(txn, booked, 'principal', amount, plus(after.total, -plus(amount, bonus)), after.total, { ...more, description: '会员充值(本金)' });
  await noteBalance(txn, booked, 'gift', bonus, plus(after.total, -bonus), after.total, { ...more, description: '会员充值(赠送)' });
}

/** A single row for the principal. */
export const notePrincipal = (change_type: string, source_type: string, description?: string) => (txn: Executor, booked: Booked): Promise<void> => {
  const { move, after } = booked;
  // The start is the end less the amount, 205 - 0.4 = 204.6, so the amount has to be what the
  // total gained.
  return noteBalance(txn, booked, 'principal', move.amount, plus(after.total, -move.amount), after.total, { change_type, source_type, source_no: sourceOf(booked), description: description ?? move.remark });
};

/** A correction is told by the part that it corrects. */
export const noteCorrection = (part: 'principal' | 'gift') => (txn: Executor, booked: Booked): Promise<void> =>
  noteBalance(txn, booked, part, booked.move.amount, booked.before[part], booked.after[part], { change_type: 'adjust', source_type: 'manual', description: booked.move.remark });

const notePoints = (txn: Executor, booked: Booked, change: Values): Promise<unknown> => {
  const { before, after } = booked;
  const { merchant_id, member_id } = owner(booked);
  // `change` is spread after the derived figures, so a caller can replace them, as
  // `noteRefundedPoints` does.
  return txn.insert('member_points_records', { merchant_id, member_id, points_change: plus(after.points, -before.points), points_before: before.points, points_after: after.points, ...change, created_at: localTimeText() });
};

export const notePointsCorrection = (txn: Executor, booked: Booked): Promise<unknown> =>
  notePoints(txn, booked, { change_type: booked.move.amount < 0 ? 'consume' : 'earn', source_type: 'manual', description: booked.move.remark });

/** Points that an order took or brought. Whoever pays with them has no order yet. */
export const noteOrderPoints = (change_type: 'earn' | 'consume', description: string) => async (txn: Executor, booked: Booked): Promise<unknown> => {
  const [order] = await txn.query<{ id: number }>('SELECT id FROM orders WHERE order_no = ?', [sourceOf(booked)]);
  // An order that is not stored yet leaves the source empty instead of stopping the booking.
  return notePoints(txn, booked, { change_type, source_type: 'order', source_id: order?.id ?? null, description });
};

/** Points that came back, in whole ones. The refund's own number stands before that of its part. */
export const noteRefundedPoints = async (txn: Executor, booked: Booked): Promise<unknown> => {
  const { before, after, move } = booked;
  // A part numbered `T1_2` is looked up as `T1`; a number without an underscore is taken whole.
  const [refund] = await txn.query<{ order_id: number }>('SELECT order_id FROM refunds WHERE refund_no = ?', [booked.no.split('_')[0]!]);
  const figures = { points_change: Math.trunc(move.amount), points_before: Math.trunc(before.points), points_after: Math.trunc(after.points) };
  return notePoints(txn, booked, { ...figures, change_type: 'refund', source_type: 'refund', source_id: refund?.order_id ?? null, description: '退款退还积分' });
};

export const noteDebt = (txn: Executor, booked: Booked): Promise<unknown> => {
  const { move, before, after } = booked;
  const { merchant_id, member_id } = owner(booked);
  // A credit refund is written as a repayment too, as in `statementTypes`. The amount keeps its
  // sign, and the type tells the direction: a credit of 60.2 takes 40 to 100.2.
  const change = { type: move.kind === 'credit' ? 'credit' : 'repayment', amount: move.amount, balance_before: before.debt, balance_after: after.debt };
  return txn.insert('member_transactions', { merchant_id, member_id, ...change, payment_method: move.paidBy, order_no: sourceOf(booked), remark: move.remark, created_at: localTimeText() });
};
