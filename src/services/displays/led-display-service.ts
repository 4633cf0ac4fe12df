import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { Turns } from '../../utils/turns';
import { setting } from '../shell/stored-settings';

const escape = 0x1b;
const characters = (text: string): number[] => [...text].map((character) => character.charCodeAt(0));

/** The lights beside the number, which say what it is. */
const lights = { none: '0', weight: '1', total: '2', payment: '3', change: '4' } as const;

interface Line {
  port: string;
  baudRate: number;
}

/** The one line of figures that the customer sees on a pole. It takes whatever it can show, and nobody waits for it. */
export class LedDisplayService {
  private line: Line | null = null;
  /** One that was pulled out, or never stood: the next figure tries it again. */
  private lost: Line | null = null;
  /** Only the first of its failures is told. */
  private isFailing = false;
  /** One after another: a light belongs to the number that follows it. */
  private readonly turns = new Turns();

  isOpenWithSameParams(baudRate: number, port: string): boolean {
    return this.line?.port === port && this.line.baudRate === baudRate;
  }

  /** An open line that fits is kept. */
  open(baudRate: number, port: string): Promise<boolean> {
    return this.inTurn(async () => {
      if (this.isOpenWithSameParams(baudRate, port)) return true;
      await this.end();
      this.isFailing = false;
      return this.begin({ port, baudRate });
    }, '客显屏连接失败');
  }

  close(): Promise<boolean> {
    return this.inTurn(() => this.end(), '客显屏关闭失败');
  }

  initialize = (): Promise<boolean> => this.write([escape, 0x40]);
  setLight = (light: string): Promise<boolean> => this.write(lightOf(light));
  displayText = (text: string): Promise<boolean> => this.write(number(text));
  showTotal = (amount: number): Promise<boolean> => this.show(lights.total, amount.toFixed(2));
  showPayment = (amount: number): Promise<boolean> => this.show(lights.payment, amount.toFixed(2));
  showChange = (amount: number): Promise<boolean> => this.show(lights.change, amount.toFixed(2));
  sendWeight = (weight: number): Promise<boolean> => this.show(lights.weight, weight.toFixed(3));
  transactionComplete = (): Promise<boolean> => this.write(lightOf(lights.none), [0x0c]);
  sendClear = (): Promise<boolean> => this.write([0x0c]);
  clearLine = (): Promise<boolean> => this.write([0x18]);

  dispose(): void {
    void this.close();
  }

  private show(light: string, figures: string): Promise<boolean> {
    return this.write(lightOf(light), number(figures));
  }

  /** Displays that miss an amount now and then are too slow for two commands at once, or know none of them. */
  private write(...commands: readonly (readonly number[])[]): Promise<boolean> {
    const sendAll = async (): Promise<boolean> => {
      if (this.lost) await this.begin(this.lost);
      let isSent = false;
      for (const command of setting('led_display_protocol') === '标准' ? [commands.flat()] : commands) isSent = await this.send(command);
      return isSent;
    };
    // That the line was pulled out for a moment shows with this figure, which may be the only one of its sale.
    return this.inTurn(() => sendAll().catch(sendAll), '客显屏发送失败');
  }

  private async begin(line: Line): Promise<boolean> {
    this.lost = line;
    if (!(await platform.serial.open({ path: line.port, baudRate: line.baudRate }))) throw new Error(line.port);
    this.line = line;
    this.lost = null;
    return this.send([escape, 0x40]);
  }

  private async send(bytes: readonly number[]): Promise<boolean> {
    const { line } = this;
    if (!line || !bytes.length) return false;
    const data = setting('led_display_protocol') === '纯文本' ? plain(bytes) : bytes;
    if (!data.length) return true;
    try {
      await platform.serial.write({ path: line.port, data: Uint8Array.from(data) });
    } catch (error) {
      await this.end().catch(() => undefined);
      this.lost = line;
      throw error;
    }
    this.isFailing = false;
    return true;
  }

  private async end(): Promise<boolean> {
    const { line } = this;
    this.line = null;
    this.lost = null;
    if (line) await platform.serial.close({ path: line.port });
    return true;
  }

  private inTurn(work: () => Promise<boolean>, failure: string): Promise<boolean> {
    return this.turns.take(work).catch((error: unknown) => {
      if (!this.isFailing) debugLog(`❌ ${failure}: ${String(error)}`);
      this.isFailing = true;
      return false;
    });
  }
}

const lightOf = (light: string): number[] => [escape, 0x73, ...characters(light)];

const numberFollows = [escape, 0x51, 0x41];

/** Nothing where there is no figure in it. */
function number(text: string): number[] {
  const figures = text.replace(/[^\d.-]/g, '');
  return figures ? [...numberFollows, ...characters(figures), 0x0d] : [];
}

/** Without commands: figures on an empty line. */
function plain(bytes: readonly number[]): readonly number[] {
  if (bytes[0] !== escape) return bytes;
  return numberFollows.every((byte, index) => bytes[index] === byte) ? [0x0c, ...bytes.slice(numberFollows.length)] : [];
}
