/*
 * Runs the end of a shift against a test shop, a test printer and a real database, with the test
 * playing the cashier who answers the dialogs. A hand-over is started without awaiting it, the
 * dialog it opens is answered through the navigator, and only then is its result awaited; awaiting
 * it earlier would block the test. What counts is the result, the printed slips and the rows in
 * the till and on the server.
 */
import dayjs from 'dayjs';
import { expect, test, vi } from 'vitest';
import { setUpPrinter } from '../../../test/printer';
import { openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { Order } from '../../models/order';
import { Product } from '../../models/product';
import { addPiece } from '../../services/cart/cart-lines';
import { SaleService } from '../../services/cart/sale-service';
import { payInCash } from '../../services/checkout/pay-sale';
import { OrderService } from '../../services/orders/order-service';
import { tell } from '../../services/shell/notices';
import { NetworkManager } from '../../services/sync/network-manager';
import { closeFormerShift } from '../../services/shifts/shift';
import { shared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { tellOfFormerShift } from './former-shift';
import { ShiftHandoverState } from './shift-handover-state';

/**
 * The dialog opens only after asynchronous work, hence the waiting. Closing takes it off the stack
 * at once, so a second call with the same name meets a newly opened dialog.
 */
const answer = async (name: string, value?: unknown): Promise<void> => {
  await vi.waitFor(() => expect(navigator().top?.name).toBe(name));
  navigator().top!.close(value);
};

/**
 * One amount serves as total, paid and cash, so the sale adds exactly that much to the cash of the
 * shift.
 */
const sell = (orderNo: string, amount: number) =>
  new OrderService().createOrder(Order.create({ orderNo, items: [], totalAmount: amount, finalAmount: amount, paidAmount: amount, cashAmount: amount, paymentMethod: 'cash', status: 'paid', employeeId: 1 }), []);

async function openDialog(): Promise<ShiftHandoverState> {
  const state = new ShiftHandoverState();
  await state.load();
  return state;
}

test('a shift that can’t be stored stays open; once it is, it is printed and sent with what was sold until then', async () => {
  const control = await openShop();
  await shared(NetworkManager).checkConnection();
  const { printer } = await setUpPrinter();
  await sell('A1', 12.5);
  const state = await openDialog();
  // Takings are counted in cents while orders hold 12.5.
  expect(state.shift?.takings.sales.cash).toBe(1250);
  // While the dialog stands.
  await sell('A2', 0.1);
  // A sale of 10 with 4.00 paid stays unfinished; its cash has to show up apart from that of
  // finished orders.
  const half = shared(SaleService);
  half.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, Product.create({ id: 1, name: '茶', price: 10 })) }));
  expect(await payInCash(half, 400)).toMatchObject({ state: 'part' });

  // Makes each insert of a shift record fail until the trigger is dropped, while other tables
  // still take rows.
  await database().execute("CREATE TRIGGER disk_full BEFORE INSERT ON shift_records BEGIN SELECT RAISE(ABORT, 'disk full'); END");
  const left = state.handOver();
  // The first call is still under way, so the second is turned down with false and opens no dialog
  // of its own.
  expect(await state.handOver()).toBe(false);
  await answer('NotStoredDialog', 'leave');
  // Leaving without a stored record counts as done, yet nothing may be printed or queued for it.
  expect([await left, printer.slips, await database().query('SELECT id FROM sync_queue WHERE table_name = ?', ['shift_records'])]).toEqual([true, [], []]);
  const stayed = state.handOver();
  await answer('NotStoredDialog', 'again');
  // Trying again fails again and brings the dialog back; closed without an answer, it means
  // staying.
  await answer('NotStoredDialog');
  expect(await stayed).toBe(false);
  await database().execute('DROP TRIGGER disk_full');

  expect(await state.handOver()).toBe(true);
  // 12.50 and 0.10 make 12.60, so the order sold after the dialog was loaded is included; the 4.00
  // of the unfinished sale stands on its own.
  expect(printer.slips[0]?.text).toMatch(/应交现金 +[¥￥]?12\.60\s+待入账现金 +[¥￥]?4\.00/);
  expect(await database().query('SELECT shift_no, is_synced FROM shift_records')).toEqual([{ shift_no: state.shift!.shiftNo, is_synced: 1 }]);
  // The part payment is in neither figure: 12.6 in cash from two orders.
  expect(control.shop().records('shift_records').all()).toMatchObject([{ actual_cash: 12.6, order_count: 2 }]);
  expect(control.shop().records('orders').all()).toHaveLength(2);
});

test('without server and paper the shift is over all the same; the sheet can be printed again, the record goes later', async () => {
  const control = await openShop();
  const { printer } = await setUpPrinter();
  await control.goOffline();
  await shared(NetworkManager).checkConnection();
  await printer.unplug();
  const state = await openDialog();
  const done = state.handOver();
  await vi.waitFor(() => expect(navigator().top?.name).toBe('ConfirmDialog'));
  // Paper has to be back before the answer, since agreeing prints at once.
  await printer.plugIn();
  navigator().top!.close(true);
  expect(await done).toBe(true);
  expect(printer.slips).toHaveLength(1);
  // The record is stored but not yet sent, and one queue row stands for its later upload.
  expect(await database().query('SELECT is_synced, (SELECT COUNT(*) FROM sync_queue WHERE table_name = ?) AS waiting FROM shift_records', ['shift_records'])).toEqual([{ is_synced: 0, waiting: 1 }]);
});

test('a document that waits to be opened again goes with the program only if its cashier says so', async () => {
  await openShop();
  const state = await openDialog();
  // A notice with an action is what makes the hand-over ask first; its `run` is never needed here.
  tell('采购入库单: 繁忙', { topic: 'document 1', action: { text: '重新打开', run: () => undefined } });
  const done = state.handOver();
  await answer('ConfirmDialog', false);
  // Refusing ends the hand-over before anything is stored.
  expect([await done, await database().query('SELECT shift_no FROM shift_records')]).toEqual([false, []]);
});

test('whoever begins a new shift hears what cash the former one owes, and gets its sheet', async () => {
  await openShop();
  const { printer } = await setUpPrinter();
  await sell('A1', 12.5);
  // Nobody else has begun one: there is none to close.
  expect(await closeFormerShift()).toBeNull();
  // Moves the login two hours back; the same call that gave null before now returns a closed
  // shift.
  await database().execute('UPDATE local_employees SET last_login_time = ?', [dayjs().subtract(2, 'hour').format('YYYY-MM-DDTHH:mm:ss')]);
  const told = tellOfFormerShift((await closeFormerShift())!);
  await answer('NoticeDialog');
  await told;
  await expect.poll(() => printer.slips[0]?.text).toMatch(/应交现金 +[¥￥]?12\.50/);
  // The stored cash equals the one sale and the amount on the sheet.
  expect(await database().query('SELECT actual_cash FROM shift_records')).toEqual([{ actual_cash: 12.5 }]);
});
