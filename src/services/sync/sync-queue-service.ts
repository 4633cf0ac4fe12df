import { database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import type { ChangeData, QueueOptions } from '../../database/sync-queue-writer';
import { namedRecords } from '../../database/references';
import { type QueuedTable, type SyncOperation, type SyncTask, syncTaskFromRow, syncTaskStatus, type SyncTaskStatus } from '../../models/sync-task';
import { debugLog } from '../../utils/debug-logger';
import { parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { OperationLogService } from '../logs/operation-log-service';
import { tableLabel } from './data-sync-type';
import { failuresAtMost, isGivenUp } from './upload/queue-row';

export type StatusCounts = Record<SyncTaskStatus['text'], number>;

/** The queue of local changes that the server has not heard of yet. */
export class SyncQueueService {
  /** Answers the id of the row that holds the change; -1 when it could not be queued. */
  addTask(data: ChangeData, operation: SyncOperation, recordId: number, tableName: QueuedTable, options?: QueueOptions): Promise<number> {
    return database().addToSyncQueue(tableName, recordId, operation, data, options);
  }

  /** At most 20, the most urgent first. */
  async getTasksByStatus({ value }: SyncTaskStatus): Promise<SyncTask[]> {
    const rows = await tolerant([], () => database().query('SELECT * FROM sync_queue WHERE status = ? ORDER BY priority, id LIMIT 20', [value]));
    return rows.map(syncTaskFromRow);
  }

  async getStatusCounts(): Promise<StatusCounts> {
    const rows = await tolerant([], () => database().query<{ status: number; count: number }>('SELECT status, COUNT(*) AS count FROM sync_queue GROUP BY status'));
    const count = ({ value }: SyncTaskStatus): number => rows.find(({ status }) => status === value)?.count ?? 0;
    const { pending, syncing, completed, failed } = syncTaskStatus;
    return { pending: count(pending), syncing: count(syncing), completed: count(completed), failed: count(failed) };
  }

  async getPendingCount(): Promise<number> {
    return (await this.getStatusCounts()).pending;
  }

  /**
   * Whether a change that waits was sent before, or could not be, and another failure would not yet be the last of any: a
   * server that is busy for some minutes has refused nothing for good.
   */
  async canTryAgainSoon(): Promise<boolean> {
    const sql = 'SELECT 1 FROM sync_queue WHERE status = ? AND (retry_count > 0 OR last_attempt_at IS NOT NULL) GROUP BY status HAVING MAX(COALESCE(retry_count, 0)) < ?';
    return (await tolerant([], () => database().query(sql, [syncTaskStatus.pending.value, failuresAtMost - 1]))).length > 0;
  }

  /** The order has reached the server by another road. */
  removeTaskByOrderNo(orderNo: string, executor: Executor = database()): Promise<number> {
    return tolerant(0, () => executor.delete('sync_queue', "table_name = 'orders' AND operation = 'INSERT' AND instr(data, ?) > 0", [`"order_no":${JSON.stringify(orderNo)}`]));
  }

  /** What failed for good, or was cut off on its way, is tried again from now on: once, where nobody waits for it any more. */
  async reviveFailedTasks(): Promise<void> {
    const { pending, syncing, failed } = syncTaskStatus;
    await tolerant(null, () =>
      database().execute(
        `UPDATE sync_queue SET status = ?, sync_status = ?, retry_count = IIF(${isGivenUp}, ${failuresAtMost - 1}, 0), error_message = NULL
         WHERE (status IN (?, ?) OR sync_status = ?) AND sync_status IS NOT 'completed'`,
        [pending.value, pending.text, syncing.value, failed.value, failed.text],
      ),
    );
  }

  /**
   * What a cashier may give up. Movements of money stay, and so does what the server may have already, with every new
   * record that one of these names.
   */
  async getClearableTasks(): Promise<SyncTask[]> {
    const tasks = (await tolerant([], () => database().query('SELECT * FROM sync_queue ORDER BY id'))).map(syncTaskFromRow);
    const keyOf = (table: string, id: number): string => `${table} ${id}`;
    let others = tasks;
    let kept = tasks.filter((task) => task.lastAttemptAt || moneyTables.has(task.tableName) || ![syncTaskStatus.pending, syncTaskStatus.failed].some(({ value }) => value === task.status.value));
    while (kept.length) {
      const gone = new Set(kept);
      others = others.filter((task) => !gone.has(task));
      const named = new Set(kept.flatMap(({ tableName, dataJson }) => namedRecords(tableName, parseJson(dataJson)).map(({ table, id }) => keyOf(table, id))));
      kept = others.filter(({ tableName, recordId, operation }) => operation === 'INSERT' && named.has(keyOf(tableName, recordId)));
    }
    return others;
  }

  /** Gives up what may be given up, and writes down who did it. Answers how many changes the server will never get. */
  async clearAllTasks(): Promise<number> {
    const tasks = await this.getClearableTasks();
    // One that has been sent meanwhile stays.
    const count = await tolerant(0, () => database().delete('sync_queue', 'id IN (SELECT value FROM json_each(?)) AND last_attempt_at IS NULL', [JSON.stringify(tasks.map(({ id }) => id))]));
    if (count) void shared(OperationLogService).log(`清除同步任务 ${count} 条，不再上传: ${listTasks(tasks)}`, 'sync_tasks_clear');
    return count;
  }
}

/** Sales, refunds, shifts, and whatever moves on a member's account. */
const moneyTables = new Set(
  `orders order_items payment_records refunds shift_records wholesale_orders wholesale_returns recharge_records member_recharge_records balance_details
   member_transactions member_points_records member_times_cards times_card_consumption member_gift_claim_records coupons`.split(/\s+/),
);

/** How many there are of each kind: "商品 3 条、商品分类 1 条". */
export function listTasks(tasks: readonly SyncTask[]): string {
  const counts = new Map<string, number>();
  for (const { tableName } of tasks) counts.set(tableName, (counts.get(tableName) ?? 0) + 1);
  return [...counts].map(([table, count]) => `${tableLabel(table)} ${count} 条`).join('、');
}

async function tolerant<T>(fallback: T, work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    debugLog(`⚠️ [同步队列] ${String(error)}`);
    return fallback;
  }
}
