import { platform } from '../platform';
import type { HttpPlatform, HttpRequest, HttpTimeouts, MultipartPart } from '../platform/http';

export interface TextAnswer {
  status: number;
  headers: Record<string, string>;
  text: string;
}

export interface JsonRequest {
  headers?: Record<string, string>;
  /** Absent values are left out. */
  query?: Readonly<Record<string, string | number | undefined>>;
  /** Sent as JSON. */
  body?: unknown;
  /** Sent as a form. */
  multipart?: MultipartPart[];
  timeouts?: Partial<HttpTimeouts>;
}

/** One request of the till to a server: an answer for every status, an error only where none came. */
export async function exchange(
  method: HttpRequest['method'],
  url: string,
  { headers, query = {}, body, multipart, timeouts }: JsonRequest = {},
  send: HttpPlatform['request'] = (request) => platform.http.request(request),
): Promise<TextAnswer> {
  const target = new URL(url);
  for (const [name, value] of Object.entries(query)) if (value !== undefined) target.searchParams.append(name, String(value));
  const response = await send({
    method,
    url: target.href,
    headers: { accept: 'application/json', ...(body === undefined ? {} : { 'content-type': 'application/json' }), ...headers },
    ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    multipart,
    timeouts,
  });
  return { status: response.status, headers: response.headers, text: new TextDecoder().decode(response.body) };
}

/** The address of a path on the merchant back-end server. */
export const serverUrl = (path: string): string => new URL(path, platform.serverBase).href;
