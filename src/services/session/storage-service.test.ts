/*
 * Runs StorageService against a real till database and checks how logins, passwords, tokens and
 * shifts are kept. Each test opens merchant 7 through startShop, logs the owner or a cashier in
 * with saveUserCredentials and then reads the state back through the service. Where time or an
 * older form of the data matters, the tests change the rows directly, since the service itself
 * writes the current time and the current digest.
 */
import { readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import dayjs from 'dayjs';
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { shared } from '../../utils/registry';
import { type Credentials, StorageService } from './storage-service';

const storage = (): StorageService => shared(StorageService);
const owner: Credentials = { merchantId: '7', userName: '小店', password: 'secret', keepShift: true, token: 'token-1', userType: 'phone', loginAccount: '13800000000', refreshToken: 'refresh-1' };
const cashier: Credentials = { ...owner, userName: '古丽', password: 'other!', token: 'token-2', userType: 'employee', loginAccount: '7-0007' };
/**
 * Reads the first row, which is enough while a single account is stored.
 */
const storedDigest = async (): Promise<unknown> => (await database().query('SELECT password_hash FROM local_employees'))[0]!.password_hash;

async function startShop(): Promise<string> {
  const { data } = await startTill();
  await database().switchToMerchant('7');
  return data;
}

/** Moves the open shift of an account into the past. */
const beginShift = (minutesAgo: number, loginAccount = owner.loginAccount): Promise<number> =>
  database().update('local_employees', { last_login_time: dayjs().subtract(minutesAgo, 'minute').format('YYYY-MM-DDTHH:mm:ss.SSS') }, 'login_account = ?', [loginAccount]);

test('the stored user is the one who logged in last, whoever has the newest shift', async () => {
  await startShop();
  expect([await storage().getUser(), await storage().getMerchantId(), await storage().getLastShiftInfo()]).toEqual([null, null, null]);
  await storage().saveUserCredentials(owner);
  expect(await storage().getUser()).toMatchObject({ user_id: '1001', merchant_id: '7', user_name: '小店', user_type: 'phone', token: 'token-1' });
  await storage().saveUserCredentials(cashier);
  // The cashier's shift now began ten hours ago, so the owner has the newer one. The cashier must
  // still be found, because the noted login account goes before the shift time.
  await beginShift(600, cashier.loginAccount);
  expect(await storage().getUser()).toMatchObject({ user_id: '0007', user_name: '古丽', user_type: 'employee', token: 'token-2' });
  // Changes just the note of who logged in last; both accounts keep their rows and shifts.
  await storage().saveOfflineLogin(owner.loginAccount, 'phone');
  expect(await storage().getUser()).toMatchObject({ user_type: 'phone' });
});

test('only the password of the last login with the server verifies; a plain digest of earlier versions does once, then it is replaced', async () => {
  await startShop();
  await storage().saveUserCredentials({ ...owner, password: 'earlier' });
  await storage().saveUserCredentials(owner);
  // The second save replaced the account's row, and the earlier password went with it.
  expect(await storage().verifyCredentials(owner.loginAccount, 'earlier')).toBeNull();
  expect(await storage().verifyCredentials('13800000001', owner.password)).toBeNull();
  expect(await storage().verifyCredentials(owner.loginAccount, owner.password)).toMatchObject({ merchant_id: '7', user_type: 'phone' });

  const plain = '2bb80d537b1da3e38bd30361aa855686bde0eacd7162fef6a25fe97bf527a25b';
  await database().execute('UPDATE local_employees SET password_hash = ?', [plain]);
  expect(await storage().verifyCredentials(owner.loginAccount, 'wrong')).toBeNull();
  // A wrong password must not lead to a new digest, or it would become the valid one.
  expect(await storedDigest()).toBe(plain);
  expect(await storage().verifyCredentials(owner.loginAccount, owner.password)).not.toBeNull();
  expect(await storedDigest()).toMatch(/^pbkdf2-sha512\$210000\$/);
  // Now checked against the replaced digest, which shows that the new one was made from the same
  // password.
  expect(await storage().verifyCredentials(owner.loginAccount, owner.password)).not.toBeNull();
});

test('tokens belong to one merchant and lie nowhere in the clear; those of earlier versions are taken over', async () => {
  const data = await startShop();
  await storage().saveUserCredentials(owner);
  await database().switchToMerchant('8');
  expect(await storage().getToken()).toBeNull();
  await storage().saveSetting('auth_token', 'token-old');
  // The order counts: getToken runs first and takes the token out of the plain setting, so the
  // setting is gone when it is read next.
  expect([await storage().getToken(), await storage().getSetting('auth_token')]).toEqual(['token-old', null]);
  await database().switchToMerchant('7');
  expect(await storage().getToken()).toBe('token-1');
  await database().close();
  const files = readdirSync(data, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  const holding = (text: string): string[] => files.filter(({ parentPath, name }) => readFileSync(join(parentPath, name)).includes(text)).map(({ name }) => name);
  // The account name does lie in the clear, which proves that the search can find text in these
  // files. Without this the empty result below would say little.
  expect(holding(owner.loginAccount)).toEqual(['merchant_7.db']);
  expect([...holding('token-1'), ...holding(owner.password)]).toEqual([]);
});

test('a refused token ends the stored login, but neither a newer login nor the logins without the server', async () => {
  await startShop();
  await storage().saveUserCredentials(owner);
  // This token is not the stored one, so the refusal concerns an earlier login and changes
  // nothing.
  await storage().expireLogin('an earlier token');
  expect([await storage().getToken(), await storage().isLoginExpired()]).toEqual(['token-1', false]);
  await storage().expireLogin('token-1');
  // The merchant is still known because the account's row stays; just the tokens are gone.
  expect([await storage().getToken(), await storage().isLoginExpired(), await storage().getMerchantId()]).toEqual([null, true, '7']);
  expect(await storage().verifyCredentials(owner.loginAccount, owner.password)).not.toBeNull();

  // No token is stored at this point, so a refusal of null would match if it ran before the new
  // one is saved, and would mark the new login as expired. Taken in turn, it finds token-2 and
  // does nothing.
  await Promise.all([storage().saveUserCredentials(cashier), storage().expireLogin(null)]);
  expect([await storage().getToken(), await storage().isLoginExpired()]).toEqual(['token-2', false]);
  await storage().clearUser();
  expect([await storage().getToken(), await storage().getUser()]).toEqual([null, null]);
});

test('a shift can be gone on with for a day and an hour, and counts what was not handed over', async () => {
  await startShop();
  await storage().saveUserCredentials(owner);
  // The shift has just begun, and one younger than a minute is not offered.
  expect(await storage().getLastShiftInfo()).toBeNull();
  // 24 hours and 59 minutes round down to 24, the last whole hour below the limit of 25.
  await beginShift(24 * 60 + 59);
  const now = Math.floor(Date.now() / 1000);
  const order = (payment_status: string, created_at: number, final_amount: number) =>
    database().insert('orders', { merchant_id: 7, order_no: `${payment_status}${created_at}`, payment_status, created_at, final_amount });
  await order('paid', now - 60, 12.5);
  await order('refunded', now - 120, 3);
  await order('pending', now - 60, 100);
  await order('paid', now - 25 * 3600, 100);
  // Of the four orders so far this reaches just the one from 25 hours ago, which thereby belongs
  // to a shift already handed over and is not counted.
  await database().execute('UPDATE orders SET shift_id = 1 WHERE created_at < ?', [now - 3600]);
  // Sold before anybody logged in anew.
  await order('paid', now - 25 * 3600 + 1, 4.5);
  await storage().saveUserCredentials(owner);
  // Counted are 12.5, the refunded 3 and 4.5, which makes three orders and 20. The pending 100 is
  // left out. The 4.5 was sold shortly before the shift began but has no shift id, so it counts.
  // The 24 hours show that keepShift kept the old beginning through the new login.
  expect(await storage().getLastShiftInfo()).toMatchObject({ cashierName: '小店', hoursDiff: 24, orderCount: 3, totalSales: 20 });
  await beginShift(25 * 60);
  expect(await storage().getLastShiftInfo()).toBeNull();
  await beginShift(60);
  // Without keepShift the beginning moves from an hour ago to now, so there is again no shift to
  // go on with.
  await storage().saveUserCredentials({ ...owner, keepShift: false });
  expect(await storage().getLastShiftInfo()).toBeNull();
});
