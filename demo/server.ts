import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { posix } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Backend } from './backend';
import { type Answer, type Call, type Download, readBody, Refusal, type Route } from './call';
import { Control, type Fault, type SeenRequest } from './control';
import type { DemoLabelPrinter } from './devices/label-printer';
import type { DemoLabelScale } from './devices/label-scale';
import type { DemoPrinter } from './devices/printer';
import type { DemoScale } from './devices/scale';
import { listenAt } from './own-port';
import type { DemoPush } from './push';
import { routes } from './routes';
import { present } from './routes/resource';
import { openSampleShop, type ShopSize } from './shop/sample-shop';

export { demoCashier, demoManager, demoMerchant } from './logins';
export { demoNewBarcode } from './shop/sample-shop';

export interface DemoServerOptions {
  /** A free one when it is left out or 0. */
  port?: number;
  /** Where the shop is kept, so that it survives a restart; it lives in memory alone when this is left out. */
  folder?: string;
  /** A larger shop, for measurements. */
  size?: ShopSize;
  /** Its slips are shown on the page /counter. */
  printer?: DemoPrinter;
  /** So are its labels. */
  labelPrinter?: DemoLabelPrinter;
  /** Its load can be set there. */
  scale?: DemoScale;
  /** Its prices can be read there. */
  labelScale?: DemoLabelScale;
}

export interface DemoServer {
  url: string;
  control: Control;
  close(): Promise<void>;
}

/** A stand-in for the merchant back-end, with a sample shop. */
export async function startDemoServer({ port = 0, folder, size, printer, labelPrinter, scale, labelScale }: DemoServerOptions = {}): Promise<DemoServer> {
  const backend = new Backend(folder);
  backend.printer = printer;
  backend.labelPrinter = labelPrinter;
  backend.scale = scale;
  backend.labelScale = labelScale;
  labelScale?.remember(backend.records('scale_goods'));
  // Only a backend without merchants gets the sample shop, so a folder that already holds one
  // keeps its records.
  if (!backend.records('merchants').size) backend.transaction(() => openSampleShop(backend, size));
  // The callback uses control, which is declared on the next line; that works because no request
  // can arrive before line.open.
  const line = new Line((request, response) => void answer(backend, control, request, response), backend.push);
  const control = new Control(backend, () => line.close(), () => line.open());
  await line.open(port);
  return {
    url: line.url,
    control,
    async close() {
      await line.close();
      backend.close();
    },
  };
}

/** Listens, and comes back at the same address after it was closed. */
class Line {
  private server: Server | undefined;
  /**
   * With 0 the system chooses a port at the first opening. The chosen one is kept here, so open
   * without an argument returns to the same address.
   */
  private port = 0;

  constructor(
    private readonly answer: (request: IncomingMessage, response: ServerResponse) => void,
    private readonly push: DemoPush,
  ) {}

