/*
 * Runs moves of member money against a demo shop whose requests can be made to fail, and checks
 * that each one changes the account once or not at all. A test opens an account, which gives the
 * server and the till the same figures, then sets faults and sends moves directly or through the
 * payments. It compares the server's record, the till's tables and the number of requests that
 * were applied. `drop` stands for a request that never takes effect, `lose-answer` for one that
 * does without the till hearing of it. An undecided request has to be aged with `passTime` before
 * the till may treat it as gone.
 */
import { expect, test } from 'vitest';
import type { Fields, Row } from '../../../../demo/records';
import { download, openShop } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import type { MemberMove } from '../../../models/member-move';
import { shared } from '../../../utils/registry';
import { OpenPayments } from '../../payments/open-payments';
import { PendingPaymentService, type Taking } from '../../payments/pending-payment-service';
import { openShift } from '../../shifts/shift';
import { NetworkManager } from '../../sync/network-manager';
import { refreshMembersFromCloud } from '../server-member';
import { decideMove, isUndecided, moveMemberMoney, withdrawMove } from './member-money';
import { recordRepaymentByNo } from './repayment';
import { UnwantedMoves } from './unwanted-moves';

/**
 * The number of the card comes from the server's record, and `values` is spread last, so a test
 * names only what matters to it.
 */
const move = (member: Row, values: Partial<MemberMove>): MemberMove => ({ kind: 'pay', cardNo: String(member.member_no), amount: 0, bonus: 0, packageId: null, orderNo: null, paidBy: null, remark: null, ...values });

const taking = (values: Pick<Taking, 'payOrderNo' | 'amount' | 'method' | 'purpose'> & Partial<Taking>): Taking => ({ channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null, ...values });

/** A member with 100 of their own, 20 as a gift, 500 points and 40 to pay, on the server and here. */
async function openAccount(figures: Fields = {}) {
  const control = await openShop();
  const members = control.shop().records('members');
  // Set on the server before the download, so that the till starts from the same figures. A test
  // can replace single ones through `figures`.
  const { id } = members.change(members.all()[0]!, { principal_balance: 100, gift_balance: 20, total_balance: 120, available_points: 500, points: 500, debt: 40, ...figures });
  await download();
  await shared(NetworkManager).checkConnection();
  // Reads the record anew on each call, so it shows what the server holds at that moment and not
  // what it held at the start.
  const there = () => members.get(id)!;
  const here = async () => (await database().query('SELECT principal_balance, gift_balance, total_balance, available_points, debt FROM members WHERE id = ?', [id]))[0];
  /** The request that nobody has answered is long past. */
  const passTime = () => database().execute('UPDATE member_moves SET sent_at = sent_at - 60000');
  return { control, there, here, passTime };
}

// Each move is sent twice under one number. The second time must answer `done` as well, and leave
// figures and rows as they are.
test('each kind of move changes the account once, and the till writes the same down', async () => {
  const { there, here } = await openAccount();
  /** What the server has by now bears its numbers, so the order says nothing. */
  const details = async (): Promise<string[]> => {
    const rows = await database().query('SELECT change_type, amount_type, amount_change, balance_before, balance_after, source_no FROM balance_details');
    return rows.map((row) => Object.values(row).join(' ')).toSorted();
  };
  // Rows that the download brought are left out of the comparison below, which is about what these
  // moves add.
  const known = new Set(await details());
  const expected = { principal_balance: 100, gift_balance: 20, total_balance: 120, available_points: 500, debt: 40 };
  // Each entry names only the figures that its move changes, counted on from the one before. The
  // payment of 30 uses up the gift of 20 first and takes 10 from the principal; the refund of 10.1
  // then goes to the principal alone.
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
    // The number stays the same for both times and differs between moves. With a new one the
    // second time would be a second move.
    for (const time of [1, 2]) expect(await moveMemberMoney(move(there(), values), `N${index}`), `${values.kind} ${time}`).toEqual({ state: 'done' });
    expect(there(), values.kind).toMatchObject(expected);
    expect(await here(), values.kind).toEqual(expected);
  }
  // Sorted as text, not by time. The corrections end in a space because they carry no source
  // number, and null joins as nothing.
  expect((await details()).filter((detail) => !known.has(detail))).toEqual([
    'adjust gift 2 5 7 ',
    'adjust principal -50 200 150 ',
    'consume gift -20 120 90 N0',
    'consume principal -10 100 90 N0',
    'recharge gift 5 199.6 204.6 N2',
    'recharge principal 0.4 204.6 205 A1',
    'recharge principal 99.5 100.1 204.6 N2',
    'refund principal 10.1 90 100.1 N1',
  ]);
  const points = await database().query('SELECT change_type, source_type, points_change, points_after FROM member_points_records ORDER BY id');
  // The correction of -0.3 counts as consumed because its amount is negative, and takes 362.3 to
  // 362. The order's points keep their fraction; only refunded ones are cut to whole points.
  expect(points.map((row) => Object.values(row).join(' '))).toEqual(['consume order -200 300', 'refund refund 50 350', 'earn order 12.3 362.3', 'consume manual -0.3 362']);
  // Newest first, and only two, since the statement may hold entries from the download.
  expect(await database().query('SELECT type, amount, balance_before, balance_after FROM member_transactions ORDER BY id DESC LIMIT 2')).toEqual([
    { type: 'repayment', amount: 0.2, balance_before: 100.2, balance_after: 100 },
    { type: 'credit', amount: 60.2, balance_before: 40, balance_after: 100.2 },
  ]);
});

