import type { JsonObject } from '../../utils/json';
import { callServer, type ServerAnswer, type ServerRequest } from './server-client';

type Query = ServerRequest['query'];

/** A request that failed, with what the user is told of it. */
class ApiException extends Error {
  override readonly name = 'Exception';
  constructor(
    message: string,
    /** Whether the server may have done what was asked for all the same. */
    readonly verdict: ServerAnswer['verdict'],
  ) {
    super(message);
  }
}

/**
 * `callServer` for whoever wants the answer of a server that answers, and an `ApiException` otherwise. A refusal is an
 * answer too: `success` is not true then. Where money or stock moves, `callServer` tells a refusal from a lost answer.
 */
export class ApiService {
  get(path: string, { headers, params, queryParameters = params }: { headers?: Record<string, string>; params?: Query; queryParameters?: Query } = {}): Promise<JsonObject> {
    return send({ path, headers, query: queryParameters });
  }

  post(path: string, { data, params, receiveTimeout }: { data?: unknown; params?: Query; receiveTimeout?: number } = {}): Promise<JsonObject> {
    return send({ method: 'POST', path, body: data, query: params, timeouts: receiveTimeout === undefined ? {} : { receive: receiveTimeout } });
  }
}

async function send(request: ServerRequest): Promise<JsonObject> {
  const { status, body, message, verdict } = await callServer(request);
  if (status >= 200 && status < 300) return body;
  throw new ApiException(message, verdict);
}
