/*
 * Handles an order that the server pushes to this till: it is announced, stored and, where its
 * source or a flag asks for it, printed. Storing is awaited and runs in one transaction, so the
 * order, its lines and its queue entries are kept together or not at all. An order number that is
 * already known gets at most its payment updated. Lines are written through the executor that the
 * caller passes in, which keeps them inside the caller's transaction.
 */
import { type Executor, insertStatement } from '../../database/executor';
import { integer, real, text } from '../../models/read-json';
import { type JsonObject, objectsOf } from '../../utils/json';
import { epochSeconds } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { RemotePrintService } from '../labels/remote/remote-print-service';
import { setting } from '../shell/stored-settings';
import type { SyncRun } from '../sync/sync-run';
import { TtsService } from '../voice/tts-service';
import { type PushedLine, type PushedOrder, readPushedOrder } from './pushed-order';
import type { Push } from './pushed-records';

/** Tables are served by a module of its own, which this till does not have. */
const cateringSources = new Set(['scan', 'scan_order', 'mini_scan']);
/**
 * Orders from these sources are printed even when the push doesn't set auto_print.
 */
const printedSources = new Set(['miniprogram', 'group_buy']);

export async function onlineOrderReceived({ data, run }: Push): Promise<void> {
  const source = text(data.source) ?? '';
  // Returns before the announcement, so such an order is neither spoken, stored nor printed.
  if (data.order_mode === 'catering' || cateringSources.has(source)) return console.log(`[推送] 餐饮订单未处理: ${text(data.order_no) ?? ''}`);
  announce(data);
  const order = readPushedOrder(data);
  // Without a number an order can't be told from its repetition, so it isn't stored, though it can
  // still be printed. If storing fails, the error leaves the method here and nothing is printed.
  if (order.orderNo) await storeOnlineOrder(run, order, data);
  if (data.auto_print === true || printedSources.has(source)) printOrder(data);
}

function announce(data: JsonObject): void {
  // The first amount that is neither null nor undefined is used, even a 0: with an amount of 0 and
  // a pay_amount of 25 the voice says 0.
  const amount = real([data.total_amount, data.amount, data.final_amount, data.pay_amount].find((value) => value != null)) ?? 0;
  const voice = shared(TtsService);
  // Speaking isn't awaited, so the order is stored without waiting for the voice to finish.
  if (data.order_mode === 'wholesale') void voice.speak(`收到团购批发订单，金额${Money.format(amount)}元，已进入分拣队列`);
  else void voice.speakOnlineOrderReceived(amount);
}

function printOrder(data: JsonObject): void {
  if (!setting('online_order_print_enabled')) return;
  // Without an order number from the server the current time stands in, so that separate pushes
  // don't share one id.
  const id = text(data.order_id) ?? String(Date.now());
  const order_mode = data.order_mode ?? 'retail';
  const printer = shared(RemotePrintService);
  printer.handlePrintEvent({ id, type: 'receipt', source: data.source ?? 'group_buy', order_mode, data }, 'print:receipt');
  // The prefix keeps the label's id apart from that of the receipt, which is printed for the same
  // order.
  printer.handlePrintEvent({ id: `label_${id}`, type: 'label', source: 'group_buy_order', order_mode, data }, 'print:label');
}

/** Of a row of `orders`: whether goods of it came back, or are about to. */
export const isReturned = "(refund_status IS NOT NULL OR EXISTS (SELECT 1 FROM refunds WHERE order_id = orders.id AND refund_status IS NOT 'failed'))";

