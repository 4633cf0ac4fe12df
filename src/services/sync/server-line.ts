import { errorCode } from '../../platform';
import type { HttpFailure } from '../../platform/http';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { NetworkManager } from './network-manager';
import { requestFromServer, saidIn, type ServerAnswer, type ServerRequest } from './server-client';
import type { SyncRun } from './sync-run';

export type { ServerAnswer };

/** Path and query without the merchant, who is added. */
type RunRequest = Omit<ServerRequest, 'headers'>;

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

const lostAnswers = new Set<string>(['CONNECT_TIMEOUT', 'NO_CONNECTION', 'SEND_TIMEOUT', 'RECEIVE_TIMEOUT', 'BAD_CERTIFICATE', 'CONNECTION', 'OTHER'] satisfies HttpFailure[]);

/** To be called with what became of a single request: throws where the others would fare no better. */
export async function endHopeless(error: unknown): Promise<void> {
  if (error instanceof NotAuthorisedError) throw error;
  if (lostAnswers.has(errorCode(error)) && !(await shared(NetworkManager).checkConnection())) throw new ServerAwayError();
}

/** One request of a run, with the merchant it belongs to. Every status is an answer; no answer is an error. */
export async function askServer(run: SyncRun, { method = 'POST', path, timeouts, ...request }: RunRequest): Promise<ServerAnswer> {
  run.check();
  if (shared(StorageService).needsLogin) throw new NotAuthorisedError();
  const url = new URL(path, 'http://server');
  url.searchParams.set('merchant_id', String(run.merchantId));
  const { status, body, verdict } = await requestFromServer(
    { ...request, method, path: url.pathname + url.search, headers: { 'X-Merchant-ID': run.merchantText }, timeouts: { connect: 30_000, send: 30_000, receive: 30_000, ...timeouts } },
    // Another merchant may have come while the token was read: it is theirs.
    async (sent) => {
      run.check();
      return run.request(sent);
    },
  );
  if (status === 401) throw new NotAuthorisedError();
  const isSure = body.success === true || verdict !== 'accepted';
  return { status, verdict: isSure ? verdict : 'unclear', body, message: saidIn(body) };
}
