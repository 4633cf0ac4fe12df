import { filledText, integer, text } from '../../models/read-json';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { exchange, serverUrl } from '../../utils/http';
import { objectOf, parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { DeviceService } from '../device/device-service';
import { AuthService } from '../session/auth-service';

const script = '/backend/merchant-backend/api/loss_prevention.php';

const stationKey = 'loss_prevention_device_seq';
const aliasKey = 'loss_prevention_device_alias';
/** Which number was given for which merchant: it tells apart the tills of that one only. */
const givenKey = 'loss_prevention_device_seq_given';
const gift = (merchantId: string | null, station: number | null): string => `${merchantId} ${station}`;

/** Asks the merchant back-end for what the stations of a shop share. */
export class LossPreventionSyncService {
  /** After a login with the server. A number that staff have entered stays. */
  async ensureStation(): Promise<void> {
    const { preferences } = platform;
    const station = preferences.getInt(stationKey);
    const given = preferences.getString(givenKey);
    const isForeign = given?.endsWith(` ${station}`) && given !== gift(shared(AuthService).currentMerchantIdStr, station);
    if (!station || isForeign) await this.registerDevice();
  }

  /** Has this till given its station number, by which the numbers of its payments differ from those of all others. */
  async registerDevice(): Promise<boolean> {
    try {
      const merchantId = shared(AuthService).currentMerchantIdStr ?? '';
      const device_code = await shared(DeviceService).getDeviceCode();
      const patience = 10_000;
      const answer = await exchange('POST', serverUrl(script), { query: { action: 'register_device' }, headers: { 'X-Merchant-ID': merchantId }, body: { device_code }, timeouts: { connect: patience, send: patience, receive: patience } });
      const { success, message, data } = objectOf(parseJson(answer.text)) ?? {};
      const { device_seq, device_alias } = objectOf(data) ?? {};
      const station = integer(device_seq);
      if (success !== true || station === null) throw new Error(text(message) || `HTTP ${answer.status}`);
      const alias = filledText(device_alias);
      await platform.preferences.set({
        [stationKey]: { type: 'int', value: station },
        [givenKey]: { type: 'string', value: gift(merchantId, station) },
        ...(alias !== null && { [aliasKey]: { type: 'string', value: alias } }),
      });
      debugLog(`[防损] 称台号已分配: ${station} (${alias ?? '无别名'})`);
      return true;
    } catch (error) {
      debugLog(`⚠️ [防损] 称台号分配失败: ${errorText(error)}`);
      return false;
    }
  }
}
