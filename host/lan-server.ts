/*
 * Runs HTTP servers for other machines in the network and tells of each request as an event with a
 * number; the answer comes later, in a call that names this number. The waiting map links the
 * number to its response until that closes. A long answer is begun with isOpen set, continued by
 * appending parts, and ended by appending none.
 */
import { createServer, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { LanAnswer, LanRequest, LanServerPlatform } from '../src/platform/lan-server';

export class LanServerHost implements LanServerPlatform {
  private readonly servers = new Map<number, Server>();
  private readonly waiting = new Map<number, ServerResponse>();
  private lastRequest = 0;

  constructor(private readonly tell: (event: LanRequest) => void) {}

  async open(port: number): Promise<number> {
    const server = createServer(({ method = 'GET', url = '/', headers, socket }, response) => {
      const request = ++this.lastRequest;
      this.waiting.set(request, response);
      response.once('close', () => this.waiting.delete(request));
      // A header that came as a list becomes one text, with commas between its values.
      const texts = Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, String(value)]));
      this.tell({ request, port: opened, method, url, headers: texts, address: socket.remoteAddress ?? '' });
    });
    await new Promise<void>((resolve, reject) => server.once('error', reject).listen(port, '0.0.0.0', resolve));
    // Port 0 lets the system choose a free one, so the real number is read back; requests and
    // close go by it.
    const opened = (server.address() as AddressInfo).port;
    this.servers.set(opened, server);
    return opened;
  }

  /** Whoever has hung up meanwhile misses the answer. One that was begun is broken off: nobody may take a part for the whole. */
  async answer(request: number, { status, headers, body, isOpen }: LanAnswer): Promise<void> {
    const response = this.waiting.get(request);
    if (response?.headersSent) return void response.destroy();
    response?.writeHead(status, headers);
    if (!isOpen) response?.end(body);
    else if (body) response?.write(body);
  }

  /** As fast as the other machine takes it. */
  async append(request: number, part?: Uint8Array): Promise<boolean> {
    const response = this.waiting.get(request);
    if (!part) response?.end();
    else if (response && !response.write(part)) await untilReady(response);
    return this.waiting.has(request);
  }

  async close(port: number): Promise<void> {
    const server = this.servers.get(port);
    if (!server) return;
    this.servers.delete(port);
    await new Promise((resolve) => {
      server.close(resolve);
      // Closing alone only refuses new connections and waits for the old ones, so a browser that
      // keeps its connection would hold this up.
      server.closeAllConnections();
    });
  }

  async release(): Promise<void> {
    await Promise.all([...this.servers.keys()].map((port) => this.close(port)));
  }
}

/** Until more can be written, or nobody is there to read it. */
const untilReady = (response: ServerResponse): Promise<void> =>
  new Promise((resolve) => {
    // Both listeners go, whichever event came first; otherwise each full buffer would leave one
    // behind.
    const goOn = (): void => resolve(void response.off('drain', goOn).off('close', goOn));
    response.on('drain', goOn).on('close', goOn);
  });
