import { database } from '../../database/database-helper';
import { debugLog } from '../../utils/debug-logger';
import { ask } from '../sync/server-line';
import type { SyncRun } from '../sync/sync-run';
import { SyncQueueService } from '../sync/sync-queue-service';
import { reuploadPayload, type StoredOrder } from './reupload-payload';
import { shared } from '../../utils/registry';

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

export class OrderService {
  /**
   * Sends paid orders straight from the books, without the queue. The server knows an order by its number, so
   * one that it already holds is not doubled.
   */
  async reuploadOrdersByDateRange(run: SyncRun, { start, end, onlyUnsynced }: OrderRange, onProgress?: ReuploadProgress): Promise<ReuploadResult> {
    const result: ReuploadResult = { total: 0, success: 0, duplicate: 0, failed: 0, failed_orders: [] };
    try {
      const numbers = await this.paidOrders(run, { start, end, onlyUnsynced });
      result.total = numbers.length;
      for (let first = 0; first < numbers.length; first += atOnce) {
        run.check();
        const batch = numbers.slice(first, first + atOnce);
        const outcomes = await Promise.all(batch.map((orderNo) => this.reuploadOrder(run, orderNo)));
        outcomes.forEach((outcome, index) => {
          count(result, batch[index]!, outcome);
          onProgress?.(first + index + 1, numbers.length, batch[index]!);
        });
      }
    } catch (error) {
      debugLog(`❌ 批量补传订单异常: ${String(error)}`);
      result.error = error instanceof Error ? error.message : String(error);
    }
    return result;
  }

  async reuploadOrder(run: SyncRun, orderNo: string): Promise<Outcome> {
    try {
      const [order] = await run.connection.query<StoredOrder>('SELECT * FROM orders WHERE order_no = ?', [orderNo]);
      if (!order) return 'not_found';
      const path = '/backend/merchant-backend/api/orders.php?action=create';
      const { accepted, body, message } = await ask(run, { path, body: await reuploadPayload(run.connection, order), idempotencyKey: orderNo });
      if (!accepted) {
        debugLog(`❌ 补传订单失败: ${orderNo}, ${message}`);
        return 'failed';
      }
      await run.connection.transaction('order reached the server', async (txn) => {
        await txn.update('orders', { sync_status: 1, synced_at: Math.floor(Date.now() / 1000) }, 'order_no = ?', [orderNo]);
        await shared(SyncQueueService).removeTaskByOrderNo(orderNo, txn);
      });
      const data = body.data as { is_duplicate?: unknown } | null | undefined;
      return data?.is_duplicate === true || body.is_duplicate === true ? 'duplicate' : 'success';
    } catch (error) {
      debugLog(`❌ 补传订单异常: ${orderNo}, ${String(error)}`);
      return 'failed';
    }
  }

  private async paidOrders(run: SyncRun, { start, end, onlyUnsynced }: OrderRange): Promise<string[]> {
    const rows = await run.connection.query<{ order_no: string }>(
      `SELECT order_no FROM orders WHERE ${database().getMerchantIdWhereClause()} AND created_at >= ? AND created_at <= ? AND payment_status = 'paid'
       ${onlyUnsynced ? 'AND (sync_status IS NULL OR sync_status != 1)' : ''} ORDER BY created_at`,
      [String(run.merchantId), run.merchantId, seconds(start), seconds(end)],
    );
    return rows.map(({ order_no }) => order_no).filter(Boolean);
  }
}

function count(result: ReuploadResult, orderNo: string, outcome: Outcome): void {
  if (outcome === 'success' || outcome === 'duplicate') {
    result[outcome]++;
    return;
  }
  result.failed++;
  result.failed_orders.push({ order_no: orderNo, error: outcome === 'not_found' ? '本地订单不存在' : '上传失败' });
}

const seconds = (date: Date): number => Math.floor(date.getTime() / 1000);
