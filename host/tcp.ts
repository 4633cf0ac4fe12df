/*
 * Keeps TCP connections to devices under plain numbers, so that callers never hold a socket. A
 * connection enters the map `open` once it stands; from then on its data and its end are told
 * through `tell`. Being in that map is also what decides whether anything is told: closing takes
 * the number out first, and the socket falls silent for the caller while it still winds down.
 */
import { connect, type Socket } from 'node:net';
import type { PlatformEvents } from '../src/platform';
import type { TcpAddress, TcpFailure, TcpPlatform } from '../src/platform/tcp';
import { HostError } from './host-error';

/** How long the other side may take to end its half of a connection that the till has closed. */
const farewell = 2000;

type Tell = <Name extends 'tcp.data' | 'tcp.end'>(name: Name, event: PlatformEvents[Name]) => void;

export class TcpHost implements TcpPlatform {
  private readonly open = new Map<number, Socket>();
  private lastConnection = 0;

  constructor(private readonly tell: Tell) {}

  async connect({ host, port, timeout = 5000 }: TcpAddress): Promise<number> {
    const socket = connect({ host, port, noDelay: true, keepAlive: true });
    await stands(socket, timeout);
    const connection = ++this.lastConnection;
    this.open.set(connection, socket);
    let reason = '';
    // Reading goes on after the till has closed, with the bytes dropped: unread, they would hold
    // back the other side's end, and `close` would wait its full time.
    socket.on('data', (data) => void (this.open.has(connection) && this.tell('tcp.data', { connection, data })));
    socket.on('error', ({ message }) => (reason = message));
    socket.once('close', () => {
      // One that the till has closed itself is told of no more.
      if (this.open.delete(connection)) this.tell('tcp.end', { connection, reason });
    });
    return connection;
  }

  async write(connection: number, data: Uint8Array, patience = 10_000): Promise<void> {
    const socket = this.open.get(connection);
    if (!socket?.writable) throw failure('CONNECTION', 'the connection has ended');
    await new Promise<void>((resolve, reject) => {
      // The socket itself sees whether anything moves.
      const stalled = (): void => void socket.destroy(failure('SEND_TIMEOUT', `nothing was taken within ${patience} ms`));
      // This counts silence, not the whole duration: a slip that takes 30 seconds passes with a
      // patience of 10, as long as bytes keep moving.
      socket.setTimeout(patience, stalled);
      socket.write(data, (error) => {
        socket.off('timeout', stalled);
        // With another write still queued, the timer must run on for that one.
        if (socket.writableLength === 0) socket.setTimeout(0);
        // The socket's own error comes first, since it holds the SEND_TIMEOUT from `stalled`; the
        // callback may get a more general one.
        const broken = socket.errored ?? error;
        if (broken instanceof HostError) reject(broken);
        else if (broken || socket.destroyed) reject(failure('CONNECTION', broken?.message ?? 'the connection was closed'));
        else resolve();
      });
    });
  }

  async close(connection: number): Promise<void> {
    const socket = this.open.get(connection);
    if (!socket) return;
    this.open.delete(connection);
    // Ended at once, a connection could take with it what still lies on this side.
    const patience = setTimeout(() => socket.destroy(), farewell);
    await new Promise((resolve) => socket.once('close', resolve).end());
    clearTimeout(patience);
  }

  /**
   * Unlike `close`, this drops what is still unsent. The map is empty before the sockets report
   * their close, so no end is told.
   */
  release(): void {
    for (const socket of this.open.values()) socket.destroy();
    this.open.clear();
  }
}

function stands(socket: Socket, timeout: number): Promise<void> {
  return new Promise((resolve, reject) => {
    // Running out of time takes the same way as a refusal: destroying the socket raises its error,
    // and `refused` passes a HostError on unchanged.
    const patience = setTimeout(() => socket.destroy(failure('CONNECT_TIMEOUT', `no connection within ${timeout} ms`)), timeout);
    const refused = (error: Error): void => {
      clearTimeout(patience);
      reject(error instanceof HostError ? error : failure('NO_CONNECTION', error.message));
    };
    socket.once('error', refused);
    socket.once('connect', () => {
      clearTimeout(patience);
      socket.off('error', refused);
      resolve();
    });
  });
}

const failure = (code: TcpFailure, message: string): HostError => new HostError(code, message);
