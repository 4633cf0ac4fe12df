import { makeAutoObservable, reaction } from 'mobx';
import { database } from '../../database/database-helper';
import { syncTaskStatus } from '../../models/sync-task';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { OrderService } from '../orders/order-service';
import { DataSyncService, type DownloadOutcome } from './data-sync-service';
import { NetworkManager } from './network-manager';
import { RunEndedError, SyncRun } from './sync-run';
import { SyncQueueService } from './sync-queue-service';

/** `success`, `partialSuccess` and `error` are shown for a moment; then the manager is idle again. */
export type SyncState = 'idle' | 'syncing' | 'success' | 'error' | 'partialSuccess';

export const syncStateLabels: Readonly<Record<SyncState, string>> = {
  idle: '空闲',
  syncing: '同步中',
  success: '同步成功',
  error: '同步失败',
  partialSuccess: '部分成功',
};

export type SyncOperationName = '' | 'full' | 'upload' | 'download' | 'orders';

export interface SyncManagerProgress {
  total: number;
  current: number;
  message?: string;
}

/** Why a run did not begin. */
export type SyncRefusal = 'busy' | 'offline' | 'no-merchant';

const uploadEvery = 300_000;
const reconcileEvery = 180_000;
/** A burst of changes leads to one upload. */
const newTaskDelay = 500;
const outcomeShownFor = 500;
const watchdogAfter = 180_000;

const temporaryErrors = ['timeout', 'connection', 'socket', 'network', '503', '502', '504', '服务器繁忙', '请稍后重试'];

export const isTemporary = (error: unknown): boolean => temporaryErrors.some((word) => String(error).toLowerCase().includes(word));

/**
 * Decides when the till talks to the server about its data, and sees to it that only one such conversation
 * runs at a time. A run that is to stop is told so, and gives the place free itself.
 */
export class SyncManager {
  state: SyncState = 'idle';
  currentOperation: SyncOperationName = '';
  progress: SyncManagerProgress = { total: 0, current: 0 };
  pendingCount = 0;
  failedCount = 0;
  private run: SyncRun | null = null;
  private ended: Promise<unknown> = Promise.resolve();
  private uploadWanted = false;
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();
  private stopListening: (() => void) | null = null;

  constructor() {
    makeAutoObservable<this, 'run' | 'ended' | 'uploadWanted' | 'timers' | 'stopListening'>(
      this,
      { run: false, ended: false, uploadWanted: false, timers: false, stopListening: false },
      { deep: false, autoBind: true },
    );
  }

  get isBusy(): boolean {
    return this.state === 'syncing';
  }

  /** May run again at each login. Rows that were left half sent, or failed, are taken up anew. */
  async initialize(): Promise<void> {
    database().setSyncNotifier(this.onNewTask);
    this.stopListening ??= reaction(() => shared(NetworkManager).status === 'online', this.onNetworkChanged);
    await this.reviveFailedRows();
    await this.updateCounts();
    if (this.isOnline) this.startAutoSync();
    if (this.isOnline && this.pendingCount > 0) this.onNewTask();
  }

  async syncUpload(): Promise<boolean> {
    this.uploadWanted = false;
    const refusal = await this.exclusive('upload', (run) => this.upload(run)).then(refusalOf, this.onRunFailed);
    if (refusal === 'busy') this.uploadWanted = true;
    return refusal === null;
  }

  /** Everything in both directions: the queue, orders that never arrived, then the server's data. */
  async syncAll(): Promise<boolean> {
    const refusal = await this.exclusive('full', (run) => this.exchange(run)).then(refusalOf, (error: unknown) => {
      if (isTemporary(error)) this.after('retry', 5000, () => this.isOnline && !this.isBusy && void this.syncAll());
      return this.onRunFailed(error);
    });
    return refusal === null;
  }

  /** The server has announced that its data changed. */
  async syncDownload(): Promise<boolean> {
    this.after('watchdog', watchdogAfter, () => this.isBusy && debugLog('⚠️ [同步] 下载超过3分钟仍未结束'));
    const refusal = await this.exclusive('download', (run) => this.exchange(run)).then(refusalOf, this.onRunFailed);
    this.cancelTimer('watchdog');
    return refusal === null;
  }

  async resetFailedTasks(): Promise<void> {
    await this.reviveFailedRows();
    await this.updateCounts();
    await this.syncAll();
  }

  /**
   * The one place of a run: `work` begins when nothing else talks to the server about this till's data. Answers
   * why it did not begin; with `wait` it stands in line that long. An error of `work` is the caller's.
   */
  async exclusive<T>(operation: SyncOperationName, work: (run: SyncRun) => Promise<T>, { wait = 0 } = {}): Promise<{ result: T } | { refusal: SyncRefusal }> {
    if (this.run && !(await this.freeWithin(wait))) return { refusal: 'busy' };
    const merchantId = database().currentMerchantIdInt;
    if (merchantId === null) return { refusal: 'no-merchant' };
    if (!this.isOnline) return { refusal: 'offline' };
    const run = (this.run = new SyncRun(merchantId));
    let free!: () => void;
    this.ended = new Promise<void>((resolve) => (free = resolve));
    this.state = 'syncing';
    this.currentOperation = operation;
    let outcome: SyncState = 'idle';
    try {
      await run.begin();
      const result = await work(run);
      run.check();
      await this.updateCounts();
      outcome = this.failedCount > 0 || isPartial(result) ? 'partialSuccess' : 'success';
      return { result };
    } catch (error) {
      outcome = error instanceof RunEndedError ? 'idle' : 'error';
      throw error;
    } finally {
      this.run = null;
      this.show(outcome);
      free();
      if (this.uploadWanted && this.isOnline) this.after('upload', 100, () => void this.syncUpload());
    }
  }

