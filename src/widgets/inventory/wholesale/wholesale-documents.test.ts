/*
 * Tests wholesale orders, returns and payments against a demo server, with answers that get lost,
 * requests that are refused and records that change meanwhile. The shop and the count of closed
 * forms are set up anew before each test. `open` makes a form without its dialog, while `save` and
 * `answer` play the person who answers its questions; the results are then read from the server's
 * records.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Control } from '../../../../demo/control';
import { download, openShop } from '../../../../test/shop';
import type { JsonRecord } from '../../../models/read-json';
import { payBills, readBills } from '../../../services/inventory/pay-bills';
import { navigator } from '../../shell/layers/navigator';
import { DocumentForm, type FormRule } from '../documents/document-form';
import type { FormLine } from '../documents/form-line';
import { reopenDocument } from '../documents/reopen-document';
import { orderRule } from './order-form';
import { linesOfOrder, returnRule } from './return-form';

let server: Control;
let closed: number;
beforeEach(async () => {
  server = await openShop();
  await download();
  navigator().replaceAll('/');
  closed = 0;
});

const records = (name: 'products' | 'wholesale_orders' | 'wholesale_returns') => server.shop().records(name);
/**
 * Closing is counted, so that a test can tell a form that closed once from one that stayed open or
 * closed twice.
 */
const open = <Head extends object, Line extends FormLine>(rule: FormRule<Head, Line>, record: JsonRecord | null = null) => new DocumentForm(rule, record, { onSaved: () => undefined, close: () => void closed++ });
const customer = { id: 1, name: '新民路便利店' };

/** To the question that a form asks. */
async function answer(value: unknown): Promise<void> {
  await vi.waitFor(() => expect(navigator().top?.kind).toBe('dialog'));
  navigator().top!.close(value);
}

async function save(form: { save: () => Promise<void> }, status: 'draft' | 'approved'): Promise<void> {
  // Not awaited yet: the save waits for the answer given in the next line, so awaiting it here
  // would never end.
  const saving = form.save();
  await answer(status);
  await saving;
}

test('new goods are made once and the order stands once, whatever becomes of the answers; without a price of a cent neither is sent', async () => {
  const apple = records('products').get(1)!;
  const stock = Number(apple.current_stock);
  const form = open(orderRule);
  // The same barcode twice makes one line of quantity 2; the third code is unknown and brings up
  // the question for a name.
  const scans = Promise.all([apple.barcode, apple.barcode, '6921000177804'].map((code) => form.takeCode(String(code))));
  await answer('冻干草莓');
  await scans;
  form.set({ customer });
  // Every till would sell the second for nothing.
  for (const price of ['', '0.004']) {
    // An empty price and 0.004 both stop in `fault`, before the question of draft or approved, so
    // no dialog may be open.
    form.setLine(form.lines[1]!.key, { price });
    await form.save();
    expect(navigator().top?.kind).not.toBe('dialog');
  }

  form.setLine(form.lines[1]!.key, { price: '12.5' });
  // First the goods are made but the answer is lost, then the order is refused. The form has to
  // stay open with its two lines, and no order may be stored.
  server.fail('lose-answer', { action: 'create', times: 1 });
  server.fail({ status: 503, body: { success: false, message: '繁忙' } }, { action: 'addWholesaleOrder', times: 1 });
  await save(form, 'approved');
  expect([closed, form.lines.length, records('wholesale_orders').size]).toEqual([0, 2, 0]);
  server.fail('lose-answer', { action: 'addWholesaleOrder', times: 1 });
  // Two taps share one question and, even with the lost answer, must leave a single order: the
  // stock falls by 2 once and the form closes once.
  const taps = Promise.all([form.save(), form.save()]);
  await answer('approved');
  await taps;
  const made = records('products').all().filter(({ barcode }) => barcode === '6921000177804');
  expect(made).toMatchObject([{ retail_price: 12.5, wholesale_price: 12.5 }]);
  expect(records('wholesale_orders').all()).toMatchObject([{ customer_id: 1, audit_status: 'approved', details: [{ product_id: 1, quantity: 2 }, { product_id: made[0]!.id, quantity: 1, unit_price: 12.5 }] }]);
  expect([closed, records('products').get(1)!.current_stock]).toEqual([1, expect.closeTo(stock - 2, 3)]);
});

