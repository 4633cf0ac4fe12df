import { errorText } from '../../utils/error-text';
import type { JsonObject } from '../../utils/json';
import { shared } from '../../utils/registry';
import { WebSocketService } from '../push/web-socket-service';
import { later } from '../shell/later';
import type { DataSyncType, ProgressListener } from './data-sync-type';
import { type DownloadOptions, downloadTypes } from './download/download-run';
import { askServer } from './server-line';
import { SyncRun } from './sync-run';
import { shiftRecord } from './upload/orders';
import { uploadMoney, uploadQueue } from './upload/upload-queue';

/** The types of which something did not get through. */
export interface SyncOutcome {
  failed: DataSyncType[];
}

/** Brings the queue to the server and the server's data to the till, within a run that somebody else guards. */
export class DataSyncService {
  constructor(private readonly onProgress: ProgressListener = () => undefined) {}

  async uploadAllData(run: SyncRun): Promise<SyncOutcome> {
    return { failed: await uploadQueue(run, this.onProgress) };
  }

  async downloadAllData(run: SyncRun, options?: DownloadOptions): Promise<SyncOutcome> {
    await uploadMoney(run);
    const failed = await downloadTypes(run, this.onProgress, options);
    shared(WebSocketService).notifyListeners();
    void later.push().then(({ followDownload }) => followDownload());
    return { failed };
  }

  /** Sends a shift as soon as it is handed over. Where that fails, it takes the way through the queue. */
  async uploadShiftRecord(record: JsonObject): Promise<{ success: boolean; message: string }> {
    const run = record.merchant_id ? SyncRun.forCurrentMerchant() : null;
    if (!run) return { success: false, message: '缺少商户ID' };
    try {
      await run.begin();
      const { verdict, message } = await askServer(run, { path: '/backend/merchant-backend/api/orders.php?action=add_shift_record', body: shiftRecord(record) });
      if (verdict === 'accepted') return { success: true, message: '上传成功' };
      return /已存在|duplicate/.test(message) ? { success: true, message: '记录已存在' } : { success: false, message: message || '上传失败' };
    } catch (error) {
      return { success: false, message: errorText(error) };
    }
  }
}
