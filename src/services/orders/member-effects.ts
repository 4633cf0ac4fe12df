/*
 * Marks a sale's coupon as used, adds the sale to its member's figures and credits cashback, all
 * through the executor that the caller passes in. The steps run one after another, each in a
 * savepoint of its own, so a failed one is undone and logged while the earlier ones stay. Of the
 * three, only the counting of the sale puts something into the sync queue.
 */
import { database } from '../../database/database-helper';
import type { Executor, Row } from '../../database/executor';
import type { Order } from '../../models/order';
import { debugLog } from '../../utils/debug-logger';
import { epochSeconds, localTimeText } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { OrderTrace } from './order-trace';

/** What a sale changes on its member, in the order's own transaction. None of it can stop the sale. */
export async function applyMemberEffects(txn: Executor, order: Order, orderId: number, merchantId: number): Promise<void> {
  if (order.couponId && order.couponId > 0) await optional(txn, '优惠券使用记录失败', () => useCoupon(txn, order, orderId));
  // The coupon comes before this return because it is used up even without a member, or when it
  // brings the price down to 0. Such a sale counts as no visit and earns no cashback.
  if (!order.memberNo || order.finalAmount <= 0) return;
  await optional(txn, '更新会员消费统计失败', () => countSale(txn, order));
  // An open credit sale has brought no money yet.
  if (order.status === 'paid') await optional(txn, '处理会员返现失败', () => payCashback(txn, order, orderId, merchantId));
}

/** All of a step or nothing of it: a balance never changes without its history. */
async function optional(txn: Executor, failure: string, step: () => Promise<void>): Promise<void> {
  // The steps share this name, so they must be awaited in turn: a rollback goes to the latest
  // savepoint of that name.
  await txn.execute('SAVEPOINT member_effect');
  try {
    await step();
  } catch (error) {
    debugLog(`❌ ${failure}: ${String(error)}`);
    shared(OrderTrace).add(`${failure}: ${String(error)}`);
    await txn.execute('ROLLBACK TO member_effect');
  }
  // Needed after a failure too: ROLLBACK TO undoes the step but leaves the savepoint open.
  await txn.execute('RELEASE member_effect');
}

async function useCoupon(txn: Executor, { couponId, couponCode }: Order, orderId: number): Promise<void> {
  const used_at = localTimeText();
  await txn.update('coupons', { status: 'used', used_at, order_id: orderId }, 'id = ?', [couponId]);
  const [coupon] = await txn.query('SELECT coupon_code FROM coupons WHERE id = ?', [couponId]);
  // The code stored with the coupon goes first; the order's own serves where that row or its code
  // is missing.
  await txn.update('member_coupons', { status: 'used', used_at, used_order_id: orderId }, 'coupon_code = ?', [coupon?.coupon_code ?? couponCode]);
}

async function countSale(txn: Executor, { memberNo, memberId, finalAmount }: Order): Promise<void> {
  const last_consume_at = localTimeText();
  // Added up by the database on what is stored, with null as 0. Rounding to two places keeps
  // remainders of floating point from piling up over many sales.
  const { changes } = await txn.execute(
    'UPDATE members SET total_amount = ROUND(COALESCE(total_amount, 0) + ?, 2), total_times = COALESCE(total_times, 0) + 1, last_consume_at = ?, updated_at = ? WHERE member_no = ?',
    [finalAmount, last_consume_at, epochSeconds(), memberNo],
  );
  // No row bears this number, so nothing is queued either.
  if (!changes) return debugLog(`⚠️ 会员不存在: memberNo=${memberNo}`);
  // Nothing else of the member: figures that the server has changed since, and a new card, must not be written over.
  if (memberId) await database().addToSyncQueue('members', memberId, 'UPDATE', { id: memberId, last_consume_at }, { executor: txn });
}

/** Mirrors here what the server credits by itself once it has the order. */
async function payCashback(txn: Executor, { memberNo, memberId, finalAmount, orderNo }: Order, orderId: number, merchantId: number): Promise<void> {
  // The inner join gives no row for a member without a level, who is then skipped just like an
  // unknown one. The same row carries the level's cashback settings for cashbackCents.
  const [member] = await txn.query(
    `SELECT member.phone, member.total_balance, member.principal_balance, member.gift_balance, level.*
     FROM members member JOIN member_levels level ON level.id = member.level_id WHERE member.member_no = ? LIMIT 1`,
    [memberNo],
  );
  const trace = (message: string): void => shared(OrderTrace).add(`_processMemberCashback: ${message}`);
  if (!member) return trace('会员或等级不存在，跳过');
  const principal = cashbackCents(member, 'principal', finalAmount);
  const gift = cashbackCents(member, 'gift', finalAmount);
  if (principal <= 0 && gift <= 0) return trace('无返现设置，跳过');
  // Adds in whole cents: 10.10 and 25 cents make 1035, thus 10.35. It reads the row fetched above,
  // so it still starts from the old balance after the update below.
  const added = (column: string, cents: number): number => Money.centsToYuan(Money.yuanToCents(Number(member[column] ?? 0)) + cents);
  const total = added('total_balance', principal + gift);
  const balances = { total_balance: total, principal_balance: added('principal_balance', principal), gift_balance: added('gift_balance', gift) };
  await txn.update('members', { ...balances, updated_at: epochSeconds() }, 'member_no = ?', [memberNo]);
  const record = { merchant_id: merchantId, member_id: memberId, member_no: memberNo, member_phone: String(member.phone ?? ''), change_type: 'cashback', source_type: 'order', source_id: orderId, created_at: localTimeText() };
  const parts = [
    { type: 'principal', name: '本金', cents: principal, before: 0 },
    { type: 'gift', name: '赠送', cents: gift, before: principal },
  ];
  for (const { type, name, cents, before } of parts) {
    // A part that brought nothing gets no line in the history.
    if (cents <= 0) continue;
    const figures = { amount_type: type, amount_change: Money.centsToYuan(cents), balance_before: added('total_balance', before), balance_after: total };
    await txn.insert('balance_details', { ...record, ...figures, description: `消费返现(${name}) - 订单${orderNo}` });
  }
  trace('返现完成');
}

function cashbackCents(level: Row, part: 'principal' | 'gift', amount: number): number {
  const value = Number(level[`${part}_cashback_value`] ?? 0);
  if (Number(level[`${part}_cashback_enabled`] ?? 0) !== 1 || value <= 0) return 0;
  // A percentage of 1.5 on 200 yuan gives 3 yuan, 300 cents; any other type pays the value itself
  // in yuan, however large the sale. A level that names no type counts as percentage.
  return Money.yuanToCents((level[`${part}_cashback_type`] ?? 'percentage') === 'percentage' ? (amount * value) / 100 : value);
}
