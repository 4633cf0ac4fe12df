import type { Transaction } from '../../database/connection';
import type { Values } from '../../database/executor';
import { dateTime, filledText, integer, type JsonRecord, readList, real, text } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { objectOf, objectsOf } from '../../utils/json';
import { epochSeconds } from '../../utils/local-time';
import { askServer } from '../sync/server-line';
import type { SyncRun } from '../sync/sync-run';
import { storeLines } from './online-orders';
import { readPushedLine } from './pushed-order';

export interface SortingDownload {
  success: boolean;
  /** Orders that came. */
  downloaded: number;
  message: string;
}

const pageSize = 50;

/** Fetches the orders that wait at the server to be picked. What was picked goes back through the queue of changes. */
export class SortingOrderSyncService {
  async downloadSortingPendingOrders(run: SyncRun): Promise<SortingDownload> {
    let downloaded = 0;
    try {
      for (let page = 1; ; page++) {
        const path = `/backend/merchant-backend/api/orders.php?action=sorting_pending&page=${page}&page_size=${pageSize}`;
        const { verdict, body, message } = await askServer(run, { method: 'GET', path, timeouts: { receive: 60_000, send: 60_000 }, keepsLogin: true });
        if (verdict !== 'accepted') return { success: false, downloaded, message: message || '下载失败' };
        const data = objectOf(body.data) ?? {};
        const orders = objectsOf(data.orders);
        for (const order of orders) await this.saveOrder(run, order);
        downloaded += orders.length;
        const total = integer(objectOf(data.pagination)?.total) ?? 0;
        if (orders.length < pageSize || downloaded >= total) return { success: true, downloaded, message: '下载完成' };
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
      await run.connection.transaction('order to pick', (txn) => storeOrder(txn, run.merchantId, order_no, order));
    } catch (error) {
      run.check();
      debugLog(`⚠️ 保存待分拣订单失败: ${order_no} ${errorText(error)}`);
    }
  }
}

async function storeOrder(txn: Transaction, merchant_id: number, order_no: string, order: JsonRecord): Promise<void> {
  const [known] = await txn.query('SELECT id, payment_status, sorting_status FROM orders WHERE order_no = ?', [order_no]);
  const updated_at = epochSeconds();
  const cloud_id = integer(order.id);
  // Whoever has picked it, paid for it or got the money back knows more than the server.
  const isPending = !known || (known.payment_status === 'sorting_pending' && known.sorting_status !== 'completed');
  if (!isPending) return void (await txn.update('orders', { cloud_id }, 'id = ?', [known.id!]));
  const columns = { cloud_id, updated_at, ...headOf(order) };
  if (known) return void (await txn.update('orders', columns, 'id = ?', [known.id!]));
  const created_at = integer(order.created_at) ?? epochSeconds(dateTime(order.created_at) ?? new Date());
  const id = await txn.insert('orders', { merchant_id, order_no, created_at, sync_status: 1, ...columns });
  await storeLines(txn, merchant_id, id, readList(order.items, readPushedLine, '待分拣订单明细'));
}

function headOf(order: JsonRecord): Values {
  const final_amount = real(order.final_amount) ?? 0;
  const paid_amount = real(order.paid_amount) ?? 0;
  const status = filledText(order.payment_status) ?? 'sorting_pending';
  // The server's status speaks of the picking, also where the customer has paid on the internet.
  const isPaid = paid_amount > 0 && paid_amount >= final_amount;
  return {
    order_type: filledText(order.order_type) ?? 'online',
    member_id: integer(order.member_id),
    member_phone: text(order.member_phone ?? order.member_phone_real),
    member_name: text(order.member_name ?? order.member_name_real),
    total_quantity: real(order.total_quantity) ?? 0,
    original_amount: real(order.original_amount) ?? 0,
    discount_amount: real(order.discount_amount) ?? 0,
    final_amount,
    paid_amount,
    payment_status: status === 'sorting_pending' && isPaid ? 'paid' : status,
    sorting_status: 'pending',
    payment_method: text(order.payment_method),
    delivery_address: text(order.delivery_address),
    delivery_phone: text(order.delivery_phone),
    remark: text(order.remark),
  };
}
