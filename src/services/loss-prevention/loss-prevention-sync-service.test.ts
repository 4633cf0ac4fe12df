/*
 * Checks against a test server how a till comes by its station number and how the summary of a day
 * is counted and sent. The number given is stored together with its merchant, and the last summary
 * day under a key for each merchant, so the tests switch logins to show that one shop's state does
 * not stand in for another's.
 */
import { expect, test } from 'vitest';
import { demoMerchant } from '../../../demo/logins';
import { openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { localDateText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { AuthService } from '../session/auth-service';
import { LossPreventionService } from './loss-prevention-service';
import { LossPreventionSyncService } from './loss-prevention-sync-service';

test('a till has a station number of its own in each shop, unless staff have given it one', async () => {
  const control = await openShop();
  const station = () => platform.preferences.getInt('loss_prevention_device_seq');
  // Polled because the number arrives by a request of its own, which opening the shop does not
  // wait for.
  await expect.poll(station).toBe(1);
  expect(platform.preferences.getString('loss_prevention_device_alias')).toBe('1号秤');

  // Another till of the next shop was there first.
  control.openShop({ merchantId: '100002', phone: '13900139000', password: '654321', name: '二店' }).records('scale_stations').add({ device_code: 'other' });
  await shared(AuthService).loginWithPhone('13900139000', '654321');
  // The number given before names the first merchant, so it doesn't count here and the till
  // registers anew. Station 1 is taken by the other device, which leaves 2.
  await expect.poll(station).toBe(2);

  // 7 differs from the number last given, which is how registerDevice tells that staff entered it;
  // it then stores the server's number but leaves this one on the labels.
  await platform.preferences.setInt('loss_prevention_device_seq', 7);
  await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password);
  await shared(LossPreventionSyncService).ensureStation();
  expect(station()).toBe(7);

  // Accepted, but without a device_seq: registerDevice treats this as a failure and answers false
  // instead of throwing.
  control.fail({ status: 200, body: { success: true, data: {} } }, { action: 'register_device' });
  expect(await shared(LossPreventionSyncService).registerDevice()).toBe(false);
});

test('the summary of a day counts the labels of this till alone', async () => {
  const control = await openShop();
  const label = { barcode13: '2201000012342', device_seq: 1, print_date: '2026-05-01', print_time: 1, amount: 8, status: 2 };
  await database().insert('label_print_log', { ...label, trace_no: 'own' });
  // Status 0 with a deadline long past counts as overtime too, even though this till has not
  // marked it.
  await database().insert('label_print_log', { ...label, trace_no: 'judged by the main till', status: 0, overtime_deadline: 2 });
  await database().insert('label_print_log', { ...label, trace_no: 'theirs', is_mirror: 1 });
  expect(await shared(LossPreventionSyncService).uploadDailySummary('2026-05-01')).toBe(true);
  // The mirrored row is left out, so two labels of 8 each make 16.
  expect(control.requests.at(-1)!.body).toMatchObject({ summaries: [{ stat_date: '2026-05-01', print_count: 2, overtime_count: 2, overtime_amount: 16 }] });
});

test('yesterday’s summary leaves once for each shop of an owner', async () => {
  const control = await openShop();
  const second = { merchantId: '100002', phone: '13900139000', password: '654321', name: '二店' };
  control.openShop(second);
  shared(LossPreventionSyncService).attach();
  const now = new Date();
  // Day 0 rolls back into the month before, so on 1 May this gives 30 April, just as the service
  // reckons it.
  const print_date = localDateText(new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1));
  const sent: number[] = [];
  for (const { phone, password } of [demoMerchant, second, demoMerchant]) {
    await shared(AuthService).loginWithPhone(phone, password);
    // A day without prints counts as done without any request, so each login needs a row. The
    // length of sent gives each its own trace number.
    await database().insert('label_print_log', { barcode13: '2201000012342', device_seq: 1, print_date, print_time: 1, amount: 8, status: 2, trace_no: `${sent.length}` });
    // The field's type promises nothing to wait for, but attach puts an async function there; the
    // cast lets the test await both uploads.
    await (shared(LossPreventionService).onAnomaly as () => Promise<void>)();
    sent.push(control.requests.filter(({ body }) => 'summaries' in body).length);
  }
  // The third login returns to the first shop, whose key already holds yesterday, so the total
  // stays at 2.
  expect(sent).toEqual([1, 2, 2]);
});
