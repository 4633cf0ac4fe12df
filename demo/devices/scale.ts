import { once } from 'node:events';
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import type { PreferencesPlatform } from '../../src/platform/preferences';

/** Milliseconds between two readings. */
const pace = 200;
const zeroKey = 0x5a;
const tareKey = 0x54;

/** A scale behind a converter in the network; what lies on it can be set. */
export class DemoScale {
  /** Kilograms. */
  load = 0;
  private tare = 0;
  private zeroAt = 0;
  port = 0;
  private server: Server | undefined;
  private readonly lines = new Set<Socket>();
  private telling: ReturnType<typeof setInterval> | undefined;

  get weight(): number {
    return this.load - this.zeroAt - this.tare;
  }

  async plugIn(): Promise<void> {
    this.server = createServer((line) => this.listen(line));
    this.server.listen(this.port, '127.0.0.1');
    await once(this.server, 'listening');
    this.port = (this.server.address() as AddressInfo).port;
    this.telling = setInterval(() => this.tell(), pace);
  }

  async unplug(): Promise<void> {
    const { server } = this;
    if (!server) return;
    clearInterval(this.telling);
    this.server = undefined;
    for (const line of this.lines) line.destroy();
    server.close();
    await once(server, 'close');
  }

  private listen(line: Socket): void {
    this.lines.add(line);
    line.on('data', (command) => {
      if (command.includes(zeroKey)) [this.zeroAt, this.tare] = [this.load, 0];
      else if (command.includes(tareKey)) this.tare = this.load - this.zeroAt;
    });
    line.on('error', () => undefined);
    line.on('close', () => this.lines.delete(line));
  }

  /** Grams in six digits, the way many scales of the trade say it. */
  private tell(): void {
    const grams = Math.round(this.weight * 1000);
    const frame = `\x02${grams < 0 ? '"' : ' '}${String(Math.abs(grams)).padStart(6, '0')}\x03`;
    for (const line of this.lines) line.write(frame, 'latin1');
  }
}

/** Hangs this scale on the till, unless another was set. */
export async function connectScale({ port }: DemoScale, preferences: PreferencesPlatform): Promise<void> {
  const { ai_comm_port: known } = await preferences.load();
  if (known && !String(known.value).startsWith('tcp://127.0.0.1:')) return;
  await preferences.write({ ai_comm_port: { type: 'string', value: `tcp://127.0.0.1:${port}` } });
}