// An answer that was made before a move and arrives after it carries old figures, here a debt of
// 40. Taking them over would bring back a debt that has been paid.
test('figures that were asked for before a repayment do not undo it, however late they come', async () => {
  const { control, there, here } = await openAccount();
  let send = (): void => undefined;
  // The answer is held until `send` is called, so the test decides the order instead of a delay.
  control.fail({ until: new Promise<void>((resolve) => (send = resolve)) }, { action: 'list', times: 1 });
  const asked = refreshMembersFromCloud(String(there().member_no));
  // The repayment may start only once the server has made its answer. Otherwise the answer could
  // tell of the new debt, and the test would prove nothing.
  await expect.poll(() => control.requests.some(({ action, answer }) => action === 'list' && answer)).toBe(true);
  expect(await moveMemberMoney(move(there(), { kind: 'repayment', amount: 40 }), 'R1')).toEqual({ state: 'done' });
  send();
  await asked;
  expect(await here()).toMatchObject({ debt: 0, total_balance: 120 });
});

test('a lost answer is found out by the figure, a lost request is sent again once it can no longer arrive', async () => {
  const { control, there, here, passTime } = await openAccount();
  // Each kind is asked for twice, once per fault, with 10 each time. So 120 ends at 100, 500 at
  // 480 and a debt of 40 at 60.
  for (const [kind, action, figure, after] of [['pay', 'deductBalance', 'total_balance', 100], ['points', 'adjust_points', 'available_points', 480], ['credit', 'add_member_transaction', 'debt', 60]] as const) {
    for (const fault of ['lose-answer', 'drop'] as const) {
      control.fail(fault, { action, times: 1 });
      const asked = move(there(), { kind, amount: 10 });
      const first = await moveMemberMoney(asked, `${kind}-${fault}`);
      // A debt takes two requests: after the first the figure has not changed yet.
      if (fault === 'drop' || kind === 'credit') {
        expect(first.state, kind).toBe('unknown');
        // Asked again at once, the till must not send again: the first request could still arrive,
        // and both would count.
        expect((await moveMemberMoney(asked, `${kind}-${fault}`)).state, kind).toBe('unknown');
        // The stored move decides by its number. A card number that is gone must not make an open
        // move look refused.
        expect((await moveMemberMoney({ ...asked, cardNo: '' }, `${kind}-${fault}`)).state, `${kind}, and the member has gone`).toBe('unknown');
        await passTime();
      }
      expect(await moveMemberMoney(asked, `${kind}-${fault}`), `${kind} ${fault}`).toEqual({ state: 'done' });
    }
    expect(there()[figure], kind).toBe(after);
    expect((await here())![figure], kind).toBe(after);
    // Two, one per fault: the lost answer was not followed by a second request, and the dropped
    // request was sent once more.
    expect(control.timesApplied(action), kind).toBe(2);
  }
});

