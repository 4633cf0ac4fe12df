import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { RunEndedError, SyncRun } from '../sync/sync-run';

export interface JobFailure<Item> {
  item: Item;
  reason: string;
}

export interface JobOptions {
  /** How many are worked on together; one when absent. */
  together?: number;
}

/** Answers which of them failed, and why; those that it names not are done. What it throws counts for all of them. */
export type JobStep<Item> = (items: readonly Item[], run: SyncRun) => Promise<readonly JobFailure<Item>[] | void>;

const underWay = new Set<object>();

/** Those that have something to tell, ended ones too. */
const begun = new Set<{ forget(): void }>();

/** At the end of a login: nothing goes on in the next merchant's shop, or for who may not do it, and nobody there is told of it. */
export function endLongJobs(): void {
  for (const job of begun) job.forget();
}

/**
 * Work on many rows. It outlives the panel that has begun it, which shows it again when it is reopened, and ends with the
 * login: `shared(LongJob<Product>, 'batch edit')`.
 */
export class LongJob<Item> {
  state: 'idle' | 'running' | 'stopped' | 'ended' = 'idle';
  total = 0;
  done = 0;
  failures: readonly JobFailure<Item>[] = [];
  private run: SyncRun | null = null;

  constructor() {
    makeAutoObservable<this, 'run'>(this, { failures: observableRef, run: false }, { deep: false, autoBind: true });
  }

  get isRunning(): boolean {
    return this.state === 'running';
  }

  get succeeded(): number {
    return this.done - this.failures.length;
  }

  /** One at a time; answers whether all of it was gone through. */
  async start(items: readonly Item[], work: JobStep<Item>, { together = 1 }: JobOptions = {}): Promise<boolean> {
    // One that was stopped still ends what it has begun.
    if (underWay.has(this)) return false;
    const run = SyncRun.forCurrentMerchant();
    if (!run) return false;
    Object.assign(this, { state: 'running', total: items.length, done: 0, failures: [] });
    this.run = run;
    underWay.add(this);
    begun.add(this);
    try {
      await run.begin();
      for (let first = 0; first < items.length && this.run === run && this.isRunning; first += together) {
        const part = items.slice(first, first + together);
        const failures = (await work(part, run).catch((error: unknown) => failedAll(part, error))) ?? [];
        run.check();
        if (this.run !== run) return false;
        runInAction(() => {
          this.done += part.length;
          if (failures.length) this.failures = [...this.failures, ...failures];
        });
      }
      if (this.run === run && this.isRunning) this.state = 'ended';
      return this.run === run && this.state === 'ended';
    } catch (error) {
      if (!(error instanceof RunEndedError)) debugLog(`❌ 批量任务中断: ${errorText(error)}`);
      if (this.run === run) this.forget();
      return false;
    } finally {
      underWay.delete(this);
    }
  }

  /** What is under way is finished; the rest stays as it is. */
  stop(): void {
    if (this.isRunning) this.state = 'stopped';
  }

  /** Nobody needs what it has to tell any longer. */
  forget(): void {
    this.run?.cancel();
    this.run = null;
    begun.delete(this);
    Object.assign(this, { state: 'idle', total: 0, done: 0, failures: [] });
  }

  dispose(): void {
    this.forget();
  }
}

function failedAll<Item>(items: readonly Item[], error: unknown): JobFailure<Item>[] {
  if (error instanceof RunEndedError) throw error;
  return items.map((item) => ({ item, reason: errorText(error) }));
}
