import { spawn } from 'node:child_process';
import { constants, open, readdir, readFile, realpath } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { UsbPrinter, UsbPrinterPlatform, UsbPrintJob } from '../src/platform/printers';
import { Turns } from '../src/utils/turns';
import { absent } from './files';
import { HostError } from './host-error';

/** Printers as Linux gives them to programs: a character device each, which takes bytes as they are. */
export class UsbPrinterHost implements UsbPrinterPlatform {
  private readonly turns = new Turns();

  constructor(
    private readonly devices = '/dev/usb',
    private readonly system = '/sys/class/usbmisc',
    private readonly patience = 10_000,
  ) {}

  async list(): Promise<UsbPrinter[]> {
    if (process.platform !== 'linux') throw new HostError('UNSUPPORTED', 'this system gives programs no USB printer');
    const names = (await readdir(this.devices).catch(absent<string[]>([]))).filter((name) => /^lp\d+$/.test(name)).sort();
    return Promise.all(names.map((name) => this.describe(name)));
  }

  async print({ vid, pid, data }: UsbPrintJob): Promise<boolean> {
    const printer = (await this.list()).find((printer) => printer.vid === vid && printer.pid === pid);
    if (!printer) throw new HostError('NO_DEVICE', `no printer ${vid}:${pid} is plugged in`);
    const { deviceName } = printer;
    // The system lets one program at a time write to a printer.
    await this.turns.take(() => this.send(deviceName, data), deviceName);
    return true;
  }

  private async describe(device: string): Promise<UsbPrinter> {
    // The device hangs on one of the plug's interfaces; what the maker tells of it lies a level above.
    const plug = dirname(await realpath(join(this.system, device, 'device')));
    const [vid, pid, manufacturer, product] = await Promise.all(
      ['idVendor', 'idProduct', 'manufacturer', 'product'].map((name) => readFile(join(plug, name), 'utf8').then((text) => text.trim(), absent(''))),
    );
    return { name: `${manufacturer} ${product}`.trim(), vid: vid!, pid: pid!, deviceName: join(this.devices, device) };
  }

  /**
   * Through a process of its own: a printer without paper holds whoever writes to it, and only a process can be called
   * back from there. What the printer has not taken by then is not printed later.
   */
  private async send(path: string, data: Uint8Array): Promise<void> {
    const device = await open(path, constants.O_WRONLY);
    const writer = spawn('cat', { stdio: ['pipe', device.fd, 'ignore'] });
    const ended = new Promise<number | null>((resolve, reject) => writer.once('error', reject).once('exit', resolve));
    await device.close();
    const patience = setTimeout(() => writer.kill('SIGKILL'), this.patience);
    const slices = function* (): Generator<Uint8Array> {
      for (let start = 0; start < data.length; start += 4096) {
        patience.refresh();
        yield data.subarray(start, start + 4096);
      }
    };
    // What breaks the pipe ends the writer too.
    pipeline(Readable.from(slices(), { objectMode: false }), writer.stdin!).catch(() => undefined);
    const code = await ended.finally(() => clearTimeout(patience));
    if (code === null) throw new HostError('SEND_TIMEOUT', `the printer takes nothing: ${path}`);
    if (code !== 0) throw new HostError('CONNECTION', `the printer broke off: ${path}`);
  }
}
