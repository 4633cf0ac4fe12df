/*
 * Runs moveMemberMoney against a test shop and compares the member's figures on the server with
 * those in the till's database. openAccount gives both sides the same starting account, and each
 * move is asked for under a number of its own. One test repeats every move to see that it counts
 * once; the other loses answers and requests on the way and asks again under the same number. The
 * figures carry over from one move to the next, so the order of the moves matters.
 */
import { expect, test } from 'vitest';
import type { Fields, Row } from '../../../demo/records';
import { download, openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import type { MemberMove } from '../../models/member-move';
import { shared } from '../../utils/registry';
import { NetworkManager } from '../sync/network-manager';
import { moveMemberMoney } from './member-money';

const move = (member: Row, values: Partial<MemberMove>): MemberMove => ({ kind: 'pay', cardNo: String(member.member_no), amount: 0, bonus: 0, packageId: null, orderNo: null, paidBy: null, remark: null, ...values });

/** A member with 100 of their own, 20 as a gift, 500 points and 40 to pay, on the server and here. */
async function openAccount(figures: Fields = {}) {
  // The figures are changed on the server before the download, which is how they reach the till.
  // Done the other way round, `here` would show the old ones.
  const control = await openShop();
  const members = control.shop().records('members');
  const { id } = members.change(members.all()[0]!, { principal_balance: 100, gift_balance: 20, total_balance: 120, available_points: 500, points: 500, debt: 40, ...figures });
  await download();
  await shared(NetworkManager).checkConnection();
  const there = () => members.get(id)!;
  const here = async () => (await database().query('SELECT principal_balance, gift_balance, total_balance, available_points, debt FROM members WHERE id = ?', [id]))[0];
  /** The request that nobody has answered is long past. */
  const passTime = () => database().execute('UPDATE member_moves SET sent_at = sent_at - 60000');
  return { control, there, here, passTime };
}

test('each kind of move changes the account once, and the till writes the same down', async () => {
  const { there, here } = await openAccount();
  const expected = { principal_balance: 100, gift_balance: 20, total_balance: 120, available_points: 500, debt: 40 };
  // Each entry names only the figures that change; the others must stay as they were. Paying 30
  // uses up the gift of 20 first and takes 10 from the member's own 100, which leaves 90. A refund
  // goes back to the principal alone.
  const moves: [Partial<MemberMove>, Partial<typeof expected>][] = [
    [{ kind: 'pay', amount: 30 }, { principal_balance: 90, gift_balance: 0, total_balance: 90 }],
    [{ kind: 'refund', amount: 10.1 }, { principal_balance: 100.1, total_balance: 100.1 }],
    [{ kind: 'recharge', amount: 99.5, bonus: 5 }, { principal_balance: 199.6, gift_balance: 5, total_balance: 204.6 }],
    [{ kind: 'change', amount: 0.4, orderNo: 'A1' }, { principal_balance: 200, total_balance: 205 }],
    [{ kind: 'adjustPrincipal', amount: -50 }, { principal_balance: 150, total_balance: 155 }],
    [{ kind: 'adjustGift', amount: 2 }, { gift_balance: 7, total_balance: 157 }],
    [{ kind: 'points', amount: 200 }, { available_points: 300 }],
    [{ kind: 'pointsRefund', amount: 50 }, { available_points: 350 }],
    [{ kind: 'earned', amount: 12.3, orderNo: 'A1' }, { available_points: 362.3 }],
    [{ kind: 'adjustPoints', amount: -0.3 }, { available_points: 362 }],
    [{ kind: 'credit', amount: 60.2 }, { debt: 100.2 }],
    [{ kind: 'repayment', amount: 0.2 }, { debt: 100 }],
  ];
  for (const [index, [values, change]] of moves.entries()) {
    Object.assign(expected, change);
    // The second call has the same number and must also answer done, while the figures checked
    // below have moved only once. They are compared exactly, so a remainder from adding decimal
    // fractions would fail.
    for (const time of [1, 2]) expect(await moveMemberMoney(move(there(), values), `N${index}`), `${values.kind} ${time}`).toEqual({ state: 'done' });
    expect(there(), values.kind).toMatchObject(expected);
    expect(await here(), values.kind).toEqual(expected);
  }
  // The last eight rows are those of this test: two each for the payment and the recharge, one
  // each for the refund, the change and both adjustments. Points and debts write none here.
  const details = await database().query('SELECT change_type, amount_type, amount_change, balance_before, balance_after, source_no FROM balance_details WHERE id > (SELECT MAX(id) FROM balance_details) - 8 ORDER BY id');
  // Where a move touches both parts, each row starts from its own balance but ends at the final
  // total: 120 and 100 before, 90 after both. Adjustments show the figures of their part alone and
  // have no number. The change is booked as a recharge under its order's number.
  expect(details.map((row) => Object.values(row).join(' '))).toEqual([
    'consume gift -20 120 90 N0',
    'consume principal -10 100 90 N0',
    'refund principal 10.1 90 100.1 N1',
    'recharge principal 99.5 100.1 204.6 N2',
    'recharge gift 5 199.6 204.6 N2',
    'recharge principal 0.4 204.6 205 A1',
    'adjust principal -50 200 150 ',
    'adjust gift 2 5 7 ',
  ]);
  expect(await database().query('SELECT type, amount, balance_before, balance_after FROM member_transactions ORDER BY id DESC LIMIT 2')).toEqual([
    { type: 'repayment', amount: 0.2, balance_before: 100.2, balance_after: 100 },
    { type: 'credit', amount: 60.2, balance_before: 40, balance_after: 100.2 },
  ]);
});

test('a lost answer is found out by the figure, a lost request is sent again once it can no longer arrive', async () => {
  const { control, there, here, passTime } = await openAccount();
  // The last value is the figure after both faults, each move counting 10: 120 falls to 100, 500
  // to 480, and a debt of 40 grows to 60.
  for (const [kind, action, figure, after] of [['pay', 'deductBalance', 'total_balance', 100], ['points', 'adjust_points', 'available_points', 480], ['credit', 'add_member_transaction', 'debt', 60]] as const) {
    for (const fault of ['lose-answer', 'drop'] as const) {
      control.fail(fault, { action, times: 1 });
      const asked = move(there(), { kind, amount: 10 });
      const first = await moveMemberMoney(asked, `${kind}-${fault}`);
      // A debt takes two requests: after the first the figure has not changed yet.
      if (fault === 'drop' || kind === 'credit') {
        expect(first.state, kind).toBe('unknown');
        // Asked again too early, it stays unknown, because the first request might still arrive
        // and the move would then count twice.
        expect((await moveMemberMoney(asked, `${kind}-${fault}`)).state, kind).toBe('unknown');
        await passTime();
      }
      expect(await moveMemberMoney(asked, `${kind}-${fault}`), `${kind} ${fault}`).toEqual({ state: 'done' });
    }
    expect(there()[figure], kind).toBe(after);
    expect((await here())![figure], kind).toBe(after);
    // Twice means once for each fault: the lost answer led to no second booking, and the dropped
    // request was made up for.
    expect(control.timesApplied(action), kind).toBe(2);
  }
});