  /** Stops the run that holds the place. It ends at its next step and gives the place free. */
  forceResetToIdle(): void {
    this.run?.cancel();
    if (!this.run) this.state = 'idle';
  }

  /** The sync dialog has done an upload and a download of its own. */
  notifySyncComplete(): void {
    if (!this.isBusy) this.show('success');
  }

  startAutoSync(): void {
    this.every('upload timer', uploadEvery, () => void this.uploadAgain());
    this.every('reconcile timer', reconcileEvery, () => void this.reconcileOrders());
  }

  stopAutoSync(): void {
    this.cancelTimer('upload timer');
    this.cancelTimer('reconcile timer');
  }

  dispose(): void {
    this.stopListening?.();
    this.stopListening = null;
    this.run?.cancel();
    for (const name of this.timers.keys()) this.cancelTimer(name);
  }

  private get isOnline(): boolean {
    return shared(NetworkManager).status === 'online';
  }

  private upload(run: SyncRun): Promise<number> {
    const service = new DataSyncService(({ current, total }) => (this.progress = { current, total, message: '批量上传中' }));
    return service.uploadAllData(run);
  }

  private async exchange(run: SyncRun): Promise<DownloadOutcome> {
    await this.upload(run);
    await this.sendMissingOrders(run);
    return new DataSyncService().downloadAllData(run);
  }

  /** Orders that were sold but whose way to the server got lost, whatever their day. */
  private async sendMissingOrders(run: SyncRun): Promise<void> {
    const { total, success, duplicate, failed } = await new OrderService().reuploadOrdersByDateRange(run, { start: new Date(0), end: new Date(), onlyUnsynced: true });
    if (total) console.log(`[同步] 补传订单 ${total}: 成功 ${success}, 已存在 ${duplicate}, 失败 ${failed}`);
  }

  private async reconcileOrders(): Promise<void> {
    if (this.isBusy) return;
    await this.exclusive('orders', (run) => this.sendMissingOrders(run)).catch(this.onRunFailed);
  }

  private async uploadAgain(): Promise<void> {
    if (this.isBusy) return;
    await this.reviveFailedRows();
    await this.updateCounts();
    if (this.pendingCount > 0) await this.syncUpload();
  }

  private onNewTask(): void {
    this.after('new task', newTaskDelay, () => {
      void this.updateCounts();
      if (this.isBusy) this.uploadWanted = true;
      else if (this.isOnline) void this.syncUpload();
    });
  }

  private onNetworkChanged(online: boolean): void {
    if (!online) return this.stopAutoSync();
    this.startAutoSync();
    this.after('catch up', 1000, () => void this.catchUp());
  }

  private async catchUp(): Promise<void> {
    await this.updateCounts();
    if (this.isOnline && this.pendingCount > 0) await this.syncAll();
  }

  private onRunFailed(error: unknown): 'failed' {
    if (!(error instanceof RunEndedError)) debugLog(`⚠️ [同步] ${String(error)}`);
    return 'failed';
  }

  private async reviveFailedRows(): Promise<void> {
    const { pending, failed } = syncTaskStatus;
    await database()
      .execute(
        `UPDATE sync_queue SET status = ?, sync_status = ?, retry_count = 0, error_message = NULL WHERE status IN (1, ${failed.value}) OR sync_status = ?`,
        [pending.value, pending.text, failed.text],
      )
      .catch((error: unknown) => debugLog(`⚠️ [同步] 重置失败任务出错: ${String(error)}`));
  }

  private async updateCounts(): Promise<void> {
    const { pending, failed } = await shared(SyncQueueService).getStatusCounts();
    this.pendingCount = pending;
    this.failedCount = failed;
  }

  /** Shows how a run ended, for a moment. */
  private show(outcome: SyncState): void {
    this.state = outcome;
    if (outcome !== 'idle') this.after('outcome', outcome === 'error' ? 3000 : outcomeShownFor, () => this.state === outcome && (this.state = 'idle'));
  }

  private async freeWithin(milliseconds: number): Promise<boolean> {
    const deadline = Date.now() + milliseconds;
    while (this.run) {
      const left = deadline - Date.now();
      if (left <= 0) return false;
      await Promise.race([this.ended, new Promise((resolve) => setTimeout(resolve, left))]);
    }
    return true;
  }

  private after(name: string, delay: number, work: () => unknown): void {
    this.cancelTimer(name);
    this.timers.set(name, setTimeout(() => (this.timers.delete(name), work()), delay));
  }

  private every(name: string, period: number, work: () => void): void {
    this.cancelTimer(name);
    this.timers.set(name, setInterval(work, period));
  }

  private cancelTimer(name: string): void {
    clearTimeout(this.timers.get(name));
    this.timers.delete(name);
  }
}

const refusalOf = (answer: { result: unknown } | { refusal: SyncRefusal }): SyncRefusal | null => ('refusal' in answer ? answer.refusal : null);

const isPartial = (result: unknown): boolean => !!(result as DownloadOutcome | undefined)?.failed?.length;
