import { makeAutoObservable, reaction } from 'mobx';
import { database, DatabaseHelper } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import { debugLog } from '../../utils/debug-logger';
import { pause } from '../../utils/pause';
import { findShared, shared } from '../../utils/registry';
import { OrderService } from '../orders/order-service';
import { StorageService } from '../session/storage-service';
import { DataSyncService, type SyncOutcome } from './data-sync-service';
import { dataSyncTypes, type SyncProgress } from './data-sync-type';
import { hasCompleteData } from './download/completeness';
import type { DownloadOptions } from './download/download-run';
import { NetworkManager } from './network-manager';
import { ServerAwayError } from './server-line';
import { RunEndedError, SyncRun } from './sync-run';
import { SyncQueueService } from './sync-queue-service';

/** `success`, `partialSuccess` and `error` are shown for a moment; then the manager is idle again. */
export type SyncState = 'idle' | 'syncing' | 'success' | 'error' | 'partialSuccess';

export type SyncOperationName = '' | 'full' | 'upload' | 'download' | 'orders';

export interface SyncManagerProgress {
  total: number;
  current: number;
  message?: string;
}

/** Why a run did not begin. */
export type SyncRefusal = 'busy' | 'offline' | 'no-merchant';

interface Waiting {
  /** How long a run that is in the way may stand still, in milliseconds; as long as it gets on it is waited for. */
  wait?: number;
  /** Called about once a second while that one gets on. */
  meanwhile?: (progress: SyncManagerProgress) => void;
}

const uploadEvery = 300_000;
const reconcileEvery = 180_000;
/** A burst of changes leads to one upload. */
const newTaskDelay = 500;
const catchUpDelay = 10_000;
/** What a run has left behind is tried again after this time, and then ever later, until that is left to the steady uploads. */
const firstPatience = 10_000;
const shownFor: Readonly<Record<'success' | 'partialSuccess' | 'error', number>> = { success: 500, partialSuccess: 500, error: 3000 };

const temporaryErrors = ['timeout', 'connection', 'socket', 'network', '503', '502', '504', '服务器繁忙', '请稍后重试'];

