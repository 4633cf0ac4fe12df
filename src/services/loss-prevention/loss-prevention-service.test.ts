/*
 * Follows traced labels from their number through label_print_log to payment, an alarm or
 * deletion, and on to the server's loss_alerts records. Tests start from openStation, which opens
 * a shop and switches the mode on at station 7, then drive the services and read the outcome back
 * from the table or the server. Writes to the log mostly catch their own errors and give null or
 * zero, so the stored rows are compared and not just the return values.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { Product } from '../../models/product';
import { platform } from '../../platform';
import { registerShared, shared } from '../../utils/registry';
import { sellWeight } from '../cart/add-product';
import { removeLine } from '../cart/cart-lines';
import { inStoreCode } from '../cart/in-store-code';
import { SaleService } from '../cart/sale-service';
import { settleSale } from '../checkout/settle-sale';
import { LossPreventionService } from './loss-prevention-service';
import { LossPreventionSyncService } from './loss-prevention-sync-service';

const apples = Product.create({ id: 1, name: '苹果', price: 10, unit: 'kg', isWeighed: 1, pluCode: '123' });
/**
 * Must end in a right check digit, or generateTraceNo gives null instead of a number.
 */
const barcode = inStoreCode('123', 10)!;
/**
 * With a null lineId the label belongs to no line at this till, so a sale settles it only through
 * a line that carries its number.
 */
const goods = { product: apples, quantity: 1, amount: 10, lineId: null };

async function openStation(): Promise<{ control: Awaited<ReturnType<typeof openShop>>; labels: LossPreventionService }> {
  const control = await openShop();
  const labels = shared(LossPreventionService);
  // The station number has to come first: setEnabled returns false and stores nothing while there
  // is none.
  await labels.saveDeviceSeq(7);
  await labels.setEnabled(true);
  return { control, labels };
}

/**
 * Rows come in the order of their trace numbers, not of printing, and the expected arrays below
 * rely on that.
 */
const stored = async (column: string): Promise<unknown[]> => (await database().query(`SELECT ${column} AS value FROM label_print_log ORDER BY trace_no`)).map(({ value }) => value);

test('labels are paid for with their sale, also after a restart; that of a removed line is not', async () => {
  const { labels } = await openStation();
  // Asked for at once, the three still get rising counters, so the order of this array is also the
  // order in which stored lists them.
  const numbers = await Promise.all([1, 2, 3].map(() => labels.generateTraceNo(barcode)));
  const [scanned, removed, printedHere] = numbers as [string, string, string];
  const service = shared(SaleService);
  // The third line is sold without a number; its label can be found only by the line id given to
  // recordPrint below.
  for (const traceNo of [scanned, removed, null]) sellWeight(service, apples, 1, traceNo);
  const [, second, third] = service.sale.lines;
  await labels.recordPrint(scanned, goods);
  await labels.recordPrint(removed, goods);
  await labels.recordPrint(printedHere, { ...goods, lineId: third!.id });
  service.change('removeLine', (sale) => ({ ...sale, lines: removeLine(sale.lines, second!.id) }));
  await service.save();
  // Saving an unpaid sale settles nothing: all three labels are still open at 0.
  expect(await stored('status')).toEqual([0, 0, 0]);

  // A fresh service has only what restore reads back, so both the scanned number and the line ids
  // must survive in the stored sale.
  const restarted = registerShared(SaleService, new SaleService());
  await restarted.restore();
  const payment = { payOrderNo: '', method: 'cash', amount: 20, channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null } as const;
  expect(await settleSale(restarted.sale, [payment])).toMatchObject({ finalAmount: 20 });
  // The first label is settled by the number on its line, the third through printedFor by its line
  // id. The second stays 0 because its line has left the sale.
  await expect.poll(() => stored('status')).toEqual([1, 0, 1]);
  expect(await labels.settleLabel(scanned, 7)).toMatchObject({ type: 'duplicate', message: expect.stringContaining('第 2 次') });
});

