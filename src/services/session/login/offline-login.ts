/*
 * Lets an owner or an employee in by the data the till already holds. Each login first opens the
 * merchant's database, then checks the password, and only then records the login and builds the
 * session. The order matters, because the staff lookups query whichever database is current. An
 * owner gives no merchant id, so the right file may have to be searched for by phone and password.
 */
import { DatabaseConnection } from '../../../database/connection';
import { DatabaseError } from '../../../database/database-error';
import { database, lastMerchantKey } from '../../../database/database-helper';
import type { Executor } from '../../../database/executor';
import { S } from '../../../l10n/localization-service';
import { platform } from '../../../platform';
import { debugLog } from '../../../utils/debug-logger';
import { shared } from '../../../utils/registry';
import { isDismissed, loadPermissions, staffNumber } from './employee-record';
import { matchesDigest } from './password-digest';
import { LoginRefused, ownerId, type Session } from '../session';
import { SessionSteps } from '../session-steps';
import { StorageService } from '../storage-service';

const day = 86_400_000;
const ownerTrustedFor = 7;

export async function loginOfflineWithPhone(phone: string, password: string): Promise<Session> {
  await enterAsKnown(phone, password);
  const storage = shared(StorageService);
  const user = await storage.verifyCredentials(phone, password);
  // An employee's account is refused here with the same text as a wrong password.
  if (user?.user_type !== 'phone') throw new LoginRefused(S('login.offline_phone_wrong'));
  // Whole days, rounded down: 7 days and 23 hours give 7 and still pass, 8 full days give 8 and
  // are refused.
  const age = Math.floor((Date.now() - Date.parse(user.last_sync_time ?? '')) / day);
  if (age > ownerTrustedFor) throw new LoginRefused(S('login.offline_too_old'));
  await storage.saveOfflineLogin(phone, 'phone');
  const { merchant_id: merchantId, merchant_name: userName, token } = user;
  return { offline: true, userId: ownerId, userType: 'phone', merchantId, userName, token, permissions: null, employeeNo: null };
}

export async function loginOfflineWithEmployee(merchantId: string, employeeNo: string, password: string): Promise<Session> {
  await enterMerchant(merchantId);
  const storage = shared(StorageService);
  const loginAccount = `${merchantId}-${employeeNo}`;
  const user = await storage.verifyCredentials(loginAccount, password);
  if (!user) throw new LoginRefused(S('login.offline_employee_wrong'));
  // Asked after the password, so that only somebody who knows it learns of the dismissal. A staff
  // list that cannot be read counts as not dismissed.
  if (await isDismissed(employeeNo)) throw new LoginRefused(S('login.dismissed'));
  await storage.saveOfflineLogin(loginAccount, 'employee');
  const { merchant_name: userName, token } = user;
  // The user id falls back to the employee number where the staff list has no row. Null
  // permissions mean that no record was found, while an unreadable one refuses everything.
  return { offline: true, userId: await staffNumber(employeeNo), userType: 'employee', merchantId, userName, token, permissions: await loadPermissions(merchantId, employeeNo), employeeNo };
}

/** Opens the file of the last merchant; where that does not know the phone, the one of whoever has it and the password. */
export async function enterAsKnown(phone: string, password: string): Promise<void> {
  if (!platform.preferences.has(lastMerchantKey)) throw new LoginRefused(S('login.online_first'));
  await enter(() => database().openLastMerchant());
  const books = await database().database();
  // Knowing the phone is enough to stay in this file, even if the password turns out wrong; the
  // caller's credential check decides that.
  if (await findOwner(books, phone)) return;
  const merchantId = await findMerchantOf(phone, password, books.file);
  // Without a match the last merchant's file stays open and nothing is thrown here; the login then
  // fails at the credential check.
  if (merchantId) await enterMerchant(merchantId);
}

interface KnownOwner {
  merchant_id: number | string;
  password_hash: string;
}

const findOwner = async (books: Executor, phone: string): Promise<KnownOwner | undefined> =>
  (await books.query<KnownOwner>("SELECT merchant_id, password_hash FROM local_employees WHERE login_account = ? AND role = 'owner'", [phone]))[0];

/** Among the others who have worked on this till. Their files are only read. */
async function findMerchantOf(phone: string, password: string, ours: string): Promise<string | null> {
  for (const { file } of await platform.sqlite.list()) {
    // Our own file has been searched already. The pattern takes "merchant_12.db", but neither
    // "merchant_.db" nor "merchant_12.db-wal".
    if (file === ours || !/^merchant_.+\.db$/.test(file)) continue;
    // A file that cannot be opened or read is logged and skipped, so that it does not end the
    // search.
    const owner = await readOwner(file, phone).catch((error: unknown) => void debugLog(`⚠️ [离线登录] ${file}: ${String(error)}`));
    // The phone alone does not decide, as several files may have an owner with it; the first one
    // whose digest fits the password wins.
    if (owner && (await matchesDigest(password, owner.password_hash))) return String(owner.merchant_id);
  }
  return null;
}

async function readOwner(file: string, phone: string): Promise<KnownOwner | undefined> {
  // A connection of its own leaves the till's current database as it is, and it is closed even
  // when the query fails.
  const connection = await DatabaseConnection.open(file);
  try {
    return await findOwner(connection, phone);
  } finally {
    await connection.close();
  }
}

export async function enterMerchant(merchantId: string): Promise<void> {
  await shared(SessionSteps).endUnlessFor(merchantId);
  await enter(() => database().returnToMerchant(merchantId));
}

async function enter(switchDatabase: () => Promise<void>): Promise<void> {
  try {
    await switchDatabase();
  } catch (error) {
    debugLog(`⚠️ [离线登录] ${String(error)}`);
    // Only a missing file or a bad merchant id means that there is no local data. Other database
    // errors keep their type, because `openSession` tells them apart from refusals; errors of any
    // other class become a refusal.
    if (error instanceof DatabaseError && !['missing', 'bad_merchant'].includes(error.trouble)) throw error;
    throw new LoginRefused(S('login.no_local_data'));
  }
}
