/*
 * Runs the order service against a real database and checks what sales, settlements and refunds
 * leave behind. Tests that need the server begin with `openTill`, which also sets `control`, the
 * handle on the demo shop; the others use `openFile`, which opens just a till and a merchant. As a
 * rule money is charged first through the payment service, then the order is stored with its
 * payment records, and refunds or settlements follow. `upload` has to run before the server's
 * orders, refunds or stock are compared with the till's.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Control } from '../../../demo/control';
import type { Row } from '../../../demo/records';
import { download, openShop, upload } from '../../../test/shop';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Order, OrderItem } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import { localDateText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { recordRepaymentByNo } from '../members/money/repayment';
import { PaymentConfigService } from '../payments/payment-config-service';
import { UnifiedPaymentService } from '../payments/unified-payment-service';
import { actualIncome, incomeOf, readTakings } from '../shifts/takings';
import { NetworkManager } from '../sync/network-manager';
import { OrderService } from './order-service';
import { OrderTrace } from './order-trace';
import { refundedQuantities } from './refunds/refund-plan';
import { refundBasis } from './refunds/refund-store';
import { RefundService } from './refunds/refunds';

const service = new OrderService();

/**
 * Makes a payment record with nothing but number, method and amount; whatever a channel needs
 * besides, such as a card number, comes in through `more`.
 */
const paid = (payOrderNo: string, method: PaymentRecord['method'], amount: number, more: Partial<PaymentRecord> = {}): PaymentRecord => ({
  payOrderNo, method, amount, channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null, ...more,
});

/**
 * The unit price is derived from the subtotal, so `quantity` must not be 0. A product given by its
 * id alone leaves the barcode undefined.
 */
const line = (product: Row | { id: number }, quantity: number, subtotal: number, more: Partial<OrderItem> = {}): OrderItem =>
  OrderItem.create({ productId: product.id, productName: '商品', price: subtotal / quantity, quantity, subtotal, barcode: (product as Row).barcode as string, ...more });

/**
 * By default an order is paid in full, in cash. Credit sales have to override status, method and
 * paid amount together.
 */
function orderOf(orderNo: string, items: OrderItem[], changes: Partial<Order> = {}): Order {
  const total = items.reduce((sum, { subtotal }) => sum + subtotal, 0);
  return Order.create({ orderNo, totalAmount: total, finalAmount: total, paidAmount: total, paymentMethod: 'cash', status: 'paid', items, employeeId: 1, ...changes });
}

/**
 * Stands in where a settlement has no reason to ask about earlier repayments: being called at all
 * makes it reject.
 */
const neverAsked = (): Promise<boolean> => Promise.reject(new Error('asked'));

let control: Control;

/**
 * The member and the payment channels are changed on the server before `download`, so that the
 * till starts out with them. The balance of 100 and the debt of 0 are fixed here because the tests
 * compare absolute amounts.
 */
async function openTill(): Promise<{ member: Row; products: Row[] }> {
  control = await openShop();
  control.enablePaymentChannels(['leshua']);
  const members = control.shop().records('members');
  const member = members.change(members.all()[0]!, { principal_balance: 100, gift_balance: 0, total_balance: 100, available_points: 500, points: 500, debt: 0, credit_limit: 1000 });
  await download();
  await shared(PaymentConfigService).refreshConfig();
  await shared(NetworkManager).checkConnection();
  // Products that point to a main product are left out, since their sales would move the stock of
  // that other product.
  const products = control.shop().records('products').all().filter(({ master_product_barcode, barcode }) => !master_product_barcode && barcode).slice(0, 3);
  return { member, products };
}

/**
 * Answers in the order of the ids asked for, so that results can be compared position by position.
 */
const stockHere = async (ids: readonly number[]) => Promise.all(ids.map(async (id) => (await database().query('SELECT current_stock FROM products WHERE id = ?', [id]))[0]!.current_stock));

