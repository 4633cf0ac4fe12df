/*
 * Identifies this till to the back-end and keeps in touch with it through a single address, with
 * the action named in each request. `post` sends forms and `ask` sends queries; both add the
 * device code and throw on a status outside 200 to 299. Registration, update check and
 * announcements turn such errors into false or null, so their callers need no `catch`. A heartbeat
 * runs from `startHeartbeat` until it is stopped or replaced, and now and then leads to an update
 * check whose result goes to `updateListener`.
 */
import { platform } from '../../platform';
import type { HttpTimeouts } from '../../platform/http';
import { debugLog } from '../../utils/debug-logger';
import { exchange, serverUrl } from '../../utils/http';
import type { JsonObject } from '../../utils/json';
import { type Advertisement, advertisement, type UpdateInfo, updateInfo } from './device-answers';
import { DeviceCodeException, resolveDeviceCode } from './device-code';

const timeouts: Partial<HttpTimeouts> = { connect: 15_000, receive: 15_000 };
const heartbeatPeriod = 60_000;
/** A pushed update is looked for at every fifth heartbeat that was delivered. */
const updateCheckEvery = 5;

/**
 * The state of one run of heartbeats. The object also serves as its identity: a run is current
 * only while `this.heartbeat` is this very object.
 */
interface Heartbeat {
  merchantId: string;
  timer: ReturnType<typeof setInterval>;
  delivered: number;
  sending: boolean;
  /**
   * Set by the first failure and cleared by the next delivery, so that a long outage is logged
   * once.
   */
  failing: boolean;
}

/** Who this till is, and its small talk with the merchant back-end about itself. */
export class DeviceService {
  /** Told of an update that the back-end offers; without one, heartbeats look for none. */
  updateListener: ((update: UpdateInfo) => void) | null = null;
  /**
   * The promise is kept, not the text, so that callers arriving during the first reading share it.
   */
  private deviceCode: Promise<string> | null = null;
  private appVersion: string | null = null;
  private heartbeat: Heartbeat | null = null;

  dispose(): void {
    this.stopHeartbeat();
    this.updateListener = null;
  }

  /** Throws a `DeviceCodeException` when the machine has nothing to tell it by; the next call tries again. */
  getDeviceCode(): Promise<string> {
    this.deviceCode ??= resolveDeviceCode().catch((error: unknown) => {
      this.deviceCode = null;
      throw error;
    });
    return this.deviceCode;
  }

  async getDeviceCodeOrNull(): Promise<string | null> {
    try {
      return await this.getDeviceCode();
    } catch (error) {
      // Only the lack of a code becomes null; any other error is passed on.
      if (!(error instanceof DeviceCodeException)) throw error;
      debugLog(`⚠️ ${error}`);
      return null;
    }
  }

  async getAppVersion(): Promise<string> {
    if (this.appVersion) return this.appVersion;
    try {
      this.appVersion = (await platform.device.package()).version;
    } catch (error) {
      debugLog(`❌ 获取版本号失败: ${error}`);
      // Kept like a version that was read, so later calls answer the same without asking the
      // platform again.
      this.appVersion = '1.0.0';
    }
    return this.appVersion;
  }

  async getOsInfo(): Promise<string> {
    const { system, systemVersion } = await platform.device.information();
    return `${system.toLowerCase()} ${systemVersion}`;
  }

  async registerDevice(merchantId: string, merchantName?: string | null): Promise<boolean> {
    try {
      const answer = await this.post('register', { merchant_id: merchantId, merchant_name: merchantName ?? '', os_info: await this.getOsInfo() });
      const { success, message } = JSON.parse(answer) as JsonObject;
      if (success === true) {
        console.log('✅ 设备注册成功');
        return true;
      }
      debugLog(`❌ 设备注册失败: ${message}`);
    } catch (error) {
      debugLog(`❌ 设备注册异常: ${error}`);
    }
    return false;
  }