// The figure of the balance can settle an open payment only while nothing else of this till moves
// it, so the card is held until the first payment is decided.
test('while nobody knows what became of a payment, the card pays nothing else, and gives back what it took', async () => {
  const { control, there, passTime } = await openAccount();
  const payments = shared(PendingPaymentService);
  const take = (payOrderNo: string, amount: number) => payments.take(taking({ payOrderNo, amount, method: 'balance', memberCardNo: String(there().member_no), purpose: { kind: 'sale', saleId: payOrderNo } }), 'till');
  control.fail('drop', { action: 'deductBalance', times: 1 });
  // Not awaited, because this payment stays open until the cashier gives it up.
  const first = take('P1', 50);
  await expect.poll(() => shared(OpenPayments).find('P1')?.message).toBe('members.move_unconfirmed');
  expect(await take('P2', 10)).toMatchObject({ status: 'failed', message: 'members.card_busy' });

  // The cashier gives up: the request can no longer arrive, and is not sent again.
  await payments.undo('P1');
  await first;
  await passTime();
  await payments.query('P1');
  await expect.poll(() => shared(OpenPayments).find('P1')?.status).toBe('cancelled');
  // Neither the first attempt nor the question about it took anything, so the cancelled payment
  // needs no return.
  expect(control.timesApplied('deductBalance')).toBe(0);

  // The card is free again once P1 is decided. 120 - 50 leaves 70, and undoing P3 brings back 120.
  expect(await take('P3', 50)).toMatchObject({ status: 'paid' });
  expect(there().total_balance).toBe(70);
  expect(await payments.undo('P3')).toBe(true);
  expect(there().total_balance).toBe(120);
  expect(shared(OpenPayments).payments.map(({ payOrderNo, status }) => [payOrderNo, status])).toEqual([['P1', 'cancelled'], ['P2', 'failed'], ['P3', 'cancelled']]);
});

// Cash in the drawer and money on the account are two things. An open top-up is repeated until it
// is credited, and a clear refusal cancels the payment.
test('money that was taken for an account reaches it, also after a restart, or goes back', async () => {
  const { control, there, passTime } = await openAccount();
  const recharge = move(there(), { kind: 'recharge', amount: 100, bonus: 5 });
  const take = (payOrderNo: string, asked: MemberMove) => shared(PendingPaymentService).take(taking({ payOrderNo, amount: 100, method: 'cash', purpose: { kind: 'member', move: asked, waits: 'staff' } }), 'till');
  control.fail('drop', { action: 'recharge', times: 1 });
  // Paid means that the cash was taken. The account still stands at 120, as the request was
  // dropped.
  expect(await take('RC1', recharge)).toMatchObject({ status: 'paid' });
  expect(there().total_balance).toBe(120);

  // Pausing and resuming the payments stands for the restart: what is stored is picked up again.
  await shared(PendingPaymentService).pause();
  await passTime();
  await shared(PendingPaymentService).resume();
  // 120 and the 100 with a bonus of 5 make 225. Once booked, the payment leaves the open ones.
  await expect.poll(() => there().total_balance).toBe(225);
  await expect.poll(() => shared(OpenPayments).payments).toEqual([]);

  control.fail({ status: 200, body: { success: false, message: '会员已禁用' } }, { action: 'recharge' });
  expect(await take('RC2', recharge)).toMatchObject({ status: 'cancelled', message: '会员已禁用' });
  expect(there().total_balance).toBe(225);
});

