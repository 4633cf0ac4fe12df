import { DatabaseError } from '../../../database/database-error';
import { database, lastMerchantKey } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import { platform } from '../../../platform';
import { debugLog } from '../../../utils/debug-logger';
import { shared } from '../../../utils/registry';
import { isDismissed, loadPermissions } from './employee-record';
import { LoginRefused, ownerId, type Session } from '../session';
import { SessionSteps } from '../session-steps';
import { StorageService } from '../storage-service';

const day = 86_400_000;
const ownerTrustedFor = 7;

export async function loginOfflineWithPhone(phone: string, password: string): Promise<Session> {
  await enterLastMerchant();
  const storage = shared(StorageService);
  const user = await storage.verifyCredentials(phone, password);
  if (user?.user_type !== 'phone') throw new LoginRefused(S('login.offline_phone_wrong'));
  const age = Math.floor((Date.now() - Date.parse(user.last_sync_time ?? '')) / day);
  if (age > ownerTrustedFor) throw new LoginRefused(S('login.offline_too_old'));
  await storage.saveOfflineLogin(phone, 'phone');
  const { merchant_id: merchantId, merchant_name: userName, token } = user;
  return { offline: true, userId: ownerId, userType: 'phone', merchantId, userName, token, permissions: null, employeeNo: null };
}

export async function loginOfflineWithEmployee(merchantId: string, employeeNo: string, password: string): Promise<Session> {
  await enterMerchant(merchantId);
  const storage = shared(StorageService);
  const loginAccount = `${merchantId}-${employeeNo}`;
  const user = await storage.verifyCredentials(loginAccount, password);
  if (!user) throw new LoginRefused(S('login.offline_employee_wrong'));
  if (await isDismissed(employeeNo)) throw new LoginRefused(S('login.dismissed'));
  await storage.saveOfflineLogin(loginAccount, 'employee');
  const { user_id: userId, merchant_name: userName, token } = user;
  return { offline: true, userId, userType: 'employee', merchantId, userName, token, permissions: await loadPermissions(merchantId, employeeNo), employeeNo };
}

export async function enterLastMerchant(): Promise<void> {
  if (!platform.preferences.has(lastMerchantKey)) throw new LoginRefused(S('login.online_first'));
  await enter(() => database().openLastMerchant());
}

export async function enterMerchant(merchantId: string): Promise<void> {
  await shared(SessionSteps).endUnlessFor(merchantId);
  await enter(() => database().returnToMerchant(merchantId));
}

async function enter(switchDatabase: () => Promise<void>): Promise<void> {
  try {
    await switchDatabase();
  } catch (error) {
    debugLog(`⚠️ [离线登录] ${String(error)}`);
    if (error instanceof DatabaseError && !['missing', 'bad_merchant'].includes(error.trouble)) throw error;
    throw new LoginRefused(S('login.no_local_data'));
  }
}
