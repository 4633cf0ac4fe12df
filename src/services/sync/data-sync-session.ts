import { makeAutoObservable, observable } from 'mobx';
import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { sum } from '../../utils/sum';
import { DataSyncService, type SyncOutcome } from './data-sync-service';
import { dataSyncTypes, downloadedTypes, type SyncProgress } from './data-sync-type';
import type { SyncRun } from './sync-run';
import { SyncManager, type SyncManagerProgress, type SyncRefusal } from './sync-manager';
import { SyncQueueService } from './sync-queue-service';

export type SyncPhase = 'preparing' | 'uploading' | 'downloading' | 'completed' | 'incomplete' | 'failed';

const refusals: Readonly<Record<SyncRefusal, TextKey>> = { busy: 'sync.busy', offline: 'sync.offline', 'no-merchant': 'sync.no_shop' };

/** A phase that makes no progress for so long is given up. */
const patience = { uploading: 180_000, downloading: 300_000 } as const;

/** Whoever waits while nothing moves for so long may go on without the rest. */
const stillAfter = 8000;

/** Rows move by the hundred each second: to draw every move would take longer than the exchange itself. */
const showEvery = 200;

/** What the large types count for in a download, beside 1 for each of the others. */
const weights: Readonly<Record<string, number>> = { products: 20, members: 10 };

