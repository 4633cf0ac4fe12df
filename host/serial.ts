/*
 * Opens serial lines and shares each one among its users. The map holds the promise of a port from
 * the first open on, so a second open or an early write waits for the same port. What comes in is
 * told with its path, and the port closes when its last user goes. A line that fails or closes by
 * itself leaves the map, so that the next open begins anew.
 */
import type { SerialPort } from 'serialport';
import type { SerialAdapter, SerialData, SerialPlatform, SerialSettings } from '../src/platform/serial';
import { HostError } from './host-error';

/** Loaded when the first shop asks for it: most tills have no serial line. */
const library = (): Promise<typeof import('serialport')> => import('serialport');

interface Line {
  port: Promise<SerialPort>;
  baudRate: number;
  /** A scale and a pole display can hang on one line. */
  users: number;
}

export class SerialHost implements SerialPlatform {
  private readonly lines = new Map<string, Line>();

  constructor(private readonly tell: (event: SerialData) => void) {}

  async list(): Promise<string[]> {
    return (await (await library()).SerialPort.list()).map(({ path }) => path);
  }

  async adapters(): Promise<SerialAdapter[]> {
    const found = await (await library()).SerialPort.list();
    // Ports without USB numbers are left out. Lower case makes the numbers comparable: 1A86
    // becomes 1a86.
    return found.flatMap(({ path, vendorId, productId, serialNumber }) =>
      vendorId && productId ? [{ deviceName: path, vid: vendorId.toLowerCase(), pid: productId.toLowerCase(), deviceId: serialNumber ?? '' }] : [],
    );
  }

  async open(settings: SerialSettings): Promise<boolean> {
    const { path, baudRate } = settings;
    const line = this.lines.get(path) ?? this.begin(settings);
    if (line.baudRate !== baudRate) throw new HostError('IN_USE', `the serial line ${path} is open at ${line.baudRate} baud`);
    // Counted after the check of the speed, so that a refused caller is no user, and before the
    // wait, so that a close meanwhile sees this one.
    line.users += 1;
    await line.port;
    return true;
  }

  async write({ path, data }: SerialData): Promise<void> {
    const port = await this.lines.get(path)?.port;
    if (!port?.isOpen) throw new HostError('CONNECTION', `the serial line ${path} is not open`);
    await done((ended) => port.write(data, undefined, ended));
    // The end of write only means that the system has taken the bytes; drain waits until they are
    // sent.
    await done((ended) => port.drain(ended));
  }

  async close({ path }: { path: string }): Promise<void> {
    const line = this.lines.get(path);
    // With two users, the first close leaves one and returns; the second reaches zero and ends the
    // line.
    if (!line || --line.users > 0) return;
    await this.end(path, line);
  }

  async release(): Promise<void> {
    await Promise.all([...this.lines].map(([path, line]) => this.end(path, line)));
  }

  private begin(settings: SerialSettings): Line {
    const { path, baudRate } = settings;
    // The callback may name the line before it is assigned: connecting first waits for the
    // library, so no port can close before then.
    const line: Line = { baudRate, users: 0, port: this.connect(settings, () => this.forget(path, line)) };
    this.lines.set(path, line);
    // Whoever opened the line still gets the failure from its promise; this only clears the map.
    line.port.catch(() => this.forget(path, line));
    return line;
  }

  private async connect({ path, baudRate, dataBits = 8, stopBits = 1, parity = 'none' }: SerialSettings, onEnd: () => void): Promise<SerialPort> {
    const { SerialPort } = await library();
    // Not opened at once, so that the listeners are in place before the first data, and a failure
    // to open reaches the caller.
    const port = new SerialPort({ path, baudRate, dataBits, stopBits, parity, autoOpen: false });
    port.on('error', ({ message }) => console.log(`⚠️ serial line ${path}: ${message}`));
    port.on('data', (data: Buffer) => this.tell({ path, data }));
    port.once('close', onEnd);
    await done((ended) => port.open(ended));
    // Lines without these signals need none.
    await done((ended) => port.set({ dtr: true, rts: true }, ended)).catch(() => undefined);
    return port;
  }

  private async end(path: string, line: Line): Promise<void> {
    // Forgotten before the port closes, so that writes from now on are refused.
    this.forget(path, line);
    // A port that is still opening is waited for and then closed; one that failed needs nothing
    // more.
    const port = await line.port.catch(() => null);
    if (port?.isOpen) await done((ended) => port.close(ended)).catch(() => undefined);
  }

  private forget(path: string, line: Line): void {
    // The close event of an old port may come after a new line was begun on the same path, which
    // has to stay.
    if (this.lines.get(path) === line) this.lines.delete(path);
  }
}

/** A step of the library that tells its end to a function. */
function done(step: (ended: (error?: Error | null) => void) => unknown): Promise<void> {
  return new Promise((resolve, reject) => {
    step((error) => (error ? reject(new HostError('CONNECTION', error.message)) : resolve()));
  });
}