// Paying back a top-up that was credited would give the money twice. So undoing fails while the
// till cannot tell, until the server's figures or a person settle it.
test('what may stand on the account already is not paid back', async () => {
  const { control, there, here } = await openAccount();
  const payments = shared(PendingPaymentService);
  // The card is credited, and the till hears of it neither at once nor when it asks.
  control.fail('lose-answer', { action: 'recharge', times: 1 });
  // The figures can be read until the top-up is applied, and not afterwards, so the till knows the
  // balance before it but not the one after.
  control.fail('drop', { action: 'list', when: () => control.timesApplied('recharge') > 0 });
  const recharge = move(there(), { kind: 'recharge', amount: 100 });
  expect(await payments.take(taking({ payOrderNo: 'RC1', amount: 100, method: 'cash', purpose: { kind: 'member', move: recharge, waits: 'staff' } }), 'till')).toMatchObject({ status: 'paid' });
  expect(await payments.undo('RC1')).toBe(false);

  control.heal();
  await payments.pause();
  await payments.resume();
  await expect.poll(() => shared(OpenPayments).payments).toEqual([]);
  // 120 + 100 = 220 with a single top-up applied: resuming found the credit instead of sending it
  // again.
  expect([there().total_balance, control.timesApplied('recharge')]).toEqual([220, 1]);

  // The server has no history, and another till has changed the balance meanwhile: only a person can tell, and says that nothing was credited.
  control.fail({ status: 200, body: { success: false, message: '未知操作' } }, { action: 'get_balance_details' });
  control.fail('drop', { action: 'recharge', times: 1 });
  expect(await payments.take(taking({ payOrderNo: 'RC2', amount: 100, method: 'cash', purpose: { kind: 'member', move: recharge, waits: 'staff' } }), 'till')).toMatchObject({ status: 'paid' });
  // The balance goes from 220 to 210, which is neither the 220 of a top-up that failed nor the 320
  // of one that arrived. So the figure proves nothing.
  control.shop().records('members').change(there(), { principal_balance: 190, total_balance: 210 });
  expect([await payments.undo('RC2'), await isUndecided('RC2')]).toEqual([false, true]);
  await decideMove('RC2', false);
  // After the decision that nothing was credited, the cash may go back, and the balance of the
  // other till stays untouched.
  expect([await payments.undo('RC2'), there().total_balance]).toEqual([true, 210]);

  // The same, but it was: what lies in the drawer for it is in the books, as of now.
  control.fail('lose-answer', { action: 'recharge', times: 1 });
  let isSilent = true;
  // RC1 was applied and RC2 was dropped, so the count passes 1 only when RC3 is applied. From then
  // on the figures are silent until `isSilent` is cleared.
  control.fail('drop', { action: 'list', when: () => isSilent && control.timesApplied('recharge') > 1 });
  await payments.take(taking({ payOrderNo: 'RC3', amount: 100, method: 'cash', purpose: { kind: 'member', move: recharge, waits: 'staff' } }), 'till');
  isSilent = false;
  // Again a figure that fits neither outcome: 210 would mean not credited, 310 credited, and it is
  // 270.
  control.shop().records('members').change(there(), { principal_balance: 250, total_balance: 270 });
  expect([await payments.bookAgain('RC3'), await isUndecided('RC3')]).toEqual([false, true]);
  await decideMove('RC3', true);
  expect(await payments.bookAgain('RC3')).toBe(true);
  expect(await database().query("SELECT recharge_amount, payment_method FROM member_recharge_records WHERE recharge_no = 'RC3'")).toEqual([{ recharge_amount: 100, payment_method: 'cash' }]);
  // The till takes the 270 that the server tells now, not the 310 that would follow from the
  // figures before the top-up.
  await expect.poll(async () => (await here())!.total_balance).toBe(270);
});

// The stored status must stay `paid` while the till is still asking. If it already said that the
// money goes back, a stop at that moment would lead the next start to hand it out.
test('a till that stops while a top-up is taken back does not have it handed out: it may be credited already', async () => {
  const { control, there } = await openAccount();
  const payments = shared(PendingPaymentService);
  control.fail('lose-answer', { action: 'recharge', times: 1 });
  control.fail('drop', { action: 'list', when: () => control.timesApplied('recharge') > 0, times: 1 });
  await payments.take(taking({ payOrderNo: 'RC1', amount: 100, method: 'cash', purpose: { kind: 'member', move: move(there(), { kind: 'recharge', amount: 100 }), waits: 'staff' } }), 'till');
  // Slows the question that undoing asks, which leaves time to look at the stored status before
  // the answer comes.
  control.fail({ delay: 300 }, { action: 'list' });
  const asked = control.requests.length;
  const undone = payments.undo('RC1');
  // Waits until undoing has sent a request, so the status below is read in the middle of it and
  // not before.
  await expect.poll(() => control.requests.length).toBeGreaterThan(asked);
  // So the next start would find it.
  expect(await database().query('SELECT status FROM pending_payments')).toEqual([{ status: 'paid' }]);
  expect([await undone, await payments.bookAgain('RC1')]).toEqual([false, true]);
  // The account has 220, and the shift counts the 100 yuan as 10,000 cents of recharges in cash.
  expect([there().total_balance, (await openShift()).takings.recharges.cash]).toEqual([220, 10_000]);
});

