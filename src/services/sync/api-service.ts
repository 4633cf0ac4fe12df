import { type JsonObject, objectOf } from '../../utils/json';
import { callServer, type ServerAnswer, type ServerRequest } from './server-client';

type Query = ServerRequest['query'];

/** A request that failed, with what the user is told of it. */
export class ApiException extends Error {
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

  put(path: string, data: unknown, query?: Query): Promise<JsonObject> {
    return send({ method: 'PUT', path, body: data, query });
  }

  delete(path: string, query?: Query): Promise<JsonObject> {
    return send({ method: 'DELETE', path, query });
  }

  /** Sends a file of the till's own folder. */
  upload(path: string, file: string): Promise<JsonObject> {
    return send({ method: 'POST', path, multipart: [{ name: 'file', file }] });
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
}

async function send(request: ServerRequest): Promise<JsonObject> {
  const { status, body, message, verdict } = await callServer(request);
  if (status >= 200 && status < 300) return body;
  throw new ApiException(message, verdict);
}

const textOf = (value: unknown): string | null => (value == null ? null : String(value));
