import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { type DataSyncType, dataSyncTypes, downloadedTypes, type SyncProgress, typeName } from './data-sync-type';
import { readPages } from './download/page-reader';
import { saveRuleFor } from './download/rules';
import { knownRecords, saveRecords } from './download/save-run';
import { NetworkManager } from './network-manager';
import { RunEndedError, type SyncRun } from './sync-run';
import { pendingChanges, uploadChanges } from './upload/upload-run';

export type ProgressListener = (progress: SyncProgress) => void;

export interface DownloadOutcome {
  saved: DataSyncType[];
  failed: DataSyncType[];
}

/** Money that moved at the till has to be known to the server before its figures come down. */
const moneyTables = ['balance_details', 'member_recharge_records', 'members'];

/** Brings the queue to the server and the server's data to the till, within a run that somebody else guards. */
export class DataSyncService {
  constructor(private readonly onProgress: ProgressListener = () => undefined) {}

  /** Sends what waits, table by table. Answers how many rows were tried; what was refused stays in the queue. */
  async uploadAllData(run: SyncRun): Promise<number> {
    const rows = await pendingChanges(run);
    if (!rows.length) {
      this.onProgress({ type: 'all', typeName: '全部', current: 0, total: 0, isCompleted: true, hasError: false });
      return 0;
    }
    const tables = [...new Set(rows.map((row) => String(row.table_name)))].sort((one, other) => placeOf(one) - placeOf(other));
    for (const table of tables) {
      const type = dataSyncTypes[placeOf(table)];
      const waiting = rows.filter((row) => row.table_name === table);
      const report = (current: number): void => {
        if (type) this.onProgress({ type: type.name, typeName: typeName(type), current, total: waiting.length, isCompleted: current === waiting.length, hasError: false });
      };
      report(0);
      await uploadChanges(run, waiting, { onProgress: report, isReachable });
    }
    return rows.length;
  }

  /** A type that cannot be fetched or written keeps its local rows; the others are not held up by it. */
  async downloadAllData(run: SyncRun): Promise<DownloadOutcome> {
    await this.uploadMoney(run);
    const outcome: DownloadOutcome = { saved: [], failed: [] };
    const known = new Map<DataSyncType, ReadonlySet<number>>();
    for (const type of downloadedTypes) known.set(type, await knownRecords(run, type, saveRuleFor(type.name)));

    const downloads = downloadedTypes.map((type) => ({ type, data: readPages(run, type, this.onProgress) }));
    for (const { data } of downloads) data.catch(() => undefined);
    for (const { type, data } of downloads) {
      try {
        const downloaded = await data;
        run.check();
        await saveRecords(run, type, saveRuleFor(type.name), downloaded, known.get(type)!);
        await this.remember(run, type);
        outcome.saved.push(type);
        this.finish(type, downloaded.rows.length, false);
      } catch (error) {
        if (error instanceof RunEndedError || !run.isLive) throw error;
        debugLog(`❌ [同步] ${typeName(type)} 下载失败，保留本地数据: ${String(error)}`);
        outcome.failed.push(type);
        this.finish(type, 0, true);
      }
    }
    return outcome;
  }

  private async uploadMoney(run: SyncRun): Promise<void> {
    const rows = await pendingChanges(run);
    const money = moneyTables.flatMap((table) => rows.filter((row) => row.table_name === table));
    await uploadChanges(run, money, { isReachable });
  }

  private async remember(run: SyncRun, { tableName }: DataSyncType): Promise<void> {
    const now = Math.floor(Date.now() / 1000);
    await run.connection.execute(
      `INSERT INTO sync_metadata (table_name, last_sync_time, sync_type, created_at, updated_at) VALUES (?, ?, 'full', ?, ?)
       ON CONFLICT(table_name) DO UPDATE SET last_sync_time = excluded.last_sync_time, sync_type = 'incremental', updated_at = excluded.updated_at`,
      [tableName, now, now, now],
    );
  }

  private finish(type: DataSyncType, rows: number, hasError: boolean): void {
    this.onProgress({ type: type.name, typeName: typeName(type), current: rows, total: rows, isCompleted: true, hasError });
  }
}

/** Products and members go before the orders that name them; a table that the list lacks comes last. */
function placeOf(table: string): number {
  const place = dataSyncTypes.findIndex(({ tableName }) => tableName === table);
  return place < 0 ? dataSyncTypes.length : place;
}

const isReachable = (): Promise<boolean> => shared(NetworkManager).checkConnection();
