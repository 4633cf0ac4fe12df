import { DatabaseConnection } from '../../database/connection';
import { database } from '../../database/database-helper';
import { syncTaskStatus } from '../../models/sync-task';
import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { SettingsService } from '../shell/settings-service';
import { AuthService } from './auth-service';
import { isDeviceSetting } from './device-settings';
import { forgetTokens } from './login/login-tokens';
import { forgetLogin } from './login/remembered-login';

export interface UnsentData {
  merchantId: string;
  /** Changes and orders that the server has not got; null where the file cannot be read. */
  count: number | null;
}

const learnedFeatures = 'ai_features.db';
const deviceFiles = [learnedFeatures, 'data/receipt_templates.json', 'data/label_templates.json'].map((path) => `${folders.documents}/${path}`);

/** The merchants for whom something lies on this till alone: cleared, it would be lost. */
export async function findUnsentData(): Promise<UnsentData[]> {
  const unsent: UnsentData[] = [];
  for (const { file } of await platform.sqlite.list()) {
    const merchantId = /^merchant_(.+)\.db$/.exec(file)?.[1];
    if (!merchantId) continue;
    const count = await countUnsent(file).catch((error: unknown) => {
      debugLog(`❌ 无法统计未上传的数据: ${file}: ${String(error)}`);
      return null;
    });
    if (count !== 0) unsent.push({ merchantId, count });
  }
  return unsent;
}

async function countUnsent(file: string): Promise<number> {
  const connection = await DatabaseConnection.open(file);
  try {
    const tables = await connection.query("SELECT name FROM sqlite_master WHERE name IN ('sync_queue', 'orders')");
    if (tables.length < 2) return 0;
    // An order that waits in the queue counts once.
    const [row] = await connection.query<{ count: number }>(
      `SELECT (SELECT COUNT(*) FROM sync_queue WHERE status IS NOT ${syncTaskStatus.completed.value})
         + (SELECT COUNT(*) FROM orders WHERE sync_status IS NOT 1 AND order_no NOT IN (
             SELECT COALESCE(json_extract(data, '$.order_no'), '') FROM sync_queue WHERE table_name = 'orders' AND json_valid(data))) AS count`,
    );
    return row!.count;
  } finally {
    await connection.close();
  }
}

/** Makes room for a new file of the same merchant, and answers where the damaged one is kept. */
export async function setAsideDamagedFile(file: string): Promise<string> {
  let name = '';
  await database().close(async () => void (name = await platform.sqlite.setAside(file)));
  debugLog(`⚠️ 已损坏的数据文件 ${file} 保留为 ${name}`);
  return name;
}

/** Forgets who worked here and everything that the server can send again; with `keepSettings` off, the device's own set-up too. */
export async function clearLocalData({ keepSettings }: { keepSettings: boolean }): Promise<void> {
  await tolerant(() => shared(AuthService).logout());
  await tolerant(() => clearPreferences(keepSettings));
  database().setMerchantId(null);
  await database().close(() => removeDatabases(keepSettings));
  if (!keepSettings) for (const path of deviceFiles) await platform.files.remove(path);
  await shared(SettingsService).initialize();
}

async function clearPreferences(keepSettings: boolean): Promise<void> {
  await forgetLogin();
  const keys = platform.preferences.keys();
  await platform.preferences.remove(...keys.filter((key) => !(keepSettings && isDeviceSetting(key))));
}

async function removeDatabases(keepSettings: boolean): Promise<void> {
  for (const { file } of await platform.sqlite.list()) {
    if (keepSettings && file === learnedFeatures) continue;
    await forgetTokens({ file });
    await platform.sqlite.remove(file);
    console.log(`🗑️ 已删除数据文件: ${file}`);
  }
}

/** What cannot be cleared does not keep the rest. */
async function tolerant(work: () => Promise<void>): Promise<void> {
  await work().catch((error: unknown) => debugLog(`⚠️ 清除缓存时出错: ${String(error)}`));
}
