import { DatabaseError } from '../../database/database-error';
import { database, lastMerchantKey } from '../../database/database-helper';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { isServerReachable } from './online-login';
import { LoginRefused, type Session } from './session';

type Road = () => Promise<Session>;

/**
 * What the server refuses stays refused; where it gives no proper answer, the till's own data decides. A login
 * that fails leaves the till with the merchant it was with.
 */
export async function openSession(online: Road, offline: Road): Promise<Session> {
  const goBack = wayBack();
  try {
    return await onlineOrOffline(online, offline);
  } catch (error) {
    await goBack().catch((trouble: unknown) => debugLog(`❌ 无法回到登录前的商户: ${String(trouble)}`));
    throw error;
  }
}

async function onlineOrOffline(online: Road, offline: Road): Promise<Session> {
  try {
    if (await isServerReachable()) return await online();
  } catch (error) {
    // A login without the server would meet the same data file.
    if (error instanceof LoginRefused || error instanceof DatabaseError) throw error;
    debugLog(`⚠️ 在线登录未成功，改用离线登录: ${String(error)}`);
    return offline().catch((refusal: Error) => {
      refusal.cause ??= error;
      throw refusal;
    });
  }
  return offline();
}

function wayBack(): () => Promise<void> {
  const { currentMerchantIdStr: merchantId } = database();
  const lastMerchantId = platform.preferences.getString(lastMerchantKey);
  return async () => {
    if (database().currentMerchantIdStr === merchantId) return;
    if (merchantId) return database().switchToMerchant(merchantId);
    database().setMerchantId(null);
    await database().close();
    await (lastMerchantId ? platform.preferences.setString(lastMerchantKey, lastMerchantId) : platform.preferences.remove(lastMerchantKey));
  };
}
