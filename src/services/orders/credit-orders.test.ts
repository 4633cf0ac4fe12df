/*
 * Tests how an order bought on credit is settled when requests get lost, answers go missing or
 * repayments come in between. openTill sets up a demo server, a till and one customer owing 100,
 * and returns the actions that the tests combine: repay, settle, refund and restart. The tests
 * then compare three things: the debt at the server, the rests that the cashier was asked about,
 * and the cash of the shift, split into sales and separate repayments.
 */
import { expect, onTestFinished, test } from 'vitest';
import { demoMerchant, startDemoServer } from '../../../demo/server';
import { download } from '../../../test/shop';
import { startTill, temporaryFolder } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Order, OrderItem } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import { clearShared, shared } from '../../utils/registry';
import { recordRepaymentByNo } from '../members/money/repayment';
import { UnifiedPaymentService } from '../payments/unified-payment-service';
import { AuthService } from '../session/auth-service';
import { openShift } from '../shifts/shift';
import { NetworkManager } from '../sync/network-manager';
import { OrderService } from './order-service';
import { RefundService } from './refunds/refunds';

/** A customer who owes ¥100 for one order, at a till that can be started anew. */
async function openTill() {
  const { control, url: server, close } = await startDemoServer();
  onTestFinished(close);
  const data = temporaryFolder();
  // Replaced by restart, which uses the same data folder, so the orders and unfinished moves of
  // the till outlive it.
  let till = await startTill({ data, server });
  const logIn = async () => {
    expect(await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password)).toMatchObject({ success: true });
    await shared(NetworkManager).checkConnection();
  };
  await logIn();
  const members = control.shop().records('members');
  // Starting from no debt makes the 100 charged below the whole of what the customer owes.
  const { id, member_no } = members.change(members.all()[0]!, { debt: 0 });
  await download();
  const card = String(member_no);
  const owed: PaymentRecord = { payOrderNo: 'K1', method: 'credit', amount: 100, channel: null, transactionId: null, sxfUuid: null, memberCardNo: card, pointsUsed: null };
  // The charge raises the debt at the server; createOrder below then stores the sale with this
  // payment.
  expect(await shared(UnifiedPaymentService).channelOf(owed).charge(owed)).toEqual({ state: 'done' });
  const items = [OrderItem.create({ productId: 0, productName: '苹果', price: 100, quantity: 1, subtotal: 100 })];
  await new OrderService().createOrder(Order.create({ orderNo: 'K1', totalAmount: 100, finalAmount: 100, paidAmount: 0, paymentMethod: 'credit', status: 'pending', items, employeeId: 1, memberId: id }), [owed]);
  const order = (await new OrderService().getOrderByNo('K1'))!;
  /** What the cashier was asked, who says that it was repaid. */
  const asked: number[] = [];
  return {
    control,
    asked,
    repay: async (amount: number) => expect(await recordRepaymentByNo(amount, card, 'cash', '')).toMatchObject({ success: true }),
    // Notes the rest asked about and answers yes: push returns the new length, which is above
    // zero. What is passed as meanwhile runs while the question is open, before the answer.
    settle: (meanwhile?: () => Promise<void>) => new OrderService().settleCreditOrder(order.id!, 100, 'cash', async (_order, rest) => asked.push(rest) > 0 && (await meanwhile?.(), true)),
    /** At another till. */
    repayElsewhere(amount: number) {
      const before = Number(members.get(id)!.debt);
      const figures = { balance_before: before, balance_after: before - amount };
      control.shop().records('member_transactions').add({ member_id: id, member_no, type: 'repayment', order_no: 'HK0', amount, ...figures });
      // Lowers the debt to match the statement entry above. The result is a boolean so that the
      // call can also serve as a when condition.
      return !!members.change(members.get(id)!, { debt: before - amount });
    },
    refund: () => shared(RefundService).refund(order, { type: 'full', lines: [], inCash: false }),
    // Read at the server, not from the till's own copy of the member.
    debt: () => members.get(id)!.debt,
    /** After a while, in which what was sent and not answered can no longer arrive. */
    async restart() {
      clearShared();
      await till.machine.release();
      till = await startTill({ data, server });
      await logIn();
      await database().execute('UPDATE member_moves SET sent_at = sent_at - 60000');
    },
  };
}

