import { WebSocket } from 'ws';
import type { PlatformEvents } from '../src/platform';
import type { WebSocketAddress, WebSocketPlatform } from '../src/platform/web-socket';
import { errorText } from '../src/utils/error-text';
import { HostError } from './host-error';

type Tell = <Name extends 'webSocket.message' | 'webSocket.end'>(name: Name, event: PlatformEvents[Name]) => void;

/** How long the other side may take to say farewell. */
const farewell = 2000;

/** A page that hears thousands of events in a row draws nothing meanwhile: it is told so many texts at once, and then has so many milliseconds. */
const portion = 50;
const pause = 10;

export class WebSocketHost implements WebSocketPlatform {
  private readonly sockets = new Map<number, WebSocket>();
  private lastSocket = 0;

  constructor(private readonly tell: Tell) {}

  async open({ url, protocol, timeout = 15_000 }: WebSocketAddress): Promise<number> {
    const options = { handshakeTimeout: timeout, maxPayload: 50_000_000 };
    try {
      return await this.follow(new WebSocket(url, protocol, options));
    } catch (error) {
      if (!protocol || !/no subprotocol/.test(errorText(error))) throw error;
      // Many servers speak it without saying so, and some let nobody in who doesn't name it.
      return this.follow(new WebSocket(url, { ...options, headers: { 'Sec-WebSocket-Protocol': protocol } }));
    }
  }

  async send(number: number, text: string): Promise<void> {
    const socket = this.sockets.get(number);
    if (socket?.readyState !== WebSocket.OPEN) throw new HostError('CONNECTION', 'the connection has ended');
    await new Promise<void>((resolve, reject) => socket.send(text, (error) => (error ? reject(error) : resolve())));
  }

  async close(number: number, code = 1000): Promise<void> {
    const socket = this.sockets.get(number);
    this.sockets.delete(number);
    if (!socket || socket.readyState === WebSocket.CLOSED) return;
    const patience = setTimeout(() => socket.terminate(), farewell);
    await new Promise((resolve) => {
      socket.once('close', resolve);
      socket.close(code);
    });
    clearTimeout(patience);
  }

  release(): void {
    for (const socket of this.sockets.values()) socket.terminate();
    this.sockets.clear();
  }

  /** Answers the number of the connection once it stands. */
  private async follow(socket: WebSocket): Promise<number> {
    const number = ++this.lastSocket;
    this.sockets.set(number, socket);
    let reason = '';
    socket.on('error', ({ message }) => (reason = message));
    // What comes with the end of the handshake is told once the caller knows the number.
    const later = (work: () => void): void => void setImmediate(() => this.sockets.has(number) && work());
    const texts: string[] = [];
    const tellTexts = (count = portion): void => {
      if (!texts.length || !this.sockets.has(number)) return;
      this.tell('webSocket.message', { socket: number, texts: texts.splice(0, count) });
      if (texts.length) setTimeout(tellTexts, pause);
    };
    socket.on('message', (data, isBinary) => void (isBinary || (texts.push(String(data)) === 1 && later(tellTexts))));
    await new Promise<void>((resolve, reject) => {
      socket.once('open', resolve);
      socket.once('close', () => reject(new HostError(/timed out/.test(reason) ? 'CONNECT_TIMEOUT' : 'NO_CONNECTION', reason)));
    }).catch((error: unknown) => {
      this.sockets.delete(number);
      throw error;
    });
    socket.once('close', (code) =>
      later(() => {
        tellTexts(texts.length);
        this.sockets.delete(number);
        this.tell('webSocket.end', { socket: number, code, reason });
      }),
    );
    return number;
  }
}
