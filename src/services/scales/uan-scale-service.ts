/*
 * Keeps a serial line to one scale open and turns what arrives into an observable weight. open
 * stores the port and connects; from then on bytes pass through hear to take, which sets the
 * weight and restarts the silence timer. A line that ends, fails to open or falls silent leads to
 * tryLater, which connects again as long as port is set. The private fields stay outside MobX,
 * while autoBind lets the methods be handed over as callbacks.
 */
import { makeAutoObservable } from 'mobx';
import { S } from '../../l10n/localization-service';
import { debugLog } from '../../utils/debug-logger';
import { openScaleLine, type ScaleLine } from './scale-line';

const baudRate = 9600;
/** Milliseconds without a further byte that end a reading which has no line end. */
const readingEnds = 40;
const silentAfter = 5000;
const tryAgainAfter = 2000;

/** A scale that writes plain numbers, one a line. */
export class UanScaleService {
  weight = 0;
  errorMessage: string | null = null;
  isConnected = false;
  hasWeight = false;
  private line: ScaleLine | null = null;
  private text = '';
  private pause: ReturnType<typeof setTimeout> | undefined;
  private silence: ReturnType<typeof setTimeout> | undefined;
  private retry: ReturnType<typeof setTimeout> | undefined;
  /** Null while it is not meant to be connected. */
  private port: string | null = null;

  constructor() {
    makeAutoObservable<this, 'line' | 'text' | 'pause' | 'silence' | 'retry' | 'port'>(this, { line: false, text: false, pause: false, silence: false, retry: false, port: false }, { autoBind: true, deep: false });
  }

  async open(port: string): Promise<boolean> {
    if (this.isConnected && this.port === port) return true;
    await this.close();
    this.port = port;
    return this.connect(port);
  }

  async close(): Promise<void> {
    // Kept before forget clears the field. The port is nulled first so that a pending connect, or
    // an end reported by the closing line, starts no new attempt.
    const { line } = this;
    this.port = null;
    clearTimeout(this.retry);
    this.forget();
    this.errorMessage = null;
    await line?.close().catch(() => undefined);
  }

  sendZero(): Promise<boolean> {
    return this.send([0x5a, 0x0d]);
  }

  sendTare(): Promise<boolean> {
    return this.send([0x54, 0x0d]);
  }

  dispose(): void {
    void this.close();
  }

  private async connect(port: string): Promise<boolean> {
    try {
      const line = await openScaleLine(port, baudRate, { onData: this.hear, onEnd: this.lose });
      // The port can change while the line opens; such a late line is closed instead of stored.
      if (this.port !== port) return line.close().then(() => false);
      this.line = line;
    } catch (error) {
      // errorMessage stays set until a connect succeeds, so a row of failed retries logs once at
      // most.
      if (!this.errorMessage) debugLog(`❌ UAN秤打开异常: ${String(error)}`);
      this.tryLater(S('scales.port_closed', { port }));
      return false;
    }
    this.isConnected = true;
    this.errorMessage = null;
    return true;
  }

  private lose(): void {
    this.forget();
    this.tryLater(S('scales.line_lost'));
  }

  private tryLater(message: string): void {
    const { port } = this;
    if (port === null) return;
    this.errorMessage = message;
    // Leaves one retry pending, even if lose runs twice for the same line.
    clearTimeout(this.retry);
    this.retry = setTimeout(() => void this.connect(port), tryAgainAfter);
  }

  /** A reading can come in pieces: 12.350 as "12.3" and "50". */
  private hear(bytes: Uint8Array): void {
    clearTimeout(this.pause);
    this.text += String.fromCharCode(...bytes);
    const lines = this.text.split(/[\r\n]+/);
    // The piece after the last line end is unfinished and waits: "12.350\r\n0.5" gives 12.350 at
    // once and keeps "0.5". The cut to 64 characters bounds the buffer.
    this.text = lines.pop()!.slice(-64);
    lines.forEach(this.take);
    if (this.text) this.pause = setTimeout(this.takeRest, readingEnds);
  }

  private takeRest(): void {
    this.take(this.text);
    this.text = '';
  }

  private take(reading: string): void {
    // Finds the first number anywhere in the text: "- 1.5 kg" gives -1.5. Text without digits
    // changes nothing and does not restart the silence timer.
    const [, sign, digits] = /([+-])?\s*(\d+\.?\d*)/.exec(reading) ?? [];
    if (!digits) return;
    this.hasWeight = true;
    this.weight = Number(digits) * (sign === '-' ? -1 : 1);
    clearTimeout(this.silence);
    this.silence = setTimeout(this.fallSilent, silentAfter);
  }

  private fallSilent(): void {
    void this.line?.close().catch(() => undefined);
    this.lose();
  }

  private forget(): void {
    clearTimeout(this.pause);
    clearTimeout(this.silence);
    this.line = null;
    this.text = '';
    this.isConnected = false;
    this.hasWeight = false;
    this.weight = 0;
  }

  /**
   * True says that the write went through, not that the scale obeyed.
   */
  private async send(command: readonly number[]): Promise<boolean> {
    if (!this.line) return false;
    return this.line.write(Uint8Array.from(command)).then(
      () => true,
      () => false,
    );
  }
}
