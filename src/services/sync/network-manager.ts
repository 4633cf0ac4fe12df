import { makeAutoObservable } from 'mobx';
import { errorCode } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { exchange, serverUrl } from '../../utils/http';

export type NetworkStatus = 'online' | 'offline' | 'checking';

const networkStatusLabels: Readonly<Record<NetworkStatus, string>> = { online: '在线', offline: '离线', checking: '检测中' };

const timeouts = { connect: 15_000, receive: 15_000 };
const firstAnswerWithin = 8000;
const failuresUntilOffline = 3;
const pollEvery = { online: 30_000, offline: 5000, checking: 5000 } as const;

/** After a failure the till asks again at once, and waits no longer than a server that is there would need. */
const inDoubt = { pollEvery: 2000, timeouts: { connect: 5000, receive: 5000 } };

/** Whether the merchant back-end server can be reached, asked at a steady rhythm. */
export class NetworkManager {
  status: NetworkStatus = 'checking';
  private failureCount = 0;
  private timer: ReturnType<typeof setInterval> | undefined;
  private readonly ended = new AbortController();

  constructor() {
    makeAutoObservable<this, 'failureCount' | 'timer' | 'ended'>(this, { failureCount: false, timer: false, ended: false }, { deep: false, autoBind: true });
    // The machine knows at once when its cable is pulled, or plugged in again.
    for (const change of ['offline', 'online']) globalThis.addEventListener?.(change, () => void this.checkConnection(), { signal: this.ended.signal });
  }

  get isOnline(): boolean {
    return this.status === 'online';
  }

  /** May run again, after each login. Counts as offline when no answer comes soon; a late one still counts. */
  async initialize(): Promise<void> {
    let late: ReturnType<typeof setTimeout> | undefined;
    const tooLate = new Promise<void>((resolve) => {
      late = setTimeout(() => {
        this.setStatus('offline');
        resolve();
      }, firstAnswerWithin);
    });
    await Promise.race([this.checkConnection(), tooLate]);
    clearTimeout(late);
    this.startPolling();
  }

  async checkConnection(): Promise<boolean> {
    try {
      const { status } = await exchange('GET', serverUrl('/health'), { timeouts: this.failureCount ? inDoubt.timeouts : timeouts });
      if (status !== 200 && status !== 404) throw new Error(`HTTP ${status}`);
      if (this.failureCount) {
        this.failureCount = 0;
        this.startPolling();
      }
      this.setStatus('online');
      return true;
    } catch (error) {
      this.onCheckFailed(errorCode(error) || (error as Error).message);
      return false;
    }
  }

  refresh(): Promise<boolean> {
    this.failureCount = 0;
    return this.checkConnection();
  }

  dispose(): void {
    this.ended.abort();
    clearInterval(this.timer);
  }

  /** One lost answer is no outage. */
  private onCheckFailed(reason: string): void {
    this.failureCount += 1;
    if (this.failureCount <= failuresUntilOffline) debugLog(`⚠️ [网络] 检测失败 ${this.failureCount}/${failuresUntilOffline}: ${reason}`);
    if (this.failureCount >= failuresUntilOffline) this.setStatus('offline');
    else if (this.failureCount === 1) this.startPolling();
  }

  private setStatus(status: NetworkStatus): void {
    if (this.ended.signal.aborted || this.status === status) return;
    console.log(`[网络] ${networkStatusLabels[this.status]} → ${networkStatusLabels[status]}`);
    this.status = status;
    this.startPolling();
  }

  private startPolling(): void {
    clearInterval(this.timer);
    if (this.ended.signal.aborted) return;
    this.timer = setInterval(() => void this.checkConnection(), this.isOnline && this.failureCount ? inDoubt.pollEvery : pollEvery[this.status]);
  }
}
