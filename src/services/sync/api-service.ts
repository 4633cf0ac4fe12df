import { errorCode } from '../../platform';
import type { HttpFailure, HttpRequest } from '../../platform/http';
import { debugLog } from '../../utils/debug-logger';
import { exchange, type JsonRequest, serverUrl, type TextAnswer } from '../../utils/http';
import { type JsonObject, objectOf, parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';

export type Query = JsonRequest['query'];

/** A request that failed, with what the user is told of it. */
export class ApiException extends Error {
  override readonly name = 'Exception';
}

const timeouts = { connect: 15_000, send: 60_000, receive: 60_000 };

/** JSON requests to the merchant back-end server, on behalf of whoever is logged in at that moment. */
export class ApiService {
  get(path: string, { headers, params, queryParameters = params }: { headers?: Record<string, string>; params?: Query; queryParameters?: Query } = {}): Promise<JsonObject> {
    return this.send('GET', path, { headers, query: queryParameters });
  }

  post(path: string, { data, params, receiveTimeout = timeouts.receive }: { data?: unknown; params?: Query; receiveTimeout?: number } = {}): Promise<JsonObject> {
    return this.send('POST', path, { body: data, query: params, timeouts: { ...timeouts, receive: receiveTimeout } });
  }

  put(path: string, data: unknown, query?: Query): Promise<JsonObject> {
    return this.send('PUT', path, { body: data, query });
  }

  delete(path: string, query?: Query): Promise<JsonObject> {
    return this.send('DELETE', path, { query });
  }

  /** Sends a file of the till's own folder. */
  upload(path: string, file: string): Promise<JsonObject> {
    return this.send('POST', path, { multipart: [{ name: 'file', file }] });
  }

  /** Uploads one order and answers in the form of a sync result. The server may know its number already: then it has arrived before. */
  async syncPushOrder(order: JsonObject): Promise<JsonObject> {
    const answer = await this.post('/backend/merchant-backend/api/orders.php', { data: order, params: { action: 'create' } });
    if (answer.success !== true) return answer;
    const data = objectOf(answer.data) ?? {};
    const orderId = textOf(data.order_id);
    const localId = textOf(order.local_id) ?? textOf(order.id);
    const isDuplicate = data.is_duplicate === true;
    return {
      success: true,
      data: {
        synced_count: 1,
        failed_count: 0,
        order_id: orderId,
        order_no: textOf(data.order_no),
        is_duplicate: isDuplicate,
        ...(isDuplicate && data.message != null ? { duplicate_message: String(data.message) } : {}),
        id_mapping: localId !== null && orderId !== null ? { [localId]: orderId } : {},
        failed_orders: [],
      },
    };
  }

  private async send(method: HttpRequest['method'], path: string, request: JsonRequest): Promise<JsonObject> {
    const storage = shared(StorageService);
    const token = await storage.getToken();
    const merchantId = await storage.getMerchantId();
    const headers = new Headers(request.headers);
    if (token) headers.set('Authorization', `Bearer ${token}`);
    if (merchantId && !headers.has('X-Merchant-ID')) headers.set('X-Merchant-ID', merchantId);
    const answer = await exchange(method, serverUrl(path), { timeouts, ...request, headers: Object.fromEntries(headers) }).catch((error: unknown) => {
      const code = errorCode(error);
      throw code in transportFailures ? failure(method, path, code, transportFailures[code as HttpFailure]) : error;
    });
    if (answer.status >= 200 && answer.status < 300) return envelopeOf(answer);
    if (answer.status === 401) await storage.expireLogin(token);
    throw failure(method, path, `HTTP ${answer.status}`, refusalOf(answer));
  }
}

/** The path alone is logged: queries, headers and bodies can hold tokens, passwords and payment codes. */
function failure(method: string, path: string, reason: string, message: string): ApiException {
  debugLog(`⚠️ [API] ${method} ${path.split('?')[0]}: ${reason}`);
  return new ApiException(message);
}

const transportFailures: Readonly<Record<HttpFailure, string>> = {
  CONNECT_TIMEOUT: '请求超时，请检查网络连接',
  SEND_TIMEOUT: '请求超时，请检查网络连接',
  RECEIVE_TIMEOUT: '请求超时，请检查网络连接',
  CANCELLED: '请求已取消',
  OTHER: '网络连接失败',
  BAD_CERTIFICATE: '未知错误',
  CONNECTION: '未知错误',
};

const refusals: Readonly<Record<number, string>> = { 401: '未授权，请重新登录', 403: '无权限访问', 404: '请求的资源不存在', 500: '服务器错误' };

const refusalOf = ({ status, text }: TextAnswer): string => refusals[status] ?? textOf(objectOf(parseJson(text))?.message) ?? `请求失败: ${status}`;

/** The object that the server answered, also behind a warning of its own. Whatever else it says has no "success". */
function envelopeOf({ status, headers, text }: TextAnswer): JsonObject {
  const whole = parseJson(text);
  const start = text.indexOf('{');
  const object = objectOf(whole) ?? (whole === undefined && start > 0 ? objectOf(parseJson(text.slice(start))) : null);
  const isJson = headers['content-type']?.includes('json') && whole !== undefined;
  return object ?? { code: status, data: isJson ? whole : text, message: 'success' };
}

const textOf = (value: unknown): string | null => (value == null ? null : String(value));
