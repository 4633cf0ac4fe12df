/*
 * Sends and receives UDP datagrams over sockets that callers know only by number. `open` binds a
 * socket and enters it in the map, `send` looks it up there, and whatever arrives goes to `tell`
 * with the number and the sender's address. Numbers count up from 1 and are not used again.
 */
import { createSocket, type Socket } from 'node:dgram';
import type { Datagram, UdpPlatform } from '../src/platform/udp';
import { HostError } from './host-error';

const everybody = '255.255.255.255';

export class UdpHost implements UdpPlatform {
  private readonly sockets = new Map<number, Socket>();
  private lastSocket = 0;

  constructor(private readonly tell: (event: Datagram) => void) {}

  async open(port: number): Promise<number> {
    const socket = createSocket({ type: 'udp4', reuseAddr: true });
    await new Promise<void>((resolve, reject) => {
      const refuse = (error: Error): void => {
        socket.close();
        reject(error);
      };
      socket.once('error', refuse);
      socket.bind(port, () => resolve(void socket.off('error', refuse)));
    });
    // The system refuses broadcasts, the default of `send`, without this, and it can be set only
    // once the socket is bound.
    socket.setBroadcast(true);
    const number = ++this.lastSocket;
    this.sockets.set(number, socket);
    // A datagram that nobody takes can come back as an error; the next one may arrive.
    socket.on('error', () => undefined);
    socket.on('message', (data, { address }) => this.tell({ socket: number, data, address }));
    return number;
  }

  async send(number: number, data: Uint8Array, port: number, address = everybody): Promise<void> {
    const socket = this.sockets.get(number);
    if (!socket) throw new HostError('CONNECTION', 'the socket is closed');
    // Success means that the system took the datagram, not that it arrived.
    await new Promise<void>((resolve, reject) => socket.send(data, port, address, (error) => (error ? reject(error) : resolve())));
  }

  async close(number: number): Promise<void> {
    const socket = this.sockets.get(number);
    this.sockets.delete(number);
    socket?.close();
  }

  release(): void {
    // `close` does its work before it first yields, so every socket is closed when this returns.
    for (const number of this.sockets.keys()) void this.close(number);
  }
}