test('each label has its own number, which a month later names another one', async () => {
  const { labels } = await openStation();
  // Only Date is faked, so real timers go on running for whatever waits on them. Months count from
  // 0: this is 5 March, 10:00.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 5, 10) });
  onTestFinished(() => void vi.useRealTimers());
  // After the barcode come station 07, day 05 and counter 00001 or 00002. The third barcode has a
  // wrong check digit, so it gets null and uses up no counter.
  expect(await Promise.all([labels.generateTraceNo(barcode), labels.generateTraceNo(barcode), labels.generateTraceNo('2200123010002')])).toEqual([`${barcode}070500001`, `${barcode}070500002`, null]);
  await labels.recordPrint(`${barcode}070500001`, goods);
  await labels.settleLabel(`${barcode}070500001`, 7);
  vi.setSystemTime(new Date(2026, 3, 5, 9));
  // The stored date differs, so the counter starts over; as the number holds the day but not the
  // month, 5 April repeats that of 5 March.
  expect(await labels.generateTraceNo(barcode)).toBe(`${barcode}070500001`);
  await labels.recordPrint(`${barcode}070500001`, goods);
  // The new print takes the place of the settled row: one row is left, open again and with the new
  // date.
  expect([await stored('status'), await stored('print_date')]).toEqual([[0], ['2026-04-05']]);
  await expect(labels.saveDeviceSeq(100)).rejects.toThrow('100');
});

test('alarms that the server refuses are sent again, and what became of them', async () => {
  const { control, labels } = await openStation();
  const sync = shared(LossPreventionSyncService);
  // Neither label was recorded as printed here, yet settling each leaves a row that is due for a
  // report.
  for (const number of [1, 2]) await labels.settleLabel(`${barcode}07050000${number}`, 7);
  // The request as a whole succeeds but names the first label as failed, so uploadAlerts marks
  // just the second as reported.
  control.fail({ status: 200, body: { success: true, data: { failed: [`${barcode}070500001`] } } }, { action: 'report_alerts' });
  expect(await sync.uploadAlerts()).toBe(1);
  // 1 is still to be sent, 2 has been taken by the server.
  expect(await stored('upload_status')).toEqual([1, 2]);
  control.heal();
  expect(await sync.uploadAlerts()).toBe(1);
  expect(control.shop().records('loss_alerts').all()).toMatchObject([{ trace_no: `${barcode}070500001`, alert_type: 5 }]);
});

test('goods that are paid for after their alarm are no loss at the server either, also once they were put back on the shelf', async () => {
  const { control, labels } = await openStation();
  const sync = shared(LossPreventionSyncService);
  const codes = [`${barcode}070500001`, `${barcode}070500002`];
  for (const code of codes) await labels.recordPrint(code, goods);
  // The condition '1' matches every row, which puts both labels past their time with a report due,
  // without any waiting.
  await database().update('label_print_log', { status: 2, upload_status: 1 }, '1', []);
  await labels.handleOvertime(codes[1]!, 4);
  expect(await sync.uploadAlerts()).toBe(2);
  // Payment makes labels that were already reported due once more, including the one staff had
  // decided on, hence the second count of 2.
  for (const code of codes) await labels.settleLabel(code, 7);
  expect(await sync.uploadAlerts()).toBe(2);
  const paid = { settle_time: expect.any(Number) as number };
  // Two records and not four: the later report updates what the server holds for each label.
  expect(control.shop().records('loss_alerts').all()).toMatchObject([paid, paid]);
});

test('what was odd at a checkout reaches the server, though this till judges no labels', async () => {
  const { control, labels } = await openStation();
  shared(LossPreventionSyncService).attach();
  labels.overtimeScope = () => 'none';
  await labels.settleLabel(`${barcode}070500001`, 7);
  // settleLabel does not call onAnomaly itself. The first watch after start does, since reportAt
  // is 0 and a report is therefore due at once.
  labels.start();
  await expect.poll(() => control.shop().records('loss_alerts').all()).toMatchObject([{ alert_type: 5 }]);
});

test('a till that judges no labels forgets those of the others in time', async () => {
  const { labels } = await openStation();
  await platform.preferences.setString('loss_lan_role', 'slave');
  // With the mode off and a scope of 'none', watch skips the overtime scan but still reaches the
  // daily cleanup. recordPrint does not ask for the mode, so both rows are stored.
  await labels.setEnabled(false);
  labels.overtimeScope = () => 'none';
  const [own, old] = [`${barcode}070500001`, `${barcode}080500001`];
  for (const traceNo of [own, old]) await labels.recordPrint(traceNo, goods);
  // A print_time of 1 is a millisecond after the epoch, old enough for cleanup, while the till's
  // own label was printed just now and stays.
  await database().update('label_print_log', { is_mirror: 1, status: 2, print_time: 1 }, 'trace_no = ?', [old]);
  labels.start();
  await expect.poll(() => stored('trace_no')).toEqual([own]);
});
