import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { ConnectionMode, PrinterConfigModel } from '../../models/printer-config-model';
import { errorCode, platform } from '../../platform';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { DevicePrinter } from './printer-adapter';
import { cut } from './slip';
import { printToUsb } from './windows-printer';

const longestWait = 30_000;

const usualPort = 9100;

/** Tells that a printer has all of a job; whoever waits for it need not wait until the printer is free again. */
type Taken = () => void;

/** Brings documents to their printers: to each one at a time, since two slips must not mix on one paper. */
export class PrintQueue {
  /** The end of each printer's last job, by where the printer is. */
  private readonly last = new Map<string, Promise<void>>();

  /** Returns once the printer has taken the bytes; throws what went wrong. Nothing is sent twice. */
  print(printer: PrinterConfigModel, bytes: Uint8Array, { cutAfter = false } = {}): Promise<void> {
    return this.inTurn(placeOf(printer), (taken) => send(printer, bytes, cutAfter && printer.autoCut, taken));
  }

  private inTurn(place: string, job: (taken: Taken) => Promise<void>): Promise<void> {
    return new Promise((resolve, reject) => {
      let begin = job;
      const patience = setTimeout(() => {
        begin = () => Promise.resolve();
        reject(new Error(S('printing.busy')));
      }, longestWait);
      const before = this.last.get(place) ?? Promise.resolve();
      this.last.set(
        place,
        before.then(() => {
          clearTimeout(patience);
          return begin(resolve).then(resolve, reject);
        }),
      );
    });
  }
}

/** Several settings can name the same printer. */
function placeOf({ connectionMode, ipAddress, port, usbVid, usbPid }: PrinterConfigModel): string {
  if (connectionMode === 'network') return `${ipAddress}:${port ?? usualPort}`;
  return connectionMode === 'usb' ? `usb ${usbVid}:${usbPid}` : 'device';
}

/** Whether the machine knows this printer by itself. */
export const isOfDevice = (mode: ConnectionMode): boolean => mode === 'parallel' || mode === 'driver' || mode === 'bluetooth';

function send(printer: PrinterConfigModel, bytes: Uint8Array, cuts: boolean, taken: Taken): Promise<void> {
  // A label ends where the next one begins.
  const whole = cuts && printer.type !== 'label' ? Uint8Array.from([...bytes, ...cut]) : bytes;
  if (printer.connectionMode === 'network') return sendToNetwork(printer, whole, taken);
  if (printer.connectionMode === 'usb') return sendToUsb(printer, whole);
  if (isOfDevice(printer.connectionMode)) return sendToDevice(bytes, cuts);
  return Promise.reject(new Error(S('printing.disabled')));
}

async function sendToNetwork({ ipAddress, port }: PrinterConfigModel, bytes: Uint8Array, taken: Taken): Promise<void> {
  if (!ipAddress) throw new Error(S('printing.no_address'));
  const connection = await platform.tcp.connect({ host: ipAddress, port: port ?? usualPort, timeout: 5000 });
  try {
    await platform.tcp.write(connection, bytes);
    taken();
  } finally {
    // Many printers serve one connection at a time, and drop the next while they still have this one.
    await platform.tcp.close(connection);
  }
}

async function sendToUsb({ usbVid, usbPid }: PrinterConfigModel, bytes: Uint8Array): Promise<void> {
  if (!usbVid || !usbPid) throw new Error(S('printing.no_usb_device'));
  if (!(await printToUsb(usbVid, usbPid, bytes))) throw new Error(S('printing.broke_off'));
}

async function sendToDevice(bytes: Uint8Array, cuts: boolean): Promise<void> {
  const adapter = await shared(DevicePrinter).get();
  await adapter.printRaw(bytes);
  // A slip that hangs together with the next one is still a slip.
  if (cuts) await adapter.cutPaper().catch(() => undefined);
}

const reasons: Readonly<Record<string, TextKey>> = {
  NO_CONNECTION: 'printing.unreachable',
  CONNECT_TIMEOUT: 'printing.unreachable',
  NO_DEVICE: 'printing.unreachable',
  SEND_TIMEOUT: 'printing.broke_off',
  CONNECTION: 'printing.broke_off',
};

/** Why nothing was printed, as the cashier is told. */
export function printTrouble(error: unknown): string {
  const reason = reasons[errorCode(error)];
  return reason ? S(reason) : errorText(error);
}
