import type { IncomingHttpHeaders, IncomingMessage } from 'node:http';
import { buffer } from 'node:stream/consumers';
import type { Backend, Shop } from './backend';
import type { Fields } from './records';

export interface SentFile {
  name: string;
  /** As its sender calls it: image/png. */
  type: string;
  content: Buffer;
}

/** A request as the routes see it. */
export interface Call {
  backend: Backend;
  /** The shop that the token speaks for; a route that is open to all has none. */
  shop: Shop;
  query: Fields;
  /** A JSON object, or the fields of a form. */
  body: Fields;
  files: SentFile[];
  /** The body as it was sent, where that is signed. */
  text: string;
  headers: IncomingHttpHeaders;
  path: string;
  /** The last part of the path. */
  name: string;
  /** Where the caller reached this server. */
  origin: string;
  /** The same whenever the same request comes again. */
  key: string | undefined;
}

export interface Download {
  content: Uint8Array;
  type: string;
  headers?: Record<string, string>;
}

/** The JSON body of a 200, or a file. */
export type Answer = Fields | Download;

export interface Route {
  /** Answered without a token: these callers send none. */
  open?: true;
  answer(call: Call): Answer;
}

/**
 * By method, path and, where a path has several, the action: 'POST /api/device.php register'.
 * A path that ends in '/*' answers for everything below it.
 */
export type Routes = Record<string, Route>;

/** An answer other than 200. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

export async function readBody(request: IncomingMessage): Promise<Pick<Call, 'body' | 'files' | 'text'>> {
  const content = await buffer(request);
  const type = request.headers['content-type'] ?? '';
  if (/^(image|video)\//.test(type)) return { body: {}, files: [{ name: '', type, content }], text: '' };
  const text = content.toString();
  if (!text) return { body: {}, files: [], text };
  if (!type.includes('form')) return { body: readJson(text), files: [], text };
  const body: Fields = {};
  const files: SentFile[] = [];
  for (const [name, value] of await new Response(content, { headers: { 'content-type': type } }).formData()) {
    if (typeof value === 'string') body[name] = value;
    else files.push({ name: value.name, type: value.type, content: Buffer.from(await value.arrayBuffer()) });
  }
  return { body, files, text };
}

function readJson(text: string): Fields {
  try {
    const value: unknown = JSON.parse(text);
    if (typeof value === 'object' && value !== null) return value as Fields;
  } catch {}
  throw new Refusal(400, '请求数据格式错误');
}
