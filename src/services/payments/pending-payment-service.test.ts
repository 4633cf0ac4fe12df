/*
 * Takes payments on a sale at a till, against payment channels that the test shop plays, and
 * checks where the money ends up: booked, refunded or handed out in cash. Most tests start with
 * `openTill`, take one yuan through `takePart`, and then act through the payment service. The
 * service goes on by itself between calls, so results that need its later attempts are polled for.
 * They are read from the open payments, the channel's trades and the `cash_returns` table, which
 * must agree.
 */
import { expect, test, vi } from 'vitest';
import type { DemoChannel } from '../../../demo/payment-channels/accounts';
import { download, openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { shared } from '../../utils/registry';
import { addPiece } from '../cart/cart-lines';
import { SaleService } from '../cart/sale-service';
import { payByCode, payInCash } from '../checkout/pay-sale';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { openShift } from '../shifts/shift';
import { noteTakenBack } from './cash-returns';
import { endedPayments, OpenPayments } from './open-payments';
import { PaymentConfigService } from './payment-config-service';
import { PendingPaymentService } from './pending-payment-service';

// The service multiplies later waits by 1000, so 0.05 is 50 milliseconds and 200 of them follow a
// payment for at least ten seconds. As all are equal, `endOfMinute` finds the last one: what
// otherwise happens after the quick questions comes only at the very end here.
vi.mock('./channel-times', async (load) => ({ ...(await load<object>()), paymentWaits: () => [0.05, 0.05], laterWaits: Array.from({ length: 200 }, () => 0.05) }));

/** The last digit says how the customer is. */
const code = { pays: '134567890123456781', comesBack: '134567890123456786', hesitates: '134567890123456788' };

async function openTill(channel: DemoChannel) {
  const control = await openShop();
  control.enablePaymentChannels([channel]);
  await shared(PaymentConfigService).refreshConfig();
  await download();
  await shared(ProductCatalogue).load();
  // A price above 2 leaves part of the sale unpaid after the one yuan of `takePart`. The sale
  // stays open at the till, and the payment can still be undone.
  const product = shared(ProductCatalogue).products.find(({ isWeighed, stock, price }) => isWeighed !== 1 && stock > 50 && price > 2)!;
  const till = shared(SaleService);
  till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product) }));
  /** Takes one yuan of it, and answers the payment's number. */
  const takePart = async (shown: string): Promise<string> => {
    // Counted in fen: the 100 here is the 1 that `cash_returns` shows.
    await payByCode(till, shown, 'checkout', 100);
    return till.payments.at(-1)!.payOrderNo;
  };
  return { control, till, payments: shared(PendingPaymentService), takePart };
}

const standing = (number: string) => shared(OpenPayments).find(number);
const cashReturns = () => database().query('SELECT pay_order_no, method, amount FROM cash_returns');

test('a refund that the channel has accepted is followed to its end, and one that it refuses then is handed out', async () => {
  const { control, payments, takePart } = await openTill('zhangyin');
  control.hesitation = 500;
  const number = await takePart(code.comesBack);
  // True although the money is not back yet: only a refusal makes `undo` answer false, and until
  // the refund is certain the payment stays "returning".
  expect(await payments.undo(number)).toBe(true);
  expect([standing(number)?.status, payments.isGivingBack(number)]).toEqual(['returning', true]);
  // As after a start.
  await payments.pause();
  // `resume` loads the list that `pause` has left. A payment that is "returning" and taken is
  // expected as a refund under way again, and is asked about at once.
  await payments.resume();
  await expect.poll(() => standing(number)).toMatchObject({ status: 'returning', reason: expect.stringMatching(/^退款失败: .*顾客账户无法收款/) });
  expect(payments.isGivingBack(number)).toBe(false);
  // Null because the payment ends with this very call: the cash replaces the refund and does not
  // come on top of it.
  expect(await payments.returnedByHand(number)).toBeNull();
  expect(await cashReturns()).toEqual([{ pay_order_no: number, method: 'wechat', amount: 1 }]);
});

test('cash that was handed out just after the refund came through is missing in the drawer, until the customer gives it back', async () => {
  const { control, payments, takePart } = await openTill('zhangyin');
  const number = await takePart(code.pays);
  // The delay keeps the refund on its way long enough for the cash to be reported before its
  // answer is in.
  control.fail({ delay: 300 }, { when: ({ path }) => path.startsWith('/payment-channels'), times: 1 });
  const undone = payments.undo(number);
  await expect.poll(() => control.requests.some(({ path }) => path.endsWith('openRefund.json'))).toBe(true);
  // This waits its turn behind the refund. By then the payment is "cancelled", so there is nothing
  // left to settle, and the cash is entered as given on top.
  const givenTwice = await payments.returnedByHand(number);
  expect([await undone, control.trades()[0]!.refunded]).toEqual([true, 100]);
  expect(await payments.returnedByHand(number)).toBeNull();
  expect(await cashReturns()).toEqual([{ pay_order_no: number, method: 'cash', amount: 1 }]);
  expect((await openShift()).takings.exchanged).toEqual({ cash: -100, wechat: 0, alipay: 0, scan: 0 });
  await noteTakenBack(givenTwice!);
  expect(await cashReturns()).toEqual([]);
});

