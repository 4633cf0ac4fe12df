import type { DatabaseConnection } from '../../database/connection';
import { database } from '../../database/database-helper';
import { debugLog } from '../../utils/debug-logger';

/** The sync's door to the database of the merchant who has logged in. */
export class OfflineSyncService {
  /** Answers whether the database can be used. */
  async initialize(merchantId?: number | null): Promise<boolean> {
    try {
      await database().database();
      console.log(`✅ 同步服务已初始化: 商户 ${merchantId ?? '-'}`);
      return true;
    } catch (error) {
      debugLog(`❌ 同步服务初始化失败: ${String(error)}`);
      return false;
    }
  }

  syncDatabase(): Promise<DatabaseConnection> {
    return database().database();
  }
}