  get url(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  async open(port = this.port): Promise<void> {
    this.server = createServer(this.answer);
    this.port = await listenAt(this.server, port);
    this.push.listenOn(this.server);
  }

  async close(): Promise<void> {
    const { server } = this;
    if (!server) return;
    // Cleared before the wait, so that a second close returns at once instead of closing the same
    // server again.
    this.server = undefined;
    // Subscribed before the server is told to close, so the event can't be missed. Open
    // connections would hold it back, which is why they are ended too.
    const closed = once(server, 'close');
    server.close();
    server.closeAllConnections();
    this.push.cut();
    await closed;
  }
}

async function answer(backend: Backend, control: Control, request: IncomingMessage, response: ServerResponse): Promise<void> {
  try {
    const { pathname: path, searchParams } = new URL(request.url ?? '/', 'http://demo');
    const query = Object.fromEntries(searchParams);
    const { body, ...sent } = await readBody(request);
    const seen: SeenRequest = { method: request.method ?? '', path, action: String(query.action ?? body.action ?? ''), query, body };
    const fault = control.strike(seen);
    // A late fault cuts the caller off at once but still does the work after the wait, whereas a
    // delay keeps the caller waiting for a normal answer.
    if (typeof fault === 'object' && 'late' in fault) response.destroy();
    if (typeof fault === 'object' && ('late' in fault || 'delay' in fault)) await wait('late' in fault ? fault.late : fault.delay, undefined, { ref: false });
    else if (fault && refuse(response, fault)) return;
    seen.answer = backend.transaction(() => carryOut(backend, seen, sent, request));
    // The work is already done here; only its answer is held back until the promise settles.
    if (typeof fault === 'object' && 'until' in fault) await fault.until;
    sendAnswer(response, seen.answer, fault);
  } catch (error) {
    // Nobody is left to tell once the connection is gone, as after a late fault.
    if (response.destroyed) return;
    if (!(error instanceof Refusal)) console.log(`❌ demo server: ${request.method} ${request.url}: ${(error as Error).stack}`);
    const { status, message } = error instanceof Refusal ? error : new Refusal(500, '服务器内部错误');
    send(response, status, JSON.stringify({ success: false, message }));
  }
}

/** Whether the fault leaves the work undone. */
function refuse(response: ServerResponse, fault: Fault): boolean {
  if (fault === 'drop') response.destroy();
  else if (fault === 'html') send(response, 200, '<html><body><h1>系统维护中</h1></body></html>', 'text/html; charset=utf-8');
  else if (typeof fault === 'object' && 'status' in fault) {
    const { status, body = { success: false, message: '服务器繁忙' } } = fault;
    send(response, status, typeof body === 'string' ? body : JSON.stringify(body));
  } else return false;
  return true;
}

function carryOut(backend: Backend, { method, path, action, query, body }: SeenRequest, sent: Pick<Call, 'files' | 'text'>, { headers }: IncomingMessage): Answer {
  const place = `${method} ${path}`;
  // An exact route wins, with the action as its last word. Without an action the trailing space is
  // trimmed, so the key is just method and path.
  const route = routes[`${place} ${action}`.trimEnd()] ?? routeAbove(method, posix.dirname(path));
  if (!route) {
    // A known path with an unknown action is answered with status 200 and success false; only an
    // unknown path becomes a 404.
    if (Object.keys(routes).some((known) => known.startsWith(`${place} `))) return { success: false, message: `未知操作: ${action}` };
    throw new Refusal(404, '接口不存在');
  }
  const shop = backend.shopOf((headers.authorization ?? '').replace(/^Bearer /, ''));
  if (!route.open) {
    if (!shop) throw new Refusal(401, '登录已过期，请重新登录');
    const named = [headers['x-merchant-id'], query.merchant_id, body.merchant_id].filter(present);
    // The merchant may be named in the header, the query and the body at once, and each one given
    // has to be the shop of the token. Ids are compared as strings, so 5 and '5' agree.
    if (named.some((id) => String(id) !== shop.id)) throw new Refusal(403, '无权访问该商户的数据');
  }
  const key = headers['idempotency-key'] as string | undefined;
  return route.answer({ backend, shop: shop!, query, body, ...sent, headers, path, name: posix.basename(path), origin: `http://${headers.host}`, key });
}

function routeAbove(method: string, folder: string): Route | undefined {
  return routes[`${method} ${folder}/*`] ?? (folder.length > 1 ? routeAbove(method, posix.dirname(folder)) : undefined);
}

function sendAnswer(response: ServerResponse, answer: Answer, fault: Fault | undefined): void {
  if (fault === 'lose-answer' || response.destroyed) return void response.destroy();
  const { content, type, headers } = isDownload(answer) ? answer : { content: Buffer.from(JSON.stringify(answer)) };
  for (const [name, value] of Object.entries(headers ?? {})) response.setHeader(name, value);
  // The length sent matches the half, so the transfer succeeds and only parsing fails:
  // {"success":true} has 16 bytes and arrives as the 8 bytes {"succes.
  if (fault === 'cut-json') return send(response, 200, content.subarray(0, content.length / 2), type);
  if (fault !== 'break-off') return send(response, 200, content, type);
  // Here the full length is announced and half is written, so the caller sees the transfer itself
  // break. Destroying waits for the write callback, or the half might not get out.
  response.writeHead(200, { 'Content-Type': 'application/json', 'Content-Length': content.length });
  response.write(content.subarray(0, content.length / 2), () => response.destroy());
}

const isDownload = (answer: Answer): answer is Download => answer.content instanceof Uint8Array;

function send(response: ServerResponse, status: number, content: string | Uint8Array, type = 'application/json; charset=utf-8'): void {
  // Counted in bytes, not characters: the five characters of 接口不存在 take 15 bytes in UTF-8.
  response.writeHead(status, { 'Content-Type': type, 'Content-Length': Buffer.byteLength(content) }).end(content);
}