test('what the server has not refused for good is done later; what it hangs on is taken back once nobody wants it', async () => {
  const { control, there, passTime } = await openAccount();
  const payments = shared(PendingPaymentService);
  const recharge = (payOrderNo: string) => payments.take(taking({ payOrderNo, amount: 100, method: 'cash', purpose: { kind: 'member', move: move(there(), { kind: 'recharge', amount: 100 }), waits: 'staff' } }), 'till');
  // A busy server, too many requests and an ended login say nothing against the top-up itself.
  // They must leave it open, unlike the refusal of a disabled member.
  const refusals = [{ status: 200, body: { success: false, message: '系统繁忙，请稍后重试' } }, { status: 429 }, { status: 401, body: { success: false, message: '登录已过期，请重新登录' } }];
  for (const [index, refusal] of refusals.entries()) {
    control.fail(refusal, { action: 'recharge' });
    expect(await recharge(`RC${index}`), refusal.body?.message).toMatchObject({ status: 'paid' });
    control.heal();
    await passTime();
    await payments.query(`RC${index}`);
    // Each round adds 100 to the one before: 220, 320 and 420.
    await expect.poll(() => there().total_balance, { message: refusal.body?.message }).toBe(220 + 100 * index);
  }

  // The cashier waits for long, gives up and takes cash instead.
  control.fail({ late: 2000 }, { action: 'deductBalance', times: 1 });
  const paying = payments.take(taking({ payOrderNo: 'P1', amount: 50, method: 'balance', memberCardNo: String(there().member_no), purpose: { kind: 'sale', saleId: 'P1' } }), 'till');
  await expect.poll(() => shared(OpenPayments).find('P1')?.message).toBe('members.move_unconfirmed');
  // Ages the request while it is in fact still under way, so the till gives it up although it will
  // arrive.
  await passTime();
  await payments.undo('P1');
  expect(await paying).toMatchObject({ status: 'returning' });
  await expect.poll(() => shared(OpenPayments).find('P1')?.status).toBe('cancelled');
  // The deduction has arrived after all: 420 - 50 = 370. What nobody wants any more now has to go
  // back.
  await expect.poll(() => there().total_balance).toBe(370);
  // Nobody waits for what goes back: it is tried until it succeeds.
  control.fail({ status: 200, body: { success: false, message: '会员已禁用' } }, { action: 'adjust_principal_balance' });
  void shared(UnwantedMoves).follow();
  // RP1 is the return of P1. Here the same refusal that cancels a top-up leaves the payment open
  // and only shows its message, as the member is still owed the 50.
  await expect.poll(() => shared(OpenPayments).find('RP1')).toMatchObject({ status: 'paid', message: '会员已禁用' });
  control.heal();
  await payments.query('RP1');
  expect(there().total_balance).toBe(420);
  await expect.poll(async () => (await database().query("SELECT state FROM member_moves WHERE move_no = 'RP1'"))[0]?.state).toBe('done');
});

// Giving up a repayment does not prove that its request is gone. Its record stays as `unwanted`,
// so that a late arrival can be noticed.
test('a repayment that was lost, and is more than the debt by now, is given up: should it still arrive, it is looked for', async () => {
  const { control, there, passTime } = await openAccount();
  const repay = (amount: number, no: string) => moveMemberMoney(move(there(), { kind: 'repayment', amount, paidBy: 'cash' }), no);
  control.fail('drop', { action: 'add_member_transaction', times: 1 });
  expect((await repay(30, 'HK1')).state).toBe('unknown');
  await passTime();
  expect(await repay(20, 'HK2')).toEqual({ state: 'done' });
  // The second repayment has brought the debt from 40 to 20, so 30 can no longer be repaid.
  // `byFigures` marks a refusal that came from the figures and not from the server.
  expect(await repay(30, 'HK1')).toMatchObject({ state: 'refused', byFigures: true });
  expect(await database().query("SELECT state FROM member_moves WHERE move_no = 'HK1'")).toEqual([{ state: 'unwanted' }]);
});

// The drawer has to be right before the server has answered: 10 yuan in cash count as 1000 cents
// at once, while a payment by WeChat never touches the drawer.
test.each([['cash', 1000], ['wechat', 0]])('what was paid back in %s, and nobody has booked yet, lies in the drawer with %i cents', async (method, cents) => {
  const { control, there } = await openAccount();
  control.fail('drop', { action: 'add_member_transaction' });
  expect(await recordRepaymentByNo(10, String(there().member_no), method, '')).toMatchObject({ isUndecided: true });
  expect((await openShift()).openCash).toBe(cents);
});

