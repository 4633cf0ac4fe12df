import { database } from '../../database/database-helper';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { later } from '../shell/later';
import { NetworkManager } from '../sync/network-manager';
import { OfflineSyncService } from '../sync/offline-sync-service';
import type { Session } from './session';

/** Makes the till exchange its data with the server; answers whether it does. The login stands all the same. */
export async function startDataLayer({ offline }: Session): Promise<boolean> {
  try {
    if (!(await shared(OfflineSyncService).initialize(database().currentMerchantIdInt))) return false;
    const checked = shared(NetworkManager).initialize();
    // A login without the server need not wait for the server a second time.
    if (!offline) await checked;
    const { SyncManager } = await later.sync();
    await shared(SyncManager).initialize();
    return true;
  } catch (error) {
    debugLog(`❌ 登录后初始化失败: ${String(error)}`);
    return false;
  }
}
