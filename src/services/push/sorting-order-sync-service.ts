import type { Transaction } from '../../database/connection';
import type { Values } from '../../database/executor';
import { dateTime, filledText, integer, type JsonRecord, readList, real, text } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { objectOf, objectsOf } from '../../utils/json';
import { epochSeconds } from '../../utils/local-time';
import { leaveUnpicked } from '../orders/sorting-orders';
import { askServer } from '../sync/server-line';
import type { SyncRun } from '../sync/sync-run';
import { isReturned, storeLines } from './online-orders';
import { readPayMethod, readPushedLine } from './pushed-order';

export interface SortingDownload {
  success: boolean;
  /** Orders that came. */
  downloaded: number;
  message: string;
}

const pageSize = 50;

/** Fetches the orders that wait at the server to be picked. What was picked goes back through the queue of changes. */
export class SortingOrderSyncService {
  /** As the server last told them: whoever picks asks often, and most have not changed. */
  private readonly told = new Map<string, string>();
  /** By their numbers, the newest question, and the newest whose answer is here: on a slow line they overtake each other. */
  private asked = 0;
  private answered = 0;

  async downloadSortingPendingOrders(run: SyncRun): Promise<SortingDownload> {
    let downloaded = 0;
    const question = ++this.asked;
    try {
      const gone = new Set(await waitingHere(run));
      const totals = new Set<number>();
      for (let page = 1; ; page++) {
        const path = `/backend/merchant-backend/api/orders.php?action=sorting_pending&page=${page}&page_size=${pageSize}`;
        const { verdict, body, message } = await askServer(run, { method: 'GET', path, timeouts: { receive: 60_000, send: 60_000 }, keepsLogin: true });
        if (verdict !== 'accepted') return { success: false, downloaded, message: message || '下载失败' };
        if (question < this.answered) return { success: true, downloaded, message: '下载完成' };
        this.answered = question;
        const data = objectOf(body.data) ?? {};
        const orders = objectsOf(data.orders);
        for (const order of orders) {
          await this.saveOrder(run, order);
          gone.delete(text(order.order_no) ?? '');
        }
        downloaded += orders.length;
        const total = integer(objectOf(data.pagination)?.total) ?? 0;
        totals.add(total);
        if (orders.length >= pageSize && downloaded < total) continue;
        // Only of a whole list, which did not change between its pages, does a missing one say anything.
        const isWhole = Array.isArray(data.orders) && totals.size === 1 && (total ? downloaded >= total : orders.length < pageSize);
        if (isWhole) await leaveUnpicked([...gone], 'unlisted', run.connection);
        return { success: true, downloaded, message: '下载完成' };
      }
    } catch (error) {
      if (run.isLive) debugLog(`❌ 下载待分拣订单失败: ${errorText(error)}`);
      return { success: false, downloaded, message: errorText(error) };
    }
  }

  /** One that cannot be stored costs only itself. */
  private async saveOrder(run: SyncRun, order: JsonRecord): Promise<void> {
    run.check();
    const order_no = filledText(order.order_no);
    if (!order_no) return;
    try {
      const [place, content] = [`${run.merchantId} ${order_no}`, JSON.stringify(order)];
      await run.connection.transaction('order to pick', (txn) => storeOrder(txn, run.merchantId, order_no, order, content !== this.told.get(place)));
      this.told.set(place, content);
    } catch (error) {
      run.check();
      debugLog(`⚠️ 保存待分拣订单失败: ${order_no} ${errorText(error)}`);
    }
  }
}

/** What came from that list and is still to be picked. Orders that were pushed say that they are complete: they need not be on it. */
async function waitingHere({ connection }: SyncRun): Promise<string[]> {
  // The first condition finds the few that are no sales at a till by its index.
  const rows = await connection.query<{ order_no: string }>(
    "SELECT order_no FROM orders WHERE (order_type IS NULL OR order_type < 'pos' OR order_type > 'pos') AND sorting_status = 'pending' AND cloud_id IS NOT NULL AND order_status IS NULL",
  );
  return rows.map(({ order_no }) => order_no);
}

async function storeOrder(txn: Transaction, merchant_id: number, order_no: string, order: JsonRecord, isNews: boolean): Promise<void> {
  const [known] = await txn.query(`SELECT id, order_type, order_status, payment_status, sorting_status, ${isReturned} AS is_returned FROM orders WHERE order_no = ?`, [order_no]);
  const isBack = known?.sorting_status === 'unlisted';
  if (known && !isNews && !isBack) return;
  const updated_at = epochSeconds();
  const cloud_id = integer(order.id);
  const isUnpaid = !known || known.payment_status === 'sorting_pending';
  // None but those that were pushed say so; older ones were picked, where that is all they say of it.
  const isPushed = known?.order_status === 'completed' && known.payment_status !== 'sorting_completed';
  // Whoever has picked it, collected it or got money back knows more than the server.
  const isPending = !known || (!known.is_returned && (['pending', 'unlisted'].includes(String(known.sorting_status)) || ((isUnpaid || isPushed) && known.sorting_status === null)));
  if (!isPending) return void (await txn.update('orders', { cloud_id, ...(isBack && { sorting_status: 'pending' }) }, 'id = ?', [known.id!]));
  const order_type = filledText(order.order_type) ?? known?.order_type ?? 'online';
  const columns = { cloud_id, updated_at, order_type, ...headOf(order), ...(isUnpaid && paymentOf(order)) };
  const lines = readList(order.items, readPushedLine, '待分拣订单明细');
  if (known) {
    await txn.update('orders', columns, 'id = ?', [known.id!]);
    // The shop can have changed what was ordered.
    if (!lines.length) return;
    await txn.delete('order_items', 'order_id = ?', [known.id!]);
    return storeLines(txn, merchant_id, Number(known.id), lines);
  }
  const created_at = integer(order.created_at) ?? epochSeconds(dateTime(order.created_at) ?? new Date());
  const id = await txn.insert('orders', { merchant_id, order_no, created_at, sync_status: 1, ...columns });
  await storeLines(txn, merchant_id, id, lines);
}

function headOf(order: JsonRecord): Values {
  return {
    member_id: integer(order.member_id),
    member_phone: text(order.member_phone ?? order.member_phone_real),
    member_name: text(order.member_name ?? order.member_name_real),
    total_quantity: real(order.total_quantity) ?? 0,
    original_amount: real(order.original_amount) ?? 0,
    discount_amount: real(order.discount_amount) ?? 0,
    final_amount: real(order.final_amount) ?? 0,
    sorting_status: 'pending',
    // From now on the list tells whether it still waits, also where it was pushed.
    order_status: null,
    delivery_address: text(order.delivery_address),
    delivery_phone: text(order.delivery_phone),
    remark: text(order.remark),
  };
}

/** Once an order is paid, this stays as it was then. */
function paymentOf(order: JsonRecord): Values {
  const final_amount = real(order.final_amount) ?? 0;
  const paid_amount = real(order.paid_amount) ?? 0;
  const status = filledText(order.payment_status) ?? 'sorting_pending';
  // The server's status speaks of the picking, also where the customer has paid on the internet.
  const isPaid = paid_amount > 0 && paid_amount >= final_amount;
  return {
    paid_amount,
    payment_status: status === 'sorting_pending' && isPaid ? 'paid' : status,
    payment_method: readPayMethod(order.payment_method),
  };
}
