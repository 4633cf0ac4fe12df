import type { HttpRequest, HttpTimeouts, MultipartPart } from '../../platform/http';
import { serverUrl } from '../../utils/http';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import type { SyncRun } from './sync-run';

export type AnswerBody = Readonly<Record<string, unknown>>;

export interface ServerAnswer {
  status: number;
  /** Empty where the server answered something other than a JSON object. */
  body: AnswerBody;
  accepted: boolean;
  message: string;
}

export interface ServerRequest {
  method?: HttpRequest['method'];
  /** Path and query; the merchant is added. */
  path: string;
  body?: unknown;
  multipart?: MultipartPart[];
  timeouts?: Partial<HttpTimeouts>;
  /** Stays the same however often the same change is sent. */
  idempotencyKey?: string;
}

/** The token no longer holds: every further request of the run would be refused as well. */
export class NotAuthorisedError extends Error {
  override readonly name = 'NotAuthorisedError';
  constructor() {
    super('未授权，请重新登录');
  }
}

/** One request of a run, with the merchant it belongs to. Every status is an answer; no answer is an error. */
export async function ask(run: SyncRun, { method = 'POST', path, body, multipart, timeouts, idempotencyKey }: ServerRequest): Promise<ServerAnswer> {
  run.check();
  const url = new URL(serverUrl(path));
  url.searchParams.set('merchant_id', String(run.merchantId));
  const token = await shared(StorageService).getToken();
  run.check();
  const response = await run.request({
    method,
    url: url.href,
    headers: {
      accept: 'application/json',
      'x-merchant-id': String(run.merchantId),
      ...(token ? { authorization: `Bearer ${token}` } : {}),
      ...(body === undefined ? {} : { 'content-type': 'application/json' }),
      ...(idempotencyKey ? { 'idempotency-key': idempotencyKey } : {}),
    },
    ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    ...(multipart ? { multipart } : {}),
    timeouts: { connect: 30_000, send: 30_000, receive: 30_000, ...timeouts },
  });
  if (response.status === 401) throw new NotAuthorisedError();
  const answer = objectOf(response.body);
  return {
    status: response.status,
    body: answer,
    accepted: response.status === 200 && answer.success === true,
    message: answer.message == null ? '' : String(answer.message),
  };
}

function objectOf(bytes: Uint8Array): AnswerBody {
  try {
    const value: unknown = JSON.parse(new TextDecoder().decode(bytes));
    return value && typeof value === 'object' && !Array.isArray(value) ? (value as AnswerBody) : {};
  } catch {
    return {};
  }
}
