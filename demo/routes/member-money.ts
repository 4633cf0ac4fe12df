/*
 * Changes members' balances and points and keeps a record of what was changed. The balance routes
 * share one path: find the member, look for an earlier change under the same number, let the
 * route's own rule decide, then credit the member and write the details. A rule returns either the
 * two amounts or a refusal text, and a refusal is answered before anything is written. Points
 * follow a similar path of their own. Sums go through whole cents so that fractions do not drift.
 */
import type { Shop } from '../backend';
import type { Call, Route, Routes } from '../call';
import type { Fields, Row } from '../records';
import { memberOf } from './members';
import { once, present } from './resource';

const office = '/backend/merchant-backend/api/members.php';
const miniProgram = '/backend/miniprogram/api/member_join.php';

/** Balances and points. One number moves money once, however often it comes. */
export const memberMoneyRoutes: Routes = {
  [`POST ${miniProgram} deductBalance`]: move('order_no', 'consume', ({ amount }, member) => {
    // The gift part is spent first and the principal pays the rest: 30 from a gift balance of 20
    // gives gift -20 and principal -10.
    const gift = Math.min(Number(amount), Number(member.gift_balance));
    // Written as a negation so that an amount that is no number, which compares false with
    // everything, is refused too.
    if (!(Number(amount) > 0)) return '扣减金额必须大于0';
    // The whole balance is enough of a check: the gift part taken is never more than the gift
    // balance, so the principal covers what is left.
    return cents(member.total_balance) < cents(amount) ? '余额不足' : { principal: sum(gift, -Number(amount)), gift: -gift };
  }),
  [`POST ${miniProgram} addBalance`]: move('order_no', 'recharge', ({ amount }) => ({ principal: Number(amount), gift: 0 })),
  [`POST ${office} recharge`]: move('recharge_no', 'recharge', ({ amount, bonus_amount }) => ({ principal: Number(amount ?? 0), gift: Number(bonus_amount ?? 0) })),
  [`POST ${office} adjust_principal_balance`]: move('source_no', 'refund', ({ amount }, member) => (sum(member.principal_balance, amount) < 0 ? '余额不足' : { principal: Number(amount), gift: 0 })),
  [`POST ${office} adjust_gift_balance`]: move('source_no', 'adjust', ({ amount }, member) => (sum(member.gift_balance, amount) < 0 ? '余额不足' : { principal: 0, gift: Number(amount) })),
  [`POST ${office} adjust_points`]: { answer: movePoints },
  [`POST ${miniProgram} verifyPayCode`]: {
    /** A member's code holds the phone number: 66, the number, five more digits. */
    answer({ shop, body: { pay_code } }) {
      const member = shop.records('members').find({ phone: String(pay_code).slice(2, 13) });
      return member ? { success: true, data: member } : { success: false, message: '支付码已失效' };
    },
  },
};

/**
 * Signed amounts in yuan to be added to each part; a negative one takes money away.
 */
interface Change {
  principal: number;
  gift: number;
}

/** What becomes of the two parts of a balance, or why nothing does. */
type Decide = (body: Fields, member: Row) => Change | string;

/** What a change came from, by its kind. */
const sources: Readonly<Record<string, string>> = { consume: 'order', recharge: 'recharge', refund: 'refund', adjust: 'manual' };

/**
 * Builds a route from three things: the body field that holds the number, the kind of change, and
 * the rule that decides the amounts.
 */
