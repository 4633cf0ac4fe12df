/*
 * Logs an owner or an employee in with the server, in two separate steps. The asking functions
 * send the password and sort the reply; the entering functions then switch to the merchant's
 * database and store what was accepted. Keeping them apart lets `openSession` ask while the till
 * decides by itself, and take the answer in later. The class of a thrown error steers that caller:
 * a refusal ends the login, whereas a plain Error or a FormatException leads to the offline login.
 */
import { database } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import { PermissionModel } from '../../../models/user-model';
import { platform } from '../../../platform';
import { debugLog } from '../../../utils/debug-logger';
import { exchange, serverUrl } from '../../../utils/http';
import { type JsonObject, objectOf } from '../../../utils/json';
import { shared } from '../../../utils/registry';
import { saysBusy } from '../../../utils/says-busy';
import { NetworkManager } from '../../sync/network-manager';
import { savePermissions } from './employee-record';
import { FormatException, parseJsonBody, textOf } from './login-answer';
import { AccountRefused, LoginRefused, ownerId, type Session } from '../session';
import { SessionSteps } from '../session-steps';
import { StorageService } from '../storage-service';

const timeouts = { connect: 15_000, send: 20_000, receive: 20_000 };
/**
 * A reply to the probe is awaited for 5 seconds instead of 20, since it only has to show that the
 * server is there.
 */
const probeTimeouts = { connect: 15_000, send: 5000, receive: 5000 };

/**
 * Both levels are kept because the token lies in `data` for an owner, but beside it in `answer`
 * for an employee.
 */
interface Accepted {
  answer: JsonObject;
  data: JsonObject;
}

/**
 * The owner types no merchant id, so an answer without one is useless and counts as incomplete.
 */
export const askForOwner = (phone: string, password: string): Promise<Accepted> =>
  send('/backend/platform-admin/api/platform-admin/merchants/login', { phone, password }, '在线登录', ({ merchant_id }) => textOf(merchant_id) !== null);

/**
 * Permissions may be absent, but if they are there they must be an object; otherwise the answer
 * counts as incomplete rather than as a login without permissions.
 */
export const askForEmployee = (merchantId: string, employeeNo: string, password: string): Promise<Accepted> =>
  send('/api/merchant/auth/employee-login', { merchant_id: merchantId, employee_no: employeeNo, password }, '员工登录', ({ permissions }) => permissions == null || objectOf(permissions) !== null);

/**
 * `send` has already made sure that the id is neither null nor empty.
 */
export const merchantOfOwner = ({ data }: Accepted): string => String(data.merchant_id);

export async function enterAsOwner(accepted: Accepted, phone: string, password: string): Promise<Session> {
  const { data } = accepted;
  const merchantId = merchantOfOwner(accepted);
  const token = textOf(data.token) ?? '';
  const userName = textOf(data.merchant_name) ?? textOf(data.phone) ?? '商户';
  const agentPhone = textOf(data.agent_phone);
  const storage = shared(StorageService);
  await shared(SessionSteps).endUnlessFor(merchantId);
  // Has to come before the saving below, which is meant for this merchant's file.
  await database().switchToMerchant(merchantId);
  await storage.saveUserCredentials({ merchantId, userName, password, keepShift: true, token, userType: 'phone', loginAccount: phone, refreshToken: token });
  await storage.saveSetting('merchant_name', userName);
  if (agentPhone) {
    await storage.saveSetting('agent_phone', agentPhone);
    // This copy is an extra: failing to write it is logged and does not undo the login.
    await platform.preferences.setString('agent_phone', agentPhone).catch((error: unknown) => debugLog(`⚠️ 保存服务电话失败: ${String(error)}`));
  }
  return { offline: false, userId: ownerId, userType: 'phone', merchantId, userName, token, permissions: null, employeeNo: null };
}

export async function enterAsEmployee({ answer, data }: Accepted, merchantId: string, employeeNo: string, password: string): Promise<Session> {
  const token = textOf(answer.token) ?? '';
  const userName = textOf(data.employee_name) ?? employeeNo;
  const shopName = textOf(data.merchant_name);
  // Null means that the server sent none; the staff list then keeps what it has.
  const permissions = data.permissions == null ? null : PermissionModel.fromJson(data.permissions);
  const loginAccount = `${merchantId}-${employeeNo}`;
  const storage = shared(StorageService);
  await shared(SessionSteps).endUnlessFor(merchantId);
  await database().switchToMerchant(merchantId);
  await storage.saveUserCredentials({ merchantId, userName, password, keepShift: true, token, userType: 'employee', loginAccount, refreshToken: token, permissions });
  if (shopName) await storage.saveSetting('merchant_name', shopName);
  if (permissions) await savePermissions(employeeNo, permissions);
  return { offline: false, userId: textOf(data.id) ?? employeeNo, userType: 'employee', merchantId, userName, token, permissions, employeeNo };
}

