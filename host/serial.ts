import type { SerialPort } from 'serialport';
import type { SerialAdapter, SerialData, SerialPlatform, SerialSettings } from '../src/platform/serial';
import { HostError } from './host-error';

/** Loaded when the first shop asks for it: most tills have no serial line. */
const library = (): Promise<typeof import('serialport')> => import('serialport');

export class SerialHost implements SerialPlatform {
  private readonly lines = new Map<string, SerialPort>();

  constructor(private readonly tell: (event: SerialData) => void) {}

  async list(): Promise<string[]> {
    return (await (await library()).SerialPort.list()).map(({ path }) => path);
  }

  async adapters(): Promise<SerialAdapter[]> {
    const found = await (await library()).SerialPort.list();
    return found.flatMap(({ path, vendorId, productId, serialNumber }) =>
      vendorId && productId ? [{ deviceName: path, vid: vendorId.toLowerCase(), pid: productId.toLowerCase(), deviceId: serialNumber ?? '' }] : [],
    );
  }

  async open({ path, baudRate, dataBits = 8, stopBits = 1, parity = 'none' }: SerialSettings): Promise<boolean> {
    await this.close({ path });
    const { SerialPort } = await library();
    const line = new SerialPort({ path, baudRate, dataBits, stopBits, parity, autoOpen: false });
    line.on('error', ({ message }) => console.log(`⚠️ serial line ${path}: ${message}`));
    line.on('data', (data: Buffer) => this.tell({ path, data }));
    line.once('close', () => void (this.lines.get(path) === line && this.lines.delete(path)));
    await done((ended) => line.open(ended));
    this.lines.set(path, line);
    // Lines without these signals need none.
    await done((ended) => line.set({ dtr: true, rts: true }, ended)).catch(() => undefined);
    return true;
  }

  async write({ path, data }: SerialData): Promise<void> {
    const line = this.lines.get(path);
    if (!line?.isOpen) throw new HostError('CONNECTION', `the serial line ${path} is not open`);
    await done((ended) => line.write(data, undefined, ended));
    await done((ended) => line.drain(ended));
  }

  async close({ path }: { path: string }): Promise<void> {
    const line = this.lines.get(path);
    this.lines.delete(path);
    if (line?.isOpen) await done((ended) => line.close(ended)).catch(() => undefined);
  }

  async release(): Promise<void> {
    await Promise.all([...this.lines.keys()].map((path) => this.close({ path })));
  }
}

/** A step of the library that tells its end to a function. */
function done(step: (ended: (error?: Error | null) => void) => unknown): Promise<void> {
  return new Promise((resolve, reject) => {
    step((error) => (error ? reject(new HostError('CONNECTION', error.message)) : resolve()));
  });
}
