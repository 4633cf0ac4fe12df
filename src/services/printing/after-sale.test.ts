/*
 * Checks what follows a sale: the receipt, the drawer and the warnings to the cashier. Sales go
 * through the same steps as at the till, and `Notices` shows what was told. Printing may still be
 * under way when a sale returns, so its outcome is polled for. The last test restarts the platform
 * on the same machine to see which printers its settings then hold.
 */
import { expect, test } from 'vitest';
import { connectPrinter, DemoPrinter } from '../../../demo/devices/printer';
import { setUpPrinter } from '../../../test/printer';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Order } from '../../models/order';
import type { PaymentMethod, PaymentRecord } from '../../models/payment-record';
import { Sale } from '../../models/sale';
import { installPlatform, platform } from '../../platform';
import { shared } from '../../utils/registry';
import { takeAfterSaleSteps } from '../checkout/after-sale-steps';
import { Notices } from '../shell/notices';
import { printReceipt, printSaleReceipt } from './after-sale';
import { PrinterConfigService } from './printer-config-service';

const sell = async (orderNo: string, method: PaymentMethod) =>
  takeAfterSaleSteps({
    books: await database().database(),
    sale: Sale.begin('touch'),
    order: Order.create({ orderNo, totalAmount: 5, finalAmount: 5, paidAmount: 5, paymentMethod: method, status: 'paid', items: [] }),
    payments: [{ method, amount: 5 } as PaymentRecord],
    moves: [],
    atTill: true,
  });
const warnings = () => shared(Notices).current.filter(({ kind }) => kind === 'warning').map(({ message }) => message);

test('a sale prints its receipt unless that is switched off, and cash opens the drawer', async () => {
  await startTill();
  // No printer is set up yet, and a shop without one is not warned with every sale.
  await sell('A0', 'cash');
  expect(warnings()).toEqual([]);

  const { printer } = await setUpPrinter();
  await sell('A1', 'cash');
  await sell('A2', 'wechat');
  await expect.poll(() => printer.slips.map(({ text }) => text)).toEqual([expect.stringContaining('A1'), expect.stringContaining('A2')]);
  await platform.preferences.setBool('receipt_print_enabled', false);
  await sell('A3', 'cash');
  // A1 and A3 were paid in cash and A2 was not, which makes two pulses. The drawer opens even
  // though receipts are switched off.
  await expect.poll(() => printer.drawerPulses).toBe(2);
  expect(printer.slips).toHaveLength(2);

  await platform.preferences.setBool('receipt_print_enabled', true);
  await printer.unplug();
  await sell('A4', 'wechat');
  await expect.poll(warnings).toEqual(['printing.failed']);
});

test('a printer that is set out of use keeps quiet, unless a slip is asked for', async () => {
  await startTill();
  await setUpPrinter({ connectionMode: 'disabled' });
  const order = Order.create({ orderNo: 'A1', totalAmount: 5, finalAmount: 5, paidAmount: 5, paymentMethod: 'cash', status: 'paid', items: [] });
  // The receipt after a sale first looks whether a printer is in use; `printReceipt` below skips
  // that question and so tells of the failure.
  await printSaleReceipt(order, Sale.begin('touch'));
  expect(warnings()).toEqual([]);
  await printReceipt(order, { member: null, level: null });
  expect(warnings()).toEqual(['printing.failed']);
});

test('the demo printer is found at its new place after a restart, and leaves the till to a printer of the shop', async () => {
  const { machine } = await startTill();
  const printer = new DemoPrinter();
  // Each call is a restart: the demo printer enters its current port in the preferences, then the
  // platform is installed again and the list is read.
  const configs = async () => {
    await connectPrinter(printer, machine.preferences);
    await installPlatform(machine);
    return shared(PrinterConfigService).getAllPrinters();
  };
  printer.port = 1000;
  const [first] = await configs();
  // A setting made by the shop, which must outlive the move to another port.
  await shared(PrinterConfigService).savePrinter({ ...first!, paperWidth: 58 });
  printer.port = 2000;
  expect(await configs()).toMatchObject([{ paperWidth: 58, port: 2000 }]);
  // With a second printer in the list the demo printer still follows its port, but stands behind
  // the shop's own.
  await shared(PrinterConfigService).savePrinter({ ...first!, id: '7', port: 9100 });
  printer.port = 3000;
  expect(await configs()).toMatchObject([{ id: '7' }, { port: 3000 }]);
  // Once deleted, the demo printer does not come back as long as the shop has a printer of its
  // own.
  await shared(PrinterConfigService).deletePrinter(first!.id);
  expect(await configs()).toMatchObject([{ id: '7' }]);
});