test('an order that somebody else approves meanwhile stays as it was approved, and what is paid elsewhere is not paid again', async () => {
  const first = open(orderRule);
  await first.takeCode(String(records('products').get(1)!.barcode));
  first.setLine(first.lines[0]!.key, { quantity: '2.5', price: '8' });
  first.set({ customer });
  await save(first, 'draft');
  const row = records('wholesale_orders').get(1)!;
  const edited = open(orderRule, row);
  // The stored lines arrive after the form is made, hence the polling; the price typed as 8 comes
  // back as 8.00.
  await expect.poll(() => edited.lines).toMatchObject([{ quantity: '2.5', price: '8.00' }]);
  expect(edited.head.customer).toEqual(customer);
  // The server's record is approved while this form still holds the draft. The 9 must not get
  // through, so 2.5 at 8 stays 20.
  const approved = records('wholesale_orders').change(row, { audit_status: 'approved' });
  edited.setLine(edited.lines[0]!.key, { quantity: '9' });
  await save(edited, 'approved');
  expect(records('wholesale_orders').get(1)).toMatchObject({ total_amount: 20, details: [{ quantity: 2.5 }] });

  const shown = await readBills('wholesale', 1);
  const payment = { side: 'wholesale', party: 1, method: 'cash', remark: '' } as const;
  records('wholesale_orders').change(approved, { paid_amount: 5 });
  // The bills were read before the 5 was paid, so paying 20 is turned down and the fresh figures
  // come back in cents, 2000 and 500.
  const outcome = await payBills({ ...payment, bills: shown, amount: 20 });
  expect(outcome).toMatchObject({ state: 'changed', bills: [{ total: 2000, paid: 500 }] });
  server.fail('lose-answer', { action: 'updatePayment', times: 1 });
  // 20 less 5 leaves 15. The answer is lost once, yet 20 must be paid in the end, not 35.
  expect(await payBills({ ...payment, bills: await readBills('wholesale', 1), amount: 15 })).toEqual({ state: 'done' });
  expect(records('wholesale_orders').get(1)).toMatchObject({ paid_amount: 20, payment_status: 'paid' });
});

test('a return takes the lines of its order with nothing in them, and goes back to its own customer', async () => {
  const order = { wholesale_no: 'PF1', products: [{ product_id: 1, product_name: '红富士苹果', quantity: 3, unit_price: 5 }, { product_id: 2, product_name: '梨', quantity: 1, unit_price: 0 }] };
  const form = open(returnRule);
  // This customer has the name of customer 1 but another id, so a form that went by the name alone
  // would fail below.
  form.set({ customer: { id: 3, name: customer.name }, orderNo: 'PF1', date: '2026-12-01' });
  form.replaceLines(linesOfOrder(order));
  expect(form.lines).toMatchObject([{ quantity: '0', isPriceOpen: false }, { quantity: '0', isPriceOpen: true }]);
  form.setLine(form.lines[0]!.key, { quantity: '1.5' });
  const stock = Number(records('products').get(1)!.current_stock);
  await save(form, 'draft');
  const row = records('wholesale_returns').get(1)!;
  expect(row).toMatchObject({ return_date: '2026-12-01', original_order_no: 'PF1', total_amount: 7.5 });
  const edited = open(returnRule, row);
  await expect.poll(() => edited.head.customer?.id).toBe(3);
  await save(edited, 'approved');
  // The stock was read before the draft was saved, so draft and approval together may add 1.5 just
  // once.
  expect(records('products').get(1)!.current_stock).toBeCloseTo(stock + 1.5, 3);
});

test('an order of which somebody says that it never arrived stands there again as it was typed', async () => {
  const form = open(orderRule);
  await form.takeCode(String(records('products').get(1)!.barcode));
  form.setLine(form.lines[0]!.key, { quantity: '2.5', price: '8' });
  form.set({ customer, date: '2026-12-01', remark: '早上送' });
  const body = orderRule.body(form);
  void reopenDocument({ data: { type: 'wholesale_order', stored: null, body, here: {} } });
  await vi.waitFor(() => expect(navigator().top?.kind).toBe('dialog'));
  // What the dialog was asked with holds the body to be restored; a new form is filled from it and
  // must give the same body once it is no longer busy.
  const { sent } = navigator().top!.asked!.props as { sent: JsonRecord };
  const again = new DocumentForm(orderRule, null, { onSaved: () => undefined, close: () => undefined, sent });
  await expect.poll(() => again.isBusy).toBe(false);
  expect(orderRule.body(again)).toEqual(body);
});