/** Refusals are the server's word; an answer that is none, or no answer, leads to a login without the server. */
async function send(path: string, body: JsonObject, request: string, isComplete: (data: JsonObject) => boolean): Promise<Accepted> {
  if (!(await isServerReachable())) throw new ServerUnreachable();
  const { status, text } = await exchange('POST', serverUrl(path), { body, timeouts });
  // Tested before the body is read, so even a JSON refusal sent with a 500 does not count as the
  // server's word.
  if (status >= 500) throw new FormatException(`服务器错误（HTTP ${status}）`);
  const answer = parseJsonBody(text, request);
  // A 200 without a JSON object passes this test and is caught below as a FormatException, not as
  // a refusal.
  if (status !== 200 || (answer && answer.success !== true)) {
    const message = textOf(answer?.message) ?? (status === 200 ? S('login.refused') : S('login.refused_status', { status }));
    throw new (refusalOf(status, answer))(message);
  }
  if (!answer) throw new FormatException('服务器返回的不是有效 JSON（可能正在维护）');
  const data = objectOf(answer.data);
  if (!data || !isComplete(data)) throw new FormatException('服务器返回的登录数据不完整');
  return { answer, data };
}

/**
 * Words about the account itself. A message with one of them gives AccountRefused, upon which
 * `openSession` also has the stored credentials forgotten, so additions here have lasting effect.
 */
const accountWords = /密码|账号|帐号|账户|停用|禁用|冻结|离职|删除|未注册|(员工|用户|商户|工号|手机号)不存在/;
/** It can also be a table or a certificate that is not there, or has expired. */
const troubleWords = /繁忙|频繁|稍后|维护|系统错误|系统异常|内部错误|服务器|超时|系统出错|连接失败|参数错误|数据[库表]|接口|页面不存在|资源不存在|签名|证书|SQL|connection|undefined|call to|^not found/i;
/** They say only that something went wrong: beside words, or with a status, that speak of whoever logs in they are a refusal. */
const vagueWords = /(失败|异常|出错)[，,。！!\s]*请重试|开小差|未知错误|系统忙|请求异常|网关|gateway|server error|went away|failed to/i;
/**
 * These speak of the person without settling the account: they keep a vague message a refusal, but
 * do not make it an AccountRefused.
 */
const personalWords = /工号|身份|权限|无权|状态|[到过]期|未启用|不属于|password|disabled|suspended|locked|expired|invalid|inactive|not found|no such/i;

/** A server or gateway in trouble refuses everybody, and has not looked at the account: the shop would stay closed until it is mended. */
function refusalOf(status: number, answer: JsonObject | null): new (message: string) => Error {
  // Without an explicit `success: false` only a 401 is a refusal. A 403 with an HTML page, say,
  // gives a plain Error and leads to the offline login.
  if (answer?.success !== false) return status === 401 ? LoginRefused : Error;
  const said = textOf(answer.message) ?? '';
  const namesAccount = accountWords.test(said);
  // Trouble is tested before the account words and wins over them; a busy message counts as
  // trouble only if it names no account. So "服务器异常，密码校验失败" gives a plain Error, although it
  // mentions the password.
  if (status === 429 || troubleWords.test(said) || (saysBusy(said) && !namesAccount)) return Error;
  if (status === 401 || status === 403 || namesAccount) return AccountRefused;
  // "登录失败，请重试" is vague and names nobody, hence a plain Error. Wording that fits none of the lists
  // ends as LoginRefused.
  return vagueWords.test(said) && !personalWords.test(said) ? Error : LoginRefused;
}

/**
 * The code is one for which `describeLoginError` has a text of its own.
 */
class ServerUnreachable extends Error {
  readonly code = 'NO_CONNECTION';
  override readonly message = '无法连接服务器';
}

/** Asks in two ways at once: without the server, the cashier waits for this before the till opens. */
async function isServerReachable(): Promise<boolean> {
  const network = shared(NetworkManager);
  if (network.isOnline) return true;
  // `Promise.any` settles on the first success, so a "no" must become a rejection, or a quick one
  // would beat a later "yes" from the other check. Only when both fail is the answer false.
  return Promise.any([probe(), network.refresh()].map(mustBeTrue)).catch(() => false);
}

async function probe(): Promise<boolean> {
  const { status } = await exchange('GET', serverUrl('/'), { timeouts: probeTimeouts });
  // A redirect or a 404 also proves that a server answers; a 500 or 503 does not count.
  return [200, 301, 302, 404].includes(status);
}

async function mustBeTrue(answer: Promise<boolean>): Promise<true> {
  if (await answer) return true;
  throw new Error('the server cannot be reached');
}
