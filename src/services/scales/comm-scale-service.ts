import { makeAutoObservable } from 'mobx';
import { S } from '../../l10n/localization-service';
import { debugLog } from '../../utils/debug-logger';
import { Turns } from '../../utils/turns';
import { FrameReader } from './frame-reader';
import { commandsOf } from './frame-rules';
import { openScaleLine, type ScaleLine } from './scale-line';

interface Connection {
  port: string;
  baudRate: number;
  protocol: string;
}

/** After so long without a word the weight counts for nothing: the next goods must not be sold by it. */
const silentAfter = 5000;
const lostAfter = 12_000;
const longestPause = 5000;

/** Finer than any scale of a shop. */
const smallestChange = 0.0001;

/** A scale on a line, read frame by frame. It never gives up while it is meant to be connected. */
export class CommScaleService {
  /** Kilograms; 0 whenever the scale is not heard. */
  weight = 0;
  /** What is wrong, for the weight display; null while all is well. */
  errorMessage: string | null = null;
  isConnected = false;
  /** Whether it has told a weight lately: a line can stand and say nothing. */
  hasWeight = false;
  private connection: Connection | null = null;
  private line: ScaleLine | null = null;
  private lastHeard = 0;
  /** It can go on talking without telling a weight. */
  private lastWeighed = 0;
  private attempts = 0;
  private watch: ReturnType<typeof setInterval> | undefined;
  private retry: ReturnType<typeof setTimeout> | undefined;
  /** Openings and closings come one after another; the last request counts. */
  private readonly turns = new Turns();
  private request = 0;

  constructor() {
    makeAutoObservable<this, 'connection' | 'line' | 'lastHeard' | 'lastWeighed' | 'attempts' | 'watch' | 'retry' | 'turns' | 'request'>(
      this,
      { connection: false, line: false, lastHeard: false, lastWeighed: false, attempts: false, watch: false, retry: false, turns: false, request: false },
      { autoBind: true, deep: false },
    );
  }

  isOpenWithSameParams(baudRate: number, port: string, protocol: string): boolean {
    const { connection } = this;
    return this.isConnected && connection?.port === port && connection.baudRate === baudRate && connection.protocol === protocol;
  }

  /** True when the line is open; the weight follows. */
  open(baudRate: number, port: string, protocol: string): Promise<boolean> {
    this.connection = { port, baudRate, protocol };
    this.attempts = 0;
    return this.begin();
  }

  close(): Promise<void> {
    this.connection = null;
    this.request += 1;
    this.errorMessage = null;
    return this.turns.take(() => this.end());
  }

  sendZero(): Promise<boolean> {
    return this.send('zero');
  }

  sendTare(): Promise<boolean> {
    return this.send('tare');
  }

  dispose(): void {
    void this.close();
  }

  private begin(): Promise<boolean> {
    const request = ++this.request;
    return this.turns.take(async () => {
      await this.end();
      const { connection } = this;
      if (!connection || request !== this.request) return false;
      const reader = new FrameReader(connection.protocol);
      try {
        const line = await openScaleLine(connection.port, connection.baudRate, { onData: (bytes) => this.hear(request, reader.read(bytes)), onEnd: () => this.lose(request) });
        if (request !== this.request) return line.close().then(() => false);
        this.line = line;
      } catch (error) {
        // A till without a scale would fill its log with it.
        if (!this.attempts) debugLog(`❌ 通讯秤端口 ${connection.port} 打开失败: ${String(error)}`);
        this.errorMessage = S('scales.port_closed', { port: connection.port });
        this.tryLater(request);
        return false;
      }
      this.lastHeard = performance.now();
      this.isConnected = true;
      this.errorMessage = null;
      this.watch = setInterval(() => this.listen(request), 1000);
      return true;
    });
  }

  private async end(): Promise<void> {
    clearInterval(this.watch);
    clearTimeout(this.retry);
    const { line } = this;
    this.line = null;
    this.isConnected = false;
    this.forget();
    await line?.close().catch(() => undefined);
  }

  private hear(request: number, weights: readonly number[]): void {
    if (request !== this.request) return;
    this.lastHeard = performance.now();
    const weight = weights.at(-1);
    if (weight === undefined) return;
    this.lastWeighed = this.lastHeard;
    this.hasWeight = true;
    this.attempts = 0;
    this.errorMessage = null;
    if (Math.abs(weight - this.weight) > smallestChange) this.weight = weight;
  }

  private forget(): void {
    this.weight = 0;
    this.hasWeight = false;
  }

  private listen(request: number): void {
    const now = performance.now();
    if (now - this.lastWeighed >= silentAfter) this.forget();
    if (now - this.lastHeard >= lostAfter) this.lose(request);
  }

  private lose(request: number): void {
    if (request !== this.request || !this.connection) return;
    this.isConnected = false;
    this.forget();
    this.errorMessage = S('scales.line_lost');
    clearInterval(this.watch);
    this.tryLater(request);
  }

  private tryLater(request: number): void {
    clearTimeout(this.retry);
    this.attempts += 1;
    if (this.attempts > 10) this.errorMessage = S('scales.still_lost');
    this.retry = setTimeout(() => request === this.request && void this.begin(), Math.min(this.attempts * 500, longestPause));
  }

  /** True once the command has left the machine. */
  private async send(command: 'zero' | 'tare'): Promise<boolean> {
    const bytes = commandsOf(this.connection?.protocol ?? '')?.[command];
    if (!bytes || !this.line) return false;
    try {
      await this.line.write(Uint8Array.from(bytes));
      return true;
    } catch (error) {
      debugLog(`❌ 通讯秤命令失败: ${String(error)}`);
      return false;
    }
  }
}