/** The order with all that hangs on it, once for each number. Money and stock have moved at the server. */
function storeOnlineOrder({ connection, merchantId: merchant_id }: SyncRun, order: PushedOrder, data: JsonObject): Promise<void> {
  const { id, orderNo: order_no, total, discount, paid, orderType, source, lines } = order;
  const payMethod = order.payMethod ?? 'wechat';
  const created_at = epochSeconds();
  // Shared by the update and the insert below. Only the column of the method used gets the sum: 25
  // paid by 'balance' gives 0, 0 and 25, and another method leaves all three at 0.
  const payment = {
    paid_amount: paid,
    payment_method: payMethod,
    payment_status: 'paid',
    updated_at: created_at,
    wechat_amount: payMethod === 'wechat' ? paid : 0,
    alipay_amount: payMethod === 'alipay' ? paid : 0,
    member_card_amount: payMethod === 'balance' ? paid : 0,
  };
  return connection.transaction('online order', async (txn) => {
    // Looked up inside the transaction, so the choice between update and insert rests on the state
    // that is then written. A known order is updated only if nothing of it was returned and it is
    // still in a sorting status or lacks a payment method. A paid order that is pushed twice
    // therefore stays as it is, and its lines aren't stored again.
    const [known] = await txn.query('SELECT id, payment_status FROM orders WHERE order_no = ?', [order_no]);
    // Older orders say nowhere else that they are picked.
    const told = known?.payment_status === 'sorting_completed' ? { ...payment, sorting_status: 'completed' } : payment;
    // The list of orders to pick can be here first: it knows the goods, but not always how they were paid.
    if (known) return void (await txn.update('orders', told, `id = ? AND NOT ${isReturned} AND (payment_status LIKE 'sorting_%' OR payment_method IS NULL)`, [known.id!]));
    // Gives the number of the new row, which the lines need. Only an enter_sorting of exactly true
    // makes the order wait for picking; otherwise its sorting_status is null.
    const order_id = await txn.insert('orders', {
      order_no,
      cloud_id: id,
      merchant_id,
      member_id: order.memberId,
      member_name: order.memberName,
      member_phone: order.memberPhone,
      total_quantity: lines.reduce((sum, { quantity }) => sum + quantity, 0),
      total_amount: total,
      original_amount: total,
      discount_amount: discount,
      final_amount: paid,
      change_amount: 0,
      ...payment,
      order_status: 'completed',
      sorting_status: data.enter_sorting === true ? 'pending' : null,
      order_type: orderType ?? source ?? 'miniprogram',
      remark: order.remark,
      cashier_id: 0,
      cashier_name: '线上订单',
      created_at,
      sync_status: 1,
    });
    await storeLines(txn, merchant_id, order_id, lines);
    if (data.enter_sorting === true) await queueForSorting(txn, merchant_id, data);
  });
}

/**
 * The lines are only added and nothing is looked up first, so a caller that replaces lines has to
 * remove the old ones itself.
 */
export async function storeLines(txn: Executor, merchant_id: number, order_id: number, lines: readonly PushedLine[]): Promise<void> {
  const created_at = epochSeconds();
  await txn.batch(
    lines.map(({ productId, name, barcode, quantity, price, subtotal, unit }) =>
      insertStatement('order_items', { order_id, merchant_id, product_id: productId, product_name: name, barcode, quantity, unit_price: price, subtotal, unit, created_at }),
    ),
  );
}

async function queueForSorting(txn: Executor, merchant_id: number, { order_id, order_no, items }: JsonObject): Promise<void> {
  // Items without a linked product or barcode are left out of the queue, though they are still
  // among the order's lines.
  const named = objectsOf(items).filter(({ linked_product_id: product, linked_barcode: barcode }) => product || barcode);
  // The order_id here is the one the server sent, kept as text, and not the number of the local
  // row.
  const order = { merchant_id, order_id: text(order_id) ?? '', order_no: text(order_no) ?? '', status: 'pending', source: 'group_buy', created_at: epochSeconds() };
  await txn.batch(
    named.map((item) =>
      insertStatement('sorting_queue', { ...order, product_id: integer(item.linked_product_id), barcode: text(item.linked_barcode), product_name: text(item.product_name) ?? '', quantity: real(item.quantity) ?? 1, sorted_quantity: 0 }),
    ),
  );
}