test('a refund goes back the way it was paid, and till and server agree on money and stock', async () => {
  const { member, products: [first, second] } = await openTill();
  const card = String(member.member_no);
  const code = paid('C1', 'wechat', 50, { channel: 'leshua' });
  // Charging and storing are separate steps: the channel takes the money here, and `createOrder`
  // later books the payment records it is given.
  const charged = await shared(UnifiedPaymentService).channelOf(code).charge(code, { code: '134567890123456781', wallet: 'WECHAT', subject: '' });
  expect(charged).toMatchObject({ state: 'done' });
  const balance = paid('C2', 'balance', 30, { memberCardNo: card });
  expect(await shared(UnifiedPaymentService).channelOf(balance).charge(balance)).toEqual({ state: 'done' });
  // The transaction id from the charge goes into the record. The three payments come to 50 + 30 +
  // 25 = 105, of which 5 went back as change, so the cash part of the sale is 20.
  const payments = [{ ...code, transactionId: (charged as { transactionId?: string }).transactionId ?? null }, balance, paid('', 'cash', 25)];
  const items = [line(first!, 2, 60), line(second!, 1, 40)];
  expect(await service.createOrder(orderOf('C1', items, { memberId: member.id, memberNo: card, paidAmount: 105, changeAmount: 5, paymentMethod: 'mixed' }), payments)).toBe(true);
  await upload();
  const order = (await service.getOrderByNo('C1'))!;
  // The upload writes the server's id back to the till's row and marks it as synced.
  expect(await database().query('SELECT cloud_id, sync_status FROM orders')).toEqual([{ cloud_id: control.shop().records('orders').all()[0]!.id, sync_status: 1 }]);

  // Half of the first line, from whose money the balance comes first; then all that is left, of which one thing is spoilt.
  const [one, other] = order.items.map(({ id }) => id!);
  // One of two pieces at 60 together is worth 30, which the balance payment covers exactly; no
  // cash is handed out.
  const begun = await shared(RefundService).refund(order, { type: 'partial', lines: [{ orderItemId: one!, quantity: 1, toStock: true }], inCash: false });
  expect(begun).toMatchObject({ state: 'completed', cash: 0, refund: { amount: 30, method: 'original' } });
  // One answer from the payment channels gets lost, so the refund may stay open. It is then
  // resumed rather than begun anew, and the trade must still show no more than its 5000 cents
  // refunded.
  control.fail('lose-answer', { when: ({ path }) => path.startsWith('/payment-channels'), times: 1 });
  const wish = { type: 'full', lines: [{ orderItemId: other!, quantity: 1, toStock: false }], inCash: false } as const;
  let rest = await shared(RefundService).refund(order, wish);
  if (rest.state === 'open') rest = await shared(RefundService).resume(rest.refund);
  // Of the 100 paid, 30 is back already. The other 70 is 50 through the channel and 20 in cash.
  // Though a full refund was asked for, it is stored as partial because it does not cover the
  // whole order by itself.
  expect(rest).toMatchObject({ state: 'completed', cash: 20, refund: { amount: 70, type: 'partial', method: 'original' } });
  expect(control.trades()).toMatchObject([{ amount: 5000, refunded: 5000 }]);
  expect(control.shop().records('members').get(member.id)).toMatchObject({ total_balance: 100 });
  expect(await shared(RefundService).refund(order, wish)).toMatchObject({ state: 'impossible', reason: 'nothing' });
  // `order` was read before either refund, so the books are asked again.
  expect(Order.isFullRefund((await service.getOrderByNo('C1'))!)).toBe(true);

  await upload();
  const products = control.shop().records('products');
  // Both pieces of the first product are back in stock, the second of them without being listed in
  // the wish. The spoilt piece of the second product stays off, hence one less.
  expect(await stockHere([first!.id, second!.id])).toEqual([first!.current_stock, Number(second!.current_stock) - 1]);
  expect([products.get(first!.id)!.current_stock, products.get(second!.id)!.current_stock]).toEqual(await stockHere([first!.id, second!.id]));
  // The member's 30 belongs to the first refund alone; the second one touched no balance.
  expect(control.shop().records('refunds').all()).toMatchObject([{ order_no: 'C1', member_card_refund: 30, balance_refunded: true }, { order_no: 'C1', refund_amount: 70, balance_refunded: false }]);
});

