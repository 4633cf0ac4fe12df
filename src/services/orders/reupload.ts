import { database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import { queueChange } from '../../database/sync-queue-writer';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { epochSeconds } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { SyncQueueService } from '../sync/sync-queue-service';
import type { SyncRun } from '../sync/sync-run';
import { unsynced } from '../sync/unsent-stock';
import { uploadRow } from '../sync/upload/upload-run';
import { reuploadPayload, type StoredOrder } from './reupload-payload';

export interface OrderRange {
  start: Date;
  end: Date;
  onlyUnsynced: boolean;
}

export interface ReuploadResult {
  total: number;
  success: number;
  duplicate: number;
  failed: number;
  failed_orders: { order_no: string; error: string }[];
  /** Why the run stopped early. */
  error?: string;
}

export type ReuploadProgress = (done: number, total: number, orderNo: string) => void;

type Outcome = 'success' | 'duplicate' | 'failed' | 'not_found';

const atOnce = 10;

/** What was paid, and what its customer still owes. */
export const isSold = "(+payment_status = 'paid' OR (+payment_status = 'pending' AND payment_method = 'credit'))";

/** Sends sales of the books again. The server knows an order by its number: one that it holds is not doubled. */
export async function reuploadOrdersByDateRange(run: SyncRun, range: OrderRange, onProgress?: ReuploadProgress): Promise<ReuploadResult> {
  const result: ReuploadResult = { total: 0, success: 0, duplicate: 0, failed: 0, failed_orders: [] };
  try {
    const numbers = await soldOrders(run, range);
    result.total = numbers.length;
    for (let first = 0; first < numbers.length; first += atOnce) {
      const batch = numbers.slice(first, first + atOnce);
      const outcomes = await Promise.all(batch.map((orderNo) => reuploadOrder(run, orderNo)));
      outcomes.forEach((outcome, index) => {
        count(result, batch[index]!, outcome);
        onProgress?.(first + index + 1, numbers.length, batch[index]!);
      });
    }
  } catch (error) {
    debugLog(`❌ 批量补传订单异常: ${String(error)}`);
    result.error = errorText(error);
  }
  return result;
}

/** The order goes by the queue, but at once: what becomes of its answer is settled there like that of any other change. */
async function reuploadOrder(run: SyncRun, orderNo: string): Promise<Outcome> {
  const row = await run.connection.transaction('reupload order', (txn) => rowOf(run, orderNo, txn));
  if (row === null) return 'not_found';
  const outcome = await uploadRow(run, row);
  if (outcome === 'failed' || outcome === 'held') return 'failed';
  await shared(SyncQueueService).removeTaskByOrderNo(orderNo, run.connection);
  return outcome === 'known' ? 'duplicate' : 'success';
}

/** The row of the queue that brings the order, made where there is none; null where the books have no such order. */
async function rowOf({ merchantText: merchantId }: SyncRun, orderNo: string, txn: Executor): Promise<number | null> {
  const [waiting] = await txn.query<{ id: number }>(
    "SELECT id FROM sync_queue WHERE table_name = 'orders' AND operation = 'INSERT' AND instr(data, ?) > 0 ORDER BY id LIMIT 1",
    [`"order_no":${JSON.stringify(orderNo)}`],
  );
  if (waiting) return waiting.id;
  const [order] = await txn.query<StoredOrder>('SELECT * FROM orders WHERE order_no = ?', [orderNo]);
  // By itself: the server may know the order already, and would pass over a change of it that travels within.
  return order ? queueChange(txn, { tableName: 'orders', recordId: order.id, operation: 'INSERT', data: await reuploadPayload(txn, order), merchantId, isNew: true }) : null;
}

async function soldOrders(run: SyncRun, { start, end, onlyUnsynced }: OrderRange): Promise<string[]> {
  const rows = await run.connection.query<{ order_no: string }>(
    `SELECT order_no FROM orders WHERE ${database().getMerchantIdWhereClause()} AND created_at >= ? AND created_at <= ? AND ${isSold}
     ${onlyUnsynced ? `AND ${unsynced}` : ''} ORDER BY created_at`,
    [String(run.merchantId), run.merchantId, epochSeconds(start), epochSeconds(end)],
  );
  return rows.map(({ order_no }) => order_no).filter(Boolean);
}

function count(result: ReuploadResult, orderNo: string, outcome: Outcome): void {
  if (outcome === 'success' || outcome === 'duplicate') {
    result[outcome]++;
    return;
  }
  result.failed++;
  result.failed_orders.push({ order_no: orderNo, error: outcome === 'not_found' ? '本地订单不存在' : '上传失败' });
}