test('a refund that has arrived ends without cash, though its channel refuses to repeat it', async () => {
  const { control, payments, takePart } = await openTill('leshua');
  const number = await takePart(code.pays);
  // The first request gets through but its answer is lost; those after it are refused as a
  // repeated refund number. The customer has the money, and the till cannot learn it from the
  // channel.
  control.fail('lose-answer', { path: 'lepos_pay_gateway.cgi', times: 1 });
  control.fail({ status: 200, body: '<r><resp_code>0</resp_code><result_code>1</result_code><error_msg>退款单号重复</error_msg></r>' }, { path: 'lepos_pay_gateway.cgi' });
  await payments.undo(number);
  expect(await payments.query(number)).toMatchObject({ status: 'returning', message: '退款单号重复' });
  expect([payments.isGivingBack(number), control.trades()[0]!.refunded]).toEqual([true, 100]);
  await payments.refundSeen(number);
  expect([standing(number)?.status, await cashReturns()]).toEqual(['cancelled', []]);
});

test('whoever asks or decides hears how the payment stands by then, with the number of its order', async () => {
  const { control, till, payments, takePart } = await openTill('leshua');
  control.hesitation = 600_000;
  const first = await takePart(code.pays);
  await payByCode(till, code.hesitates, 'checkout');
  const second = till.payments.at(-1)!.payOrderNo;
  expect(await payments.query(second)).toMatchObject({ status: 'pending' });
  // The second confirmation changes nothing and still answers true, as the payment is booked by
  // then. For the same reason `undo` answers false: what is in the books is not free.
  expect([await payments.confirmByHand(second), await payments.confirmByHand(second), await payments.undo(second)]).toEqual([true, true, false]);
  expect(await payments.query(second)).toMatchObject({ status: 'confirmed', orderNo: first });
  expect(await database().query('SELECT order_no, remark FROM orders')).toEqual([{ order_no: first, remark: '异常订单确认(乐刷)' }]);
});

test('whoever asks about a payment that is cancelled does not hear that it was paid', async () => {
  const { control, till, payments, takePart } = await openTill('leshua');
  control.hesitation = 600_000;
  const number = await takePart(code.hesitates);
  await payments.undo(number);
  expect(await payments.query(number)).toMatchObject({ status: 'returning', taken: false });
  // Undoing has freed the sale, so all that is left can be paid in cash while the channel's
  // payment is still undecided.
  await payInCash(till, till.totals.left);
  control.trades()[0]!.pays_at = 0;
  // `newsOf` reports a payment that is not on the list as "confirmed" and taken. A cancelled one
  // must therefore still be found there, and "taken" stays true after the refund because the money
  // did come.
  await expect.poll(() => payments.query(number)).toMatchObject({ status: 'cancelled', taken: true });
  expect(control.trades()).toMatchObject([{ amount: 100, refunded: 100 }]);
});

test('money that comes just as somebody says that none ever did goes back all the same', async () => {
  const { control, payments, takePart } = await openTill('leshua');
  control.hesitation = 600_000;
  const number = await takePart(code.hesitates);
  await payments.undo(number);
  // With refunds failing, the payment stays "returning" after its money has come, which leaves
  // time for the outdated statement below.
  control.fail({ status: 500 }, { when: (request) => JSON.stringify(request).includes('refund') });
  control.trades()[0]!.pays_at = 0;
  await expect.poll(() => standing(number)?.taken).toBe(true);
  // The statement says that no money came, but `taken` is true by now, so nothing is settled. Null
  // would also be the answer without cash if the payment had ended; the refund of 100 below is
  // what proves that it went on.
  expect(await payments.returnedByHand(number, { inCash: false, wasTaken: false })).toBeNull();
  control.heal();
  await expect.poll(() => standing(number)?.status).toBe('cancelled');
  expect([control.trades()[0]!.refunded, await cashReturns()]).toEqual([100, []]);
});

test('what has ended is found by its days, however long ago', async () => {
  await openShop();
  const add = (order_no: string, day: string, status = 'cancelled', amount = 1) => database().insert('pending_payments', { order_no, amount, pay_type: 'WECHAT', status, created_at: `${day}T12:00:00.000` });
  await add('old', '2026-01-01');
  await add('open', '2026-01-02', 'pending');
  await add('points', '2026-01-02', 'confirmed', 0);
  await add('kept', '2026-01-02', 'confirmed');
  await add('new', '2026-01-03');
  const found = async (days: { from?: string; until?: string }) => (await endedPayments(days)).map(({ payOrderNo }) => payOrderNo);
  // Both days count in full: noon of 2026-01-02 is still within `until`. The newest comes first,
  // and neither the open payment nor the one with amount 0 is listed.
  expect([await found({}), await found({ from: '2026-01-01', until: '2026-01-02' })]).toEqual([['new', 'kept', 'old'], ['kept', 'old']]);
});
