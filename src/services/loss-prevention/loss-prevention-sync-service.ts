import { filledText, integer } from '../../models/read-json';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { objectOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { DeviceService } from '../device/device-service';
import { AuthService } from '../session/auth-service';
import { askServer } from '../sync/server-line';
import { SyncRun } from '../sync/sync-run';
import { LossPreventionService } from './loss-prevention-service';

const script = '/backend/merchant-backend/api/loss_prevention.php';

/** The number that the server gave this till, and the merchant for whom: it tells apart the tills of that one only. */
const givenKey = 'loss_prevention_device_seq_given';

/** Asks the merchant back-end for what the stations of a shop share. */
export class LossPreventionSyncService {
  /** By which the numbers of this till's sales differ from those of all others; null until the server has given one. */
  get givenStation(): number | null {
    const [merchantId, station] = (platform.preferences.getString(givenKey) ?? '').split(' ');
    return merchantId === (shared(AuthService).currentMerchantIdStr ?? '') ? Number(station) || null : null;
  }

  /** After a login with the server. */
  async ensureStation(): Promise<void> {
    if (!this.givenStation) await this.registerDevice();
  }

  /** Has this till given its station number. Its labels bear the same, unless staff have entered another. */
  async registerDevice(): Promise<boolean> {
    const run = SyncRun.forCurrentMerchant();
    if (!run) return false;
    try {
      await run.begin();
      const device_code = await shared(DeviceService).getDeviceCode();
      const patience = 10_000;
      const { verdict, status, body, message } = await askServer(run, { path: `${script}?action=register_device`, body: { device_code }, timeouts: { connect: patience, send: patience, receive: patience }, keepsLogin: true });
      const { device_seq, device_alias } = objectOf(body.data) ?? {};
      const station = integer(device_seq);
      if (verdict !== 'accepted' || station === null || station < 1 || station > 99) throw new Error(message || `HTTP ${status}`);
      run.check();
      const labels = shared(LossPreventionService);
      const isEntered = labels.deviceSeq !== null && !platform.preferences.getString(givenKey)?.endsWith(` ${labels.deviceSeq}`);
      await platform.preferences.setString(givenKey, `${run.merchantText} ${station}`);
      if (!isEntered) await labels.saveDeviceSeq(station, filledText(device_alias) ?? undefined);
      return true;
    } catch (error) {
      debugLog(`⚠️ [防损] 称台号分配失败: ${errorText(error)}`);
      return false;
    }
  }
}