test('what was paid back by WeChat, refused later and handed out in cash is missing in the drawer, and stays with WeChat', async () => {
  const { control, there, passTime } = await openAccount();
  control.fail('drop', { action: 'add_member_transaction', times: 1 });
  await recordRepaymentByNo(10, String(there().member_no), 'wechat', '');
  // The first request was dropped, so only the repeated one, after time has passed, meets this
  // clear refusal.
  control.fail({ status: 200, body: { success: false, message: '会员已禁用' } }, { action: 'add_member_transaction' });
  await passTime();
  const [{ payOrderNo } = { payOrderNo: '' }] = shared(OpenPayments).payments;
  await shared(PendingPaymentService).query(payOrderNo);
  await shared(PendingPaymentService).returnedByHand(payOrderNo);
  // The 10 yuan stay with WeChat and left the drawer in cash, so the two figures cancel out.
  expect((await openShift()).takings.exchanged).toEqual({ wechat: 1000, alipay: 0, scan: 0, cash: -1000 });
});

// The server's part succeeds and the till's own fails. The move must then be booked later without
// being sent again, and must not be paid back meanwhile.
test('what was credited and could not be written down is in the shift once it can', async () => {
  const { control, there } = await openAccount();
  const payments = shared(PendingPaymentService);
  // Makes the insert in `noteRecharge` fail, so the till cannot finish booking what the server has
  // already credited.
  await database().execute("CREATE TRIGGER full BEFORE INSERT ON member_recharge_records BEGIN SELECT RAISE(ABORT, 'disk full'); END");
  expect(await payments.take(taking({ payOrderNo: 'RC1', amount: 100, method: 'cash', purpose: { kind: 'member', move: move(there(), { kind: 'recharge', amount: 100 }), waits: 'staff' } }), 'till')).toMatchObject({ status: 'paid' });
  expect(await payments.undo('RC1')).toBe(false);
  await database().execute('DROP TRIGGER full');
  expect(await payments.bookAgain('RC1')).toBe(true);
  // One top-up was applied, although the payment was booked in a second attempt.
  expect([there().total_balance, control.timesApplied('recharge'), (await openShift()).takings.recharges.cash]).toEqual([220, 1, 10_000]);
});

// The account's channel answers a query by withdrawing the charge. If that succeeds, nothing was
// paid, and the payment fails with `members.not_charged`.
test('after a restart the till finds out what a card has paid, and charges it no more', async () => {
  const { control, there, passTime } = await openAccount();
  control.fail('drop', { action: 'deductBalance', times: 1 });
  const payments = shared(PendingPaymentService);
  void payments.take(taking({ payOrderNo: 'P1', amount: 50, method: 'balance', memberCardNo: String(there().member_no), purpose: { kind: 'sale', saleId: 'P1' } }), 'till');
  await expect.poll(() => shared(OpenPayments).find('P1')?.message).toBe('members.move_unconfirmed');
  // Stops the payment while its charge is undecided. Only its stored form leads on after `resume`.
  await payments.pause();
  await passTime();
  await payments.resume();
  await expect.poll(() => shared(OpenPayments).find('P1')).toMatchObject({ status: 'failed', message: 'members.not_charged' });
  expect([there().total_balance, control.timesApplied('deductBalance')]).toEqual([120, 0]);
});

// Each merchant has its own books. An answer that arrives under another login must not be written
// there, and the move is completed when its own merchant is back.
test('an answer that comes after the end of the login is looked for with the next one', async () => {
  const { control, there, here } = await openAccount();
  const asked = move(there(), { kind: 'recharge', amount: 80 });
  control.fail({ delay: 300 }, { action: 'recharge', times: 1 });
  const first = moveMemberMoney(asked, 'RC1');
  // The move is stored before its request is answered. Switching earlier would test a move that
  // the till knows nothing of.
  await expect.poll(async () => (await database().query('SELECT id FROM member_moves')).length).toBe(1);
  await database().switchToMerchant('100002');
  await first;
  // The other merchant's books hold neither the move nor the member after the late answer.
  expect(await database().query('SELECT id FROM member_moves UNION ALL SELECT id FROM members')).toEqual([]);
  await database().switchToMerchant('100001');
  expect(await moveMemberMoney(asked, 'RC1')).toEqual({ state: 'done' });
  // 120 + 80 = 200 on both sides with one top-up applied: the repeated call found the credit and
  // only wrote it down.
  expect([there().total_balance, (await here())!.total_balance, control.timesApplied('recharge')]).toEqual([200, 200, 1]);
});

