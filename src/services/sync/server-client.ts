/**
 * The one way to the merchant back-end, on behalf of whoever is logged in:
 *
 *   const { verdict, body, message } = await callServer({ method: 'POST', path: '/…/members.php', query: { action: 'recharge' }, body: { … } });
 *   if (verdict === 'accepted') …        // `body` is what the server answered, `body.data` most often what it is about
 *   else if (verdict === 'unclear') …    // it may have been done or not: ask, or repeat it with the same `idempotencyKey`
 *   else …                               // 'refused', 'turned away', 'never sent': not done; `message` tells the user why
 *
 * It never throws. Token, merchant and the end of a login that the server no longer takes are its own affair.
 */
import { errorCode, platform } from '../../platform';
import { type HttpFailure, type HttpPlatform, type HttpRequest, type HttpTimeouts, type MultipartPart, wasNeverSent } from '../../platform/http';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { exchange, type JsonRequest, serverUrl } from '../../utils/http';
import { type JsonObject, objectOf, parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { NetworkManager } from './network-manager';

/**
 * `refused`: the server does not do this. `turned away`: it was not done this time, which says nothing of an earlier
 * attempt. `unclear`: no answer came, or none that the back-end itself gives. `never sent`: nothing has left the till.
 */
export type Verdict = 'accepted' | 'refused' | 'turned away' | 'unclear' | 'never sent';

export interface ServerAnswer {
  verdict: Verdict;
  /** 0 where no answer came. */
  status: number;
  /** What came in place of a JSON object stands under `data`, with `success` false. */
  body: JsonObject;
  /** For the user: what the server said, or what became of the request. */
  message: string;
}

export interface ServerRequest {
  method?: HttpRequest['method'];
  /** It may have a query of its own. */
  path: string;
  query?: JsonRequest['query'];
  /** The merchant is the one who is logged in unless "X-Merchant-ID" stands here. */
  headers?: Readonly<Record<string, string>>;
  /** Sent as JSON. */
  body?: unknown;
  multipart?: MultipartPart[];
  /** Usually 15 s until the connection stands, and 60 s each for sending and for silence. */
  timeouts?: Partial<HttpTimeouts>;
  /** Stays the same however often the same change is sent: the server then does it once. */
  idempotencyKey?: string;
  /** For programs of the server that do not decide about the till's login: a 401 of theirs does not end it. */
  keepsLogin?: boolean;
}

const usualTimeouts: HttpTimeouts = { connect: 15_000, send: 60_000, receive: 60_000 };

export async function callServer(request: ServerRequest): Promise<ServerAnswer> {
  // The path alone is logged: queries, headers and bodies can hold tokens, passwords and payment codes.
  const log = (reason: string): void => debugLog(`⚠️ [API] ${request.method ?? 'GET'} ${request.path.split('?')[0]}: ${reason}`);
  let hasBegun = false;
  const send: HttpPlatform['request'] = (sent) => {
    hasBegun = true;
    return platform.http.request(sent);
  };
  try {
    const answer = await requestFromServer(request, send);
    if (answer.verdict !== 'accepted') log(`HTTP ${answer.status}`);
    return answer;
  } catch (error) {
    log(errorCode(error) || errorText(error));
    // Whoever looks at the till's status soon knows as well.
    if (errorCode(error) !== 'CANCELLED') void shared(NetworkManager).checkConnection();
    return { verdict: !hasBegun || wasNeverSent(error) ? 'never sent' : 'unclear', status: 0, body: {}, message: failures[errorCode(error) as HttpFailure] ?? errorText(error) };
  }
}

/** The same for whoever has a line of their own, and keeps a log: throws where no answer came. */
export async function requestFromServer({ method = 'GET', path, idempotencyKey, timeouts, keepsLogin, ...request }: ServerRequest, send?: HttpPlatform['request']): Promise<ServerAnswer> {
  const storage = shared(StorageService);
  const token = await storage.getToken();
  const headers = new Headers(request.headers);
  const merchantId = headers.has('X-Merchant-ID') ? null : await storage.getMerchantId();
  if (merchantId) headers.set('X-Merchant-ID', merchantId);
  if (token) headers.set('Authorization', `Bearer ${token}`);
  if (idempotencyKey) headers.set('Idempotency-Key', idempotencyKey);
  const { status, text } = await exchange(method, serverUrl(path), { ...request, headers: Object.fromEntries(headers), timeouts: { ...usualTimeouts, ...timeouts } }, send);
  if (status === 401 && !keepsLogin) await storage.expireLogin(token);
  const answer = readBody(text);
  return {
    verdict: verdictOf(status, answer),
    status,
    body: answer ?? { success: false, code: status, data: parseJson(text) ?? text },
    message: messageOf(status, answer),
  };
}

/** The object of an answer, also behind a warning of the server's own. */
function readBody(text: string): JsonObject | null {
  const whole = parseJson(text);
  const start = text.indexOf('{');
  return objectOf(whole) ?? (whole === undefined && start > 0 ? objectOf(parseJson(text.slice(start))) : null);
}

/** Without a valid token, without a right, too often: nobody has looked at the request itself. */
const doorkeepers = new Set([401, 403, 429]);

/** Some scripts of the back-end say "success", others only a code. */
function verdictOf(status: number, answer: JsonObject | null): Verdict {
  const { success, code } = answer ?? {};
  const saysCode = success === undefined && typeof code === 'number' && status < 500;
  if (status >= 200 && status < 300 && (success === true || (saysCode && (code === 200 || code === 0)))) return 'accepted';
  const saysNo = success === false || saysCode;
  if (saysNo && status < 500 && !doorkeepers.has(status)) return 'refused';
  return saysNo || (status >= 400 && status < 500) ? 'turned away' : 'unclear';
}

const refusals: Readonly<Record<number, string>> = { 401: '未授权，请重新登录', 403: '无权限访问', 404: '请求的资源不存在', 500: '服务器错误' };

/** What the server says of it, under either of its names; empty where it says nothing. */
export const saidIn = (answer: JsonObject | null): string => String(answer?.message ?? answer?.msg ?? '');

function messageOf(status: number, answer: JsonObject | null): string {
  const said = saidIn(answer);
  if (status >= 200 && status < 300) return answer ? said : '服务器返回的数据无法识别';
  return refusals[status] ?? (said || `请求失败: ${status}`);
}

/** Where no answer came. */
const failures: Readonly<Record<HttpFailure, string>> = {
  CONNECT_TIMEOUT: '请求超时，请检查网络连接',
  SEND_TIMEOUT: '请求超时，请检查网络连接',
  RECEIVE_TIMEOUT: '请求超时，请检查网络连接',
  NO_CONNECTION: '网络连接失败',
  CONNECTION: '网络连接失败',
  OTHER: '网络连接失败',
  CANCELLED: '请求已取消',
  BAD_CERTIFICATE: '未知错误',
  OLD_CERTIFICATE: '未知错误',
};
