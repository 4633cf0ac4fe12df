/*
 * Drives the print queue through the receipt printer, against an emulated printer, a hanging
 * connection or a small server of its own. What the caller is told and what comes out on paper are
 * checked apart, because a job counts as printed once its bytes are written. That is why the slips
 * are polled for.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { setUpPrinter } from '../../../test/printer';
import { startTill } from '../../../test/till';
import { Order } from '../../models/order';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { ESCPOSReceiptPrinter } from './escpos-receipt-printer';
import { PrinterConfigService } from './printer-config-service';

const order = (orderNo: string) => Order.create({ orderNo, totalAmount: 5, finalAmount: 5, paidAmount: 5, paymentMethod: 'cash', status: 'paid', items: [] });
const receipt = (orderNo: string) => shared(ESCPOSReceiptPrinter).printOrder(order(orderNo));
const numbers = (slips: readonly { text: string }[]) => slips.map(({ text }) => /订单号: (\w+)/.exec(text)?.[1]);

afterEach(() => void vi.useRealTimers());

test('slips come out whole, one after another, as often as the printer is set to', async () => {
  await startTill();
  expect(await receipt('A0')).toEqual({ state: 'noPrinter' });
  const { printer } = await setUpPrinter({ copies: 2 });
  expect(await Promise.all([receipt('A1'), receipt('A2')])).toEqual([{ state: 'printed' }, { state: 'printed' }]);
  // Both copies of a slip come before the next slip, although the two orders were sent at the same
  // moment.
  await expect.poll(() => numbers(printer.slips)).toEqual(['A1', 'A1', 'A2', 'A2']);
});

test('a printer that is unplugged prints again once it is back', async () => {
  await startTill();
  const { printer } = await setUpPrinter();
  await printer.unplug();
  expect(await receipt('A1')).toEqual({ state: 'failed', reason: expect.stringContaining('printing.unreachable') });
  await printer.plugIn();
  expect(await receipt('A2')).toEqual({ state: 'printed' });
  // A1 failed and is not made up for later: the queue keeps no job that went wrong.
  await expect.poll(() => numbers(printer.slips)).toEqual(['A2']);
});

test('behind a slip that hangs the next one waits, but not for ever', async () => {
  await startTill();
  const { printer } = await setUpPrinter();
  let giveUp: (error: Error) => void = () => undefined;
  // Just the first write hangs, until giveUp rejects it; later ones reach the emulated printer.
  vi.spyOn(platform.tcp, 'write').mockReturnValueOnce(new Promise((_, reject) => (giveUp = reject)));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const [hanging, impatient] = [receipt('A1'), receipt('A2')];
  // A1 must have its turn before the clock moves. Its own patience ends there, so the 30 seconds
  // run out for A2 alone.
  await vi.waitFor(() => expect(platform.tcp.write).toHaveBeenCalled());
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await impatient).toEqual({ state: 'failed', reason: 'printing.busy' });
  // A3 still queues behind A1. The turn of A2 comes in between, but its job was replaced by an
  // empty one when it gave up, so it never reaches the paper.
  const patient = receipt('A3');
  giveUp(Object.assign(new Error(), { code: 'SEND_TIMEOUT' }));
  expect(await hanging).toEqual({ state: 'failed', reason: 'printing.broke_off' });
  expect(await patient).toEqual({ state: 'printed' });
  vi.useRealTimers();
  await expect.poll(() => numbers(printer.slips)).toEqual(['A3']);
});

test('a kitchen printer that hangs holds up no receipt', async () => {
  await startTill();
  const { config } = await setUpPrinter();
  // Another address is another place for the queue, so this printer has a line of its own.
  const kitchen = { ...config, id: '2', type: 'kitchen', ipAddress: 'kitchen.invalid' } as const;
  const { connect } = platform.tcp;
  let giveUp = (): void => undefined;
  vi.spyOn(platform.tcp, 'connect').mockImplementation((address) => (address.host === 'kitchen.invalid' ? new Promise((_, reject) => (giveUp = () => reject(new Error('off')))) : connect.call(platform.tcp, address)));
  const ticket = shared(ESCPOSReceiptPrinter).printTestReceipt(kitchen, '后厨');
  expect(await receipt('A1')).toEqual({ state: 'printed' });
  giveUp();
  expect(await ticket).toBe(false);
});

test('what follows the drawer reaches a printer that serves one connection at a time, also by another of its settings', async () => {
  await startTill();
  const jobs: number[] = [];
  let isBusy = false;
  // allowHalfOpen lets the server keep its side open after the till has ended its own, as a
  // printer does that is still at work. Whoever connects meanwhile is thrown out, so the next job
  // must wait for the close and not merely for the write.
  const server = createServer({ allowHalfOpen: true }, (line) => {
    line.on('error', () => undefined);
    if (isBusy) return line.destroy();
    isBusy = true;
    let length = 0;
    line.on('data', (data) => (length += data.length)).on('end', () => {
      jobs.push(length);
      // As long as its drawer or its paper takes.
      setTimeout(() => {
        // Free first, then the end: the till may connect again as soon as it sees the line closed.
        isBusy = false;
        line.end();
      }, 100);
    });
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  // Port 0 lets the system choose one, which is known only once the server listens.
  await once(server, 'listening');
  const { config } = await setUpPrinter({ port: (server.address() as AddressInfo).port });
  const till = shared(ESCPOSReceiptPrinter);
  // The other id and type do not matter: the queue goes by address and port, so all three jobs
  // share one line.
  expect(await Promise.all([till.openCashDrawer(), receipt('A1'), till.printTestReceipt({ ...config, id: '2', type: 'kitchen' }, '后厨')])).toEqual([true, { state: 'printed' }, true]);
  // A drawer pulse is five bytes long, a slip is longer; this shows the order of the jobs.
  await expect.poll(() => jobs.map((length) => length > 5)).toEqual([false, true, true]);
});

test('the drawer opens by the receipt printer, and says so when it did not; labels are never cut', async () => {
  await startTill();
  const till = shared(ESCPOSReceiptPrinter);
  expect(await till.openCashDrawer()).toBe(false);
  const { printer, config } = await setUpPrinter({ type: 'label' });
  expect(await till.printTestReceipt(config, '标签')).toBe(true);
  // The drawer is looked for at a receipt printer, so the label printer has to become one first.
  await shared(PrinterConfigService).savePrinter({ ...config, type: 'receipt' });
  expect(await till.openCashDrawer()).toBe(true);
  await expect.poll(() => printer).toMatchObject({ drawerPulses: 1, slips: [{ isCut: false }] });
  await shared(PrinterConfigService).savePrinter({ ...config, type: 'receipt', connectionMode: 'usb' });
  expect(await till.openCashDrawer()).toBe(false);
});
