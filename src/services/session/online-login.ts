/*
 * Logs the owner in by phone or an employee by number with the server, and finds out whether the
 * server can be reached at all. Both logins pass through one request helper, which returns the
 * answer or throws a LoginRefused or a FormatException. They then check the data, switch the
 * database to the merchant, store the credentials and settings there and build the Session.
 * Switching has to come before storing, because the storage writes to whichever merchant's
 * database is open.
 */
import { database } from '../../database/database-helper';
import { PermissionModel } from '../../models/user-model';
import { platform } from '../../platform';
import { exchange, serverUrl } from '../../utils/http';
import { type JsonObject, objectOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { NetworkManager } from '../sync/network-manager';
import { savePermissions } from './employee-permissions';
import { FormatException, parseJsonBody, textOf } from './login-answer';
import { LoginRefused, ownerId, type Session } from './session';
import { StorageService } from './storage-service';

const timeouts = { connect: 15_000, send: 60_000, receive: 60_000 };
const probeTimeouts = { connect: 15_000, send: 5000, receive: 5000 };

/** Asks in two ways at once: without the server, the cashier waits for this before the till opens. */
export async function isServerReachable(): Promise<boolean> {
  const network = shared(NetworkManager);
  if (network.isOnline) return true;
  // The first true wins: mustBeTrue turns a false into a rejection, which Promise.any passes over
  // while the other way is still under way. When both say false or fail, Promise.any rejects and
  // the result is false.
  return Promise.any([probe(), network.refresh()].map(mustBeTrue)).catch(() => false);
}

export async function loginOnlineWithPhone(phone: string, password: string): Promise<Session> {
  const { data } = await send('/backend/platform-admin/api/platform-admin/merchants/login', { phone, password }, '在线登录');
  const merchantId = textOf(data?.merchant_id);
  // The merchant id names the database to switch to, so a login without one has to stop before
  // anything is written.
  if (!data || !merchantId) throw new FormatException('服务器返回的登录数据不完整');
  const token = textOf(data.token) ?? '';
  const userName = textOf(data.merchant_name) ?? textOf(data.phone) ?? '商户';
  const agentPhone = textOf(data.agent_phone);
  const storage = shared(StorageService);
  await database().switchToMerchant(merchantId);
  await storage.saveUserCredentials({ merchantId, userName, password, keepShift: true, token, userType: 'phone', loginAccount: phone, refreshToken: token });
  await storage.saveSetting('merchant_name', userName);
  if (agentPhone) {
    await storage.saveSetting('agent_phone', agentPhone);
    await platform.preferences.setString('agent_phone', agentPhone);
  }
  return { offline: false, userId: ownerId, userType: 'phone', merchantId, userName, token, permissions: null, employeeNo: null };
}

export async function loginOnlineWithEmployee(merchantId: string, employeeNo: string, password: string): Promise<Session> {
  const { answer, data } = await send('/api/merchant/auth/employee-login', { merchant_id: merchantId, employee_no: employeeNo, password }, '员工登录');
  // Missing or null permissions pass, but a value that objectOf does not accept ends the login
  // before anything is stored.
  if (!data || (data.permissions != null && !objectOf(data.permissions))) throw new FormatException('服务器返回的登录数据不完整');
  const token = textOf(answer.token) ?? '';
  const userName = textOf(data.employee_name) ?? employeeNo;
  const shopName = textOf(data.merchant_name);
  const permissions = data.permissions == null ? null : PermissionModel.fromJson(data.permissions);
  // Merchant 7 and employee 0007 give "7-0007"; StorageService takes the number back from behind
  // the last dash.
  const loginAccount = `${merchantId}-${employeeNo}`;
  const storage = shared(StorageService);
  await database().switchToMerchant(merchantId);
  await storage.saveUserCredentials({ merchantId, userName, password, keepShift: true, token, userType: 'employee', loginAccount, refreshToken: token });
  if (shopName) await storage.saveSetting('merchant_name', shopName);
  // This comes after saveUserCredentials, which writes the account's row anew, here with null in
  // its permissions column.
  if (permissions) await savePermissions(employeeNo, permissions);
  return { offline: false, userId: textOf(data.id) ?? employeeNo, userType: 'employee', merchantId, userName, token, permissions, employeeNo };
}

/** Refusals are the server's word; an answer that is none, or no answer, leads to a login without the server. */
async function send(path: string, body: JsonObject, request: string): Promise<{ answer: JsonObject; data: JsonObject | null }> {
  const { status, text } = await exchange('POST', serverUrl(path), { body, timeouts });
  // Checked before the body is read, so a 503 is a FormatException and not a refusal, whatever its
  // body says.
  if (status >= 500) throw new FormatException(`服务器错误（HTTP ${status}）`);
  const answer = parseJsonBody(text, request);
  if (status !== 200) throw new LoginRefused(textOf(answer?.message) ?? `登录失败（HTTP ${status}）`);
  if (!answer) throw new FormatException('服务器返回的不是有效 JSON（可能正在维护）');
  if (answer.success !== true) throw new LoginRefused(textOf(answer.message) ?? '登录失败');
  return { answer, data: objectOf(answer.data) };
}

async function probe(): Promise<boolean> {
  const { status } = await exchange('GET', serverUrl('/'), { timeouts: probeTimeouts });
  // A 404 counts as well, since something has answered; a 500 does not.
  return [200, 301, 302, 404].includes(status);
}

async function mustBeTrue(answer: Promise<boolean>): Promise<true> {
  if (await answer) return true;
  throw new Error('the server cannot be reached');
}