test('a sale on credit is paid once, its debt first; what came back is owed no longer', async () => {
  const { member, products: [first] } = await openTill();
  // Charging on credit raises the member's debt on the server; the order stored afterwards stays
  // pending with nothing paid.
  const owed = paid('D1', 'credit', 80, { memberCardNo: String(member.member_no) });
  expect(await shared(UnifiedPaymentService).channelOf(owed).charge(owed)).toEqual({ state: 'done' });
  // Some tills do not name the card.
  expect(await service.createOrder(orderOf('D1', [line(first!, 4, 80)], { memberId: member.id, status: 'pending', paymentMethod: 'credit', paidAmount: 0 }), [{ ...owed, memberCardNo: null }])).toBe(true);
  const [order] = await service.getMemberCreditOrders(member.id);
  // A function, because the debt has to be read from the server anew after each step.
  const debt = () => control.shop().records('members').get(member.id)!.debt;
  expect([order, debt()]).toMatchObject([{ orderNo: 'D1', memberNo: member.member_no }, 80]);
  // One of four pieces at 80 is worth 20. Although cash is asked for, none is paid out: the debt
  // falls from 80 to 60 instead.
  const back = { type: 'partial', lines: [{ orderItemId: order!.items[0]!.id!, quantity: 1, toStock: true }], inCash: true } as const;
  expect(await shared(RefundService).refund(order!, back)).toMatchObject({ state: 'completed', cash: 0 });
  expect(debt()).toBe(60);

  await control.goOffline();
  // Without a connection nothing is settled, and the order must remain in the list of what is
  // owed.
  expect(await service.settleCreditOrder(order!.id!, 80, 'cash', neverAsked)).toBe(false);
  expect(await service.getMemberCreditOrders(member.id)).toHaveLength(1);
  await control.comeBack();
  await shared(NetworkManager).checkConnection();
  // An id that no order has does not make the batch fail. The 60 still owed matches the member's
  // debt, so there is no earlier repayment to ask about.
  expect(await service.settleCreditOrdersBatch([order!.id!, 999], 'cash', neverAsked)).toBe(true);
  // The second attempt is refused and the debt stays at 0. The array is evaluated from left to
  // right, so the debt is read after that attempt.
  expect([await service.settleCreditOrder(order!.id!, 80, 'cash', neverAsked), debt()]).toEqual([false, 0]);
  expect(await service.getMemberCreditOrders(member.id)).toEqual([]);
  // Once the debt is settled in cash, the three remaining pieces at 20 each are paid out as 60.
  expect(await shared(RefundService).refund(order!, { ...back, type: 'full' })).toMatchObject({ state: 'completed', cash: 60 });
  await upload();
  // The server holds the 60 that was collected, not the 80 of the original sale.
  expect(control.shop().records('orders').all()).toMatchObject([{ order_no: 'D1', payment_status: 'paid', payment_method: 'cash', paid_amount: 60 }]);
});

test('what was repaid before is not collected with its orders again, stands once in the takings, and can be refunded', async () => {
  const { member, products: [first] } = await openTill();
  const card = String(member.member_no);
  // Two credit sales of 80 and 20 bring the debt to 100; the repayment of 70 below names no order
  // and leaves 30.
  for (const [orderNo, amount] of [['H1', 80], ['H2', 20]] as const) {
    const owed = paid(orderNo, 'credit', amount, { memberCardNo: card });
    expect(await shared(UnifiedPaymentService).channelOf(owed).charge(owed)).toEqual({ state: 'done' });
    await service.createOrder(orderOf(orderNo, [line(first!, 1, amount)], { memberId: member.id, status: 'pending', paymentMethod: 'credit', paidAmount: 0 }), [owed]);
  }
  expect((await recordRepaymentByNo(70, card, 'wechat', '')).success).toBe(true);
  const asked: unknown[] = [];
  // `push` answers the new length, which is at least 1, so this notes the question and says yes in
  // one go.
  const wasRepaid = async ({ orderNo }: Order, rest: number) => asked.push([orderNo, rest]) > 0;
  const orders = await service.getMemberCreditOrders(member.id);
  expect(await service.settleCreditOrdersBatch(orders.map(({ id }) => id!).toSorted(), 'cash', wasRepaid)).toBe(true);
  // The debt of 30 is collected for H1, so 80 - 30 = 50 of it counts as repaid before. Nothing is
  // then left for H2, whose 20 was repaid entirely. Together that is the 70.
  expect([asked, control.shop().records('members').get(member.id)!.debt, await service.getMemberCreditOrders(member.id)]).toEqual([[['H1', 50], ['H2', 20]], 0, []]);
  // The span ends a little after now, so that what has just been booked falls within it.
  const takings = await readTakings(database(), { from: new Date(0), until: new Date(Date.now() + 5000) });
  // Takings are in cents: 70 yuan repaid by WeChat and 30 collected in cash make 100, the worth of
  // both orders, with nothing counted twice.
  expect([incomeOf(takings, 'wechat'), incomeOf(takings, 'cash'), actualIncome(takings)]).toEqual([7000, 3000, 10_000]);

  const refund = await shared(RefundService).refund((await service.getOrderByNo('H1'))!, { type: 'full', lines: [], inCash: false });
  // Nothing is owed any longer that could be lowered: the cashier hands it out.
  if (refund.state !== 'refused') throw new Error(refund.state);
  // All 80 goes out in cash, though just 30 of it came in that way.
  expect(await shared(RefundService).decide(refund.refund, refund.step, 'cash')).toMatchObject({ state: 'completed', cash: 80 });
});

