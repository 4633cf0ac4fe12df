import { S } from '../../l10n/localization-service';
import type { BarcodeScaleDevice, ScalePluItem } from '../../models/label-scale';

/** How a download to one scale has ended. */
export interface SyncResult {
  success: boolean;
  syncedCount: number;
  failedCount: number;
  /** Why it is no success, in words for the cashier. */
  message: string | null;
  /** The names of the products that the scale does not have. */
  errors: readonly string[];
  isCancelled: boolean;
  /** Whether there was nothing to send. */
  isEmpty: boolean;
}

export interface SyncProgress {
  done: number;
  total: number;
  message: string;
}

export interface ScaleOrderOptions {
  /** Asked when its turn has come, with the products as they are then; without it the scale gets all of them. */
  choose?: (items: readonly ScalePluItem[]) => readonly ScalePluItem[] | Promise<readonly ScalePluItem[]>;
  /** Ends it before the next product. */
  signal?: AbortSignal;
  onProgress?: (progress: SyncProgress) => void;
}

/** What somebody wants one scale to have, and how much of it the scale has got. */
export class ScaleOrder {
  /** Settles when it is cancelled while others still have the scale. */
  readonly cancelledBeforeItsTurn: Promise<void>;
  private readonly isWaiting = new AbortController();
  private items: ReadonlySet<ScalePluItem> | null = null;
  private syncedCount = 0;
  private readonly errors: string[] = [];
  private message: string | null = null;

  constructor(
    readonly device: BarcodeScaleDevice,
    private readonly options: ScaleOrderOptions,
    private readonly session: AbortSignal,
  ) {
    this.cancelledBeforeItsTurn = new Promise((resolve) => {
      if (this.isCancelled) resolve();
      for (const signal of [options.signal, session]) signal?.addEventListener('abort', () => resolve(), { signal: this.isWaiting.signal });
    });
  }

  private get isCancelled(): boolean {
    return this.session.aborted || (this.options.signal?.aborted ?? false);
  }

  private get done(): number {
    return this.syncedCount + this.errors.length;
  }

  get result(): SyncResult {
    const { syncedCount, errors } = this;
    const isCancelled = this.isCancelled && (!this.items || this.done < this.items.size);
    const isEmpty = this.items?.size === 0;
    const message = isCancelled ? S('label_scales.cancelled') : (this.message ?? (isEmpty ? S('label_scales.nothing_to_send') : errors.length ? S('label_scales.not_taken', { names: errors.slice(0, 5).join('、') }) : null));
    return { success: message === null, syncedCount, failedCount: errors.length, message, errors, isCancelled, isEmpty };
  }

  async begin(products: readonly ScalePluItem[]): Promise<void> {
    this.isWaiting.abort();
    if (this.isCancelled) return;
    const { choose } = this.options;
    this.items = new Set(choose ? await choose(products) : products);
  }

  wants(item: ScalePluItem): boolean {
    return !this.isCancelled && this.items?.has(item) === true;
  }

  note({ commodityName }: ScalePluItem, isTaken: boolean): void {
    if (isTaken) this.syncedCount++;
    else this.errors.push(commodityName);
    this.report(S('label_scales.sending', { name: commodityName }));
  }

  report(message: string): void {
    if (this.items) this.options.onProgress?.({ done: this.done, total: this.items.size, message });
  }

  /** The line broke: nothing of what is left has arrived. */
  breakOff(reasonFor: (missing: number) => string): void {
    // In the order in which they would have been sent.
    this.errors.push(...[...(this.items ?? [])].slice(this.done).map(({ commodityName }) => commodityName));
    this.message = reasonFor(this.errors.length);
  }

  /** Nothing was tried. */
  refuse(message: string): void {
    this.message ??= message;
  }
}
