/*
 * Opens the built-in scale through the platform and turns its reading events into kilograms that
 * MobX observers see. Opening closes a former line first and subscribes to readings only once the
 * platform has agreed; closing undoes both. Two equal readings in a row show that the program
 * repeats itself, and from then on five seconds without a reading set the weight to 0.
 */
import { compareStructural, makeAutoObservable } from 'mobx';
import { S } from '../../l10n/localization-service';
import { platform } from '../../platform';
import { real, text } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { objectOf } from '../../utils/json';
import { toKilograms } from '../../utils/weight-units';

const protocolNumber = 1;
const usualPort = '/dev/ttyS3';
/** After so long without a word the weight counts for nothing: the next goods must not be sold by it. */
const silentAfter = 5000;

/** The scale that is built into some terminals, read by its maker's own program. */
export class QihuaScaleService {
  weight = 0;
  errorMessage: string | null = null;
  isConnected = false;
  hasWeight = false;
  private stop: (() => void) | null = null;
  /**
   * Path and baud rate of the last successful open, to tell a repeated request from a change.
   */
  private line = '';
  /** Some programs tell changes alone, also that a weight has become stable, and are silent while goods lie still. */
  private tellsAlways = false;
  private last: unknown;
  private silence: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    makeAutoObservable<this, 'stop' | 'line' | 'tellsAlways' | 'last' | 'silence'>(this, { stop: false, line: false, tellsAlways: false, last: false, silence: false }, { autoBind: true, deep: false });
  }

  async open(baudRate: number, port: string): Promise<boolean> {
    // COM5 becomes /dev/ttyS5; a name without digits gets number 3, an empty one the usual port.
    const path = port.startsWith('/dev/') ? port : port ? `/dev/ttyS${/\d+/.exec(port)?.[0] ?? 3}` : usualPort;
    const line = `${path} ${baudRate}`;
    if (this.isConnected && line === this.line) return true;
    await this.close();
    try {
      if (!(await platform.qihuaScale.open({ port: path, baudRate, protocol: protocolNumber }))) throw new Error(path);
    } catch (error) {
      debugLog(`❌ 七华秤打开失败: ${path}: ${String(error)}`);
      this.errorMessage = S('scales.qihua_closed', { port: path });
      return false;
    }
    // autoBind has bound hear to this object, so it can be handed over bare.
    this.stop = platform.on('qihuaScale.reading', this.hear);
    this.line = line;
    this.isConnected = true;
    this.errorMessage = null;
    return true;
  }

  async close(): Promise<void> {
    if (!this.isConnected) return;
    this.stop?.();
    this.isConnected = false;
    this.tellsAlways = false;
    this.forget();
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

  private hear(told: unknown): void {
    const map = objectOf(told);
    const reading = real(map?.weight);
    // A message without a weight changes nothing and does not put off the silence timer either.
    if (reading === null) return;
    const weight = toKilograms(reading, text(map?.unit)) * (map?.sign === '-' ? -1 : 1);
    // This must come before last is replaced. hasWeight keeps a reading from before a close or a
    // silence from counting as a repetition. Two readings of 1.25 that differ in their stable flag
    // are no repetition either.
    this.tellsAlways ||= this.hasWeight && compareStructural(told, this.last);
    this.last = told;
    this.hasWeight = true;
    this.weight = weight;
    clearTimeout(this.silence);
    if (this.tellsAlways) this.silence = setTimeout(this.forget, silentAfter);
  }

  private forget(): void {
    clearTimeout(this.silence);
    this.hasWeight = false;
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