/** Of the sale, and of what was repaid by itself, in cents. */
async function cashTaken(): Promise<[number, number]> {
  const { takings } = await openShift();
  return [takings.sales.cash, takings.repayments.cash];
}

test.each([
  ['lost', 'add_member_transaction', 'the next one takes what is owed by then'],
  ['half done', 'update', 'the next one takes what is owed by then'],
  ['half done', 'update', 'the goods can come back'],
])('after a settlement that was %s (%s), %s', async (_name, action, end) => {
  const { control, asked, repay, settle, refund, debt, restart } = await openTill();
  // Dropping add_member_transaction loses the settlement at its first step; dropping update stops
  // it after the entry was made. The debt stays at 100 either way.
  control.fail('drop', { action, times: 1 });
  expect([await settle(), debt()]).toEqual([false, 100]);
  // It could still arrive.
  expect([await settle(), await refund()]).toEqual([false, { state: 'impossible', reason: 'being settled', message: '' }]);
  await restart();
  // The refund takes the 100 off the debt and hands out no cash, so neither kind of takings moves.
  if (end === 'the goods can come back') return expect([await refund(), debt(), await cashTaken()]).toMatchObject([{ state: 'completed', cash: 0 }, 0, [0, 0]]);
  await repay(60);
  // After 60 was repaid the debt is 40 while 100 is open, so the cashier is asked about 60. The
  // settlement collects the other 40, and the 60 stays under repayments.
  expect([await settle(), asked, debt(), await cashTaken()]).toEqual([true, [60], 0, [4000, 6000]]);
});

test('whoever has repaid all is not charged again, though the server can show no statement', async () => {
  const { control, asked, repay, settle, debt, restart } = await openTill();
  control.fail('drop', { action: 'add_member_transaction', times: 1 });
  expect(await settle()).toBe(false);
  await restart();
  control.fail({ status: 200, body: { success: false, message: '未知操作' } }, { action: 'get_member_transactions' });
  await repay(100);
  // With no debt left the whole 100 is the rest asked about: the order is closed without
  // collecting anything, and the cash counts once, as a repayment.
  expect([await settle(), asked, debt(), await cashTaken()]).toEqual([true, [100], 0, [0, 10_000]]);
});

test('a settlement that nobody has heard of counts for what it took', async () => {
  const { control, asked, repay, settle, refund, debt, restart } = await openTill();
  await repay(60);
  // The update arrives and brings the debt to 0, but its answer is lost. The next rule also blocks
  // the list request from then on, so the till cannot look up what happened.
  control.fail('lose-answer', { action: 'update', times: 1 });
  control.fail('drop', { action: 'list', when: () => debt() === 0 });
  expect([await settle(), asked, debt()]).toEqual([false, [60], 0]);
  control.heal();
  await restart();
  expect(await refund()).toMatchObject({ reason: 'being settled' });
  // The second try finds that the first lowered the debt by 40. It asks about the 60 again and
  // books the 40 as received, without lowering the debt once more.
  expect([await settle(), asked, debt(), await cashTaken()]).toEqual([true, [60, 60], 0, [4000, 6000]]);
});

test('what is repaid while the cashier is still asked is not collected again', async () => {
  const { asked, repay, settle, debt } = await openTill();
  await repay(20);
  // The cashier is asked at a debt of 80, and 30 more is repaid before the answer. The settlement
  // of 80 no longer fits and fails, leaving 50 owed, which the next try collects.
  expect([await settle(() => repay(30)), debt()]).toEqual([false, 50]);
  expect([await settle(), asked, debt(), await cashTaken()]).toEqual([true, [20, 50], 0, [5000, 5000]]);
});

test('a settlement that was half done while another till took a repayment can be done anew', async () => {
  const { control, asked, repayElsewhere, settle, debt, restart } = await openTill();
  // A delay of 0 disturbs nothing; the rule is there for its condition, which makes the other
  // till's repayment of 40 happen just as the settlement's entry arrives.
  control.fail({ delay: 0 }, { action: 'add_member_transaction', times: 1, when: () => repayElsewhere(40) });
  control.fail('drop', { action: 'update', times: 1 });
  expect([await settle(), debt()]).toEqual([false, 60]);
  await restart();
  // Of the 100 open, 60 is still owed and is collected here. The 40 was taken at the other till,
  // so this shift shows no repayments.
  expect([await settle(), asked, debt(), await cashTaken()]).toEqual([true, [40], 0, [6000, 0]]);
});
