import { makeAutoObservable } from 'mobx';
import { errorCode } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { exchange, serverUrl } from '../../utils/http';

export type NetworkStatus = 'online' | 'offline' | 'checking';

export const networkStatusLabels: Readonly<Record<NetworkStatus, string>> = { online: '在线', offline: '离线', checking: '检测中' };

const timeouts = { connect: 15_000, receive: 15_000 };
const firstAnswerWithin = 8000;
const failuresUntilOffline = 3;

/** Whether the merchant back-end server can be reached, asked at a steady rhythm. */
export class NetworkManager {
  status: NetworkStatus = 'checking';
  private failureCount = 0;
  private timer: ReturnType<typeof setInterval> | undefined;
  private disposed = false;

  constructor() {
    makeAutoObservable<this, 'failureCount' | 'timer' | 'disposed'>(this, { failureCount: false, timer: false, disposed: false }, { deep: false, autoBind: true });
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
      const { status } = await exchange('GET', serverUrl('/health'), { timeouts });
      if (status !== 200 && status !== 404) throw new Error(`HTTP ${status}`);
      this.failureCount = 0;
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
    this.disposed = true;
    clearInterval(this.timer);
  }

  /** One lost answer is no outage. */
  private onCheckFailed(reason: string): void {
    this.failureCount += 1;
    if (this.failureCount <= failuresUntilOffline) debugLog(`⚠️ [网络] 检测失败 ${this.failureCount}/${failuresUntilOffline}: ${reason}`);
    if (this.failureCount >= failuresUntilOffline) this.setStatus('offline');
  }

  private setStatus(status: NetworkStatus): void {
    if (this.disposed || this.status === status) return;
    console.log(`[网络] ${networkStatusLabels[this.status]} → ${networkStatusLabels[status]}`);
    this.status = status;
    this.startPolling();
  }

  private startPolling(): void {
    clearInterval(this.timer);
    if (!this.disposed) this.timer = setInterval(() => void this.checkConnection(), this.isOnline ? 30_000 : 5000);
  }
}
