/*
 * Drives the silent handover through the database: a cashier and some orders are stored, the
 * handover runs, and the shift record, its sync queue entry and the cleared login are read back. A
 * second handover on the same till must take only what came in after the first. The last test
 * covers a till without a user.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { silentHandover } from './silent-handover';

const rows = (table: string) => database().query(`SELECT * FROM ${table}`);

beforeEach(async () => {
  // A completed handover reports itself on the console.
  vi.spyOn(console, 'log').mockReturnValue();
  await startTill();
});

test("the day's takings are stored, and on their way to the server, before the till ends", async () => {
  const credentials = { merchantId: 'shop-8', userName: '小王', password: 'x', keepShift: false, token: '', userType: 'employee', loginAccount: 'shop-8-A2' } as const;
  await shared(StorageService).saveUserCredentials(credentials);
  const now = Math.floor(Date.now() / 1000) - 1;
  const order = (number: number, values: object) => database().insert('orders', { id: `${number}`, order_no: `${number}`, merchant_id: 8, created_at: now, ...values });
  await order(1, { payment_status: 'paid', payment_method: 'cash', total_amount: 0.1 });
  await order(2, { payment_status: 'paid', payment_method: 'cash', total_amount: 0.2 });
  await order(3, { payment_status: 'paid', payment_method: 'wechat', total_amount: 10 });
  await order(4, { payment_status: 'paid', payment_method: null, total_amount: 5 });
  await order(5, { payment_status: 'refunded', payment_method: 'cash', total_amount: 7, refund_amount: 3 });
  await order(6, { payment_status: 'paid', payment_method: 'cash', total_amount: 99, created_at: now - 86_400 });

  // Errors are caught inside, so this await succeeds even when nothing was stored; only the rows
  // read below prove the handover.
  await silentHandover();
  const [shift] = await rows('shift_records');
  expect(shift).toMatchObject({
    merchant_id: 'shop-8', cashier_id: 'A2', cashier_name: '小王', order_count: 4, total_amount: 12.3, cash_amount: 0.3, actual_cash: 0.3, wechat_amount: 10, refund_total: 3, recharge_total: 0, status: 'auto_upgrade', is_synced: 0,
  });
  // No number is passed in, so closeShift builds one from the current milliseconds.
  expect(shift!.shift_no).toMatch(/^AUTO_\d{13}$/);
  // Stored in the same transaction as the record and the cleared login.
  expect(await rows('sync_queue')).toMatchObject([{ table_name: 'shift_records', record_id: shift!.id, operation: 'INSERT' }]);
  expect(await rows('local_employees')).toMatchObject([{ last_login_time: null }]);

  // The installer was cancelled, and started once more.
  const later = Math.floor(Date.now() / 1000);
  // The login is cleared by now, so without a new sale closeShift would return null and leave no
  // second record.
  await order(7, { payment_status: 'paid', payment_method: 'cash', total_amount: 4, created_at: later });
  await vi.waitFor(() => expect(Date.now() / 1000).toBeGreaterThan(later + 1), 2000);
  // Earlier orders carry the first shift's id, which leaves order 7 alone.
  await silentHandover();
  expect((await rows('shift_records'))[1]).toMatchObject({ order_count: 1, total_amount: 4, refund_total: 0 });
});

test('with nobody logged in there is no shift to close', async () => {
  // Turns back before closeShift, which throws without a user.
  await silentHandover();
  expect(await rows('shift_records')).toEqual([]);
});