  startHeartbeat(merchantId: string): void {
    // Starting twice must not leave two timers running.
    this.stopHeartbeat();
    // The callback names a constant declared on the next line. That works because it first runs a
    // minute later, long after the assignment.
    const timer = setInterval(() => void this.sendHeartbeat(heartbeat), heartbeatPeriod);
    const heartbeat: Heartbeat = { merchantId, timer, delivered: 0, sending: false, failing: false };
    this.heartbeat = heartbeat;
    // The first heartbeat goes out at once instead of after a minute.
    void this.sendHeartbeat(heartbeat);
  }

  stopHeartbeat(): void {
    clearInterval(this.heartbeat?.timer);
    this.heartbeat = null;
  }

  /** Null when the back-end could not be asked, or did not answer as agreed. */
  async checkUpdate(merchantId?: string | null): Promise<UpdateInfo | null> {
    try {
      const version = await this.getAppVersion();
      const answer = await this.ask('check_update', { version, merchant_id: merchantId ?? '' });
      // The till's own version stands in when the answer names no current one. A field of the
      // wrong type throws in `updateInfo` and so ends as null.
      return answer['success'] === true ? updateInfo(answer, version) : null;
    } catch (error) {
      debugLog(`❌ 检测升级失败: ${error}`);
      return null;
    }
  }

  /** Null in the same cases. */
  async getAdvertisements(): Promise<Advertisement[] | null> {
    try {
      const { success, data } = await this.ask('get_ads', { merchant_id: 0 });
      // Missing data counts as an empty list, whereas one malformed entry makes the whole answer
      // null.
      return success === true ? ((data as JsonObject[] | null) ?? []).map(advertisement) : null;
    } catch (error) {
      debugLog(`❌ 获取广告失败: ${error}`);
      return null;
    }
  }

  private async sendHeartbeat(heartbeat: Heartbeat): Promise<void> {
    // A slow server must not be asked again before it has answered.
    if (heartbeat.sending) return;
    // Set before the first `await`, so that the next tick already finds it.
    heartbeat.sending = true;
    try {
      await this.post('heartbeat', { merchant_id: heartbeat.merchantId });
      heartbeat.failing = false;
      heartbeat.delivered += 1;
      // Deliveries 5, 10, 15 and so on lead to a check. It is awaited while `sending` is still
      // set, so no heartbeat goes out during it.
      if (heartbeat.delivered % updateCheckEvery === 0) await this.lookForUpdate(heartbeat);
    } catch (error) {
      if (!heartbeat.failing) debugLog(`❌ 心跳上报失败: ${error}`);
      heartbeat.failing = true;
    } finally {
      heartbeat.sending = false;
    }
  }

  private async lookForUpdate(heartbeat: Heartbeat): Promise<void> {
    if (!this.updateListener || heartbeat !== this.heartbeat) return;
    const update = await this.checkUpdate(heartbeat.merchantId);
    // Asked again because the run may have been stopped or replaced while the back-end was
    // answering; its update must then not be announced.
    if (!update?.hasUpdate || heartbeat !== this.heartbeat) return;
    console.log(`📦 检测到推送升级: ${update.latestVersion}`);
    this.updateListener?.(update);
  }

  private async post(action: string, fields: Record<string, string>): Promise<string> {
    // `fields` comes last, so an entry of the same name would replace a common one. In `ask` it is
    // the other way round for the device code, which no query can replace.
    const form = { action, device_code: await this.getDeviceCode(), app_version: await this.getAppVersion(), ...fields };
    const { status, text } = await exchange('POST', serverUrl('/api/device.php'), { multipart: Object.entries(form).map(([name, text]) => ({ name, text })), timeouts });
    return accepted(status, text);
  }

  private async ask(action: string, query: Record<string, string | number>): Promise<JsonObject> {
    const device_code = await this.getDeviceCode();
    const { status, text } = await exchange('GET', serverUrl('/api/device.php'), { query: { action, ...query, device_code }, timeouts });
    return JSON.parse(accepted(status, text)) as JsonObject;
  }
}

/**
 * Throwing here lets callers treat a refusal like a broken connection, in one `catch`.
 */
function accepted(status: number, text: string): string {
  if (status < 200 || status > 299) throw new Error(`HTTP ${status}`);
  return text;
}
