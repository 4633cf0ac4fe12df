import { S } from '../../l10n/localization-service';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { SettingsService } from '../shell/settings-service';
import { DeviceTypeDetector } from './device-type-detector';
import { cut } from './slip';

/**
 * The printer that this machine knows by itself, without a network address or a USB number: built in, at a serial
 * adapter, or held by the system's Bluetooth. What it can't do it throws, in words for the cashier.
 */
export interface PrinterAdapter {
  readonly printerType: 'sunmi' | 'shouqianba' | 'generic';
  /** Whether there is such a printer. */
  init(): Promise<boolean>;
  printRaw(bytes: Uint8Array): Promise<void>;
  cutPaper(): Promise<void>;
  openCashDrawer(): Promise<void>;
}

export const PrinterAdapter = {
  async create(): Promise<PrinterAdapter> {
    const type = await shared(DeviceTypeDetector).detect();
    return type === 'sunmi' ? new SunmiPrinterAdapter() : new GenericPrinterAdapter(type === 'shouqianba' ? type : 'generic');
  },
};

/** The machine's one adapter, made when it is first needed. */
export class DevicePrinter {
  private adapter: Promise<PrinterAdapter> | undefined;

  get(): Promise<PrinterAdapter> {
    return (this.adapter ??= PrinterAdapter.create());
  }
}

class SunmiPrinterAdapter implements PrinterAdapter {
  readonly printerType = 'sunmi';
  private isBound = false;

  async init(): Promise<boolean> {
    this.isBound ||= await platform.builtInPrinter.bind();
    return this.isBound;
  }

  async printRaw(bytes: Uint8Array): Promise<void> {
    await this.bind();
    await platform.builtInPrinter.print(bytes);
  }

  /** Some have no knife: there the paper comes far enough to be torn off. */
  async cutPaper(): Promise<void> {
    await platform.builtInPrinter.cut().catch(() => platform.builtInPrinter.feed(4));
  }

  async openCashDrawer(): Promise<void> {
    await this.bind();
    await platform.builtInPrinter.openDrawer();
  }

  private async bind(): Promise<void> {
    if (!(await this.init())) throw new Error(S('printing.no_built_in'));
  }
}

/** A pulse of 100 ms for the drawer. */
const drawerKick = Uint8Array.of(0x1b, 0x70, 0x00, 0x32, 0xfa);

const tries = 3;
const betweenTries = 500;
const chunkLength = 4096;
const betweenChunks = 20;
/** How long a printer may take no byte. */
const patience = 10_000;

class GenericPrinterAdapter implements PrinterAdapter {
  /** The serial line that was opened for an earlier job. */
  private path: string | null = null;

  constructor(readonly printerType: 'generic' | 'shouqianba') {}

  async init(): Promise<boolean> {
    return (await this.connect()) !== null;
  }

  /** Looks for a printer more than once; but what may have reached one is not sent again, or it would print twice. */
  async printRaw(bytes: Uint8Array): Promise<void> {
    for (let attempt = 1; attempt <= tries; attempt++) {
      const send = await this.connect();
      if (send) return send(bytes);
      if (attempt < tries) await pause(betweenTries);
    }
    throw new Error(S('printing.no_device_printer'));
  }

  cutPaper(): Promise<void> {
    return this.printRaw(Uint8Array.from(cut));
  }

  openCashDrawer(): Promise<void> {
    return this.printRaw(drawerKick);
  }

  /** How to reach the printer; null when there is none. */
  private async connect(): Promise<((bytes: Uint8Array) => Promise<void>) | null> {
    if (await this.openLine()) return (bytes) => this.sendByLine(bytes);
    if (await platform.bluetoothPrinter.isConnected().catch(() => false)) return sendByBluetooth;
    return null;
  }

  private async openLine(): Promise<boolean> {
    if (this.path && (await isOpen(this.path))) return true;
    this.path = null;
    try {
      // Scales and displays hang on such lines too.
      const { aiCommPort, commScalePort, ledDisplayPort } = shared(SettingsService);
      const adapter = (await platform.serial.adapters()).find(({ deviceName }) => ![aiCommPort, commScalePort, ledDisplayPort].includes(deviceName));
      if (!adapter || !(await platform.serial.open({ path: adapter.deviceName, baudRate: 9600 }))) return false;
      this.path = adapter.deviceName;
      return true;
    } catch (error) {
      debugLog(`⚠️ 串口打印机无法打开: ${String(error)}`);
      return false;
    }
  }

  private async sendByLine(bytes: Uint8Array): Promise<void> {
    const path = this.path!;
    try {
      for (let start = 0; start < bytes.length; start += chunkLength) {
        if (start > 0) await pause(betweenChunks);
        await inTime(platform.serial.write({ path, data: bytes.slice(start, start + chunkLength) }));
      }
    } catch (error) {
      // Whatever the printer has not taken yet must not come out with the next job.
      this.path = null;
      await platform.serial.close({ path }).catch(() => undefined);
      throw error;
    }
  }
}

/** A line whose plug was pulled takes nothing, not even an empty message. */
const isOpen = (path: string): Promise<boolean> => platform.serial.write({ path, data: new Uint8Array() }).then(() => true, () => false);

async function sendByBluetooth(bytes: Uint8Array): Promise<void> {
  if (!(await inTime(platform.bluetoothPrinter.print(bytes)))) throw new Error(S('printing.broke_off'));
}

async function inTime<T>(work: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const impatience = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(S('printing.broke_off'))), patience);
  });
  return Promise.race([work, impatience]).finally(() => clearTimeout(timer));
}
