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

  async list(): Promise<UsbPrinter[]> {
    const names = Buffer.from(await run(), 'base64').toString('utf8');
    return (this.installed = names.split('\n').filter(Boolean).map(described));
  }

  async print({ vid, pid, data }: UsbPrintJob): Promise<boolean> {
    const isMeant = (printer: UsbPrinter): boolean => printer.vid === vid && printer.pid === pid;
    const printer = this.installed.find(isMeant) ?? (await this.list()).find(isMeant);
    if (!printer) throw new HostError('NO_DEVICE', `no printer ${vid}:${pid} is installed and on`);
    await this.turns.take(() => send(printer.deviceName, data), printer.deviceName);
    return true;
  }
}

/** The spooler doesn't tell the product's numbers: those of its name stand for them. */
function described(name: string): UsbPrinter {
  const digest = createHash('sha256').update(name).digest('hex');
  return { name, vid: digest.slice(0, 4), pid: digest.slice(4, 8), deviceName: name };
}

async function send(printer: string, data: Uint8Array): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'till-'));
  try {
    const file = join(folder, 'slip');
    await writeFile(file, data);
    await run('-Printer', printer, '-File', file);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

const failures: Readonly<Record<string, [code: string, message: string]>> = {
  3: ['NO_DEVICE', 'the printer is off'],
  4: ['SEND_TIMEOUT', 'the printer takes nothing'],
};

function run(...parameters: readonly string[]): Promise<string> {
  const args = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-File', script, ...parameters];
  return new Promise((resolve, reject) => {
    const shell = execFile('powershell.exe', args, { windowsHide: true }, (error, output, reason) => {
      if (!error) return resolve(output.trim());
      reject(new HostError(...(failures[String(error.code)] ?? ['CONNECTION', reason.trim() || error.message])));
    });
    // It would wait for what it could read there.
    shell.stdin?.end();
  });
}
