import { randomBytes, timingSafeEqual } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { extname, join, normalize } from 'node:path';
import { type WebSocket, WebSocketServer } from 'ws';
import { closedByHost } from '../src/platform/remote';
import { serveBridge } from './bridge';
import type { Machine } from './machine';

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};

/** Serves the page, and the machine to that page alone, on the loopback address. */
export class HostServer {
  private readonly secret = randomBytes(24).toString('hex');
  private readonly server: Server;
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: 512 * 1024 * 1024 });
  private window: WebSocket | undefined;

  constructor(
    private readonly machine: Machine,
    private readonly page: string,
  ) {
    this.server = createServer((request, response) => void this.answer(request, response));
    this.server.on('upgrade', (request, socket, head) => {
      if (request.url !== '/bridge' || !this.isOwnPage(request)) return void socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
      this.sockets.handleUpgrade(request, socket, head, (open) => this.take(open));
    });
  }

  listen(port: number): Promise<string> {
    return new Promise((resolve, reject) => {
      this.server.once('error', reject);
      this.server.listen(port, '127.0.0.1', () => resolve(this.address));
    });
  }

  get address(): string {
    return `http://127.0.0.1:${(this.server.address() as { port: number }).port}`;
  }

  async close(): Promise<void> {
    this.window?.terminate();
    await this.machine.release();
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  private take(socket: WebSocket): void {
    if (this.window) return socket.close(closedByHost.secondWindow);
    this.window = socket;
    serveBridge(socket, this.machine);
    socket.once('close', () => {
      void this.machine.release().finally(() => (this.window = undefined));
    });
  }

  private isOwnPage({ headers }: IncomingMessage): boolean {
    const cookie = /(?:^|; )till=([^;]+)/.exec(headers.cookie ?? '')?.[1] ?? '';
    const known = cookie.length === this.secret.length && timingSafeEqual(Buffer.from(cookie), Buffer.from(this.secret));
    return known && this.isOwnHost(headers.host) && headers.origin === `http://${headers.host}`;
  }

  /** A name that some other page pointed at this machine is not ours. */
  private isOwnHost(host: string | undefined): boolean {
    return /^(127\.0\.0\.1|localhost):\d+$/.test(host ?? '');
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = decodeURIComponent(new URL(request.url ?? '/', 'http://till').pathname);
    if (!this.isOwnHost(request.headers.host) || request.method !== 'GET') return void response.writeHead(403).end();
    try {
      const file = path.startsWith('/files/') ? this.machine.files.resolve(path.slice(7)) : join(this.page, normalize(path === '/' ? '/index.html' : path));
      const { size } = await stat(file);
      const headers: Record<string, string | number> = { 'Content-Type': types[extname(file)] ?? 'application/octet-stream', 'Content-Length': size };
      if (path === '/') headers['Set-Cookie'] = `till=${this.secret}; HttpOnly; SameSite=Strict; Path=/`;
      headers['Cache-Control'] = path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache';
      response.writeHead(200, headers);
      createReadStream(file).pipe(response);
    } catch {
      response.writeHead(404).end();
    }
  }
}
