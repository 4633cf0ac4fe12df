/*
 * Runs BillPayment against the demo server, whose records can be changed and whose answers can be
 * made to fail behind the dialog's back. The tests follow what pay answers, which amount it
 * proposes next and what the server has booked in the end.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Control } from '../../../../demo/control';
import type { Row } from '../../../../demo/records';
import { openShop } from '../../../../test/shop';
import { billOf, readBills } from '../../../services/inventory/pay-bills';
import { BillPayment } from './bill-payment';

let server: Control;
// Each test gets a shop of its own, so ids and paid amounts don't carry over.
beforeEach(async () => void (server = await openShop()));

const inbounds = () => server.shop().records('purchase_inbounds');
const add = (total_amount: number, audit_status = 'approved'): Row => inbounds().add({ supplier_id: 1, total_amount, paid_amount: 0, audit_status });

test('what somebody else has paid meanwhile is shown, and only what is owed then is paid', async () => {
  for (const total of [100, 300, 55.5]) add(total);
  let reloads = 0;
  const payment = new BillPayment({ side: 'purchase', party: 1, bills: await readBills('purchase', 1) }, () => reloads++);
  // Ticked in reverse, the second and then the first: 300 + 100 gives 400.00, and the 55.5 stays
  // out.
  payment.toggle(payment.bills[1]!);
  payment.toggle(payment.bills[0]!);
  expect(payment.amount).toBe('400.00');
  // The last comes of a figure typed behind the one that was proposed.
  for (const amount of ['a lot', '0', '400.0050']) {
    payment.set({ amount });
    expect(await payment.pay()).toBe(false);
  }

  // Puts the proposal back, since the last unreadable figure is still in the field.
  payment.takeAll();
  inbounds().change(inbounds().get(1)!, { paid_amount: 30 });
  // With 30 paid elsewhere, 70 + 300 = 370 is owed. Nothing is booked on this first try, and the
  // single reload shows that the three refused figures never got as far as sending.
  expect([await payment.pay(), payment.amount, payment.bills.length, reloads]).toEqual([false, '370.00', 3, 1]);
  // Refused halfway, it goes on with the rest.
  server.fail({ status: 503, body: { success: false, message: '繁忙' } }, { action: 'addInboundPayment', when: ({ body }) => body.inbound_id === 2, times: 1 });
  expect([await payment.pay(), inbounds().get(1)!.paid_amount, inbounds().get(2)!.paid_amount]).toEqual([false, 100, 0]);
  // The first bill has been settled since the dialog last read it, so this try only brings the
  // amount up to date: 300.00 is left.
  expect([await payment.pay(), payment.amount]).toEqual([false, '300.00']);
  expect([await payment.pay(), inbounds().all().map(({ paid_amount }) => paid_amount)]).toEqual([true, [100, 300, 0]]);
});

test('a draft can be paid in advance, though no list of bills shows it', async () => {
  const draft = add(80, 'draft');
  const payment = new BillPayment({ side: 'purchase', party: 1, bills: [billOf(draft.id, draft)] }, () => undefined, [draft.id]);
  // More than the 80 of the draft, which an advance may be.
  payment.set({ amount: '100' });
  server.fail('lose-answer', { action: 'addInboundPayment', times: 1 });
  // The answer is lost after the server has booked the payment, so the count proves that it was
  // not booked twice.
  expect([await payment.pay(), inbounds().get(draft.id)!.paid_amount, server.timesApplied('addInboundPayment')]).toEqual([true, 100, 1]);
});

test('an order whose list names no customer is paid by itself, and looked at before', async () => {
  const order = server.shop().records('wholesale_orders').add({ customer_name: '新民路便利店', total_amount: 80, paid_amount: 0, audit_status: 'approved' });
  const payment = new BillPayment({ side: 'wholesale', party: null, bills: [billOf(order.id, order)] }, () => undefined, [order.id]);
  payment.takeAll();
  server.shop().records('wholesale_orders').change(order, { paid_amount: 30 });
  // The entries run in order: the first try finds 80 - 30 = 50 owed and stops, the second pays it.
  expect([await payment.pay(), payment.amount, await payment.pay()]).toEqual([false, '50.00', true]);
  expect(server.shop().records('wholesale_orders').get(order.id)!.paid_amount).toBe(80);
});
