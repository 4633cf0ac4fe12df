/*
 * Checks how printer records in the preferences are read, ordered, chosen and removed. Each test
 * starts a till and writes raw records past the service, so that they can hold what savePrinter
 * would not write. One service serves them all, as it keeps nothing between calls.
 */
import { expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { PrinterConfigModel } from '../../models/printer-config-model';
import { platform } from '../../platform';
import { PrinterConfigService } from './printer-config-service';

const service = new PrinterConfigService();
const usb = { name: 'POS-58', vid: '0483', pid: '5743', deviceName: '' };
const store = (id: string, record: object) => platform.preferences.setString(`printer_config_${id}`, JSON.stringify({ id, name: id, ...record }));

test('printers are kept as they were set up; a damaged one is left out', async () => {
  await startTill();
  const kitchen = PrinterConfigModel.create({ id: '12', name: '后厨', type: 'kitchen', connectionMode: 'network', paperWidth: 80, blankLines: 0, autoCut: true, openCashDrawer: false, copies: 2, ipAddress: '10.0.0.9', kitchenCategories: '1,2' });
  expect(await service.savePrinter(kitchen)).toBe(true);
  // Old words are still read: LPT becomes parallel, and what the record lacks is filled in, such
  // as 48 for the paper and 2 blank lines.
  await store('9', { type: 'receipt', connectionMode: 'LPT' });
  // The port is text instead of a number, which makes the record unreadable.
  await store('10', { port: '9100' });
  // Printer 9 comes before 12 although it was stored later: ids are compared as numbers.
  expect(service.getAllPrinters()).toMatchObject([{ id: '9', type: 'receipt', connectionMode: 'parallel', paperWidth: 48, blankLines: 2, copies: 1, port: 9100, isEnabled: true }, kitchen]);
  expect(await service.deletePrinter('12')).toBe(true);
  expect(service.getPrintersByType('kitchen')).toEqual([]);
});

test('receipts go to the first printer that is in use, or else to the first', async () => {
  await startTill();
  expect(service.getDefaultConfig()).toBeNull();
  await store('1', { isEnabled: false });
  await store('2', { isEnabled: false });
  expect(service.getDefaultConfig()?.id).toBe('1');
  // Overwrites the record of the same id; without isEnabled it counts as in use.
  await store('2', {});
  expect(service.getDefaultConfig()?.id).toBe('2');
  expect(service.getLabelPrinterConfig()).toBeNull();
});

test('the first start makes a printer at a USB plug ready for receipts, and drops those of ports that are gone', async () => {
  await startTill();
  const list = vi.spyOn(platform.usbPrinter, 'list').mockResolvedValue([usb]);
  await store('1', { connectionMode: 'ConnectionMode.parallel' });
  await service.initDefaultPrinters();
  const printers = service.getAllPrinters();
  expect(printers).toMatchObject([{ name: '小票', connectionMode: 'usb', paperWidth: 58, openCashDrawer: true, usbVid: '0483', usbPid: '5743' }]);
  await service.deletePrinter(printers[0]!.id);
  // The second start neither looks for USB printers nor brings back the deleted one.
  await service.initDefaultPrinters();
  expect(service.getAllPrinters()).toEqual([]);
  expect(list).toHaveBeenCalledOnce();
});