// A debt changes in two requests, first the entry in the statement and then the figure. The second
// must not go out under another merchant's login.
test('a repayment of which the server has taken the first step when another merchant logs in is ended with the next login', async () => {
  const { control, there, passTime } = await openAccount();
  const asked = move(there(), { kind: 'repayment', amount: 15, paidBy: 'cash' });
  control.fail({ delay: 300 }, { action: 'add_member_transaction', times: 1 });
  const first = moveMemberMoney(asked, 'HK1');
  await expect.poll(() => control.requests.some(({ action }) => action === 'add_member_transaction')).toBe(true);
  await database().switchToMerchant('100002');
  expect((await first).state).toBe('unknown');
  // The entry is on its way or written, the debt is still 40, and no update was sent.
  expect([there().debt, control.timesApplied('update')]).toEqual([40, 0]);
  await database().switchToMerchant('100001');
  await passTime();
  expect(await moveMemberMoney(asked, 'HK1')).toEqual({ state: 'done' });
  // 40 - 15 = 25 with one entry: the next login sent only the step that was missing.
  expect([there().debt, control.timesApplied('add_member_transaction')]).toEqual([25, 1]);
});

// The statement and the debt are changed separately, so a move can stop between them. After it is
// withdrawn, both must agree again, with the changes of other tills kept.
test('a debt that is given up between its two requests leaves no trace, whatever another till does meanwhile', async () => {
  const { control, there, passTime } = await openAccount();
  const entries = control.shop().records('member_transactions');
  const sign = (type: unknown): number => (type === 'credit' ? 1 : -1);
  // Credits count up and repayments down, so this is the debt that the statement alone would give.
  const total = (): number => entries.all().reduce((sum, { type, amount }) => sum + sign(type) * Number(amount), 0);
  const before = total();
  const changeElsewhere = (type: 'credit' | 'repayment', amount: number): void => {
    const debt = Number(there().debt) + sign(type) * amount;
    // Another till changes both the statement and the figure, so its own change is complete and
    // must survive the withdrawal.
    entries.add({ member_id: there().id, type, amount, balance_before: there().debt, balance_after: debt, order_no: `elsewhere ${amount}` });
    control.shop().records('members').change(there(), { debt });
  };
  // Kind, fault, failing request and the amount changed elsewhere. A failing `update` leaves an
  // entry without its debt, a lost answer leaves an entry that the till has not heard of, and a
  // dropped entry leaves nothing.
  const cases = [
    ['credit', 'lose-answer', 'add_member_transaction', 0],
    ['credit', 'drop', 'add_member_transaction', 10],
    ['credit', 'drop', 'update', 10],
    ['repayment', 'drop', 'update', 0],
    ['repayment', 'drop', 'update', 3],
  ] as const;
  for (const [index, [kind, fault, action, elsewhere]] of cases.entries()) {
    const what = `${kind}, ${fault} ${action}, elsewhere ${elsewhere}`;
    const asked = move(there(), { kind, amount: 10, paidBy: kind === 'repayment' ? 'cash' : null });
    control.fail(fault, { action, times: 1 });
    expect((await moveMemberMoney(asked, `G${index}`)).state, what).toBe('unknown');
    // The customer goes to the next till, and perhaps does the same there.
    if (elsewhere) changeElsewhere(kind, elsewhere);
    // None of the cases got as far as changing the debt itself, so the figure as it stands now,
    // with the other till's part, is what has to remain.
    const debt = Number(there().debt);
    await passTime();
    // The withdrawal may need an entry of its own, and that one is disturbed too: dropped in the
    // odd cases, its answer lost in the even ones.
    control.fail(index % 2 ? 'drop' : 'lose-answer', { action: 'add_member_transaction', times: 1 });
    expect(await withdrawMove(asked, `G${index}`), what).toEqual({ state: 'done' });
    control.heal();
    void shared(UnwantedMoves).follow();
    // The statement need not add up to 40 at the start, so only its change since then counts. In
    // the second case the other till's credit of 10 makes it 40 + 10 = 50, the same as the debt.
    await expect.poll(() => 40 + total() - before, { message: what }).toBe(debt);
    expect(there().debt, what).toBe(debt);
  }
});

