import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { UsbPrinter, UsbPrinterPlatform, UsbPrintJob } from '../src/platform/printers';
import { Turns } from '../src/utils/turns';
import { HostError } from './host-error';

const script = join(import.meta.dirname, 'windows-printers.ps1');

/** Printers as Windows gives them to programs: by name, through its spooler, which a script reaches that Windows can run by itself. */
export class WindowsPrinterHost implements UsbPrinterPlatform {
  private readonly turns = new Turns();
  private installed: UsbPrinter[] = [];

  /** Milliseconds, beyond what the script itself waits for a printer: a service of Windows that hangs must not hold up each later slip. */
  constructor(private readonly patience = 60_000) {}

  async list(): Promise<UsbPrinter[]> {
    const names = Buffer.from(await run(this.patience), 'base64').toString('utf8');
    return (this.installed = names.split('\n').filter(Boolean).map(described));
  }

  async print({ vid, pid, data }: UsbPrintJob): Promise<boolean> {
    const isMeant = (printer: UsbPrinter): boolean => printer.vid === vid && printer.pid === pid;
    const printer = this.installed.find(isMeant) ?? (await this.list()).find(isMeant);
    if (!printer) throw new HostError('NO_DEVICE', `no printer ${vid}:${pid} is installed and on`);
    await this.turns.take(() => this.send(printer.deviceName, data), printer.deviceName);
    return true;
  }

  private async send(printer: string, data: Uint8Array): Promise<void> {
    const folder = await mkdtemp(join(tmpdir(), 'till-'));
    try {
      const file = join(folder, 'slip');
      await writeFile(file, data);
      await run(this.patience + data.length / 10, '-Printer', printer, '-File', file);
    } finally {
      // A virus scanner may hold it for a moment: the slip is printed all the same.
      await rm(folder, { recursive: true, force: true }).catch(() => undefined);
    }
  }
}

/** The spooler doesn't tell the product's numbers: those of its name stand for them. */
function described(name: string): UsbPrinter {
  const digest = createHash('sha256').update(name).digest('hex');
  return { name, vid: digest.slice(0, 4), pid: digest.slice(4, 8), deviceName: name };
}

const failures: Readonly<Record<string, [code: string, message: string]>> = {
  3: ['NO_DEVICE', 'the printer is off'],
  4: ['SEND_TIMEOUT', 'the printer takes nothing'],
};

function run(timeout: number, ...parameters: readonly string[]): Promise<string> {
  const args = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-File', script, ...parameters];
  return new Promise((resolve, reject) => {
    const shell = execFile('powershell.exe', args, { windowsHide: true, timeout: Math.ceil(timeout) }, (error, output, reason) => {
      if (!error) return resolve(output.trim());
      if (error.killed) return reject(new HostError('SEND_TIMEOUT', 'Windows does not answer'));
      reject(new HostError(...(failures[String(error.code)] ?? ['CONNECTION', reason.trim() || error.message])));
    });
    // It would wait for what it could read there.
    shell.stdin?.end();
  });
}
