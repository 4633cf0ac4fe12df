import dayjs from 'dayjs';
import { makeObservable, observable } from 'mobx';
import { troubleOf } from '../../database/database-error';
import { database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import type { PermissionModel } from '../../models/user-model';
import { errorCode } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { epochSeconds } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { Turns } from '../../utils/turns';
import { readTakings } from '../shifts/takings';
import { readToken, removeTokens, saveTokens } from './login/login-tokens';
import { digestPassword, isOutdated, matchesDigest } from './login/password-digest';
import { ownerId } from './session';

/** How somebody logs in: the owner by phone, an employee by number. */
export type LoginType = 'phone' | 'employee';

export interface StoredUser {
  user_id: string;
  merchant_id: string;
  merchant_name: string;
  user_name: string;
  user_type: LoginType;
  token: string;
  refresh_token: string | null;
  /** When the open shift began, as local date and time. */
  last_login_time: string | null;
  /** When the server last let this account in, likewise. */
  last_sync_time: string | null;
}

/** What a login with the server leaves for those without it. */
export interface Credentials {
  merchantId: string;
  userName?: string | null;
  password: string;
  /** Goes on with the shift that the account has open; otherwise one begins now. */
  keepShift: boolean;
  token: string;
  userType: LoginType;
  /** The phone, or the merchant id, "-" and the employee number. */
  loginAccount: string;
  refreshToken?: string;
  /** What an employee may do. */
  permissions?: PermissionModel | null;
}

export interface ShiftInfo {
  lastLoginTime: Date;
  lastLoginTimeStr: string;
  cashierName: string;
  orderCount: number;
  totalSales: number;
  /** Whole hours since the shift began. */
  hoursDiff: number;
}

interface LocalEmployee {
  id: number;
  merchant_id: number | string;
  employee_code: string;
  employee_name: string;
  password_hash: string;
  role: string;
  last_login_time: string | null;
  last_sync_time: string | null;
}

const minute = 60_000;
const hour = 60 * minute;
/** A shift that began so many hours ago was forgotten: nobody goes on with it. */
const longestShift = 25;

/** The login data and settings that lie in the merchant's own database file: another merchant, another store. */
export class StorageService {
  /** The server has refused the token of whoever works here, who has not logged in anew since. */
  needsLogin = false;
  /** What changes the stored login comes one after another: a refusal must not meet a login half way. */
  private readonly turns = new Turns();

  constructor() {
    makeObservable(this, { needsLogin: observable });
  }

  async getSetting(key: string): Promise<string | null> {
    const connection = await database().database();
    try {
      const [row] = await connection.query<{ value: string }>('SELECT value FROM app_settings WHERE "key" = ?', [key]);
      return row?.value ?? null;
    } catch (error) {
      debugLog(`❌ 读取设置失败: ${String(error)}`);
      return null;
    }
  }

  async saveSetting(key: string, value: string): Promise<void> {
    const connection = await database().database();
    await writeSetting(connection, key, value).catch((error: unknown) => debugLog(`❌ 保存设置失败: ${String(error)}`));
  }

  /** For one that says again what stood in it: nobody else writes it meanwhile. Answers whether it is stored. */
  async changeSetting(key: string, edit: (stored: string | undefined) => string): Promise<boolean> {
    try {
      await database().transaction('setting', async (txn) => {
        const [row] = await txn.query<{ value: string }>('SELECT value FROM app_settings WHERE "key" = ?', [key]);
        const value = edit(row?.value);
        if (value !== row?.value) await writeSetting(txn, key, value);
      });
      return true;
    } catch (error) {
      debugLog(`❌ 保存设置失败: ${String(error)}`);
      return false;
    }
  }

  async getToken(): Promise<string | null> {
    return (await readToken(await database().database(), 'auth_token')) || null;
  }

  /** Whoever logged in last. */
  async getUser(): Promise<StoredUser | null> {
    const row = await lastEmployee();
    return row && this.userOf(row, numberOf(row));
  }

  /** Whoever began the shift that is open. */
  async getShiftOwner(): Promise<StoredUser | null> {
    const row = await firstOfShift();
    return row && this.userOf(row, numberOf(row));
  }

  async getMerchantId(): Promise<string | null> {
    const row = await lastEmployee();
    return row && String(row.merchant_id);
  }

  /** Forgets everybody who could log in here, and the tokens. */
  clearUser(): Promise<void> {
    return this.turns.take(async () => {
      const connection = await database().database();
      await connection.delete('local_employees', '1');
      await removeTokens(connection).catch((error: unknown) => debugLog(`❌ 清除Token失败: ${String(error)}`));
    });
  }

  saveUserCredentials(credentials: Credentials): Promise<void> {
    return this.turns.take(async () => {
      const { merchantId, userName, password, keepShift, token, refreshToken = '', userType, loginAccount, permissions } = credentials;
      const connection = await database().database();
      const digest = await digestPassword(password);
      const store = connection.transaction('save credentials', async (txn) => {
        await writeLogin(txn, loginAccount, userType);
        const [earlier] = await txn.query<LocalEmployee>('SELECT * FROM local_employees WHERE login_account = ? AND last_login_time IS NOT NULL', [loginAccount]);
        const now = localNow();
        await txn.delete('local_employees', 'login_account = ?', [loginAccount]);
        await txn.insert('local_employees', {
          login_account: loginAccount,
          password_hash: digest,
          merchant_id: merchantId,
          employee_name: userName ?? '商户',
          employee_code: loginAccount,
          role: userType === 'employee' ? 'cashier' : 'owner',
          permissions: permissions ? JSON.stringify(permissions.toJson()) : null,
          status: 1,
          last_login_time: keepShift && earlier ? earlier.last_login_time : now,
          last_sync_time: now,
        });
      });
      await unlessFull(store);
      if (token) await unlessFull(saveTokens(connection, { auth_token: token, refresh_token: refreshToken }));
      this.needsLogin = false;
    });
  }

  /** The till's new shift begins with an account that has logged in. The till has one: whatever was open ends with it. */
  async beginShift(loginAccount: string): Promise<void> {
    await database().execute('UPDATE local_employees SET last_login_time = CASE WHEN login_account = ? THEN ? END', [loginAccount, localNow()]);
  }

  /**
   * The server no longer lets somebody in with this password: then the till must not either, with the next start. A mistyped
   * one changes nothing. What stands beside the password stays: the shift is theirs until it is handed over.
   */
  forgetCredentials(loginAccount: string, password: string): Promise<void> {
    return this.turns.take(async () => {
      if (!(await this.verifyCredentials(loginAccount, password))) return;
      await database().transaction('forget password', async (txn) => {
        await txn.update('local_employees', { password_hash: '' }, 'login_account = ?', [loginAccount]);
        const [last] = await txn.query(`SELECT 1 FROM app_settings WHERE "key" = 'login_username' AND value = ?`, [loginAccount]);
        if (last) await writeSetting(txn, 'login_expired', '1');
      });
      debugLog('⚠️ 服务器已拒绝此账号的登录，本机的离线登录一并取消');
    });
  }

  /** The user whose account and password these are, as far as they have logged in here with the server before. */
  async verifyCredentials(loginAccount: string, password: string): Promise<StoredUser | null> {
    try {
      const [row] = await database().query<LocalEmployee>('SELECT * FROM local_employees WHERE login_account = ?', [loginAccount]);
      if (!row || !(await matchesDigest(password, row.password_hash))) return null;
      if (isOutdated(row.password_hash)) await strengthen(row, password);
      return await this.userOf(row, String(row.merchant_id));
    } catch (error) {
      debugLog(`❌ 验证离线凭据失败: ${String(error)}`);
      return null;
    }
  }

  /** Notes who has logged in without the server, so that a restart brings back the same person. */
  saveOfflineLogin(loginAccount: string, userType: LoginType): Promise<void> {
    return this.turns.take(async () => {
      await unlessFull(database().transaction('save login', (txn) => writeLogin(txn, loginAccount, userType)));
      this.needsLogin = false;
    });
  }

  /**
   * The server has refused the token that a request carried: whoever works here is asked to log in, at the next start at
   * the latest. The stored accounts stay: without the server nobody could open the shop otherwise. Nothing happens when
   * somebody has logged in anew since.
   */
  expireLogin(refusedToken: string | null): Promise<void> {
    return this.turns.take(async () => {
      if ((await this.getToken()) !== refusedToken) return;
      const connection = await database().database();
      await removeTokens(connection);
      await writeSetting(connection, 'login_expired', '1');
      this.needsLogin = true;
    });
  }

  async isLoginExpired(): Promise<boolean> {
    return (await this.getSetting('login_expired')) !== null;
  }

  /** The shift that whoever logs in now may go on with, whoever began it, with all that its handover will count. */
  async getLastShiftInfo(): Promise<ShiftInfo | null> {
    try {
      const shift = await firstOfShift();
      if (!shift?.last_login_time) return null;
      const lastLoginTime = new Date(shift.last_login_time);
      const length = Date.now() - lastLoginTime.getTime();
      const hoursDiff = Math.floor(length / hour);
      if (!(length >= minute && hoursDiff < longestShift)) return null;
      const { orders, ordered } = await readTakings(database(), { shiftId: null });
      return {
        lastLoginTime,
        lastLoginTimeStr: shift.last_login_time,
        cashierName: shift.employee_name ?? '未知',
        orderCount: orders,
        totalSales: Money.centsToYuan(ordered),
        hoursDiff,
      };
    } catch (error) {
      debugLog(`❌ 读取上一班次失败: ${String(error)}`);
      return null;
    }
  }

  private async userOf(row: LocalEmployee, userId: string): Promise<StoredUser> {
    const connection = await database().database();
    const [token, refreshToken] = await Promise.all([readToken(connection, 'auth_token'), readToken(connection, 'refresh_token')]);
    return {
      user_id: userId,
      merchant_id: String(row.merchant_id),
      merchant_name: row.employee_name,
      user_name: row.employee_name,
      user_type: row.role === 'owner' ? 'phone' : 'employee',
      token: token ?? '',
      refresh_token: refreshToken,
      last_login_time: row.last_login_time,
      last_sync_time: row.last_sync_time,
    };
  }
}

/** Whoever has the right password is let in on a full disk too. What could not be stored is missing at the next login only. */
async function unlessFull(stored: Promise<void>): Promise<void> {
  await stored.catch((error: unknown) => {
    if (troubleOf(errorCode(error)) !== 'disk_full') throw error;
    debugLog(`⚠️ 磁盘已满，登录信息没有保存: ${String(error)}`);
  });
}

/** The account of the last login; where that is not known, the one with the newest shift. */
async function lastEmployee(): Promise<LocalEmployee | null> {
  const [row] = await database().query<LocalEmployee>(
    `SELECT * FROM local_employees
     ORDER BY login_account = (SELECT value FROM app_settings WHERE "key" = 'login_username') DESC, last_login_time DESC, id DESC
     LIMIT 1`,
  );
  return row ?? null;
}

async function firstOfShift(): Promise<LocalEmployee | null> {
  const [row] = await database().query<LocalEmployee>('SELECT * FROM local_employees WHERE last_login_time IS NOT NULL ORDER BY last_login_time LIMIT 1');
  return row ?? null;
}

async function writeSetting(executor: Executor, key: string, value: string): Promise<void> {
  await executor.insert('app_settings', { key, value, updated_at: epochSeconds() }, 'replace');
}

async function writeLogin(txn: Executor, loginAccount: string, userType: LoginType): Promise<void> {
  await writeSetting(txn, 'login_username', loginAccount);
  await writeSetting(txn, 'login_user_type', userType);
  await txn.delete('app_settings', `"key" = 'login_expired'`);
}

async function strengthen({ id }: LocalEmployee, password: string): Promise<void> {
  const digest = await digestPassword(password);
  await database()
    .update('local_employees', { password_hash: digest }, 'id = ?', [id])
    .catch((error: unknown) => debugLog(`⚠️ 更新密码摘要失败: ${String(error)}`));
}

const localNow = (): string => dayjs().startOf('second').format('YYYY-MM-DDTHH:mm:ss.SSS');

const numberOf = ({ role, employee_code: code }: LocalEmployee): string => (role === 'owner' ? ownerId : code.slice(code.lastIndexOf('-') + 1) || ownerId);
