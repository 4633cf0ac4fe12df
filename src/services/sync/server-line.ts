import { errorCode } from '../../platform';
import type { HttpFailure, HttpRequest, HttpTimeouts, MultipartPart } from '../../platform/http';
import { serverUrl } from '../../utils/http';
import { type JsonObject, objectOf, parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { NetworkManager } from './network-manager';
import type { SyncRun } from './sync-run';

/**
 * `refused`: the server does not do this. `turned away`: it was not done this time, which says nothing of an earlier
 * attempt. `unclear`: a gateway spoke, or half an answer came; nobody knows.
 */
export type Verdict = 'accepted' | 'refused' | 'turned away' | 'unclear';

export interface ServerAnswer {
  status: number;
  verdict: Verdict;
  /** Empty where something other than a JSON object came. */
  body: JsonObject;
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

/** Nobody answers at all: there is no point in asking for more. */
export class ServerAwayError extends Error {
  override readonly name = 'ServerAwayError';
  constructor() {
    super('无法连接服务器，请检查网络');
  }
}

const lostAnswers = new Set<string>(['CONNECT_TIMEOUT', 'SEND_TIMEOUT', 'RECEIVE_TIMEOUT', 'BAD_CERTIFICATE', 'CONNECTION', 'OTHER'] satisfies HttpFailure[]);

/** To be called with what became of a single request: throws where the others would fare no better. */
export async function endHopeless(error: unknown): Promise<void> {
  if (error instanceof NotAuthorisedError) throw error;
  if (lostAnswers.has(errorCode(error)) && !(await shared(NetworkManager).checkConnection())) throw new ServerAwayError();
}

/** One request of a run, with the merchant it belongs to. Every status is an answer; no answer is an error. */
export async function ask(run: SyncRun, { method = 'POST', path, body, multipart, timeouts, idempotencyKey }: ServerRequest): Promise<ServerAnswer> {
  run.check();
  const url = new URL(serverUrl(path));
  url.searchParams.set('merchant_id', String(run.merchantId));
  const token = await shared(StorageService).getToken();
  run.check();
  const { status, body: bytes } = await run.request({
    method,
    url: url.href,
    headers: {
      accept: 'application/json',
      'x-merchant-id': run.merchantText,
      ...(token ? { authorization: `Bearer ${token}` } : {}),
      ...(body === undefined ? {} : { 'content-type': 'application/json' }),
      ...(idempotencyKey ? { 'idempotency-key': idempotencyKey } : {}),
    },
    ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    ...(multipart ? { multipart } : {}),
    timeouts: { connect: 30_000, send: 30_000, receive: 30_000, ...timeouts },
  });
  if (status === 401) {
    await shared(StorageService).expireLogin(token);
    throw new NotAuthorisedError();
  }
  const answer = objectOf(parseJson(new TextDecoder().decode(bytes))) ?? {};
  return { status, verdict: verdictOf(status, answer.success), body: answer, message: answer.message == null ? '' : String(answer.message) };
}

/** Without a valid token, without a right, too often: nobody has looked at the change itself. */
const doorkeepers = new Set([401, 403, 429]);

function verdictOf(status: number, success: unknown): Verdict {
  if (status === 200 && success === true) return 'accepted';
  if (success === false && status < 500 && !doorkeepers.has(status)) return 'refused';
  return success === false || (status >= 400 && status < 500) ? 'turned away' : 'unclear';
}
