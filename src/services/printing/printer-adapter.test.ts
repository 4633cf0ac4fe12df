/*
 * Checks how the adapter finds its printer, cuts jobs into pieces and deals with a lost line. The
 * serial port is replaced by spies, so that each test sees the lengths written and decides when a
 * write fails. The last test goes without a printer and looks at the kind of device instead.
 */
import { expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import type { DeviceInformation } from '../../platform/device';
import { shared } from '../../utils/registry';
import { saveSettings } from '../shell/stored-settings';
import { DeviceTypeDetector } from './device-type-detector';
import { PrinterAdapter } from './printer-adapter';

/** A printer at the second of two serial adapters; at the first hangs the scale. */
async function plugIn(write: (bytes: Uint8Array) => Promise<void>) {
  await startTill();
  // The scale's port is set before the adapter is created, so that the printer has to be found at
  // the other one.
  await saveSettings({ ai_comm_port: '/dev/ttyUSB0' });
  const adapter = (deviceName: string) => ({ deviceName, vid: '', pid: '', deviceId: '' });
  vi.spyOn(platform.serial, 'adapters').mockResolvedValue([adapter('/dev/ttyUSB0'), adapter('/dev/ttyUSB1')]);
  const open = vi.spyOn(platform.serial, 'open').mockResolvedValue(true);
  const close = vi.spyOn(platform.serial, 'close').mockResolvedValue();
  vi.spyOn(platform.serial, 'write').mockImplementation(({ data }) => write(data));
  return { printer: await PrinterAdapter.create(), open, close };
}

test('a long job goes in pieces, over the line that is open', async () => {
  const taken: number[] = [];
  const { printer, open } = await plugIn(async ({ length }) => void taken.push(length));
  await printer.printRaw(new Uint8Array(10_000));
  await printer.cutPaper();
  // 10,000 bytes make 4096 + 4096 + 1808. The line is already open for the cut, and an empty write
  // goes ahead of its four bytes.
  expect(taken).toEqual([4096, 4096, 1808, 0, 4]);
  expect(open).toHaveBeenCalledExactlyOnceWith({ path: '/dev/ttyUSB1', baudRate: 9600 });
});

test('a printer that was unplugged between two jobs is opened anew; one that breaks off does not get the job twice', async () => {
  let isPlugged = true;
  const taken: number[] = [];
  const { printer, open, close } = await plugIn(async ({ length }) => {
    if (!isPlugged) throw new Error('gone');
    taken.push(length);
  });
  await printer.openCashDrawer();
  isPlugged = false;
  // The assignment is also the answer: open reports true and the printer is back.
  open.mockImplementation(async () => (isPlugged = true));
  await printer.openCashDrawer();
  expect(taken).toEqual([5, 5]);

  // The first answer is for the empty write on the open line, the second breaks off the job
  // itself. Part of it may be on paper by then, so it is not sent again.
  vi.mocked(platform.serial.write).mockResolvedValueOnce().mockRejectedValueOnce(new Error('broke off'));
  await expect(printer.printRaw(new Uint8Array(9))).rejects.toThrow('broke off');
  expect(close).toHaveBeenCalledOnce();
  expect(taken).toEqual([5, 5]);
});

// Each row fills one property and leaves the others empty, so that one alone decides the kind.
test.each<[Partial<DeviceInformation>, string]>([
  [{ manufacturer: 'SUNMI' }, 'sunmi'],
  [{ model: 'X-SQB2' }, 'shouqianba'],
  [{ brand: 'Generic' }, 'generic'],
])('%o is of the kind %s; one without its printer says so', async (device, type) => {
  await startTill();
  vi.spyOn(platform.device, 'information').mockResolvedValue({ brand: '', manufacturer: '', model: '', ...device } as DeviceInformation);
  expect(await shared(DeviceTypeDetector).detect()).toBe(type);
  const printer = await PrinterAdapter.create();
  expect(printer.printerType).toBe(type);
  // init answers false where printing rejects, so a caller can ask first without catching
  // anything.
  expect(await printer.init()).toBe(false);
  await expect(printer.printRaw(new Uint8Array(1))).rejects.toThrow(type === 'sunmi' ? 'printing.no_built_in' : 'printing.no_device_printer');
});