// Entries that share a number are told apart by counting: with three repayments and two that take
// one back, the first two are ended and the third stands. That needs them in the order of their
// ids, whichever way the server lists them.
test('a settlement that was half done, given up and done anew stands in the statement, also where that begins with the newest entry', async () => {
  const { control, there, passTime } = await openAccount();
  const entries = control.shop().records('member_transactions');
  const data = { records: entries.all() };
  // The condition runs for each request and renews the records that the answer points to, so the
  // statement is current and comes newest first.
  control.fail({ status: 200, body: { success: true, data } }, { action: 'get_member_transactions', when: () => (data.records = entries.all().toReversed()).length > 0 });
  // The entries bear the order's number K1, while those that take them back are numbered after the
  // move, `RK1_settle`.
  const asked = move(there(), { kind: 'repayment', amount: 10, orderNo: 'K1', paidBy: 'cash' });
  const given: unknown[] = [];
  for (const fault of ['drop', 'drop', 'lose-answer'] as const) {
    control.fail(fault, { action: 'update', times: 1 });
    given.push((await moveMemberMoney(asked, 'K1_settle')).state);
    await passTime();
    // Only the dropped attempts are given up. The third changed the debt and only its answer was
    // lost, so it counts as done.
    if (fault === 'drop') await withdrawMove(asked, 'K1_settle');
  }
  const told = entries.all().filter(({ order_no }) => String(order_no).includes('K1')).map(({ type }) => type);
  expect([given, there().debt, told]).toEqual([['unknown', 'unknown', 'done'], 30, ['repayment', 'credit', 'repayment', 'credit', 'repayment']]);
});

// The second request must start from the debt as it is by then. A figure kept from the first
// attempt would wipe out the credit made in between.
test('a debt that was changed by others between its two requests changes once, also where the second is not answered', async () => {
  const { control, there, passTime } = await openAccount();
  const asked = move(there(), { kind: 'creditRefund', amount: 19 });
  control.fail('drop', { action: 'update', times: 1 });
  expect((await moveMemberMoney(asked, 'G1')).state).toBe('unknown');
  await passTime();
  expect(await moveMemberMoney(move(there(), { kind: 'credit', amount: 30 }), 'G2')).toEqual({ state: 'done' });
  control.fail('lose-answer', { action: 'update', times: 1 });
  await moveMemberMoney(asked, 'G1');
  await passTime();
  expect(await moveMemberMoney(asked, 'G1')).toEqual({ state: 'done' });
  // 40 + 30 - 19 = 51. Had the refund been taken off twice, 32 would remain.
  expect(there().debt).toBe(51);
});

// The withdrawal has already evened out the statement. If the debt follows late, only the figure
// has to go back, without another pair of entries.
test('a debt that a server changes long after it was given up, and gone from the statement, is taken back once', async () => {
  const { control, there, passTime } = await openAccount();
  const entries = control.shop().records('member_transactions');
  const asked = move(there(), { kind: 'credit', amount: 10 });
  control.fail('drop', { action: 'update', times: 1 });
  expect((await moveMemberMoney(asked, 'G1')).state).toBe('unknown');
  await passTime();
  expect(await withdrawMove(asked, 'G1')).toEqual({ state: 'done' });
  // Stands for the lost second request taking effect after all: 40 + 10 = 50.
  control.shop().records('members').change(there(), { debt: 50 });
  void shared(UnwantedMoves).follow();
  await expect.poll(() => there().debt).toBe(40);
  // The numbers G1 and RG1 both end in G1. One entry of each type shows that the late correction
  // left the statement alone.
  expect(entries.all().filter(({ order_no }) => String(order_no).endsWith('G1')).map(({ type }) => type).toSorted()).toEqual(['credit', 'repayment']);
});

// The figure alone cannot tell whose 10 it was. Without the statement, the move that was given up
// must stay open instead of being taken back from a debt that is real.
test('the same debt at another till does not pass for one that was given up, while the server cannot tell', async () => {
  const { control, there, passTime } = await openAccount();
  const asked = move(there(), { kind: 'credit', amount: 10 });
  control.fail('drop', { action: 'add_member_transaction', times: 1 });
  expect((await moveMemberMoney(asked, 'G1')).state).toBe('unknown');
  await passTime();
  expect(await withdrawMove(asked, 'G1')).toEqual({ state: 'done' });
  // The same figure that G1 would have led to, 40 + 10 = 50, but made by someone else.
  control.shop().records('members').change(there(), { debt: 50 });
  control.fail({ status: 503 }, { action: 'get_member_transactions' });
  expect(await moveMemberMoney(move(there(), { kind: 'credit', amount: 1 }), 'G2')).toEqual({ state: 'done' });
  // Still `unwanted`: the till has neither taken the 10 for its own nor stopped looking for G1.
  expect(await database().query("SELECT state FROM member_moves WHERE move_no = 'G1'")).toEqual([{ state: 'unwanted' }]);
});
