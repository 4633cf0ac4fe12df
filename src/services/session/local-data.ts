import { forgetDamage, isKnownDamaged } from '../../database/damaged-files';
import { database } from '../../database/database-helper';
import { countOnlyHere } from '../../database/only-here';
import { replaceDamaged } from '../../database/salvage';
import { TableWatch } from '../../database/table-watch';
import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { AuthService } from './auth-service';
import { isDeviceSetting } from './device-settings';
import { forgetTokens } from './login/login-tokens';
import { forgetLogin } from './login/remembered-login';

/** What lies on this till alone: cleared, it would be lost. */
export interface OpenBusiness {
  merchantId: string;
  /** Payments under way, refunds half done, held sales, what the server has not got; null where the file cannot be read. */
  counts: Readonly<Record<string, number>> | null;
}

const learnedFeatures = 'ai_features.db';
const deviceFiles = [learnedFeatures, 'data/receipt_templates.json', 'data/label_templates.json'].map((path) => `${folders.documents}/${path}`);

const memberPictures = `${folders.documents}/faces`;

/** Of every merchant who has worked on this till. */
export async function findOpenBusiness(): Promise<OpenBusiness[]> {
  const open: OpenBusiness[] = [];
  for (const { file } of await platform.sqlite.list()) {
    const merchantId = /^merchant_(.+)\.db$/.exec(file)?.[1];
    if (!merchantId) continue;
    const counts = await countOnlyHere(file).catch((error: unknown) => {
      debugLog(`❌ 无法统计本机独有的数据: ${file}: ${String(error)}`);
      return null;
    });
    if (!counts || Object.keys(counts).length) open.push({ merchantId, counts });
  }
  return open;
}

/** The open file, where somebody has met damage in it that nobody has mended since. */
export async function findDamagedFile(): Promise<string | null> {
  const { file } = await database().database();
  if (!isKnownDamaged(file)) return null;
  const [found] = await database().query<{ integrity_check: string }>('PRAGMA integrity_check(1)').catch(() => []);
  if (found?.integrity_check !== 'ok') return file;
  await forgetDamage(file);
  return null;
}

/** Has a new file of the same merchant take its place, with what can still be read of it; answers where the damaged one is kept. */
export async function setAsideDamagedFile(file: string): Promise<string> {
  let name = '';
  await database().close(async () => void (name = await replaceDamaged(file)));
  shared(TableWatch).tellAll();
  debugLog(`⚠️ 已损坏的数据文件 ${file} 保留为 ${name}`);
  return name;
}

/**
 * Forgets who worked here and everything that the server can send again; with `keepSettings` off, the device's own set-up
 * too. Answers what lies here alone, where that keeps the till from being cleared. The page must be loaded anew afterwards:
 * what it still holds would be written back.
 */
export async function clearLocalData({ keepSettings }: { keepSettings: boolean }): Promise<readonly OpenBusiness[]> {
  await tolerant(() => shared(AuthService).logout());
  // Until here the till has worked on, and has only now put down the sale that was open.
  const open = keepSettings ? await findOpenBusiness() : [];
  if (open.length) return open;
  await tolerant(() => clearPreferences(keepSettings));
  database().setMerchantId(null);
  await database().close(() => removeDatabases(keepSettings));
  await tolerant(() => platform.files.remove(memberPictures));
  if (!keepSettings) for (const path of deviceFiles) await platform.files.remove(path);
  return [];
}

async function clearPreferences(keepSettings: boolean): Promise<void> {
  await forgetLogin();
  const keys = platform.preferences.keys();
  await platform.preferences.remove(...keys.filter((key) => !(keepSettings && isDeviceSetting(key))));
}

async function removeDatabases(keepSettings: boolean): Promise<void> {
  for (const { file } of await platform.sqlite.list()) {
    if (keepSettings && /^ai_features(_.+)?\.db$/.test(file)) continue;
    await forgetTokens({ file });
    await platform.sqlite.remove(file);
    console.log(`🗑️ 已删除数据文件: ${file}`);
  }
}

/** What cannot be cleared does not keep the rest. */
async function tolerant(work: () => Promise<void>): Promise<void> {
  await work().catch((error: unknown) => debugLog(`⚠️ 清除缓存时出错: ${String(error)}`));
}
