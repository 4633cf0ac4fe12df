import { makeAutoObservable } from 'mobx';
import { debugLog } from '../../utils/debug-logger';
import { openScaleLine, type ScaleLine } from './scale-line';

const baudRate = 9600;
/** Milliseconds without a further byte that end a reading which has no line end. */
const readingEnds = 40;
const silentAfter = 5000;

/** A scale that writes plain numbers, one a line. */
export class UanScaleService {
  weight = 0;
  errorMessage: string | null = null;
  isConnected = false;
  private line: ScaleLine | null = null;
  private text = '';
  private pause: ReturnType<typeof setTimeout> | undefined;
  private silence: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    makeAutoObservable<this, 'line' | 'text' | 'pause' | 'silence'>(this, { line: false, text: false, pause: false, silence: false }, { autoBind: true, deep: false });
  }

  async open(port: string): Promise<boolean> {
    if (this.isConnected) return true;
    try {
      this.line = await openScaleLine(port, baudRate, { onData: this.hear, onEnd: this.lose });
    } catch (error) {
      debugLog(`❌ UAN秤打开异常: ${String(error)}`);
      this.errorMessage = `无法打开端口 ${port}`;
      return false;
    }
    this.isConnected = true;
    this.errorMessage = null;
    return true;
  }

  async close(): Promise<void> {
    const { line } = this;
    this.lose();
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

  /** A reading can come in pieces: 12.350 as "12.3" and "50". */
  private hear(bytes: Uint8Array): void {
    clearTimeout(this.pause);
    this.text += String.fromCharCode(...bytes);
    const lines = this.text.split(/[\r\n]+/);
    this.text = lines.pop()!.slice(-64);
    lines.forEach(this.take);
    if (this.text) this.pause = setTimeout(this.takeRest, readingEnds);
  }

  private takeRest(): void {
    this.take(this.text);
    this.text = '';
  }

  private take(reading: string): void {
    const [, sign, digits] = /([+-])?\s*(\d+\.?\d*)/.exec(reading) ?? [];
    if (!digits) return;
    this.weight = Number(digits) * (sign === '-' ? -1 : 1);
    clearTimeout(this.silence);
    this.silence = setTimeout(this.fallSilent, silentAfter);
  }

  private fallSilent(): void {
    this.weight = 0;
  }

  private lose(): void {
    clearTimeout(this.pause);
    clearTimeout(this.silence);
    this.line = null;
    this.text = '';
    this.isConnected = false;
    this.weight = 0;
  }

  private async send(command: readonly number[]): Promise<boolean> {
    if (!this.line) return false;
    return this.line.write(Uint8Array.from(command)).then(
      () => true,
      () => false,
    );
  }
}
