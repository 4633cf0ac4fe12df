import { database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import type { ChangeData, QueueOptions } from '../../database/sync-queue-writer';
import { type SyncOperation, type SyncTask, syncTaskFromRow, syncTaskStatus, type SyncTaskStatus } from '../../models/sync-task';
import { debugLog } from '../../utils/debug-logger';

export type StatusCounts = Record<SyncTaskStatus['text'], number>;

/** The queue of local changes that the server has not heard of yet. */
export class SyncQueueService {
  /** Answers the id of the row that holds the change; -1 when it could not be queued. */
  addTask(data: ChangeData, operation: SyncOperation, recordId: number, tableName: string, options?: QueueOptions): Promise<number> {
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

  /** The order has reached the server by another road. */
  removeTaskByOrderNo(orderNo: string, executor: Executor = database()): Promise<number> {
    return tolerant(0, () => executor.delete('sync_queue', "table_name = 'orders' AND operation = 'INSERT' AND instr(data, ?) > 0", [`"order_no":${JSON.stringify(orderNo)}`]));
  }

  /** Gives up what waits or failed, of which the server has not heard or has refused it. */
  clearAllTasks(): Promise<number> {
    const { pending, failed } = syncTaskStatus;
    return tolerant(0, () => database().delete('sync_queue', 'status IN (?, ?)', [pending.value, failed.value]));
  }
}

async function tolerant<T>(fallback: T, work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    debugLog(`⚠️ [同步队列] ${String(error)}`);
    return fallback;
  }
}