const isTemporary = (error: unknown): boolean => error instanceof ServerAwayError || temporaryErrors.some((word) => String(error).toLowerCase().includes(word));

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
  /** Whether every kind of data came down when it was last fetched. */
  isDataComplete = true;
  private run: SyncRun | null = null;
  private ended: Promise<void> = Promise.resolve();
  /** What was asked for while a run was under way, and follows it. */
  private readonly wanted = new Set<'upload' | 'download'>();
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();
  private patience = firstPatience;
  private stopListening: (() => void) | null = null;

  constructor() {
    makeAutoObservable<this, 'run' | 'ended' | 'wanted' | 'timers' | 'patience' | 'stopListening'>(
      this,
      { run: false, ended: false, wanted: false, timers: false, patience: false, stopListening: false },
      { deep: false, autoBind: true },
    );
  }

  get isBusy(): boolean {
    return this.state === 'syncing';
  }

  /** May run again at each login. Rows that failed are taken up anew. */
  async initialize(): Promise<void> {
    database().setSyncNotifier(this.onNewTask);
    this.stopListening ??= reaction(() => this.isOnline, this.onNetworkChanged);
    await this.reviveFailedRows();
    if (!this.isOnline) return;
    this.startAutoSync();
    if (this.pendingCount > 0) this.onNewTask();
    // Where the login does not fetch everything itself: after a restart, or when a locked till is opened.
    if (!this.isDataComplete) this.after('catch up', catchUpDelay, this.catchUp);
  }

  async syncUpload(waiting?: Waiting): Promise<boolean> {
    const begun = await this.attempt('upload', this.upload, undefined, waiting);
    if (begun === 'busy') this.wanted.add('upload');
    return begun === 'done';
  }

  /** The queue, and orders that never arrived; nothing is fetched. */
  async sendAll(waiting?: Waiting): Promise<boolean> {
    return (await this.attempt('upload', this.send, undefined, waiting)) === 'done';
  }

  /** Everything in both directions: the queue, orders that never arrived, then the server's data. */
  async syncAll(options?: DownloadOptions): Promise<boolean> {
    const work = (run: SyncRun): Promise<SyncOutcome> => this.exchange(run, options);
    const begun = await this.attempt('full', work, () => this.after('retry', 5000, () => this.isOnline && !this.isBusy && void this.syncAll(options)));
    // Somebody has asked for it; where the till only catches up, the run that is under way does the same.
    if (begun === 'busy' && !options?.onlyNews) this.wanted.add('download');
    return begun === 'done';
  }

  /** The server has announced that its data changed. */
  async syncDownload(waiting?: Waiting): Promise<boolean> {
    const begun = await this.attempt('download', (run) => this.exchange(run, { onlyNews: true }), undefined, waiting);
    if (begun === 'busy') this.wanted.add('download');
    return begun === 'done';
  }

  async resetFailedTasks(): Promise<void> {
    await this.reviveFailedRows();
    await this.syncAll();
  }

  /**
   * The one place of a run: `work` begins when nothing else talks to the server about this till's data. Answers
   * why it did not begin; with `wait` it stands in line. An error of `work` is the caller's.
   */
  async exclusive<T>(operation: SyncOperationName, work: (run: SyncRun) => Promise<T>, { wait = 0, meanwhile }: Waiting = {}): Promise<{ result: T } | { refusal: SyncRefusal }> {
    let movedAt = performance.now();
    // One that still waits for an answer about data that was closed since has nothing left to do.
    if (this.run?.isCutOff) this.run.cancel();
    while (this.run) {
      const left = movedAt + wait - performance.now();
      if (left <= 0) return { refusal: 'busy' };
      await Promise.race([this.ended, pause(Math.min(left, 1000))]);
      if (!this.run || this.run.lastAnswerAt <= movedAt) continue;
      movedAt = this.run.lastAnswerAt;
      meanwhile?.(this.progress);
    }
    const run = SyncRun.forCurrentMerchant();
    if (!run) return { refusal: 'no-merchant' };
    if (!this.isOnline) return { refusal: 'offline' };
    let free!: () => void;
    this.run = run;
    this.ended = new Promise((resolve) => (free = resolve));
    this.state = 'syncing';
    this.currentOperation = operation;
    this.progress = { total: 0, current: 0 };
    let outcome: SyncState = 'idle';
    try {
      await run.begin();
      const result = await work(run);
      run.check();
      await this.updateCounts();
      outcome = this.failedCount > 0 || (result as SyncOutcome | undefined)?.failed?.length ? 'partialSuccess' : 'success';
      return { result };
    } catch (error) {
      outcome = error instanceof RunEndedError ? 'idle' : 'error';
      void this.updateCounts();
      throw error;
    } finally {
      this.run = null;
      this.show(outcome);
      free();
      if (this.wanted.size) this.after('wanted', 100, this.followUp);
      // After its end the manager begins nothing; a login that has ended sends nothing, and the next one begins anew.
      const isLeft = this.stopListening && (outcome === 'error' || this.pendingCount > 0) && !shared(StorageService).needsLogin;
      if (isLeft && this.patience < uploadEvery) {
        this.after('left behind', this.patience, this.tryAgain);
        this.patience *= 2;
      }
    }
  }

  /** Stops the run that holds the place. It ends at its next step and gives the place free. */
  forceResetToIdle(): void {
    if (this.run) this.run.cancel();
    else this.state = 'idle';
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
    findShared(DatabaseHelper)?.setSyncNotifier(null);
    this.stopListening?.();
    this.stopListening = null;
    this.run?.cancel();
    this.wanted.clear();
    for (const name of this.timers.keys()) this.cancelTimer(name);
  }

  private get isOnline(): boolean {
    return shared(NetworkManager).isOnline;
  }

  private async attempt(operation: SyncOperationName, work: (run: SyncRun) => Promise<SyncOutcome>, onTemporaryError?: () => void, waiting?: Waiting): Promise<'done' | 'failed' | SyncRefusal> {
    try {
      const answer = await this.exclusive(operation, work, waiting);
      return 'refusal' in answer ? answer.refusal : 'done';
    } catch (error) {
      if (error instanceof RunEndedError) return 'failed';
      debugLog(`⚠️ [同步] ${String(error)}`);
      if (isTemporary(error)) onTemporaryError?.();
      return 'failed';
    }
  }

  private upload(run: SyncRun): Promise<SyncOutcome> {
    const types = new Map<string, SyncProgress>();
    const sum = (key: 'current' | 'total'): number => [...types.values()].reduce((all, entry) => all + entry[key], 0);
    const service = new DataSyncService((entry) => {
      types.set(entry.type, entry);
      this.progress = { current: sum('current'), total: sum('total'), message: S('sync.batch_upload') };
    });
    return service.uploadAllData(run);
  }

  private async send(run: SyncRun): Promise<SyncOutcome> {
    const { failed } = await this.upload(run);
    const orders = await this.sendMissingOrders(run);
    return { failed: [...failed, ...orders.failed] };
  }

  private async exchange(run: SyncRun, options?: DownloadOptions): Promise<SyncOutcome> {
    const { failed } = await this.send(run);
    this.progress = { total: 0, current: 0 };
    const outcome = await new DataSyncService().downloadAllData(run, options);
    return { failed: [...failed, ...outcome.failed] };
  }

  /** Orders that were sold but whose way to the server got lost, whatever their day. */
  private async sendMissingOrders(run: SyncRun): Promise<SyncOutcome> {
    const { total, success, duplicate, failed, error } = await shared(OrderService).reuploadOrdersByDateRange(run, { start: new Date(0), end: new Date(), onlyUnsynced: true });
    if (total) console.log(`[同步] 补传订单 ${total}: 成功 ${success}, 已存在 ${duplicate}, 失败 ${failed}`);
    return { failed: failed || error ? dataSyncTypes.filter(({ name }) => name === 'orders') : [] };
  }

  private async reconcileOrders(): Promise<void> {
    if (!this.isBusy && (await shared(OrderService).hasUnsyncedOrders().catch(() => false))) await this.attempt('orders', this.sendMissingOrders);
  }

  private async uploadAgain(): Promise<void> {
    if (this.isBusy) return;
    await this.reviveFailedRows();
    if (this.pendingCount > 0) await this.syncUpload();
  }

  /** What only waits for something that the server refuses would wait again. */
  private async tryAgain(): Promise<void> {
    if (await shared(SyncQueueService).canTryAgainSoon()) await this.followUp();
  }

  private async followUp(): Promise<void> {
    const wanted = new Set(this.wanted);
    this.wanted.clear();
    if (wanted.has('download')) return void (await this.syncDownload());
    await this.updateCounts();
    if (this.pendingCount > 0) await this.syncUpload();
  }

  private onNewTask(): void {
    this.patience = firstPatience;
    this.after('new task', newTaskDelay, async () => {
      await this.updateCounts();
      if (this.pendingCount > 0) await this.syncUpload();
    });
  }

  private onNetworkChanged(online: boolean): void {
    if (!online) return this.stopAutoSync();
    this.startAutoSync();
    this.after('catch up', 1000, this.catchUp);
  }

  private async catchUp(): Promise<void> {
    await this.updateCounts();
    if (this.pendingCount > 0 || !this.isDataComplete) await this.syncAll({ onlyNews: true });
  }

  private async reviveFailedRows(): Promise<void> {
    await shared(SyncQueueService).reviveFailedTasks();
    await this.updateCounts();
  }

  private async updateCounts(): Promise<void> {
    const queue = shared(SyncQueueService);
    const [{ pending, failed }, isDataComplete] = await Promise.all([queue.getStatusCounts(), hasCompleteData()]);
    Object.assign(this, { pendingCount: pending, failedCount: failed, isDataComplete });
  }

  /** Shows how a run ended, for a moment. */
  private show(outcome: SyncState): void {
    this.state = outcome;
    if (outcome in shownFor) this.after('outcome', shownFor[outcome as keyof typeof shownFor], () => this.state === outcome && (this.state = 'idle'));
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
