/*
 * Drives `RefundForm` without a dialog, through the steps, choices and keys that its user would
 * press. `openForm` builds an order of three lines paid in cash, to which a test adds changes or
 * earlier refunds; results are read from `plan`, `wish` and the lines. The calls within a test
 * build on each other, so their order matters.
 */
import { expect, test } from 'vitest';
import { Order, OrderItem } from '../../../models/order';
import type { PaymentRecord } from '../../../models/payment-record';
import type { Refund } from '../../../models/refund';
import { RefundForm } from './refund-form';

const payment = (method: PaymentRecord['method'], amount: number): PaymentRecord => ({ payOrderNo: method, method, amount, channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null });

/** Three pieces at 10.00, one at 5.00, and 2.5 kg for 9.99. */
function openForm(changes: Partial<Order> = {}, refunds: readonly Partial<Refund>[] = []): RefundForm {
  // The subtotals 30, 5 and 9.99 make 44.99. The last is a cent below 2.5 × 4, so a refund worked
  // out from the unit price would show up.
  const lines = [{ quantity: 3, price: 10, subtotal: 30 }, { quantity: 1, price: 5, subtotal: 5 }, { quantity: 2.5, price: 4, subtotal: 9.99 }];
  const items = lines.map((line, index) => OrderItem.create({ id: index + 1, productId: index + 11, productName: '', ...line }));
  const order = Order.create({ orderNo: 'A1', totalAmount: 44.99, finalAmount: 44.99, paidAmount: 44.99, paymentMethod: 'cash', status: 'paid', items, ...changes });
  return new RefundForm({ order, payments: [payment('cash', order.finalAmount)], refunds: refunds as Refund[] });
}

const type = (form: RefundForm, text: string): void => [...text].forEach((key) => (key === '.' ? form.keys.onDotPressed() : form.keys.onNumberPressed(key)));

test('it begins with all that is left, and one piece less makes a partial refund', () => {
  const form = openForm();
  expect([form.type, form.plan.amount, form.most]).toEqual(['full', 44.99, 4499]);
  // Neither this step nor the next changes anything: a single piece does not step down to 0, and
  // the first line already has its three.
  form.step(form.lines[1]!, -1);
  form.step(form.lines[0]!, 1);
  expect(form.type).toBe('full');
  form.step(form.lines[0]!, -1);
  expect([form.type, form.plan.amount]).toEqual(['partial', 34.99]);
  // Two steps lead from 2.5 to 0.5; the third would fall below 0 and has no effect.
  form.step(form.lines[2]!, -1);
  form.step(form.lines[2]!, -1);
  form.step(form.lines[2]!, -1);
  expect(form.lines[2]!.quantity).toBe(0.5);
  form.chooseType('full');
  expect([form.plan.amount, form.wish.lines.map(({ quantity }) => quantity)]).toEqual([44.99, [3, 1, 2.5]]);
});

test('an amount that was typed is never more than its goods are worth, however many they are by then', () => {
  const form = openForm();
  form.chooseType('partial');
  form.edit(form.lines[0]!);
  // After this, typing starts afresh: the entry becomes 25.5 instead of adding digits to the
  // proposed amount.
  form.keys.onBackspacePressed();
  type(form, '25.5');
  form.finishEditing();
  // 25.50 + 5 + 9.99 = 40.49.
  expect([form.amountOf(form.lines[0]!), form.plan.amount]).toEqual([25.5, 40.49]);
  // One piece remains, worth 10, which pulls the typed 25.50 down to 10: 10 + 5 + 9.99 = 24.99.
  form.step(form.lines[0]!, -1);
  form.step(form.lines[0]!, -1);
  expect([form.amountOf(form.lines[0]!), form.plan.amount]).toEqual([10, 24.99]);
  form.edit(form.lines[1]!);
  type(form, '500');
  expect([form.entry.text, form.amountOf(form.lines[1]!)]).toEqual(['5.00', 5]);
  // A cleared amount counts as 0, which leaves 10 + 9.99.
  form.keys.onClearPressed();
  expect(form.plan.amount).toBe(19.99);
  // Every line was chosen, so this deselects them. The first line still tells its amount, though
  // it no longer counts.
  form.toggleAll();
  expect([form.plan.refusal, form.amountOf(form.lines[0]!)]).toEqual(['nothing', 10]);
});

test('a weight is typed, up to what is left, and pays for what comes back', () => {
  // 2.5 less the 0.0316 returned earlier leaves 2.4684, of which the entry shows three decimals.
  const form = openForm({}, [{ status: 'completed', steps: null, amount: 1, pointsRefund: 0, items: [{ orderItemId: 3, productId: 13, productName: '', quantity: 0.0316, amount: 0.13, toStock: true }] }]);
  const weighed = () => form.lines[2]!;
  form.edit(weighed(), 'quantity');
  expect([form.type, form.entry.text]).toEqual(['full', '2.468']);
  type(form, '0.3512');
  // The fourth decimal is dropped, and 0.351 kg at about 4 yuan make 1.40. `amount` is null in the
  // wish because a weight was typed and no amount.
  expect([form.type, weighed().quantity, form.amountOf(weighed()), form.wish.lines[2]]).toEqual(['partial', 0.351, 1.4, { orderItemId: 3, quantity: 0.351, amount: null, toStock: true }]);
  form.keys.onClearPressed();
  type(form, '90');
  // 90 is cut to what is left. The text is rounded but the quantity keeps 2.4684, so no remainder
  // stays behind.
  expect([form.entry.text, weighed().quantity]).toEqual(['2.468', 2.4684]);
});

test('what was given back before stays out of it', () => {
  const items = [{ orderItemId: 1, productId: 11, productName: '', quantity: 1, amount: 10, toStock: true }, { orderItemId: 2, productId: 12, productName: '', quantity: 1, amount: 5, toStock: true }];
  const form = openForm({ refundAmount: 15 }, [{ status: 'completed', steps: null, amount: 15, pointsRefund: 0, items }]);
  // The second line has nothing left and drops out of the wish; 44.99 - 15 = 29.99 remains.
  expect(form.lines.map(({ refunded, left }) => [refunded, left])).toEqual([[1, 2], [1, 0], [0, 2.5]]);
  expect([form.plan.amount, form.wish.lines.map(({ orderItemId }) => orderItemId)]).toEqual([29.99, [1, 3]]);
});

test('what was kept of goods that came back is not offered for the others', () => {
  // Three pieces worth 30 came back for 20, so 10 were kept.
  const items = [{ orderItemId: 1, productId: 11, productName: '', quantity: 3, amount: 20, toStock: false }];
  const form = openForm({ refundAmount: 20 }, [{ status: 'completed', steps: null, amount: 20, pointsRefund: 0, items }]);
  // The form begins with the other two lines, 5 + 9.99. Choosing the full refund adds the 10 that
  // were kept: 44.99 - 20 = 24.99.
  expect([form.type, form.plan.amount]).toEqual(['partial', 14.99]);
  form.chooseType('full');
  expect(form.plan.amount).toBe(24.99);
});

test('an order whose price was changed as a whole has no prices for its lines', () => {
  // 44.99 less the manual 4.99 gives 40. The step below has no effect, so such an order stays a
  // full refund with all three pieces.
  const form = openForm({ manualDiscount: 4.99, finalAmount: 40 });
  form.step(form.lines[0]!, -1);
  expect([form.type, form.plan.amount, form.lines[0]!.quantity]).toEqual(['full', 40, 3]);
});
