import type { Socket } from 'node:net';
import type { PreferencesPlatform } from '../../src/platform/preferences';
import { NetworkDevice } from './network-device';

/** Milliseconds between two readings. */
const pace = 200;
const zeroKey = 0x5a;
const tareKey = 0x54;

/** A scale behind a converter in the network; what lies on it can be set. */
export class DemoScale extends NetworkDevice {
  /** Kilograms. */
  load = 0;
  private tare = 0;
  private zeroAt = 0;
  private telling: ReturnType<typeof setInterval> | undefined;

  get weight(): number {
    return this.load - this.zeroAt - this.tare;
  }

  override async plugIn(): Promise<void> {
    await super.plugIn();
    this.telling = setInterval(() => this.tell(), pace);
  }

  override unplug(): Promise<void> {
    clearInterval(this.telling);
    return super.unplug();
  }

  protected listen(line: Socket): void {
    line.on('data', (command) => {
      if (command.includes(zeroKey)) [this.zeroAt, this.tare] = [this.load, 0];
      else if (command.includes(tareKey)) this.tare = this.load - this.zeroAt;
    });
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