/**
 * Answers the till's data folder, in which the trace file is looked up later.
 */
async function openFile(): Promise<string> {
  const { data } = await startTill();
  await database().switchToMerchant(100001);
  return data;
}

test('one number is one order; further barcodes give and take the stock of their main product', async () => {
  const data = await openFile();
  const goods = { merchant_id: 100001, current_stock: 10 };
  // The second product names the barcode of the first as its main one, so selling it has to lower
  // the stock of the first.
  const [main, further] = [await database().insert('products', { ...goods, barcode: 'M' }), await database().insert('products', { ...goods, barcode: 'F', master_product_barcode: 'M' })];
  const order = orderOf('E1', [line({ id: further }, 3, 9)]);
  // Both calls run at the same time and both report success, yet the stock falls by 3 once and a
  // single payment record exists.
  expect(await Promise.all([1, 2].map(() => service.createOrder(order, [paid('', 'cash', 9)])))).toEqual([true, true]);
  // The same number with another final amount is a different order, and is turned down.
  expect(await service.createOrder({ ...order, finalAmount: 8 }, [])).toBe(false);
  expect(await stockHere([main, further])).toEqual([7, 10]);
  expect(await service.getPaymentRecords((await service.getOrderIdByOrderNo('E1'))!)).toMatchObject([{ payment_no: 'E1_P01', amount: 9 }]);
  // A full refund without any lines listed takes back everything that is left and puts it in
  // stock.
  await shared(RefundService).refund((await service.getOrderByNo('E1'))!, { type: 'full', lines: [], inCash: false });
  expect(await stockHere([main, further])).toEqual([10, 10]);
  // The queue tells the server of the change, -3 and then 3, rather than of the resulting stock.
  expect(await database().query("SELECT json_extract(data, '$.stock_change_type') AS type, json_extract(data, '$.stock_change_quantity') AS change FROM sync_queue WHERE table_name = 'products' ORDER BY id")).toEqual([
    { type: 'sale_multi_code', change: -3 },
    { type: 'refund_multi_code', change: 3 },
  ]);
  // Trace lines wait for a pause before they are written; flushing puts them on the disk before
  // the file is read.
  await shared(OrderTrace).flush();
  const trace = readFileSync(join(data, `documents/logs/order_service_${localDateText()}.log`), 'utf8');
  expect(trace).toMatch(/^\uFEFF\[\d\d:\d\d:\d\d\.\d{3}\] createOrder开始: orderNo=E1, memberId=null\n/);
  // The byte order mark belongs at the start of the file, and must not come again with later
  // lines.
  expect(trace.match(/\uFEFF/g)).toHaveLength(1);
});

