import { makeAutoObservable } from 'mobx';
import { platform } from '../../platform';
import { real, text } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { objectOf } from '../../utils/json';
import { toKilograms } from '../../utils/weight-units';

const protocolNumber = 1;
const usualPort = '/dev/ttyS3';

/** The scale that is built into some terminals, read by its maker's own program. */
export class QihuaScaleService {
  weight = 0;
  errorMessage: string | null = null;
  isConnected = false;
  private stop: (() => void)[] = [];

  constructor() {
    makeAutoObservable<this, 'stop'>(this, { stop: false }, { autoBind: true, deep: false });
  }

  async open(baudRate: number, port: string): Promise<boolean> {
    if (this.isConnected) return true;
    const path = port.startsWith('/dev/') ? port : port ? `/dev/ttyS${/\d+/.exec(port)?.[0] ?? 3}` : usualPort;
    try {
      if (!(await platform.qihuaScale.open({ port: path, baudRate, protocol: protocolNumber }))) throw new Error(path);
    } catch (error) {
      debugLog(`❌ 七华秤打开失败: ${path}: ${String(error)}`);
      this.errorMessage = `七华秤打开失败: ${path}`;
      return false;
    }
    this.stop = [platform.on('qihuaScale.reading', this.hear), platform.on('released', this.lose)];
    this.isConnected = true;
    this.errorMessage = null;
    return true;
  }

  async close(): Promise<void> {
    if (!this.isConnected) return;
    this.lose();
    this.errorMessage = null;
    await platform.qihuaScale.close().catch(() => undefined);
  }

  sendZero(): Promise<boolean> {
    return this.send(() => platform.qihuaScale.zero());
  }

  sendTare(): Promise<boolean> {
    return this.send(() => platform.qihuaScale.tare());
  }

  dispose(): void {
    void this.close();
  }

  private hear(reading: unknown): void {
    const map = objectOf(reading);
    const weight = real(map?.weight);
    if (weight !== null) this.weight = toKilograms(weight, text(map?.unit)) * (map?.sign === '-' ? -1 : 1);
  }

  private lose(): void {
    this.stop.forEach((end) => end());
    this.stop = [];
    this.isConnected = false;
    this.weight = 0;
  }

  private async send(command: () => Promise<void>): Promise<boolean> {
    if (!this.isConnected) return false;
    return command().then(
      () => true,
      () => false,
    );
  }
}
