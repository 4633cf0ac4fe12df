/*
 * Checks what clearing a till removes, what it spares and what stops it. Each test starts from
 * usedTill, which logs in against a demo server and leaves databases, files, preferences and a
 * remembered login behind. Three tests then call clearLocalData and look at the platform's
 * storage; the last fills several merchants' files and compares the counts of findOpenBusiness.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, test, vi } from 'vitest';
import { demoMerchant, startDemoServer } from '../../../demo/server';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import type { Values } from '../../database/executor';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { facesFolder } from '../push/face-sync-service';
import { SettingsService } from '../shell/settings-service';
import { AuthService } from './auth-service';
import { clearLocalData, findOpenBusiness } from './local-data';
import { rememberLogin } from './login/remembered-login';
import { SessionSteps } from './session-steps';

/**
 * Sorted, so that the expectations do not depend on the order in which the platform lists its
 * files.
 */
const databases = async (): Promise<string[]> => (await platform.sqlite.list()).map(({ file }) => file).toSorted();
const settings = 'documents/data/settings.json';
const template = 'documents/data/receipt_templates.json';
const photograph = `${facesFolder}/100001_1.jpg`;

/** A till on which a merchant has worked, with what the recognition of goods has learned for two. */
async function usedTill(): Promise<string> {
  const server = await startDemoServer();
  const { data } = await startTill({ server: server.url });
  await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password);
  await rememberLogin({ type: 'phone', phone: demoMerchant.phone, merchantId: '', employeeNo: '', password: demoMerchant.password });
  // Opening is enough to have the file listed later; the connection is closed at once, so that
  // none stays open while the databases are removed.
  for (const file of ['ai_features.db', 'ai_features_7.db']) await platform.sqlite.close((await platform.sqlite.open(file)).connection);
  // The content does not matter here, as the tests ask only whether the files are still there.
  for (const file of [settings, template, photograph]) await platform.files.writeText(file, '{}');
  const { preferences } = platform;
  await preferences.setInt('printer_config_port', 9100);
  await preferences.setString('payment_api_url_sxf', 'https://pay.example');
  // Written as a double although it is a whole number: the first test expects getInt to answer
  // null for it afterwards, so a clearing that rewrote the kept values as integers would be
  // noticed.
  await preferences.setDouble('ai_similarity_threshold', 1);
  await preferences.setString('device_code', 'A'.repeat(32));
  await preferences.setString('pexels_api_base', 'https://pictures.example');
  await shared(SettingsService).enableKeyboardMode();
  return data;
}

test('what the server can send again goes, and the set-up of the device stays', async () => {
  await usedTill();
  await clearLocalData({ keepSettings: true });
  expect(shared(AuthService).isLoggedIn).toBe(false);
  // merchant_100001.db is gone, while both names of the form ai_features, with and without a
  // suffix, are passed over by removeDatabases.
  expect(await databases()).toEqual(['ai_features.db', 'ai_features_7.db']);
  const { preferences, secrets, files } = platform;
  expect(preferences.keys().toSorted()).toEqual(expect.arrayContaining(['ai_similarity_threshold', 'device_code', 'operation_mode', 'payment_api_url_sxf', 'pexels_api_base', 'printer_config_port']));
  expect(['remember_password', 'agent_phone', 'last_login_merchant_id'].filter((key) => preferences.has(key))).toEqual([]);
  expect([preferences.getInt('printer_config_port'), preferences.getInt('ai_similarity_threshold')]).toEqual([9100, null]);
  // The token is kept under the name of the data file, which is why removeDatabases forgets it
  // together with that file.
  expect([await secrets.get('saved_password'), await secrets.get('auth_token/merchant_100001.db')]).toEqual([null, null]);
  expect([await files.status(settings), await files.status(template)]).not.toContain(null);
  expect(await files.status(photograph)).toBeNull();
  // Clearing has closed the database and set the merchant to null; a login must still be able to
  // start over from there.
  expect(await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password)).toMatchObject({ success: true });
});

test('what comes to lie here alone until the logout keeps the till from being cleared', async () => {
  await usedTill();
  // logout calls end() on its way, so this change is queued after the clearing has begun but
  // before findOpenBusiness counts. A count taken ahead of the logout would miss it and the change
  // would be deleted with the file.
  vi.spyOn(shared(SessionSteps), 'end').mockImplementationOnce(async () => void (await database().addToSyncQueue('members', 1, 'UPDATE', { name: '李' })));
  expect(await clearLocalData({ keepSettings: true })).toEqual([{ merchantId: '100001', counts: { changes: 1 } }]);
  expect(await databases()).toContain('merchant_100001.db');
});