test('orders of a span, page by page, with what was refunded; one that cannot be read costs only itself', async () => {
  await openFile();
  for (const [index, at] of [100, 200, 300, 400].entries()) {
    // The last order belongs to another merchant, so F400 must not turn up in any list.
    await database().insert('orders', { merchant_id: index === 3 ? 7 : 100001, order_no: `F${at}`, created_at: at, final_amount: 5, refund_amount: 0 });
    await database().insert('order_items', { order_id: index + 1, product_id: 12, quantity: 4, subtotal: 5 });
  }
  const refund = { merchant_id: 100001, order_id: 2, refund_no: 'R', operator_id: 1, refund_reason: '坏了' };
  // The older notation is not JSON: keys and text stand without quotes, and the name itself holds
  // a comma. It has to be read all the same.
  const [older, named] = ['[{product_id: 12, product_name: 苹果, 大, quantity: 1.5, amount: 1.1}]', '[{"product_id":12,"quantity":0.5,"amount":2.2}]'];
  await database().insert('refunds', { ...refund, refund_amount: 1.1, refund_items: older, refund_status: 'completed' });
  await database().insert('refunds', { ...refund, refund_amount: 2.2, refund_items: named, refund_status: 'completed' });
  await database().insert('refunds', { ...refund, refund_amount: 1, refund_items: named, refund_status: 'failed' });
  const numbers = async (span: Parameters<typeof service.getOrders>[0]) => (await service.getOrders(span)).map(({ orderNo }) => orderNo);
  expect(await numbers({})).toEqual(['F300', 'F200', 'F100']);
  expect(await numbers({ page: 2, pageSize: 2 })).toEqual(['F100']);
  // Dates count in milliseconds and `created_at` in seconds, so the span runs from 150 to 250 and
  // holds the order at 200.
  expect(await numbers({ startDate: new Date(150_000), endDate: new Date(250_000) })).toEqual(['F200']);
  // The stored refund amount is 0, so the completed refunds are added up: 1.1 + 2.2 = 3.3. The
  // failed one does not count.
  expect(await service.getOrderByNo('F200')).toMatchObject({ refundAmount: 3.3, refundStatus: 'completed', refundReason: '坏了', items: [{ quantity: 4 }] });
  expect([await service.getOrderByNo('X'), await service.getOrderIdByOrderNo('X')]).toEqual([null, null]);
  const { order, refunds } = await refundBasis(database(), 2);
  expect(refunds.map(({ items }) => items[0]!.productName)).toEqual(['', '', '苹果, 大']);
  expect([...refundedQuantities(order.items, refunds)]).toEqual([[2, 2]]);
});

test('a cart that is picked later moves neither stock nor money, its end is told only where the server knows it, and what was paid stays so', async () => {
  await openFile();
  const order = { orderNo: 'G1', merchantId: 100001, memberId: null, memberName: '批发客户', memberPhone: null, items: [], totalAmount: 12 };
  expect(await service.saveSortingOrder(order)).toBe(true);
  expect(await shared(RefundService).refund((await service.getOrderByNo('G1'))!, { type: 'full', lines: [], inCash: true })).toMatchObject({ reason: 'nothing' });
  expect([await service.updateOrderStatus('G1'), await service.updateOrderStatus('X')]).toEqual([true, false]);
  // As long as the order has no `cloud_id`, neither saving it nor completing it queues anything
  // for the server.
  expect(await database().query('SELECT id FROM sync_queue')).toEqual([]);
  await database().update('orders', { cloud_id: 55 }, "order_no = 'G1'");
  await service.updateOrderStatus('G1');
  expect(await database().query('SELECT operation, data FROM sync_queue')).toEqual([{ operation: 'UPDATE_STATUS', data: '{"id":55,"order_no":"G1","payment_status":"sorting_completed","merchant_id":100001}' }]);
  await database().insert('orders', { merchant_id: 100001, order_no: 'G2', payment_status: 'paid', cloud_id: 56 });
  await service.updateOrderStatus('G2');
  // Completing G2 changes its sorting status alone, because a paid order must not lose its payment
  // status.
  expect(await database().query('SELECT payment_status, sorting_status FROM orders ORDER BY id')).toEqual([{ payment_status: 'sorting_completed', sorting_status: 'completed' }, { payment_status: 'paid', sorting_status: 'completed' }]);
});
