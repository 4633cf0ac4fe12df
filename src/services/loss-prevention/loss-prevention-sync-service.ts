import { filledText, integer } from '../../models/read-json';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { type JsonObject, objectOf } from '../../utils/json';
import { localDateText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { DeviceService } from '../device/device-service';
import { AuthService } from '../session/auth-service';
import { askServer } from '../sync/server-line';
import { SyncRun } from '../sync/sync-run';
import { alertOf, markReported, readUnreported, summaryOf } from './loss-reports';
import { LossPreventionService } from './loss-prevention-service';

const script = '/backend/merchant-backend/api/loss_prevention.php';

/** The number that the server gave this till, and the merchant for whom: it tells apart the tills of that one only. */
const givenKey = 'loss_prevention_device_seq_given';

/** The last day of which the server has this shop's summary. */
const summaryKey = (): string => `loss_last_summary_date_${shared(AuthService).currentMerchantIdStr}`;

/** Asks the merchant back-end for what the stations of a shop share. */
export class LossPreventionSyncService {
  private isUploading = false;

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

  /** Each alarm that comes up reaches the server. */
  attach(): void {
    shared(LossPreventionService).onAnomaly = async () => {
      await this.uploadAlerts();
      await this.maybeUploadYesterdaySummary();
    };
  }

  detach(): void {
    shared(LossPreventionService).onAnomaly = null;
  }

  /** Answers how many the server has taken; the others are sent with the next. */
  async uploadAlerts(): Promise<number> {
    const run = SyncRun.forCurrentMerchant();
    if (this.isUploading || !run) return 0;
    this.isUploading = true;
    try {
      await run.begin();
      const rows = await readUnreported(run.connection);
      if (!rows.length) return 0;
      const own = { alias: shared(LossPreventionService).deviceAlias, code: await shared(DeviceService).getDeviceCode() };
      const data = await this.report(run, 'report_alerts', { alerts: rows.map((row) => alertOf(row, own)) }, 20_000);
      const failed = new Set((Array.isArray(data?.failed) ? data.failed : []).map(String));
      const taken = rows.filter(({ trace_no }) => !failed.has(trace_no));
      run.check();
      return await markReported(run.connection, taken);
    } catch (error) {
      debugLog(`⚠️ [防损] 异常上报失败: ${errorText(error)}`);
      return 0;
    } finally {
      this.isUploading = false;
    }
  }

  /** Whether the server knows how many labels were printed, paid for and missed on that day. */
  async uploadDailySummary(day: string): Promise<boolean> {
    const run = SyncRun.forCurrentMerchant();
    if (!run) return false;
    try {
      await run.begin();
      const summary = await summaryOf(run.connection, day);
      if (!summary.print_count) return true;
      await this.report(run, 'report_summary', { summaries: [{ stat_date: day, device_seq: shared(LossPreventionService).deviceSeq ?? 0, ...summary }] }, 15_000);
      return true;
    } catch (error) {
      debugLog(`⚠️ [防损] 日汇总上报失败: ${errorText(error)}`);
      return false;
    }
  }

  private async maybeUploadYesterdaySummary(): Promise<void> {
    const now = new Date();
    const yesterday = localDateText(new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1));
    const key = summaryKey();
    if (platform.preferences.getString(key) === yesterday || !(await this.uploadDailySummary(yesterday))) return;
    // Nobody waits for this: where it can't be stored, the server is told once more.
    await platform.preferences.setString(key, yesterday).catch((error: unknown) => debugLog(`⚠️ [防损] ${errorText(error)}`));
  }

  private async report(run: SyncRun, action: string, body: JsonObject, patience: number): Promise<JsonObject | null> {
    const { verdict, status, body: answer, message } = await askServer(run, { path: `${script}?action=${action}`, body, timeouts: { connect: patience, send: patience, receive: patience }, keepsLogin: true });
    if (verdict !== 'accepted') throw new Error(message || `HTTP ${status}`);
    return objectOf(answer.data);
  }
}