function move(numberField: string, change_type: string, decide: Decide): Route {
  // The routes are built before sources, cents and sum below have their values, so these may be
  // used only in here, when a call comes in, and not directly in move.
  const work = (call: Call): Fields => {
    const { shop, body } = call;
    const member = memberOf(shop, body);
    if (!member) return { success: false, message: '会员不存在' };
    const number = body[numberField];
    const details = shop.records('balance_details');
    // Member, number and kind must all agree. The same number under another kind, such as a refund
    // of a sale, is a change of its own.
    const known = present(number) && details.find({ member_id: member.id, source_no: number, change_type });
    // A repeat is answered as a success with the member's present balances, which later changes
    // may have moved since the first answer.
    if (known) return answerOf(member, { message: '该单号已处理', is_duplicate: true });
    const change = decide(body, member);
    if (typeof change === 'string') return { success: false, message: change };
    // Read before credit, so that it stays the old total even if the change is written into this
    // same row.
    const before = member.total_balance;
    const changed = credit(shop, member, change);
    // Each part that moves gets its own row, and a zero part gets none. Both rows carry the whole
    // balance before and after: 50 less 30 shows 50 and 20 on the gift row and on the principal
    // row alike.
    for (const amount_type of ['gift', 'principal'] as const) {
      const amount_change = change[amount_type];
      if (amount_change) details.add({ member_id: member.id, member_no: member.member_no, change_type, amount_type, amount_change, balance_before: before, balance_after: changed.total_balance, source_type: sources[change_type], source_no: number, description: body.remark });
    }
    // Only the recharge route names this field, so only it adds to the recharge history; the found
    // member's id replaces whatever id was sent.
    if (numberField === 'recharge_no') shop.records('member_recharge_records').add({ ...body, member_id: member.id, recharge_amount: body.amount, payment_status: 'paid' });
    // The sign is turned round: spending 30 answers 30, and a recharge of 30 answers -30.
    return answerOf(changed, { message: '操作成功', deducted: -(change.principal + change.gift) });
  };
  // A correction bears no number: only the request itself tells that it comes again.
  return { answer: (call) => (present(call.body[numberField]) ? work(call) : once(call, () => work(call))) };
}

/**
 * The message goes beside the data and the other extras go into it. The balances are set last, so
 * an extra of the same name cannot replace them.
 */
function answerOf({ total_balance, principal_balance, gift_balance }: Row, { message, ...more }: Fields): Fields {
  return { success: true, message, data: { ...more, balance_after: total_balance, new_balance: total_balance, new_principal: principal_balance, new_gift: gift_balance } };
}

/**
 * The total is worked out anew from both parts and never added to by itself, so the three fields
 * agree afterwards. The row passed in must be the current one, as the new sums start from it. No
 * detail row is written here; move does that itself.
 */
export function credit(shop: Shop, member: Row, { principal, gift }: Change): Row {
  const principal_balance = sum(member.principal_balance, principal);
  const gift_balance = sum(member.gift_balance, gift);
  return shop.records('members').change(member, { principal_balance, gift_balance, total_balance: sum(principal_balance, gift_balance) });
}

function movePoints(call: Call): Fields {
  const { shop, body } = call;
  const member = memberOf(shop, body);
  if (!member) return { success: false, message: '会员不存在' };
  const { source, source_no, type } = body;
  // Only "subtract" turns the sign; with any other type the points count as they were sent.
  const change = type === 'subtract' ? -Number(body.points) : Number(body.points);
  const records = shop.records('member_points_records');
  const answer = (row: Row, is_duplicate = false): Fields => ({ success: true, message: '操作成功', data: { is_duplicate, new_points: row.available_points } });
  const work = (): Fields => {
    const known = present(source_no) && records.find({ member_id: member.id, source_type: source, source_no, change_type: type });
    if (known) return answer(member, true);
    // Checked before the record is added, so a refusal leaves neither a record nor a changed
    // member.
    const points = sum(member.available_points, change);
    if (points < 0) return { success: false, message: '积分不足' };
    records.add({ member_id: member.id, member_no: member.member_no, source_type: source, source_no, change_type: type, points_change: change, points_after: points });
    return answer(shop.records('members').change(member, { available_points: points, points, total_points: points }));
  };
  // With a source number, work finds a repeat among the records; without one, the request itself
  // has to show it.
  return present(source_no) ? work() : once(call, work);
}

/**
 * Nothing counts as 0, and text such as "12.5" becomes 1250.
 */
const cents = (yuan: unknown): number => Math.round(Number(yuan ?? 0) * 100);

/**
 * 0.1 and 0.2 become 10 and 20 cents and give exactly 0.3, where adding them directly would give
 * 0.30000000000000004.
 */
const sum = (one: unknown, other: unknown): number => (cents(one) + cents(other)) / 100;