/** The exchange of all data that a cashier watches, after a login or on demand. */
export class DataSyncSession {
  phase: SyncPhase = 'preparing';
  errorMessage = '';
  currentType = '';
  /** Nothing has come through for a while. */
  isStandingStill = false;
  readonly upload = observable.map<string, SyncProgress>({}, { deep: false });
  readonly download = observable.map<string, SyncProgress>({}, { deep: false });
  private run: SyncRun | null = null;
  private stalled: ReturnType<typeof setTimeout> | undefined;
  private still: ReturnType<typeof setTimeout> | undefined;
  /** By type, what is still to be shown. */
  private readonly moved = new Map<string, SyncProgress>();
  private showing: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly merchantId: number) {
    makeAutoObservable<this, 'run' | 'stalled' | 'still' | 'moved' | 'showing' | 'merchantId'>(
      this,
      { run: false, stalled: false, still: false, moved: false, showing: false, merchantId: false, upload: false, download: false },
      { deep: false, autoBind: true },
    );
  }

  /** Ends in `completed`, in `incomplete` when single types failed, or in `failed`; it never throws. */
  async start(): Promise<void> {
    this.phase = 'preparing';
    this.errorMessage = '';
    this.noteMovement();
    this.upload.clear();
    this.download.clear();
    try {
      await this.prepareDatabase();
      const manager = shared(SyncManager);
      const outcome = await manager.exclusive('full', (run) => this.exchange(run), { wait: 60_000, meanwhile: this.showOther });
      if ('refusal' in outcome) throw new Error(S(refusals[outcome.refusal]));
      this.phase = outcome.result.failed.length || manager.failedCount ? 'incomplete' : 'completed';
    } catch (error) {
      this.errorMessage ||= errorText(error);
      this.phase = 'failed';
      debugLog(`❌ [同步] ${this.errorMessage}`);
    } finally {
      clearTimeout(this.stalled);
      clearTimeout(this.still);
    }
  }

  /** The cashier goes on without it: the run ends at its next step. */
  stop(): void {
    clearTimeout(this.stalled);
    clearTimeout(this.still);
    this.run?.cancel();
  }

  /** From 0 to 1: either phase is half of it. */
  get ratio(): number {
    if (this.phase === 'uploading') return 0.5 * (rowsOf(this.upload, 'current') / (rowsOf(this.upload, 'total') || 1));
    if (this.phase === 'downloading') return 0.5 + 0.5 * sum(downloadedTypes, ({ name }) => weightOf(name) * doneOf(this.download.get(name))) / sum(downloadedTypes, ({ name }) => weightOf(name));
    return this.phase === 'completed' || this.phase === 'incomplete' ? 1 : 0;
  }

  private async prepareDatabase(): Promise<void> {
    try {
      if (!database().isInitialized || database().currentMerchantIdInt !== this.merchantId) await database().switchToMerchant(this.merchantId);
      await database().execute(
        `INSERT INTO local_config ("key", value) VALUES ('merchant_id', ?) ON CONFLICT("key") DO UPDATE SET value = excluded.value`,
        [String(this.merchantId)],
      );
    } catch (error) {
      throw new Error(S('sync.database_failed', { error: errorText(error) }), { cause: error });
    }
  }

  private async exchange(run: SyncRun): Promise<SyncOutcome> {
    this.run = run;
    this.upload.clear();
    try {
      this.enter('uploading');
      await shared(SyncQueueService).reviveFailedTasks();
      const sent = await new DataSyncService((progress) => this.show('uploading', progress)).uploadAllData(run);
      this.enter('downloading');
      const received = await new DataSyncService((progress) => this.show('downloading', progress)).downloadAllData(run);
      return { failed: [...sent.failed, ...received.failed] };
    } finally {
      this.showMoved();
    }
  }

  /** An upload that the till had begun by itself is taken over: it gets on with what this one would do. */
  private showOther({ current, total }: SyncManagerProgress): void {
    this.noteMovement();
    if (!total) return;
    this.phase = 'uploading';
    this.upload.set('all', { type: 'all', typeName: '', current, total, isCompleted: false, hasError: false });
  }

  private enter(phase: 'uploading' | 'downloading'): void {
    this.showMoved();
    this.phase = phase;
    this.waitForProgress(phase);
  }

  private show(phase: 'uploading' | 'downloading', progress: SyncProgress): void {
    this.moved.set(progress.type, progress);
    this.showing ??= setTimeout(this.showMoved, showEvery);
    this.waitForProgress(phase);
  }

  private showMoved(): void {
    clearTimeout(this.showing);
    this.showing = undefined;
    const shown = this.phase === 'uploading' ? this.upload : this.download;
    for (const progress of this.moved.values()) {
      shown.set(progress.type, progress);
      this.currentType = progress.typeName;
    }
    this.moved.clear();
  }

  private noteMovement(): void {
    this.isStandingStill = false;
    clearTimeout(this.still);
    this.still = setTimeout(() => (this.isStandingStill = true), stillAfter);
  }

  private waitForProgress(phase: 'uploading' | 'downloading'): void {
    this.noteMovement();
    clearTimeout(this.stalled);
    this.stalled = setTimeout(() => {
      this.errorMessage = S(phase === 'uploading' ? 'sync.upload_stalled' : 'sync.download_stalled');
      this.run?.cancel();
    }, patience[phase]);
  }
}

/** The types of a phase as they are listed: in their fixed order, without those that had nothing to do. */
export function listedProgress(progress: ReadonlyMap<string, SyncProgress>): { succeeded: SyncProgress[]; failed: SyncProgress[] } {
  const entries = dataSyncTypes.map(({ name }) => progress.get(name)).filter((entry) => entry !== undefined);
  return { succeeded: entries.filter(({ hasError, total }) => !hasError && total > 0), failed: entries.filter(({ hasError }) => hasError) };
}

/** All rows of a phase, as far as they are known. */
export const rowsOf = (progress: ReadonlyMap<string, SyncProgress>, key: 'current' | 'total'): number => sum([...progress.values()], (entry) => entry[key]);

/** From 0 to 1. What is downloaded has to be fetched, and then to be stored. */
function doneOf(progress: SyncProgress | undefined): number {
  if (!progress?.total) return progress?.isCompleted ? 1 : 0;
  return progress.isCompleted ? 1 : (progress.current + (progress.written ?? 0)) / (2 * progress.total);
}

const weightOf = (type: string): number => weights[type] ?? 1;
