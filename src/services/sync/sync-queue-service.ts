import { database } from '../../database/database-helper';

/** The queue of local changes that the server has not heard of yet. */
export class SyncQueueService {
  async getPendingCount(): Promise<number> {
    try {
      const [row] = await database().query<{ count: number }>('SELECT COUNT(*) AS count FROM sync_queue WHERE status = 0');
      return row?.count ?? 0;
    } catch (error) {
      console.log(`❌ ${String(error)}`);
      return 0;
    }
  }
}
