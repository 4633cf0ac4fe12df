import { randomBytes, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type OutgoingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join, resolve, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { WebSocket, WebSocketServer } from 'ws';
import { endedPage, secondWindow } from '../src/platform/remote';
import { serveBridge } from './bridge';
import type { Machine } from './machine';

/** Parts of the page: texts, which are worth compressing. */
const programTypes: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.wasm': 'application/wasm',
};

/** What may be shown from the till's own folder too. */
const mediaTypes: Record<string, string> = {
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
};

const pagePolicy = [
  "default-src 'self' data: blob:",
  // The model that knows goods runs as WebAssembly.
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: http: https:",
  "media-src 'self' data: blob: http: https:",
  "worker-src 'self' blob:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');

interface TillWindow {
  name: string;
  socket: WebSocket;
  /** Resolves when the window has gone and what it left open has been ended. */
  gone: Promise<void>;
}

const closedDoor = '收银机只能用它启动时给出的地址打开。\nOpen the till at the address that its start has given.\n';

/**
 * Serves the page, and the machine to that page alone, on the loopback address. Whoever opens the address with this
 * start's key gets a cookie; nothing is served without one of the two, since other users of the machine can ask here too.
 */
export class HostServer {
  private readonly key = newSecret();
  /** The cookie's value. It ends with this start: a page that stands open offers it to whoever listens here after that. */
  private readonly secret = newSecret();
  /** By this a page whose line broke knows this start again. No request bears it, so nobody else can answer it. */
  private readonly name = newSecret();
  private readonly server = createServer((request, response) => void this.answer(request, response));
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: 512 * 1024 * 1024 });
  private port = 0;
  private window: TillWindow | undefined;

  constructor(
    private readonly machine: Machine,
    private readonly page: string,
    /** Somebody has started the till once more, and wants to see it. */
    private readonly showWindow: () => void = () => undefined,
  ) {
    this.server.on('upgrade', (request, socket, head) => {
      socket.on('error', () => socket.destroy());
      const [, window, lost] = /^\/bridge\?window=([\w-]+)(&lost)?$/.exec(request.url ?? '') ?? [];
      const { host, origin } = request.headers;
      if (!window || !isLoopback(host) || origin !== `http://${host}`) return void socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
      this.sockets.handleUpgrade(request, socket, head, (open) => {
        if (!this.isKnown(request)) open.close(endedPage);
        else if (lost) open.close(endedPage, this.name);
        else this.take(open, window);
      });
    });
  }

  /** Answers the address that opens the till. */
  async listen(port: number): Promise<string> {
    this.server.listen(port, '127.0.0.1');
    await once(this.server, 'listening');
    this.port = (this.server.address() as AddressInfo).port;
    return `http://127.0.0.1:${this.port}/?key=${this.key}`;
  }

  async close(): Promise<void> {
    const closed = once(this.server, 'close');
    this.server.close();
    this.window?.socket.close();
    const impatient = setTimeout(() => this.window?.socket.terminate(), 500);
    await this.window?.gone;
    clearTimeout(impatient);
    this.server.closeAllConnections();
    await closed;
  }

  /** One window at a time. The same window comes again when its page is loaded anew: then the old page is gone. */
  private take(socket: WebSocket, name: string): void {
    const former = this.window;
    if (former?.socket.readyState === WebSocket.OPEN && former.name !== name) return socket.close(secondWindow);
    former?.socket.terminate();
    const free = former?.gone ?? Promise.resolve();
    this.window = { name, socket, gone: this.outlast(socket, free) };
    serveBridge(socket, this.machine, free.then(() => this.name));
  }

  private async outlast(socket: WebSocket, free: Promise<void>): Promise<void> {
    socket.on('error', ({ message }) => console.log(`⚠️ the line to the page broke: ${message}`));
    await new Promise((resolve) => socket.once('close', resolve));
    await free;
    await this.machine.release().catch((error: Error) => console.log(`❌ what the page left open cannot be ended: ${error.message}`));
  }

  /** Whether a request comes from the page that this host served, and to a name that no other page pointed here. */
  private isKnown({ headers }: IncomingMessage): boolean {
    const cookie = new RegExp(`(?:^|; )${this.cookieName}=([^;]+)`).exec(headers.cookie ?? '')?.[1] ?? '';
    return isLoopback(headers.host) && isSame(cookie, this.secret);
  }

  /** Cookies do not tell ports apart: with one name, two tills on one machine would take away each other's. */
  private get cookieName(): string {
    return `till-${this.port}`;
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!isLoopback(request.headers.host) || request.method !== 'GET') return void response.writeHead(403).end();
    try {
      const { pathname, searchParams } = new URL(request.url ?? '/', 'http://till');
      const path = decodeURIComponent(pathname);
      const opens = path === '/' && isSame(searchParams.get('key') ?? '', this.key);
      if (opens && searchParams.has('show')) {
        this.showWindow();
        response.writeHead(204).end();
      } else if (!opens && !this.isKnown(request)) response.writeHead(403, { 'Content-Type': 'text/plain; charset=utf-8' }).end(closedDoor);
      else if (path.startsWith('/files/')) await this.sendFile(path.slice('/files/'.length), response);
      else await this.sendPage(path === '/' ? '/index.html' : path, response);
    } catch {
      if (response.headersSent) response.destroy();
      else response.writeHead(404).end();
    }
  }

  private async sendPage(path: string, response: ServerResponse): Promise<void> {
    const file = resolve(join(this.page, path));
    if (!file.startsWith(resolve(this.page) + sep)) throw new Error(`not a part of the page: ${path}`);
    const text = programTypes[extname(file)];
    await send(response, file, Boolean(text), {
      'Content-Type': text ?? mediaTypes[extname(file)] ?? 'application/octet-stream',
      'Content-Security-Policy': pagePolicy,
      'Cache-Control': path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
      // Not "Strict": a page that was reached through a file would lose it when it is loaded again.
      ...(path === '/index.html' && { 'Set-Cookie': `${this.cookieName}=${this.secret}; HttpOnly; SameSite=Lax; Path=/` }),
    });
  }

  /** A file of the till may come from anywhere: it can be looked at, never run as a page of ours. */
  private sendFile(path: string, response: ServerResponse): Promise<void> {
    const file = this.machine.files.resolve(path);
    return send(response, file, false, {
      'Content-Type': mediaTypes[extname(file).toLowerCase()] ?? 'application/octet-stream',
      'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox",
      'Cache-Control': 'no-cache',
    });
  }
}

async function send(response: ServerResponse, file: string, compress: boolean, headers: OutgoingHttpHeaders): Promise<void> {
  const { size } = await stat(file);
  response.writeHead(200, {
    ...headers,
    ...(compress ? { 'Content-Encoding': 'gzip' } : { 'Content-Length': size }),
    'X-Content-Type-Options': 'nosniff',
    'Cross-Origin-Resource-Policy': 'same-origin',
    'Referrer-Policy': 'no-referrer',
  });
  const content = createReadStream(file);
  await (compress ? pipeline(content, createGzip(), response) : pipeline(content, response));
}

const newSecret = (): string => randomBytes(24).toString('hex');

function isSame(given: string, secret: string): boolean {
  const [one, other] = [Buffer.from(given), Buffer.from(secret)];
  return one.length === other.length && timingSafeEqual(one, other);
}

const isLoopback = (host: string | undefined): boolean => /^(127\.0\.0\.1|localhost):\d+$/.test(host ?? '');