test('a full reset leaves the language alone', async () => {
  await usedTill();
  // With the settings not kept, findOpenBusiness is not asked at all, so nothing that lies here
  // alone can hold up the reset.
  await clearLocalData({ keepSettings: false });
  expect(await databases()).toEqual([]);
  expect(platform.preferences.keys()).toEqual([]);
  expect(shared(SettingsService).operationMode).toBe('touch');
  expect([await platform.files.status(template), await platform.files.status(photograph)]).toEqual([null, null]);
  // settings.json is not among the deviceFiles of clearLocalData, unlike the receipt templates,
  // and so outlasts even this reset.
  expect(await platform.files.status(settings)).not.toBeNull();
});

test('what lies here alone is found in the file of every merchant, each order once', async () => {
  const data = await usedTill();
  // A merchant with nothing open is left out altogether instead of being listed with empty counts.
  expect(await findOpenBusiness()).toEqual([]);
  // Promise.all answers in the order of the rows, whichever insert ends first, so the ids can be
  // matched to them by position.
  const insert = (table: string, ...rows: Values[]) => Promise.all(rows.map((row) => database().insert(table, row)));
  const order = { merchant_id: '100001', sync_status: 0 };
  // Only the id of the third order, A3, is needed. A1 is marked as synced and does not count; A2
  // counts by its own status.
  const [, , queued] = await insert('orders', { ...order, order_no: 'A1', sync_status: 1 }, { ...order, order_no: 'A2' }, { ...order, order_no: 'A3' });
  // A3 is now both unsynced and queued, yet counts once: A2, A3 and the member's change below make
  // the 3 changes expected.
  await database().addToSyncQueue('orders', queued!, 'INSERT', { order_no: 'A3' });
  await database().addToSyncQueue('members', 1, 'UPDATE', { name: '李' });
  const payment = { amount: 1, pay_type: 'WECHAT', created_at: '' };
  await insert('pending_payments', ...['confirmed', 'paid', 'returning', 'failed'].map((status) => ({ ...payment, order_no: status, status })));
  const move = { kind: 'pay', card_no: '1', figure: '', move: '{}', figures_before: '{}', sent_at: Date.now() };
  // The state unwanted occurs twice, sent now and at time 0, so that age is the only difference in
  // substance between the two moves.
  await insert('member_moves', ...['done', 'unwanted', 'owed'].map((state) => ({ ...move, move_no: state, state })), { ...move, move_no: 'old', state: 'unwanted', sent_at: 0 });
  const refund = { merchant_id: 100001, order_id: 1, refund_amount: 1, operator_id: 1, refund_steps: '[{"underWay":true}]' };
  const statuses = ['pending', 'completed', 'failed'].map((refund_status) => ({ ...refund, refund_no: refund_status, refund_status }));
  // Five refunds are written and two are expected to count. The last two repeat the statuses
  // pending and completed, but with steps that are null or an empty list.
  await insert('refunds', ...statuses, { ...statuses[0], refund_no: 'downloaded', refund_steps: null }, { ...statuses[1], refund_no: 'done', refund_steps: '[]' });
  await insert('open_sales', { id: 'S1', till: 'touch', state: 'held', sale: '{}', created_at: '', updated_at: '' });
  // From here on the queue belongs to another file. The id shop-b also shows that a merchant need
  // not have a number to be found.
  await database().switchToMerchant('shop-b');
  await database().addToSyncQueue('products', 1, 'UPDATE', { retail_price: 2 });
  // Plain text under a database's name cannot be counted; the merchant is still reported, with
  // null for the counts, so that clearing does not take unreadable for empty.
  writeFileSync(join(data, 'databases/merchant_7.db'), 'no database');
  // As an earlier version left it.
  new Sqlite(join(data, 'databases/merchant_8.db')).exec('CREATE TABLE refunds (id INTEGER PRIMARY KEY); CREATE TABLE sync_queue (id INTEGER PRIMARY KEY); INSERT INTO sync_queue DEFAULT VALUES').close();
  const open = await findOpenBusiness();
  // Merchant 8 has neither orders nor payments tables, and its one queued row is counted all the
  // same. The ai_features files do not appear, as their names lack the merchant_ prefix.
  expect(open.toSorted((one, other) => one.merchantId.localeCompare(other.merchantId))).toEqual([
    { merchantId: '100001', counts: { changes: 3, payments: 4, refunds: 2, sales: 1 } },
    { merchantId: '7', counts: null },
    { merchantId: '8', counts: { changes: 1 } },
    { merchantId: 'shop-b', counts: { changes: 1 } },
  ]);
});
